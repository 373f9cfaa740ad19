// Reads any bytes as the text file of a curve, and works with what was accepted.
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <string>
#include <unistd.h>

#include "fuzz/start.hh"
#include "zolpa/math/spline.h"

using namespace zl;

static const std::string name = "/tmp/spline_fuzz_" + std::to_string(getpid());
static const std::string path = name + ".sp";

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    atexit([] { unlink(path.c_str()); });
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *data, size_t size)
{
    FILE *file = fopen(path.c_str(), "w");
    if (!file) abort();
    fwrite(data, 1, size, file);
    fclose(file);
    SPLINE1D *curve = send(Spline1d, "new-instance", "");
    if (send(curve, "read", name.c_str())) {
        double min, max;
        send(curve, "get-min-max", &min, &max);
        for (double x : {min, max, 0.0, 0.5, 1.0}) {
            g_spline1d_eval(curve, x);
            g_spline1d_inv_eval(curve, x);
            send(curve, "set-value-for", x, 0.5, 0.01, 1);
            send(curve, "delete-point", x, 0.5, 0.1);
        }
        send(curve, "write", name.c_str());
    }
    send(curve, "delete");
    return 0;
}
