# A flat torus of the 3-sphere, projected stereographically. Lines of constant v are Hopf fibres.
EXPLICIT;
0; 1;  # the frame to show, and the number of frames
0; 1;
0.6;  # between 0 and pi/2; pi/4 is the Clifford torus
1; 1; 0;  # one part
17; 17; 3; 2;  # lines of constant u and v, and points between them
0; 0; 2*pi; 2*pi;  # u_min, v_min, u_max, v_max
0; 0; 0;  # the name chooses a built-in map: no formulas are needed
