// The pipe server, through which packed files are read and written as if they were plain.
#include <fcntl.h>
#include <unistd.h>

#include "kernel/startup.hh"
#include "zolpa/packed_file.h"

int g_gzip;
int g_launch_pipe_server(void)
{
    return 1;
}
FILE *g_fopen(const char *path, const char *mode)
{
    return fopen(path, mode);
}
int g_fclose(FILE *file)
{
    return fclose(file);
}
