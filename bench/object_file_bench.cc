// An array of ten million doubles through an object file, against fwrite and fread of the same
// bytes.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <unistd.h>
#include <vector>

#include "zolpa/kernel/memory.h"
#include "zolpa/kernel/xdr.h"

namespace
{

constexpr int count = 10'000'000;
constexpr int rounds = 5;

template <class Work> double best_of(Work work)
{
    double best = 1e9;
    for (int round = 0; round < rounds; round++) {
        auto start = std::chrono::steady_clock::now();
        work();
        std::chrono::duration<double> spent = std::chrono::steady_clock::now() - start;
        best = std::min(best, spent.count());
    }
    return best;
}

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

    double plain_write = best_of([&] {
        FILE *file = fopen(path.c_str(), "wb");
        require(file && fwrite(array, sizeof(double), count, file) == count && fclose(file) == 0);
    });
    double plain_read = best_of([&] {
        double *copy = static_cast<double *>(malloc(count * sizeof(double)));
        FILE *file = fopen(path.c_str(), "rb");
        require(file && fread(copy, sizeof(double), count, file) == count && fclose(file) == 0);
        require(copy[count - 1] == array[count - 1]);
        free(copy);
    });
    double write = best_of([&] {
        XDR *file = g_xdr_open_file(path.c_str(), omWrite);
        require(file && g_xdr_array(file, &array, count, count, "double") &&
                g_xdr_close_file(file));
    });
    double read = best_of([&] {
        double *copy = nullptr;
        XDR *file = g_xdr_open_file(path.c_str(), omRead);
        require(file && g_xdr_array(file, &copy, count, count, "double") && g_xdr_close_file(file));
        require(copy[count - 1] == array[count - 1]);
        double_free(copy, count);
    });
    remove(path.c_str());
    printf("write %.0f ms, fwrite %.0f ms, ratio %.1f (aim 3, accept 8)\n", 1e3 * write,
           1e3 * plain_write, write / plain_write);
    printf("read  %.0f ms, fread  %.0f ms, ratio %.1f (aim 3, accept 8)\n", 1e3 * read,
           1e3 * plain_read, read / plain_read);
}
