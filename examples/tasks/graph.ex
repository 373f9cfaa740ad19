# An ellipsoid that circles the z axis once.
EXPLICIT;
0; 17;  # the frame to show, and the number of frames
0; 2;
0.7; 0.5;  # its half axes along z and y
1; 1; 0;  # one part
17; 9; 1; 1;  # lines of constant u and v, and points between them
0; -1.5; 2*pi; 1.5;  # u_min, v_min, u_max, v_max
0; 0; 0;  # the name chooses a built-in map: no formulas are needed
