# A helicoid of the 3-sphere, projected stereographically.
EXPLICIT;
0; 1;  # the frame to show, and the number of frames
0; 1;
2;  # its pitch
1; 1; 0;  # one part
33; 9; 2; 1;  # lines of constant u and v, and points between them
0; -0.6; 2*pi; 0.6;  # u_min, v_min, u_max, v_max
0; 0; 0;  # the name chooses a built-in map: no formulas are needed
