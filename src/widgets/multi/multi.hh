// What the files of the multi-value rulers share.
#pragma once

#include <vector>

#include "kernel/objects/class.hh"
#include "zolpa/widgets/multi_ruler.h"

namespace zl
{

// The objects of a family, the newest first.
template <class Record> std::vector<Record *> objects_of(const FAM *family)
{
    std::vector<Record *> objects;
    for (const FAM_ENTRY *entry = family->newest; entry; entry = entry->next)
        objects.push_back(static_cast<Record *>(entry->object));
    return objects;
}

// Answers false for a mode that is none of MR_SET_BITS, MR_CLEAR_BITS and MR_TOGGLE_BITS.
inline bool change_bits(int &flags, int mode, int bits)
{
    if (mode == MR_SET_BITS) flags |= bits;
    if (mode == MR_CLEAR_BITS) flags &= ~bits;
    if (mode == MR_TOGGLE_BITS) flags ^= bits;
    return mode >= MR_SET_BITS && mode <= MR_TOGGLE_BITS;
}

// ---- the axis

inline PMRV_DESCR *mark_of(const PUREMULTIRULER *axis, int id)
{
    return static_cast<PMRV_DESCR *>(g_fam_get_object(axis->values, id));
}

void set_mark(const PUREMULTIRULER *axis, PMRV_DESCR *mark, double value);
void set_focus(PUREMULTIRULER *axis, PMRV_DESCR *mark); // or NULL

// ---- variables

inline MR_DESCR *variable_of(const MULTIRULER *ruler, int id)
{
    return static_cast<MR_DESCR *>(g_fam_get_object(ruler->family, id));
}

// Gives a new variable its identifier, and a mark unless it has that of pmr_id.
void enter_variable(MULTIRULER *ruler, MR_DESCR *variable, bool has_mark);
// Takes it out of the ruler, with its mark when that is still there. The caller frees it.
void withdraw_variable(MULTIRULER *ruler, MR_DESCR *variable);
void tell_client(MULTIRULER *ruler, MR_DESCR *variable, int code);

// ---- the visible area

// Brings the active variable into sight, as the flags of the ruler ask.
void follow_focus(MULTIRULER *ruler);
// Takes position and zoom from the visible area of the axis.
void follow_axis(MULTIRULER *ruler);

// ---- help

// One window for each class, whichever ruler opens it.
struct HelpWindow {
    const char *class_name; // in reports
    const char *text;
    double height;
    LAYER *layer = nullptr;
    const void *opener = nullptr;

    bool open(MULTIRULER *ruler);
    bool close();
    void forget(const void *ruler);
};

extern HelpWindow multi_ruler_help;

} // namespace zl
