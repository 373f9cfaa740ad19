/* Task files: the parameters of computed objects, as text.
 *
 *     GEOMETRY;   # the task
 *     0; 20;      # the frame to show, and the number of frames
 *     2; 2;       # how many whole and how many real parameters follow
 *     2; 3; 2.0; 0.5;
 *
 * An entry ends with a semicolon on its line, and means what its position says. Between entries a #
 * begins a comment. Numbers have a decimal point in every language. All readers answer 0, or NULL,
 * with a message when they fail. */
#ifndef ZOLPA_SCENE_TASK_FILES_H
#define ZOLPA_SCENE_TASK_FILES_H

#include <stdio.h>

#include "zolpa/math/formula.h"
#include "zolpa/scene/time_object.h"

ZL_BEGIN_C

ZL_VARIABLE(const char *, err_in_inp); /* "error in inputfile" */

/* Opens directory + name + "." + extension. The caller closes it. */
int g_open_input_file(FILE **file, const char *name, const char *directory, const char *extension);

/* The next entry, without the space around it. Answers its length. Space before the entry and the
 * semicolon count against the size. */
int readin(char *buffer, int size, FILE *file);

/* The number with which the next entry begins, or all its text: at most 255 bytes. */
int get_int(int *out, FILE *file);
int get_oct(int *out, FILE *file);
int get_double(double *out, FILE *file);
int get_float(float *out, FILE *file);
int get_string(char *out, FILE *file);

/* The next entry as a formula in the variables, which blanks separate. The caller deletes it. */
T_FUN *get_t_fun(const char *variables, FILE *file);

/* How all task files begin: the task, which must be among the allowed ones and is the answer; the
 * frame and the number of frames; the parameters, for which rulers are made. A real parameter
 * follows the curve in directory + name + "_parm_" + its number + ".sp", if there is that file. */
int g_read_task(FILE *input, int allowed);
int get_frame_number(FILE *input, TIME_OBJECT *object);
int g_time_parm_get_data(FILE *input, TIME_PARM *parm, const char *name, const char *directory,
                         double *time);

ZL_END_C
#endif
