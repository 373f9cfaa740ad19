/* Files that may be packed. Reading unpacks whatever a filter recognises, writing packs on request:
 * the caller sees plain bytes either way. Filters are programs of their own, at first gzip and
 * bzip2. */
#ifndef ZOLPA_PACKED_FILE_H
#define ZOLPA_PACKED_FILE_H

#include <stdio.h>

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* When set, every file opened for writing is packed. */
ZL_VARIABLE(int, g_gzip);

/* As fopen and fclose. The mode may contain 'z': "wbz" packs. Closing waits for the filter and
 * answers EOF when it failed: the disk is full, or the packed file is damaged. A process forked in
 * the meantime holds the file open, too: it should close it, and closing here waits for it. */
FILE *g_fopen(const char *path, const char *mode);
int g_fclose(FILE *file);

/* As open and close. */
int g_open(const char *path, int flags, int mode);
int g_close(int descriptor);

/* Defines a filter, or changes it, and selects it for writing. The commands are print formats with
 * two "%s": the pack command gets the packed file first, then the plain bytes; the unpack command
 * gets the packed file first, too. flags 1 exchanges the two for unpacking, 2 for packing. test is
 * "internal_gzip", "internal_bzip2" or a command with one "%s" that succeeds for the files that the
 * filter unpacks. Names are put into the commands as quoted words; a command that hands one on as
 * the code of another shell has to quote it for that. */
void g_set_filter_commands(const char *name, const char *pack, const char *unpack, const char *test,
                           char flags);
/* Selects the filter for writing. */
void g_select_pack_filter(const char *name);
/* Stores the name of the selected filter, or "". */
void g_query_pack_filter(char *name, int size);
void g_delete_pack_filter(const char *name);

/* Start and end of the service. Without it every file is opened as it is. */
int g_launch_pipe_server(void);
int g_kill_pipe_server(void);

ZL_END_C
#endif
