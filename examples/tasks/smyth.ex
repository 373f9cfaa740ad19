# A hyperbolic paraboloid in a skew quadrilateral. Its angles are printed for every point.
EXPLICIT;
0; 1;  # the frame to show, and the number of frames
1; 2;
3;  # the order of the symmetry
2; 1;  # the size, and the angle beta
1; 1; 0;  # one part
5; 5; 0; 0;  # lines of constant u and v, and points between them
0; 0; 1; 1;  # u_min, v_min, u_max, v_max
0; 0; 0;  # the name chooses a built-in map: no formulas are needed
