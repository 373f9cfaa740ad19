# A cylinder over the graph of an angle function.
EXPLICIT;
0; 1;  # the frame to show, and the number of frames
0; 1;
1.5;  # above 1
1; 1; 0;  # one part
33; 3; 3; 0;  # lines of constant u and v, and points between them
0; 0; 4; 5;  # u_min, v_min, u_max, v_max
0; 0; 0;  # the name chooses a built-in map: no formulas are needed
