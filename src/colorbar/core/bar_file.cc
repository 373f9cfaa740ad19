// Colour bars in object files, and in files of their own ("*.cb"). Version 5 of the record is
// written; all five are read.
#include <cstdio>
#include <cstring>
#include <vector>

#include "colorbar/core/bar.hh"
#include "colorbar/core/coded_text.hh"
#include "colorbar/core/items.hh"
#include "colorbar/core/marks.hh"
#include "kernel/files/object_file.hh"
#include "kernel/files/replace_file.hh"
#include "kernel/memory/optional_text.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "zolpa/widgets/file_list.h"

using namespace zl;

namespace
{

constexpr int newest_version = 5;

// A file is read twice: see read_bar.
bool is_rehearsal;

struct StoredValue {
    double value = 0;
    CB_VALUE entry = new_value;
    OptionalText name;
};

// What a file holds of a bar. It is read aside, and changes the bar only when it is whole. Fields
// that an older version lacks stay as they are in the bar.
class Record
{
public:
    Record(COLORBAR *bar, XDR *xdrs);
    ~Record();
    Record(const Record &) = delete;
    Record &operator=(const Record &) = delete;

    bool code();
    void put_into(COLORBAR *bar);

private:
    XDR *const xdrs;
    const bool reads;
    int version = newest_version;
    COLORBAR fields;
    OptionalText title;
    std::vector<StoredValue> values;
    INSTANCE *attached = nullptr;      // while reading, the record holds a reference to this one,
    COLORBARMODULE *mapping = nullptr; // and to this one

    bool one(int &number) { return xdr_int(xdrs, &number); }
    bool one(unsigned &bits) { return xdr_u_int(xdrs, &bits); }
    bool one(double &number) { return xdr_double(xdrs, &number); }
    bool one(VEC3 &vector) { return g_xdr_vec3(xdrs, vector); }
    bool one(OptionalText &text) { return text.code(xdrs); }
    template <class... Fields> bool all(Fields &...each) { return (one(each) && ...); }
    template <class Field> bool since(int first, Field &field)
    {
        return version < first || one(field);
    }

    bool code_scale();
    bool code_value_format();
    bool code_value(StoredValue &stored);
    bool code_values(int count);
    bool code_module();
    bool code_current();
    bool read_outdated();
    bool read_outdated_table(int count);
};

Record::Record(COLORBAR *bar, XDR *xdrs) : xdrs(xdrs), reads(!xdr::writes(xdrs)), fields(*bar)
{
    if (reads) return;
    title = bar->title;
    attached = bar->attached_instance;
    mapping = bar->module;
    for (int i = 0; i < bar->value_count; i++)
        values.push_back({bar->values[i], bar->value_entries[i], value_name(bar, i)});
}

Record::~Record()
{
    if (reads && attached) send(attached, "delete");
    if (reads && mapping) send(mapping, "delete");
}

bool Record::code_scale()
{
    COLORBAR &f = fields;
    OptionalText pattern = f.scale_format;
    if (!all(f.scale_line_width, f.scale_label_pos, f.scale_start, f.scale_step,
             f.scale_label_distance, pattern))
        return false;
    snprintf(f.scale_format, sizeof f.scale_format, "%s", pattern.text.value_or("").c_str());
    return since(4, f.scale_text_color) && one(f.scale_modes);
}

bool Record::code_value_format()
{
    char buffer[sizeof fields.value_format + 1] = {}, *text = buffer;
    memcpy(buffer, fields.value_format, sizeof fields.value_format - 1);
    if (!xdr_string(xdrs, &text, sizeof fields.value_format)) return false;
    memcpy(fields.value_format, buffer, sizeof fields.value_format - 1);
    return true;
}

bool Record::code_value(StoredValue &stored)
{
    CB_VALUE &entry = stored.entry;
    if (version > 1)
        return all(stored.value, entry.color) && since(5, entry.opacity) &&
               all(entry.flags, entry.arrow_length, entry.label_pos, stored.name);
    int has_color = 0, has_arrow = 0;
    if (!all(stored.value, has_color, entry.color, has_arrow)) return false;
    entry.flags = (has_color ? CB_VALUE_OWN_COLOR : 0) | (has_arrow ? CB_VALUE_ARROW : 0);
    return true;
}

// The array grows with what is really there, whatever the count says.
bool Record::code_values(int count)
{
    for (int i = 0; i < count; i++)
        if (!code_value(reads ? values.emplace_back() : values[i])) return false;
    return count >= 0;
}

bool Record::code_module()
{
    OptionalText kind = fields.descr && !reads ? fields.descr->text : "NULL"; // for people only
    if (!one(kind) || !g_xdr_instance_of(xdrs, &mapping, ColorbarModule)) return false;
    return !mapping || send(mapping->isa, "find-method", "get-descr");
}

bool Record::code_current()
{
    COLORBAR &f = fields;
    int count = int(values.size());
    return all(f.flags, f.position, f.height, f.width, f.display, f.line_start, f.line_distance,
               f.min, f.max, f.max_color) &&
           since(5, f.max_opacity) && one(f.min_color) && since(5, f.min_opacity) &&
           all(f.arrow_color, f.line_color) && since(5, f.line_opacity) &&
           all(f.box_color, f.text_color, f.resolution, f.orientation, f.box_mode) &&
           since(5, f.display_opacity) && one(f.oor_mode) && code_scale() &&
           all(f.texture_resolution, f.hsv_offset, f.hsv_range) && code_value_format() &&
           one(count) && code_values(count) && code_module();
}

// ---- versions 1 and 2, from before there were modules. Their mapping is only printed.

void tell(const std::string &text)
{
    if (!is_rehearsal) fputs(text.c_str(), stderr);
}

bool Record::read_outdated_table(int count)
{
    tell(format("Properties of the multi interpol mode:\nNumber of interpolation values: %d\n"
                "List of Values ((name,) value, color):\n",
                count));
    for (int i = 0; i < count; i++) {
        double value;
        VEC3 color;
        OptionalText name;
        if (!all(value, color) || !since(2, name)) return false;
        if (version == 2) tell(name.text.value_or("") + ", ");
        tell(format("%f, %f %f %f\n", value, color[0], color[1], color[2]));
    }
    return count >= 0;
}

bool Record::read_outdated()
{
    tell("This colorbarfile is out of date.\nBecause of structural changes it is no longer \n"
         "compatible with the colorbar and can't be converted.\n"
         "Noninterpretable values of the file are printed\n"
         "to the console so that you can reenter them:\n\n");
    COLORBAR &f = fields;
    unsigned mode;
    double offset, range, saturation, value, flip_point;
    int value_count, table_count;
    if (!all(f.position, f.height, f.width, f.display, mode, f.line_start, f.line_distance, offset,
             range, f.min, f.max, f.max_color, f.min_color, f.arrow_color, f.line_color,
             f.box_color, f.text_color, value_count, table_count))
        return false;
    tell(format("Properties of the mapping mode:\nHSV offset    : %f\nHSV color     : %f\n", offset,
                range));
    if (!one(saturation)) return false; // in version 1 it means nothing
    if (version == 2) {
        if (!all(value, f.resolution, f.orientation, mode, f.box_mode, flip_point) || !code_scale())
            return false;
        tell(format("HSV mode      : %ui (where  &1 = inverted, &2 = flipping)\n"
                    "HSV saturation: %f\nHSV value     : %f\nHSV flip point: %f\n",
                    mode, saturation, value, flip_point));
    }
    tell("\n");
    return code_value_format() && code_values(value_count) && read_outdated_table(table_count);
}

bool Record::code()
{
    return g_xdr_version(xdrs, &version) && version >= 1 && g_xdr_instance(xdrs, &attached) &&
           one(title) && (version <= 2 ? read_outdated() : code_current());
}

void Record::put_into(COLORBAR *bar)
{
    copy_settings(&fields, bar);
    bar->line_start = fields.line_start;
    bar->scale_label_distance = std::max(bar->scale_label_distance, 1);
    store_optional(bar->title, title.get());
    std::swap(bar->attached_instance, attached);

    std::vector<double> numbers;
    for (const StoredValue &stored : values) {
        numbers.push_back(stored.value);
        if (stored.name.text) make_values_editor(bar);
    }
    set_values(bar, int(numbers.size()), numbers.data());
    for (int i = 0; i < bar->value_count; i++) {
        values[i].entry.id = bar->value_entries[i].id;
        bar->value_entries[i] = values[i].entry;
        Marks(bar->values_editor).rename(values[i].entry.id, values[i].name.get());
    }
    if (version > 2) {
        g_colorbar_moduleinst_remove(bar);
        g_colorbar_moduleinst_set(bar, std::exchange(mapping, nullptr));
    }
    g_colorbar_process_flags(bar);
}

// ---- files of their own

bool complain(const char *text)
{
    if (standard_manager)
        g_infobox("g_xdr_colorbar", text);
    else
        fprintf(stderr, "g_xdr_colorbar: %s\n", text);
    return false;
}

// `bar` holds NULL for a new one.
bool code_file(const char *path, int mode, COLORBAR *&bar)
{
    constexpr unsigned magic = 0x62726C43;
    constexpr char failure[] = "Error reading/writing instance.";
    XDR *file = g_xdr_open_file(path, mode);
    if (!file) return complain(mode & omWrite ? failure : "This is no Colorbar file");
    unsigned found = magic;
    int version = 1;
    const char *problem = nullptr;
    if (!xdr_u_int(file, &found) || found != magic)
        problem = "This is no Colorbar file";
    else if (!g_xdr_version(file, &version))
        problem = "Unsupported version of Colorbar file";
    else if (!g_xdr_instance_of(file, &bar, Colorbar) || !bar)
        problem = failure;
    if (!g_xdr_close_file(file) && !problem) problem = failure;
    return !problem || complain(problem);
}

// Damage may show only behind the record, and reading into a bar gives it up when the file holds
// something else. So the file is read into a new bar first.
bool read_bar(COLORBAR *bar, const char *path, int mode)
{
    COLORBAR *trial = nullptr;
    is_rehearsal = true;
    bool is_sound = code_file(path, mode, trial);
    is_rehearsal = false;
    if (is_sound && !g_has_superclass(bar, trial->isa))
        is_sound = complain("Error reading/writing instance.");
    if (trial) send(trial, "delete");
    if (!is_sound) return false;
    COLORBAR *holder = bar;
    holder->refcount++; // the file may have changed meanwhile
    is_sound = code_file(path, mode, holder) && holder == bar;
    if (holder) send(holder, "delete");
    update(bar->button_group);
    return is_sound;
}

bool transfer(COLORBAR *bar, const char *path, int mode)
{
    if (!path) return false;
    if (mode & omRead) return read_bar(bar, path, mode);
    return replace_file(path, [&](const char *name) { return code_file(name, mode, bar); });
}

} // namespace

extern "C" void *colorbar_xdr(XDR *xdrs)
{
    ZL_RECEIVER(COLORBAR);
    Record record(self, xdrs);
    if (!record.code()) return self.done(nullptr);
    if (!xdr::writes(xdrs)) record.put_into(self);
    return self.done();
}
ZL_METHOD(Colorbar, "xdr", colorbar_xdr, 0);

/// Writes the bar with its modules into a file; NULL when that fails.
extern "C" void *colorbar_write_file(const char *path)
{
    Self<COLORBAR> self(on_instance);
    return self ? self.done_if(transfer(self, path, omWrite)) : self.refuse();
}
ZL_METHOD(Colorbar, "write-file", colorbar_write_file, METHOD_UPDATES);

/// Reads a file of "write-file" into the bar. When that fails the user is told, the bar stays as it
/// was, and the answer is NULL.
extern "C" void *colorbar_read_file(const char *path)
{
    Self<COLORBAR> self(on_instance);
    return self ? self.done_if(transfer(self, path, omRead)) : self.refuse();
}
ZL_METHOD(Colorbar, "read-file", colorbar_read_file, changes);

/// Reads or writes the file that was chosen in the list, and hides that.
extern "C" void *colorbar_readwrite(FILELIST *list)
{
    ZL_RECEIVER(COLORBAR);
    if (!list) return self.done();
    transfer(self, list->result, list->open_mode & (omRead | omWrite | omPacked));
    g_hide_layer(as_item(list));
    return self.done();
}
ZL_METHOD(Colorbar, "readwrite", colorbar_readwrite, changes);
