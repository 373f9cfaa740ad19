// The modules of colour bars, and bars in files. No window is open in these tests.
#include <fstream>
#include <rpc/xdr.h>

#include "colorbar/colors.hh"
#include "colorbar/core/bar.hh"
#include "objects.hh"
#include "printed.hh"
#include "widgets/widget_window.hh"

using namespace zl;
using namespace zl::test;

namespace
{

COLORBARMODULE *constant(const Vec3 &color)
{
    COLORBARMODULE *mapping = send(Cbm1c, "new-instance", "constant");
    send(mapping, "set-color", &color.v);
    return mapping;
}

CBMXCI *blue_to_red(CLASS *isa, double end)
{
    CBMXCI *table = send(isa, "new-instance", "table");
    send(table, "add-icolor", "hot", end, &red.v);
    send(table, "add-icolor", "cold", 0.0, &blue.v);
    return table;
}

// Every kind of module, in a partition that gets its bar last.
void fill_with_everything(COLORBAR *bar)
{
    CBMPARTN *inner = send(CbmPartn, "new-instance", "inner");
    send(inner, "add-area", "table", 0.0, blue_to_red(CbmXcin, 1));
    send(inner, "add-area", "green", 0.5, constant(green));
    CBMHSV *hsv = send(CbmHsv, "new-instance", "hsv");
    send(hsv->filter, "set-value-for", 0.5, 0.9, 0.0, 1);
    send(hsv, "apply-filter", 1);
    CBM2CI *blend = send(Cbm2ci, "new-instance", "blend");
    send(blend, "set-max-color", &white.v);
    send(blend, "set-min-opacity", 0.25);
    CBMPART *outer = send(CbmPart, "new-instance", "outer");
    send(outer, "add-area", "inner", 0.0, inner);
    send(outer, "add-area", "hsv", 0.3, hsv);
    send(outer, "add-area", "blend", 0.6, blend);
    send(outer, "add-area", nullptr, 0.8, nullptr);
    send(outer, "set-mode", CBM_REPEAT);
    send(bar, "set-module-inst", outer);
    EXPECT_EQ(inner->areas[1].module->colorbar, bar);
}

bool map_alike(COLORBAR *a, COLORBAR *b)
{
    for (int i = -100; i < 1100; i++) {
        VEC4 first, second;
        g_get_rgba_for_value(a, i / 1000.0, first);
        g_get_rgba_for_value(b, i / 1000.0, second);
        if (!std::ranges::equal(first, second)) return false;
    }
    return true;
}

std::string content_of(const char *path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

} // namespace

TEST(Table, BlendsAndRepeats)
{
    const struct {
        int mode;
        double value, red;
    } cases[] = {{CBM_ONCE, 5, 0.5},    {CBM_ONCE, 12, 1},     {CBM_ONCE, -3, 0},
                 {CBM_ONCE, 10, 1},     {CBM_REPEAT, 12, 0.2}, {CBM_REPEAT, -3, 0.7},
                 {CBM_MIRROR, 12, 0.2}, {CBM_MIRROR, -3, 0.3}};
    Bar bar(-100, 100);
    send(bar, "set-module-inst", blue_to_red(CbmXci, 10));
    for (const auto &row : cases) {
        send(bar->module, "set-mode", row.mode);
        EXPECT_TRUE(same(bar.color(row.value), {row.red, 0, 1 - row.red})) << &row - cases;
    }
    send(bar, "set-module-inst", blue_to_red(CbmXci, 0)); // it has no length
    for (int mode : {CBM_ONCE, CBM_REPEAT, CBM_MIRROR}) {
        send(bar->module, "set-mode", mode);
        EXPECT_TRUE(same(bar.color(0), blue));
    }
    ScratchDirectory directory;
    send(bar->module, "set-mode", 7); // nobody knows it, but it is kept
    ASSERT_TRUE(send(bar, "write-file", "odd.cb") && send(bar, "read-file", "odd.cb"));
    EXPECT_EQ(reinterpret_cast<CBMXCI *>(bar->module)->mode, 7);
}

TEST(Table, TextFiles)
{
    ScratchDirectory directory;
    Bar bar;
    send(bar, "set-module-inst", blue_to_red(CbmXci, 1));
    FILELIST list = {};
    list.result = strcpy(list.choice, "sea.mia");
    EXPECT_FALSE(send(bar->module, "import-ascii", &list));
    EXPECT_TRUE(same(bar.color(1), red));

    std::ofstream("sea.mia") << "# coast\n0.5 1 0 0\n0.25 0 1 0 0.3 sea level\n\n1 1 1 1\n";
    EXPECT_EQ(printed(2, [&] { send(bar->module, "import-ascii", &list); }),
              "cbmxci_import_ascii: syntax error in line 4 of \"sea.mia\".\n");
    send(bar->module, "export-ascii", &list);
    EXPECT_EQ(content_of("sea.mia"), "# multiple interpolation ascii file: values of bar\n"
                                     "# format of lines: value r g b [a [name]]\n"
                                     "0.25   0 1 0 0.3   sea level\n0.5   1 0 0 1   \n");
}

TEST(Hsv, WalksTheColourCircle)
{
    const struct {
        double offset, t;
        Vec3 color;
    } cases[] = {{0, 0, {1, 0, 1}},
                 {0, 1, {1, 0.8167, 0}},
                 {0.25, 0, {0, 0.5, 1}},
                 {-0.25, 0, {1, 0.5, 0}},
                 {0.75, 0, {1, 0.5, 0}}};
    Bar bar;
    send(bar, "set-module", &CbmHsv);
    for (const auto &row : cases) {
        send(bar->module, "set-offset", row.offset);
        EXPECT_TRUE(same(bar.color(row.t), row.color, 1e-4)) << &row - cases;
    }
    send(bar, "set-module", &CbmHsvOld);
    bar->hsv_offset = 0.25;
    EXPECT_TRUE(same(bar.color(0), {0, 0.5, 1}));
}

TEST(Partition, EachAreaHasItsModule)
{
    const struct {
        int mode, orientation;
        double value;
        Vec3 color;
    } cases[] = {{CBM_ONCE, CBM_RIGHT, 0.5, red},         {CBM_ONCE, CBM_RIGHT, 1, green},
                 {CBM_ONCE, CBM_RIGHT, 3, {0.5, 0, 0.5}}, {CBM_ONCE, CBM_RIGHT, 4.5, black},
                 {CBM_REPEAT, CBM_RIGHT, 4.5, red},       {CBM_ONCE, CBM_LEFT, 0.5, green},
                 {CBM_ONCE, CBM_LEFT, 3, black}};
    Bar bar(-10, 10);
    send(bar, "set-module", &CbmPart);
    send(bar->module, "add-area", "end", 4.0, nullptr);
    send(bar->module, "add-area", "red", 0.0, constant(red));
    send(bar->module, "add-area", "table", 2.0, blue_to_red(CbmXcin, 1));
    send(bar->module, "add-area", "green", 1.0, constant(green));
    for (const auto &row : cases) {
        send(bar->module, "set-mode", row.mode);
        send(bar->module, "set-orientation", row.orientation);
        EXPECT_TRUE(same(bar.color(row.value), row.color)) << &row - cases;
    }
    EXPECT_NE(reported([&] { send(bar->module, "add-area", "self", 3.0, bar->module); }), "");
}

TEST(Samples, FitAnyRange)
{
    const struct {
        int key;
        double t;
        Vec3 color;
    } cases[] = {{7, 1, red},
                 {1, 0, {0, 1, 1}},
                 {4, 0.625, {0.5, 1, 0}},
                 {5, 1.0 / 12, {0, 0, 0.75}},
                 {6, 4.5 / 12, {0.3, 1, 0.3}},
                 {6, 1, white},
                 {6, 0, {0, 0, 0.5}},
                 {10, 0.5, {0, 2.0 / 3, 1}}};
    Bar bar(-40, 200);
    for (const auto &row : cases) {
        choose_sample(bar, row.key);
        EXPECT_TRUE(same(bar.color(-40 + 240 * row.t), row.color)) << &row - cases;
    }
}

TEST(Copies, OwnAllTheirModules)
{
    const int splines = count(Spline1d), editors = count(MultiEditor);
    {
        Bar copy, model;
        {
            Bar bar;
            fill_with_everything(bar);
            send(bar, "softcopy", copy.bar);
        }
        fill_with_everything(model);
        EXPECT_TRUE(map_alike(copy, model));
    }
    EXPECT_EQ(count(Cbm1c) + count(CbmXcin) + count(CbmPartn), 0);
    EXPECT_EQ(count(Spline1d), splines);
    EXPECT_EQ(count(MultiEditor), editors);
}

TEST(BarFile, AnotherProcessGetsTheSameBar)
{
    ScratchDirectory directory;
    auto write = [] {
        Bar bar(0, 1);
        fill_with_everything(bar);
        make_values_editor(bar);
        int id;
        send(bar->values_editor, "create-variable", &id);
        send(bar->values_editor, "set-variable-value", id, 0.4);
        send(bar->values_editor, "set-variable-name", id, "coast");
        bar->value_entries[0].opacity = 0.5;
        bar->line_start = 0.3;
        _exit(!send(bar, "write-file", "all.cb"));
    };
    EXPECT_EXIT(write(), testing::ExitedWithCode(0), "");
    Bar bar(5, 6), model;
    fill_with_everything(model);
    ASSERT_TRUE(send(bar, "read-file", "all.cb"));
    EXPECT_TRUE(map_alike(bar, model));
    EXPECT_EQ(bar->line_start, 0.3);
    ASSERT_EQ(bar->value_count, 1);
    EXPECT_EQ(bar->values[0], 0.4);
    EXPECT_EQ(bar->value_entries[0].opacity, 0.5);
    EXPECT_STREQ(value_name(bar, 0), "coast");
    auto *inner =
        reinterpret_cast<CBMPARTN *>(reinterpret_cast<CBMPART *>(bar->module)->areas->module);
    EXPECT_EQ(inner->areas[0].id, inner->left_id);

    send(bar, "write-file", "again.cb");
    EXPECT_EQ(content_of("again.cb"), content_of("all.cb"));
    EXPECT_FALSE(send(bar, "write-file", "no/such/folder.cb"));
}

// A damaged number may still be a number: then the file is read. Otherwise nothing changes.
TEST(BarFile, DamageLeavesTheBarAsItWas)
{
    ScratchDirectory directory;
    Bar source, model;
    fill_with_everything(source);
    send(source, "write-file", "good.cb");
    choose_sample(model, 7);
    const std::string good = content_of("good.cb");
    auto is_read = [&](const std::string &bytes) {
        std::ofstream("bad.cb") << bytes;
        Bar bar;
        choose_sample(bar, 7);
        bool read = false;
        printed(1, [&] { printed(2, [&] { read = bool(send(bar, "read-file", "bad.cb")); }); });
        EXPECT_TRUE(map_alike(bar, model) || read);
        return read;
    };
    std::string other = good;
    other[other.find("brlC")] = 'x';
    EXPECT_FALSE(is_read(other));
    for (size_t length = 0; length < good.size(); length += 52)
        EXPECT_FALSE(is_read(good.substr(0, length))) << length;
    for (size_t at = 0; at < good.size(); at += 12) {
        other = good;
        other[at] = 0x7f;
        is_read(other);
    }
}

TEST(BarFile, ModulesUnderTheirFormerNames)
{
    ScratchDirectory directory;
    Bar source, bar;
    send(source, "set-module-inst", send(class_named("CbmSI"), "new-instance", "old"));
    double bound = 0;
    for (const char *name : {"CbmUni", "CbmIbi", "CbmMipol", "CbmSINO"})
        send(source->module, "add-area", name, bound++ / 8,
             send(class_named(name), "new-instance", name));
    send(source->module, "add-area", "table", 0.5, blue_to_red(class_named("CbmMipolN"), 1));
    send(source->module, "add-area", "end", 1.0, nullptr);
    EXPECT_TRUE(send(source, "write-file", "old.cb") && send(bar, "read-file", "old.cb"));
    EXPECT_TRUE(same(bar.color(0.75), {0.5, 0, 0.5}));
}

// Writes what older programs wrote as a bar. The numbers count up, to show where they arrive.
class OldRecord
{
public:
    OldRecord(XDR *xdrs, int version) : xdrs(xdrs), version(version)
    {
        ints({version, 0});
        name("old");
        version > 2 ? with_module() : before_modules();
    }

private:
    XDR *const xdrs;
    const int version;
    double last = 0;

    void ints(std::initializer_list<int> all)
    {
        for (int each : all) xdr_int(xdrs, &each);
    }
    void reals(int count)
    {
        for (; count > 0; count--) xdr_double(xdrs, &++last);
    }
    void text(const char *words)
    {
        char *copy = const_cast<char *>(words);
        xdr_string(xdrs, &copy, 256);
    }
    void name(const char *words)
    {
        ints({1});
        text(words);
    }
    void scale()
    {
        reals(4);
        ints({3});
        name("%g s");
        reals(version == 4 ? 3 : 0);
        ints({CB_SCALE_MARKS});
    }
    void distinguished_value()
    {
        reals(1);
        if (version == 1) ints({1});
        reals(3);
        ints({version == 1 ? 0 : CB_VALUE_OWN_COLOR});
        if (version == 1) return;
        reals(2);
        name("coast");
    }
    void before_modules()
    {
        reals(5); // place and size
        ints({1, 0});
        reals(4 + 2 + 6 * 3); // lines and hues, range, colours
        ints({1, 1});
        reals(1);
        if (version == 2) {
            reals(1);
            ints({12, CB_VERTICAL, 0, CB_BOX_ON});
            reals(1);
            scale();
        }
        text("%g v");
        distinguished_value();
        reals(4); // an entry of the table
        if (version == 2) name("snow");
    }
    void with_module()
    {
        ints({CB_MODULE_LOCKED});
        reals(5);
        ints({1});
        reals(2 + 2 + 6 * 3);
        ints({12, CB_VERTICAL, CB_BOX_ON, CB_OOR_REPEAT});
        scale();
        ints({5});
        reals(2);
        text("%g v");
        ints({1});
        distinguished_value();
        name("constant RGBA");
        COLORBARMODULE *mapping = constant(green);
        g_xdr_instance(xdrs, &mapping);
        send(mapping, "delete");
    }
};

ZL_CLASS(Colorbaz, Root, INSTANCE);
static int old_version;
extern "C" void *colorbaz_xdr(XDR *xdrs)
{
    Self<INSTANCE> self(on_instance);
    OldRecord(xdrs, old_version);
    return self.done();
}
ZL_METHOD(Colorbaz, "xdr", colorbaz_xdr, 0);

TEST(BarFile, AllOlderVersionsAreRead)
{
    const struct {
        double min, value, scale_step;
        CLASS *module_class;
        const char *notes_end;
    } cases[] = {{10, 31, 0.125, CbmHsv, "color):\n35.000000, 36.000000 37.000000 38.000000\n"},
                 {10, 37, 36, CbmHsv, "color):\nsnow, 43.000000, 44.000000 45.000000 46.000000\n"},
                 {8, 34, 31, Cbm1c, ""},
                 {8, 37, 31, Cbm1c, ""}};
    ScratchDirectory directory;
    for (const auto &row : cases) {
        old_version = int(&row - cases) + 1;
        SCOPED_TRACE(old_version);
        ASSERT_TRUE(write_object("old", send(Colorbaz, "new-instance", "old")));
        std::string bytes = content_of("old");
        bytes[bytes.find("Colorbaz") + 7] = 'r';
        std::ofstream("old") << bytes;
        Bar bar;
        send(bar, "set-module", &CbmHsv);
        bar->max_opacity = 0.5;
        const std::string notes = printed(2, [&] { EXPECT_TRUE(read_object("old", &bar.bar)); });
        EXPECT_TRUE(notes.ends_with(row.notes_end)) << notes;
        EXPECT_EQ(bar->min, row.min);
        EXPECT_EQ(bar->max_color[0], row.min + 2);
        EXPECT_EQ(bar->text_color[2], row.min + 19);
        EXPECT_EQ(bar->max_opacity, 0.5);
        EXPECT_EQ(bar->scale_step, row.scale_step);
        EXPECT_STREQ(bar->value_format, "%g v");
        ASSERT_EQ(bar->value_count, 1);
        EXPECT_EQ(bar->values[0], row.value);
        EXPECT_EQ(bar->value_entries[0].color[2], row.value + 3);
        EXPECT_EQ(bar->value_entries[0].flags, CB_VALUE_OWN_COLOR);
        EXPECT_EQ(bar->module->isa, row.module_class);
        if (old_version == 1) continue;
        EXPECT_EQ(bar->box_mode, CB_BOX_ON);
        EXPECT_STREQ(bar->scale_format, "%g s");
        EXPECT_STREQ(value_name(bar, 0), "coast");
    }
}
