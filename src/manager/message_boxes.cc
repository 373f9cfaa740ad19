// Questions, notes and error reports for the user. Without a window they go to the terminal.
#include <cstdio>

#include "zolpa/manager.h"

void g_infobox(const char *title, const char *text)
{
    fprintf(stderr, "%s: %s\n", title ? title : "Note", text ? text : "NULL");
}
