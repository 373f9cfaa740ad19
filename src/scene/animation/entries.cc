// The entries of task files: texts, numbers and formulas, each ended by a semicolon.
#include <climits>
#include <cmath>
#include <cstring>
#include <limits>

#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "zolpa/scene/task_files.h"

using namespace zl;

const char *err_in_inp = "error in inputfile";

int g_open_input_file(FILE **file, const char *name, const char *directory, const char *extension)
try {
    *file = nullptr;
    const std::string path = format("%s%s.%s", directory ? directory : "", name, extension);
    *file = fopen(path.c_str(), "r");
    if (!*file) printf("g_open_input_file: inputfile = %s\n", path.c_str());
    return *file != nullptr;
} catch (...) {
    return without_memory(__func__);
}

int readin(char *buffer, int size, FILE *file)
{
    auto fail = [](const char *reason) {
        printf("readin: %s%s\n", err_in_inp, reason);
        return 0;
    };
    auto is_blank = [](int c) { return c == ' ' || c == '\t'; };
    int length = 0;
    while (--size > 0) {
        int c = getc(file);
        if (c == '#' && !length)
            while (c != '\n' && c != EOF) c = getc(file);
        if (c == EOF) return fail("");
        if (!length && (is_blank(c) || c == '\n')) continue;
        if (c == '\n') return fail(": missing ';' (eol found)");
        if (c == '#') return fail(": missing ';' (comment found)");
        if (c != ';') {
            buffer[length++] = char(c);
            continue;
        }
        if (!length) return fail(": unexpected ';'");
        while (is_blank(buffer[length - 1])) length--;
        buffer[length] = '\0';
        return length;
    }
    printf("readin: string buffer is too small\n");
    return 0;
}

namespace
{

// `convert` gets the text of the entry, and answers whether it is what was expected.
int read_entry(FILE *file, const char *reader, auto convert)
{
    char text[256];
    if (readin(text, sizeof text, file) && convert(text)) return 1;
    printf("%s: %s\n", reader, err_in_inp);
    return 0;
}

int read_whole(int *out, FILE *file, const char *reader, int base, long highest)
{
    return read_entry(file, reader, [=](const char *text) {
        char *end;
        const long value = strtol(text, &end, base);
        if (end == text || value < INT_MIN || value > highest) return false;
        *out = int(value);
        return true;
    });
}

template <class Real> int read_real(Real *out, FILE *file, const char *reader)
{
    return read_entry(file, reader, [=](const char *text) {
        char *end;
        const double value = parse_number(text, &end);
        if (end == text || !(std::abs(value) <= std::numeric_limits<Real>::max())) return false;
        *out = Real(value);
        return true;
    });
}

} // namespace

int get_int(int *out, FILE *file)
{
    return read_whole(out, file, "get_int", 10, INT_MAX);
}

int get_oct(int *out, FILE *file)
{
    return read_whole(out, file, "get_oct", 8, UINT_MAX);
}

int get_double(double *out, FILE *file)
{
    return read_real(out, file, "get_double");
}

int get_float(float *out, FILE *file)
{
    return read_real(out, file, "get_float");
}

int get_string(char *out, FILE *file)
{
    return read_entry(file, "get_string", [=](const char *text) { return strcpy(out, text); });
}

T_FUN *get_t_fun(const char *variables, FILE *file)
{
    char text[512];
    if (!readin(text, sizeof text, file)) return nullptr;
    T_FUN *formula = send(T_Fun, "new-instance", "gettfun");
    if (!formula) fprintf(stderr, "get_t_fun: %s\n", err_in_inp);
    if (!formula || send(formula, "compile", text, variables)) return formula;
    send(formula, "delete");
    return nullptr;
}
