# A sheet that becomes a wave as a grows. In formulas x and y stand for u and v.
EXPLICIT;
0; 1;  # the frame to show, and the number of frames
0; 1;  # no whole parameter, and one real one
0.8;  # a: the height
1; 1; 0;  # one part
25; 13; 1; 1;  # lines of constant u and v, and points between them
-2*pi; -2; 2*pi; 2;  # u_min, v_min, u_max, v_max
x; y; a*sin(x)*y;
