// Questions, notes and error reports for the user. Without a window they go to the terminal.
#include <cstdio>
#include <cstring>

#include "zolpa/manager.h"

void g_infobox(const char *title, const char *text)
{
    fprintf(stderr, "%s: %s\n", title ? title : "Note", text ? text : "NULL");
}

void g_errorbox(const char *message, const char *file, int line, const char *expression)
{
    fprintf(stderr, "%s\nIn file \"%s\", line %d:\n", message ? message : "",
            file ? file : "(unknown)", line);
    bool has_expression = expression && strcmp(expression, "0") && strcmp(expression, "NULL");
    if (has_expression) fprintf(stderr, "Assertion failed:\n\"%s\"\n", expression);
}
