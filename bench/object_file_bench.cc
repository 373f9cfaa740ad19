// An array of ten million doubles through an object file, against fwrite and fread of the same
// bytes.
#include <cstdio>
#include <cstdlib>
#include <string>
#include <unistd.h>
#include <vector>

#include "measure.hh"
#include "zolpa/kernel/memory.h"
#include "zolpa/kernel/xdr.h"

namespace
{

constexpr int count = 10'000'000;
constexpr int rounds = 5;

void require(bool holds)
{
    if (holds) return;
    fprintf(stderr, "object_file_bench: a file could not be written or read\n");
    exit(1);
}

} // namespace

int main()
{
    std::string path = "/tmp/object_file_bench." + std::to_string(getpid());
    std::vector<double> numbers(count);
    for (int i = 0; i < count; i++) numbers[i] = 1.0 / (i + 1);
    double *array = numbers.data();

    double plain_write = least_seconds(rounds, [&] {
        FILE *file = fopen(path.c_str(), "wb");
        require(file && fwrite(array, sizeof(double), count, file) == count && fclose(file) == 0);
    });
    double plain_read = least_seconds(rounds, [&] {
        double *copy = static_cast<double *>(malloc(count * sizeof(double)));
        FILE *file = fopen(path.c_str(), "rb");
        require(file && fread(copy, sizeof(double), count, file) == count && fclose(file) == 0);
        require(copy[count - 1] == array[count - 1]);
        free(copy);
    });
    double write = least_seconds(rounds, [&] {
        XDR *file = g_xdr_open_file(path.c_str(), omWrite);
        require(file && g_xdr_array(file, &array, count, count, "double") &&
                g_xdr_close_file(file));
    });
    double read = least_seconds(rounds, [&] {
        double *copy = nullptr;
        XDR *file = g_xdr_open_file(path.c_str(), omRead);
        require(file && g_xdr_array(file, &copy, count, count, "double") && g_xdr_close_file(file));
        require(copy[count - 1] == array[count - 1]);
        double_free(copy, count);
    });
    remove(path.c_str());
    print_ratio("write", {write, plain_write}, "fwrite", {3, 8});
    print_ratio("read", {read, plain_read}, "fread", {3, 8});
}
