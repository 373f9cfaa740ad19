// Until the end of the block, what is printed goes nowhere.
#pragma once

#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

class Silence
{
public:
    Silence() : saved((fflush(stdout), dup(1)))
    {
        const int nowhere = open("/dev/null", O_WRONLY);
        dup2(nowhere, 1);
        close(nowhere);
    }
    ~Silence()
    {
        fflush(stdout);
        dup2(saved, 1);
        close(saved);
    }

private:
    int saved;
};
