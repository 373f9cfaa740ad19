# From the catenoid to a helicoid.
EXPLICIT;
0; 1;  # the frame to show, and the number of frames
0; 1;
0.3;  # 0 is the catenoid, 1 the helicoid
1; 1; 0;  # one part
25; 9; 1; 1;  # lines of constant u and v, and points between them
-pi; -1.3; pi; 1.3;  # u_min, v_min, u_max, v_max
0; 0; 0;  # the name chooses a built-in map: no formulas are needed
