// What the plane and the sphere have in common.
#include "widgets/pickers/picker.hh"

#include "kernel/objects/sending.hh"

void zl::bind_picker(void *record, void *x, void *y)
{
    static double nobodys; // for a picker without variables
    auto *picker = static_cast<PICKER *>(record);
    picker->variable[0] = x ? x : &nobodys;
    picker->variable[1] = y ? y : &nobodys;
    set_evaluation(picker, nullptr, nullptr);
}

void zl::set_evaluation(PICKER *picker, const char *eval, const char *inv_eval)
{
    store_method(picker->eval, eval ? eval : "default-eval");
    store_method(picker->inv_eval, inv_eval ? inv_eval : "inv-default-eval");
    send_stored(picker, picker->inv_eval);
}

void zl::release_evaluation(PICKER *picker)
{
    picker->eval = g_strfree(picker->eval);
    picker->inv_eval = g_strfree(picker->inv_eval);
}
