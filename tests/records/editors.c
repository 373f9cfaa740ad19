#include "record.h"

#include <zolpa/menus/matrix_edit.h>
#include <zolpa/widgets.h>

FIELD(FILELIST, path_owner)
FIELD(PLANE, relative)
FIELD(SPHERE, center)
FIELD(COLOR_SEL, model)
FIELD(COLORALPHA_SEL, alpha_slider)
FIELD(FUNCTION_BAR1D, last_arg)
FIELD(PURESPLINEEDITOR, shown_edit)
FIELD(SPLINE_EDITOR, reported)
FIELD(FAM_ENTRY, object)
FIELD(FAM, cursor)
FIELD(PMR_MSG, value)
FIELD(PMR_SCALE, label_format)
FIELD(PMRV_DESCR, flags)
FIELD(PUREMULTIRULER, default_flags)
FIELD(MR_INTERFACE, config)
FIELD(MR_DESCR, storage)
FIELD(MULTIRULER, config)
FIELD(ME_CONSTRUCTOR, notify_method)
FIELD(MULTIEDITOR, constructor)
FIELD(MATRIX_EDIT_VALUES, stretch)
FIELD(MATRIX_EDIT, scene)
