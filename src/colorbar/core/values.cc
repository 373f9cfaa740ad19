// The distinguished values of a bar: their arrays, how they follow the ruler on which the user
// edits them, and the command line that colours them.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "colorbar/core/bar.hh"
#include "colorbar/core/items.hh"
#include "colorbar/core/marks.hh"
#include "kernel/system/text.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

// -1 when no value has that variable.
int index_of(const COLORBAR *bar, int id)
{
    return index_of_mark(bar->value_entries, bar->value_count, id);
}

// Lets the five items below the ruler edit a value, or none for -1.
void edit_value(COLORBAR *bar, int index)
{
    static CB_VALUE placeholder = {no_mark, {0, 0, 0}, 1, 0, 0, 0};
    CB_VALUE &entry = index < 0 ? placeholder : bar->value_entries[index];
    auto bind = [index](void *item, Name method, void *variable) {
        rebind(item, method, variable, index >= 0);
    };
    bind(bar->value_color_sel, "set-var", entry.color);
    bind(bar->value_opacity_sel, "set-variable", &entry.opacity);
    bind(bar->value_props_sel, "set-variable", &entry.flags);
    bind(bar->value_arrow_length_sel, "set-variable", &entry.arrow_length);
    bind(bar->value_label_pos_sel, "set-variable", &entry.label_pos);
}

void remove_value(COLORBAR *bar, int index)
{
    std::move(bar->values + index + 1, bar->values + bar->value_count, bar->values + index);
    CB_VALUE *entries = bar->value_entries;
    std::move(entries + index + 1, entries + bar->value_count, entries + index);
    g_colorbar_value_alloc(bar, bar->value_count - 1);
}

// ---- the command line

bool read_numbers(const char *text, double *numbers, int count)
{
    for (int i = 0; i < count; i++) {
        char *end;
        const double number = parse_number(text, &end);
        if (end == text) return false;
        numbers[i] = number;
        text = end;
    }
    return true;
}

bool color_value(COLORBAR *bar, const char *text)
{
    double given[6]; // the value, then the colour between two numbers that are not used
    if (!read_numbers(text, given, 6)) return false;
    for (int i = 0; i < bar->value_count; i++) {
        if (!(std::fabs(bar->values[i] - given[0]) < 1e-10)) continue;
        std::copy_n(given + 2, 3, bar->value_entries[i].color);
        bar->value_entries[i].flags |= CB_VALUE_OWN_COLOR | CB_VALUE_ARROW;
        return true;
    }
    return false;
}

void print_values(const COLORBAR *bar)
{
    DecimalPoint point;
    for (int i = 0; i < bar->value_count; i++) {
        const double *color = bar->value_entries[i].color;
        printf("%g %g %g %g\n", bar->values[i], color[0], color[1], color[2]);
    }
}

bool run_command(COLORBAR *bar)
{
    const char letter = bar->command[0], *rest = bar->command + 1;
    if (letter == 'v') return color_value(bar, rest);
    if (letter == 'V') return print_values(bar), true;
    const struct {
        char letter;
        double *field;
        int count;
    } commands[] = {{'a', bar->arrow_color, 3},   {'l', bar->line_color, 3},
                    {'L', &bar->line_opacity, 1}, {'m', bar->min_color, 3},
                    {'M', bar->max_color, 3},     {'o', &bar->min_opacity, 1},
                    {'O', &bar->max_opacity, 1},  {'e', &bar->line_start, 1}};
    for (const auto &command : commands)
        if (command.letter == letter) return read_numbers(rest, command.field, command.count);
    return false;
}

} // namespace

int g_colorbar_value_alloc(COLORBAR *bar, int count)
{
    count = std::max(count, 0);
    const int old = bar->value_count;
    if (count == old) return count;
    edit_value(bar, -1); // the items point into the array
    resize_array(bar->values, old, count, 0.0);
    resize_array(bar->value_entries, old, count, new_value);
    bar->value_count = count;
    edit_value(bar, index_of(bar, Marks(bar->values_editor).active()));
    return count;
}

void zl::set_values(COLORBAR *bar, int count, const double *values)
{
    const std::vector<double> given(values, values + (values ? std::max(count, 0) : 0));
    g_colorbar_value_alloc(bar, 0);
    g_colorbar_value_alloc(bar, int(given.size()));
    std::copy(given.begin(), given.end(), bar->values);
    show_values(bar);
}

void zl::show_values(COLORBAR *bar)
{
    if (!bar->values_editor) return;
    const Marks marks(bar->values_editor);
    for (int id : marks.all())
        if (index_of(bar, id) < 0) marks.remove(id);
    for (int i = 0; i < bar->value_count; i++)
        if (int &id = bar->value_entries[i].id; !marks.has(id)) id = no_mark;
    for (int i = 0; i < bar->value_count; i++) {
        int &id = bar->value_entries[i].id;
        if (id == no_mark)
            id = marks.add(bar->values[i], nullptr);
        else if (marks.value(id) != bar->values[i])
            marks.move(id, bar->values[i]);
    }
    edit_value(bar, index_of(bar, marks.active()));
}

void zl::make_values_editor(COLORBAR *bar)
{
    if (!bar->values_editor)
        watch(bar->values_editor, Marks::new_editor("values", bar, "catch-vme-msg"));
}

const char *zl::value_name(const COLORBAR *bar, int index)
{
    return Marks(bar->values_editor).name(bar->value_entries[index].id);
}

// What the ruler of the distinguished values tells the bar.
extern "C" void *colorbar_catch_vme_msg(int code, const int *id)
{
    ZL_RECEIVER(COLORBAR);
    const int index = id ? index_of(self, *id) : -1;
    const Marks marks(self->values_editor);
    if (code == MR_CREATED && id) {
        const int last = g_colorbar_value_alloc(self, self->value_count + 1) - 1;
        self->values[last] = marks.value(*id);
        self->value_entries[last].id = *id;
    } else if (code == MR_ACTIVATED) {
        if (index < 0)
            return self.fail(
                "Colorbar catch-icme-message: inconsistency: requested value not found.");
        edit_value(self, index);
    } else if (code == MR_DEACTIVATED) {
        edit_value(self, -1);
    } else if (code == MR_CHANGED && index >= 0) {
        self->values[index] = marks.value(*id);
    } else if (code == MR_DELETED && index >= 0) {
        remove_value(self, index);
    }
    return self.done();
}
ZL_METHOD(Colorbar, "catch-vme-msg", colorbar_catch_vme_msg, 0);

/// Runs the text in `command`: a letter and its numbers. a, l, m and M set the colour of arrows,
/// lines, minimum and maximum; L, o and O the opacity of lines, minimum and maximum; e the first
/// line. "v value 1 r g b 1" colours a distinguished value, V prints them all.
extern "C" void *colorbar_parse_command()
{
    ZL_RECEIVER(COLORBAR);
    if (!run_command(self)) g_infobox(nullptr, "Error in string");
    refresh(self);
    return self.done();
}
ZL_METHOD(Colorbar, "parse-command", colorbar_parse_command, 0);
