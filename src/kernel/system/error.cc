// Reports of internal errors, and what the user answers on the terminal.
#include <cctype>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <stdio_ext.h>
#include <termios.h>
#include <unistd.h>

#include "kernel/system/error.hh"
#include "kernel/system/kept_report.hh"
#include "kernel/system/terminal.hh"

namespace
{

FILE *err_out;

thread_local char first_report[256]; // needs no memory

// Only what was typed: a file or a pipe may hold the answers to later questions. The stream has
// taken a whole line from the terminal when one character of it is read.
void discard_input()
{
    if (!isatty(STDIN_FILENO)) return;
    tcflush(STDIN_FILENO, TCIFLUSH);
    __fpurge(stdin);
    clearerr(stdin);
}

// End of input answers every question with "no".
int ask_whether_to_correct()
{
    printf("Correct error (y/n) ? ");
    fflush(stdout);
    discard_input();
    int answer;
    do answer = tolower(getchar());
    while (answer != 'y' && answer != 'n' && answer != EOF);
    discard_input();
    return answer == 'y' ? 1 : -1;
}

} // namespace

int zl::read_typed_answer()
{
    fflush(stdout);
    discard_input();
    int answer = getchar();
    if (!isatty(STDIN_FILENO)) // there, too, each answer has a line of its own
        for (int rest = answer; rest != '\n' && rest != EOF;) rest = getchar();
    discard_input();
    return answer;
}

void zl::keep_report(const char *pattern, ...)
{
    if (*first_report) return;
    va_list values;
    va_start(values, pattern);
    vsnprintf(first_report, sizeof first_report, pattern, values);
    va_end(values);
}

std::string zl::take_report()
{
    const std::string text = first_report;
    *first_report = 0;
    return text;
}

void zl::drop_report(const char *start)
{
    if (!strncmp(first_report, start, strlen(start))) *first_report = 0;
}

int zolpa_error(const char *message, const char *source_file, int line, int ask)
{
    zl::keep_report("%s", message ? message : "");
    if (!err_out) err_out = stdout;
    fflush(nullptr);
    fprintf(err_out, "\nZOLPA ERROR: %s\n", message ? message : "");
    if (source_file && line)
        fprintf(err_out, "Error detected in file '%s', line %d.\n", source_file, line);
    if (err_out != stdout) return -1;

    int result = -1;
    if (ask == 1) {
        result = ask_whether_to_correct();
    } else {
        printf("Press RETURN to continue ... ");
        zl::read_typed_answer();
    }
    fprintf(err_out, "\n");
    return result;
}

zl::Failure zl::error(const char *message, Place where)
{
    const char *slash = strrchr(where.file, '/');
    zolpa_error(message, slash ? slash + 1 : where.file, where.line, 0);
    return {};
}
