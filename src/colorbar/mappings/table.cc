// CbmXci and CbmXcin: colour tables, between whose entries colours are blended. Besides object
// files they are kept in text files with the extension "mia".
#include <fstream>

#include "colorbar/core/coded_text.hh"
#include "colorbar/mappings/sorted.hh"
#include "kernel/files/replace_file.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "math/linear/vec3.hh"

using namespace zl;
using namespace zl::controls;

/// A table of colours, between whose entries colours are blended. It can be kept in a text file.
ZL_CLASS(CbmXci, ColorbarModule, CBMXCI);
/// Like CbmXci, with entries that stand at fractions of the range.
ZL_CLASS(CbmXcin, CbmXci, CBMXCI);

namespace
{

constexpr ICOLOR new_entry = {no_mark, 0, {0, 0, 0}, 1};

// An entry outside a table.
struct Row {
    ICOLOR entry = new_entry;
    OptionalText name;
};

int index_of(const CBMXCI *table, int id)
{
    return index_of_mark(table->icolors, table->icolor_count, id);
}

// Lets the colour selector and the slider edit an entry, or none for -1.
void edit_entry(CBMXCI *table, int index)
{
    static ICOLOR placeholder = new_entry;
    ICOLOR &entry = index < 0 ? placeholder : table->icolors[index];
    rebind(table->color_sel, "set-var", entry.color, index >= 0);
    rebind(table->opacity_slider, "set-variable", &entry.opacity, index >= 0);
}

// The two items point into the array, which a change may move.
template <class Change> void change_entries(CBMXCI *table, Change change)
{
    edit_entry(table, -1);
    change();
    edit_entry(table, index_of(table, Marks(table->editor).active()));
    outdate_bar(table);
}

void add_row(CBMXCI *table, Row row)
{
    row.entry.id = Marks(table->editor).add(row.entry.value, row.name.get());
    insert_sorted(table->icolors, table->icolor_count, row.entry);
}

std::vector<Row> rows_of(const CBMXCI *table)
{
    std::vector<Row> rows;
    for (int i = 0; i < table->icolor_count; i++)
        rows.push_back({table->icolors[i], Marks(table->editor).name(table->icolors[i].id)});
    return rows;
}

void set_rows(CBMXCI *table, const std::vector<Row> &rows)
{
    change_entries(table, [&] {
        const Marks marks(table->editor);
        for (int id : marks.all()) marks.remove(id);
        resize_array(table->icolors, std::exchange(table->icolor_count, 0), 0, new_entry);
        for (const Row &row : rows) add_row(table, row);
    });
}

void set_mode(CBMXCI *table, int mode)
{
    table->mode = mode;
    show_in_row(table->interactives, "mode-group", mode);
    outdate_bar(table);
}

ITEM *table_panel(CBMXCI *table)
{
    return group(
        "interpol multi", nullptr, titled, rest,
        {labelled("mode-group", bfBorder, "mode", "Mode :", mode_choice(table, table->mode)),
         table->editor, outdating(table, table->color_sel),
         file_button("read mia", "*.mia", FILELIST_READ, table, "import-ascii"),
         file_button("write mia", "*.mia", FILELIST_WRITE, table, "export-ascii"),
         edits_opacity(table) ? outdating(table, table->opacity_slider) : nullptr});
}

// ---- the mapping

// Writes so many of red, green, blue and opacity.
template <int first, int count> int map(COLORBARMODULE *mapping, double value, double *out)
{
    const CBMXCI *table = as<CBMXCI>(mapping);
    const int last = table->icolor_count - 1;
    if (last > 0 && !is_known_mode(table->mode)) return 0;
    const ICOLOR *low = last < 0 ? &new_entry : table->icolors, *high = low;
    double t = 0;
    if (last > 0) {
        value = folded(value, table->mode, low->value, low[last].value);
        if (value > low[last].value) {
            high = low += last;
        } else if (value >= low->value) {
            const Interval interval = interval_of(low, last + 1, value);
            low += interval.index;
            high = low + 1;
            t = interval.fraction;
        }
    }
    for (int i = first; i < first + count; i++) {
        const double from = i < 3 ? low->color[i] : low->opacity;
        out[i - first] = from + t * ((i < 3 ? high->color[i] : high->opacity) - from);
    }
    return last >= 0;
}

// ---- text files

// A line is: value, red, green, blue, and if there is an opacity, that and a name.
bool parse_row(const char *line, Row &row)
{
    ICOLOR &entry = row.entry;
    int count = 0;
    for (double *field :
         {&entry.value, entry.color, entry.color + 1, entry.color + 2, &entry.opacity}) {
        char *end;
        const double number = parse_number(line, &end);
        if (end == line || !std::isfinite(number)) break;
        *field = number;
        line = end;
        count++;
    }
    row.name = count == 5 ? line + strspn(line, " \t") : "";
    return count >= 4;
}

// A line with a mistake ends the table.
bool read_rows(const char *path, std::vector<Row> &rows)
{
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); number++) {
        if (line.ends_with('\r')) line.pop_back();
        if (line.starts_with('#')) continue;
        Row row;
        if (!parse_row(line.c_str(), row)) {
            fprintf(stderr, "cbmxci_import_ascii: syntax error in line %d of \"%s\".\n", number,
                    path);
            return !rows.empty();
        }
        rows.push_back(row);
    }
    return file.eof() && !file.bad();
}

bool write_rows(const CBMXCI *table, const char *path)
{
    const COLORBAR *bar = table->colorbar;
    const char *title = !bar ? table->name : g_strempty(bar->title) ? bar->name : bar->title;
    DecimalPoint point;
    std::ofstream file(path);
    file << format("# multiple interpolation ascii file: values of %s\n"
                   "# format of lines: value r g b [a [name]]\n",
                   title);
    for (const auto &[entry, name] : rows_of(table))
        file << format("%g   %g %g %g %g   %s\n", entry.value, entry.color[0], entry.color[1],
                       entry.color[2], entry.opacity, name.text.value_or("").c_str());
    file.close();
    return file.good();
}

} // namespace

ITEM *g_cbmxci_get_interactives(COLORBARMODULE *mapping)
{
    CBMXCI *table = as<CBMXCI>(mapping);
    return panel_of(table, table_panel, {table->editor, table->color_sel, table->opacity_slider});
}

int g_cbmxci_get_color(COLORBARMODULE *mapping, double value, double rgb[3])
{
    return map<0, 3>(mapping, value, rgb);
}

int g_cbmxci_get_opacity(COLORBARMODULE *mapping, double value, double *opacity)
{
    return map<3, 1>(mapping, value, opacity);
}

int g_cbmxci_get_rgba(COLORBARMODULE *mapping, double value, double rgba[4])
{
    return map<0, 4>(mapping, value, rgba);
}

// ---- made and freed

/// Makes an empty table, which gives black.
extern "C" void *cbmxci_new_instance(const char *name)
{
    auto prepare = [](CBMXCI *table) {
        watch(table->editor, Marks::new_editor("interpol values", table, "catch-me-msg"));
        watch(table->color_sel, Reply(color_selector("icolor", nullptr)));
        watch(table->opacity_slider, Reply(slider("opacity", nullptr)));
        edit_entry(table, -1);
    };
    return new_module<CBMXCI>(name, "Cbmxci new-instance: superclass call failed.", prepare);
}
ZL_METHOD(CbmXci, "new-instance", cbmxci_new_instance, 0);

extern "C" void *cbmxci_free()
{
    ZL_RECEIVER(CBMXCI);
    edit_entry(self, -1);
    discard(self->editor);
    discard(self->color_sel);
    discard(self->opacity_slider);
    discard_panel<CBMXCI>(self);
    resize_array(self->icolors, self->icolor_count, 0, new_entry);
    return self.done(send(self, "^free"));
}
ZL_METHOD(CbmXci, "free", cbmxci_free, 0);

extern "C" void *cbmxci_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "interpol multi",
                    {nullptr, nullptr, 0, g_cbmxci_get_interactives, g_cbmxci_get_color,
                     g_cbmxci_get_opacity, g_cbmxci_get_rgba});
}
ZL_METHOD(CbmXci, "get-descr", cbmxci_get_descr, 0);

extern "C" void *cbmxcin_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "interpol multi (normed)",
                    {nullptr, nullptr, CBM_NORMED, g_cbmxci_get_interactives, g_cbmxci_get_color,
                     g_cbmxci_get_opacity, g_cbmxci_get_rgba});
}
ZL_METHOD(CbmXcin, "get-descr", cbmxcin_get_descr, 0);

extern "C" void *cbmxci_softcopy(CBMXCI *target)
{
    return copy_module(target, CbmXci, [](const CBMXCI *from, CBMXCI *to) {
        set_mode(to, from->mode);
        set_rows(to, rows_of(from));
    });
}
ZL_METHOD(CbmXci, "softcopy", cbmxci_softcopy, METHOD_UPDATES);

// ---- changes

/// Says what happens beyond the ends of the table: CBM_ONCE, CBM_REPEAT or CBM_MIRROR.
extern "C" void *cbmxci_set_mode(int mode)
{
    ZL_RECEIVER(CBMXCI);
    set_mode(self, mode);
    return self.done();
}
ZL_METHOD(CbmXci, "set-mode", cbmxci_set_mode, changes);

/// Adds an opaque entry, behind those with the same value.
extern "C" void *cbmxci_add_icolor(const char *name, double value, const VEC3 *color)
{
    ZL_RECEIVER(CBMXCI);
    if (!color || !std::isfinite(value)) return self.fail("cbmxci add-icolor: no color or value");
    Row row = {new_entry, name};
    row.entry.value = value;
    Vec3(*color).copy_to(row.entry.color);
    change_entries(self, [&] { add_row(self, row); });
    return self.done();
}
ZL_METHOD(CbmXci, "add-icolor", cbmxci_add_icolor, changes);

// What the editor tells the table.
extern "C" void *cbmxci_catch_me_msg(int code, const int *message)
{
    ZL_RECEIVER(CBMXCI);
    const int id = message ? *message : no_mark, index = index_of(self, id);
    if (index < 0 && (code == MR_ACTIVATED || code == MR_CHANGED || code == MR_DELETED))
        return self.fail("cbmxci catch-me-message: inconsistency: requested value not found.");
    if (code == MR_ACTIVATED) edit_entry(self, index);
    if (code == MR_DEACTIVATED) edit_entry(self, -1);
    if (code != MR_CREATED && code != MR_CHANGED && code != MR_DELETED) return self.done();
    change_entries(self, [&] {
        ICOLOR entry = index < 0 ? new_entry : take_out(self->icolors, self->icolor_count, index);
        entry.id = id;
        entry.value = Marks(self->editor).value(id);
        if (code != MR_DELETED) insert_sorted(self->icolors, self->icolor_count, entry);
    });
    return self.done();
}
ZL_METHOD(CbmXci, "catch-me-msg", cbmxci_catch_me_msg, 0);

// ---- files

/// Replaces the table by that of the text file chosen in the list. Answers NULL, and keeps the
/// table, when nothing can be read from it.
extern "C" void *cbmxci_import_ascii(FILELIST *list)
{
    ZL_RECEIVER(CBMXCI);
    if (!list) return self.done();
    std::vector<Row> rows;
    const bool failed = list->result && !read_rows(list->result, rows);
    if (list->result && !failed) set_rows(self, rows);
    g_hide_layer(as_item(list));
    return self.done_if(!failed);
}
ZL_METHOD(CbmXci, "import-ascii", cbmxci_import_ascii, changes);

/// Writes the table into the text file chosen in the list; NULL when that fails.
extern "C" void *cbmxci_export_ascii(FILELIST *list)
{
    ZL_RECEIVER(CBMXCI);
    if (!list) return self.done();
    auto write = [&](const char *path) { return write_rows(self, path); };
    const bool failed = list->result && !replace_file(list->result, write);
    if (failed) fprintf(stderr, "cbmxci_export_ascii: can't write \"%s\".\n", list->result);
    g_hide_layer(as_item(list));
    return self.done_if(!failed);
}
ZL_METHOD(CbmXci, "export-ascii", cbmxci_export_ascii, METHOD_UPDATES);

// The mode stands before every entry, also one that nobody knows: the table then has no colours.
// Version 1 has no opacities.
extern "C" void *cbmxci_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBMXCI);
    const bool reads = !xdr::writes(xdrs);
    int version = 2;
    if (!g_xdr_version(xdrs, &version) || !g_xdr_superclass(xdrs, self)) return self.done(nullptr);
    int count = self->icolor_count, mode = self->mode;
    if (!xdr_int(xdrs, &count) || count < 0) return self.done(nullptr);
    std::vector<Row> rows = reads ? std::vector<Row>() : rows_of(self);
    for (int i = 0; i < count; i++) {
        auto &[entry, name] = reads ? rows.emplace_back() : rows[i];
        const bool whole = xdr_int(xdrs, &mode) && xdr_double(xdrs, &entry.value) &&
                           g_xdr_vec3(xdrs, entry.color) &&
                           (version < 2 || xdr_double(xdrs, &entry.opacity));
        if (!whole || !std::isfinite(entry.value)) return self.done(nullptr);
        if (!name.code(xdrs)) return self.fail("Colorbar xdr: reading/writing icolors failed.");
    }
    if (!reads) return self.done();
    set_mode(self, mode);
    set_rows(self, rows);
    return self.done();
}
ZL_METHOD(CbmXci, "xdr", cbmxci_xdr, 0);

extern "C" void *cbmxcin_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBMXCI);
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self));
}
ZL_METHOD(CbmXcin, "xdr", cbmxcin_xdr, 0);

ZL_FORMER_NAME(CbmMipol, cbmmipol, CbmXci, cbmxci, CBMXCI);
ZL_FORMER_NAME(CbmMipolN, cbmmipoln, CbmXcin, cbmxcin, CBMXCI);
