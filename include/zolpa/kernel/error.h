/* Reports of internal errors, and the process's clocks and signals. */
#ifndef ZOLPA_ERROR_H
#define ZOLPA_ERROR_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* Prints a report on the standard output stream and waits for RETURN on the terminal. With ask 1
 * the user is asked whether to correct the error. Answers 1 for yes, -1 otherwise. */
int zolpa_error(const char *message, const char *source_file, int line, int ask);

/* The calendar time in seconds: a cheap time stamp. The timer behind it, which runs from the first
 * message on, ends a sleep () early. */
ZL_VARIABLE(int, g_time);

/* Elapsed time and the process's own processor time, modulo 2^32 - 1: take differences. */
unsigned g_time_usec(void);
unsigned g_usertime_usec(void);

/* The signals that the library handles, by their place in its table. */
enum { G_SIGALRM, G_SIGINT, G_SIGHUP, G_SIGPIPE, G_SIGQUIT };
typedef void (*G_SIGNAL_HANDLER)(int);

/* Installs a handler and answers the previous one; flags bit 0 restarts interrupted calls. */
G_SIGNAL_HANDLER g_signal(int index, G_SIGNAL_HANDLER handler, int flags);
int g_raise(int index);

void g_init_machine(void);

ZL_END_C
#endif
