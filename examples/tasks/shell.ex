# A shell that grows in time: its domain does.
EXPLICIT;
0; 8;  # the frame to show, and the number of frames
0; 2;
0.12; 2.2;  # a: how fast it widens; b: how steep it is
1; 1; 0;  # one part
49; 13; 2; 1;  # lines of constant u and v, and points between them
-8*pi; 0; 2*pi*t; 2*pi;  # u_min, v_min, u_max, v_max
exp(a*x)*(1+0.9*cos(y))*cos(x);
exp(a*x)*(1+0.9*cos(y))*sin(x);
exp(a*x)*(0.9*sin(y)-b);
