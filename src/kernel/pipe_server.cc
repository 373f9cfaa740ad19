// The pipe server, through which packed files are read and written as if they were plain.
#include "kernel/startup.hh"

void g_launch_pipe_server() {}
