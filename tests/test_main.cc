// The start of every test program. Classes that a test declares for itself are linked first.
// Reports of internal errors wait for RETURN: standard input is empty, so that none waits.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "kernel/objects/class.hh"

int main(int argc, char **argv)
{
    int nothing = open("/dev/null", O_RDONLY);
    dup2(nothing, STDIN_FILENO);
    close(nothing);
    zl::link_own_declarations();
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
