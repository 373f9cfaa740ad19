// Status and geometry files in both formats, what happens when they are damaged, and foreign
// formats.
#include "devices/common/device_state.hh"
#include "kernel/files/object_file.hh"
#include "kernel/system/text.hh"
#include "menus/menu_desk.hh"
#include "objects.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa.h"

namespace zl::test
{
namespace
{

std::string content_of(const std::string &path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The standard text device during a call.
template <class Call> void with_file(CLASS *isa, const char *path, Call call)
{
    TEXTDEVICE *file = send(isa, "new-instance", path);
    send(file, "set-stddev");
    call(file);
    send(file, "delete");
}

const void *exported;

void *actor_export_grid(const void *format)
{
    Self<ACTOR> self(on_instance);
    exported = format;
    return self.done();
}

class Files : public MenuDesk
{
protected:
    Files() { begin_with(new_chain("AB")); }

    void choose(const std::string &button, const std::string &file)
    {
        confirm(open_list("/main/manag/misc/" + button), file);
        EXPECT_TRUE(order() == "main" || order() == "main infobox") << order();
    }
    void set_line_width(int width) { device->attribute(G_MODE_SET, G_LINE_WIDTH, &width); }
    int line_width() const { return device.attribute<int>(G_LINE_WIDTH); }

    ScratchDirectory directory;
};

TEST_F(Files, ComeBackWholeOrNotAtAll)
{
    set_line_width(5);
    click_at("/main/trans/coordsys/enable");
    choose("write-st", "view.st");
    auto *list = reinterpret_cast<FILELIST *>(open_list("/main/manag/misc/write-gr"));
    list->gz = 1;
    confirm(reinterpret_cast<XLIST *>(list), "two.gr");
    EXPECT_TRUE(content_of("two.gr").starts_with("\x1f\x8b"));
    set_line_width(2);
    click_at("/main/trans/coordsys/enable");

    const std::string status = content_of("view.st"), geometry = content_of("two.gr");
    const struct {
        const char *button;
        std::string content;
        const char *message;
    } failures[] = {{"read-st", "no status at all", "Error opening file."},
                    {"read-st", status.substr(0, 300), "Error reading instance."},
                    {"read-st", status.substr(0, status.size() - 40), "Error in status file"},
                    {"read-st", "ZOLPA 3.14", "Error reading instance."},
                    {"read-gr", status, "Error reading instance"},
                    {"read-gr", geometry.substr(0, geometry.size() - 4), "Error "},
                    {"read-gr", "ZOLPA 3.14", "Error reading instance"}};
    for (const auto &each : failures) {
        std::ofstream("bad") << each.content;
        expect_box(each.message, "No");
        printed(1, [&] { choose(each.button, "bad"); });
        EXPECT_EQ(tree(), "A(a) B(b)");
        EXPECT_EQ(line_width(), 2);
        EXPECT_FALSE(g_default_cs_enable);
    }

    choose("read-st", "view.st");
    choose("read-gr", "two.gr");
    EXPECT_EQ(line_width(), 5);
    EXPECT_TRUE(std::exchange(g_default_cs_enable, 0));
    EXPECT_EQ(tree(), "A(a) B(b) A(a) B(b)");
    EXPECT_EQ(manager->instances->next->object->name, std::string("B"));
    EXPECT_EQ(count(Scene), 4);
}

TEST_F(Files, AFullDiskLeavesTheOldFile)
{
    for (const char *button : {"write-st", "write-gr"}) {
        std::ofstream("old") << "precious";
        expect_box("Really WRITE", "Yes");
        expect_box(button[6] == 's' ? "Error writing" : "error writing", "No");
        {
            FullDisk disk(100);
            choose(button, "old");
        }
        EXPECT_EQ(content_of("old"), "precious");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 1);
    }
}

TEST_F(Files, BinaryRecordsAreStillRead)
{
    FE2D *function = send(Fe2d, "new-instance", "f");
    TRIANG2D *mesh = new_triangle("f");
    send(mesh, "softcopy", function);
    function->dimension_of_value = 2;
    function->f = [](FE2D *, int, const double *at, double *values) {
        values[0] = at[1], values[1] = 7 * at[2];
    };
    TIMESCENE *timed = send(TimeScene, "new-instance", "T");
    timed->dynamic = send(TimeStep, "put", mesh, nullptr, 2.0);
    timed->time = 2;
    timed->next_scene = new_chain("Y");
    SCENE *scene = send(Scene, "new-instance", "X");
    scene->object = (INSTANCE *)function;
    scene->next_scene = (SCENE *)timed;
    scene->matrix[1][3] = 4;
    send(scene, "set-method", "no-disp");
    send(scene, "store-suprop");
    with_file(OutputFile, "old.gr", [&](auto) { EXPECT_TRUE(send(scene, "write")); });
    send(scene, "delete");
    set_line_width(5);
    with_file(OutputFile, "old.st", [&](auto) { EXPECT_TRUE(send(device, "write")); });
    set_line_width(1);

    choose("read-st", "old.st");
    expect_note("Format for status files");
    EXPECT_EQ(line_width(), 5);
    choose("read-gr", "old.gr");
    expect_note("Format for geometry files");
    scene = (SCENE *)manager->current;
    EXPECT_EQ(describe(scene), "X(f) T() Y(y)");
    EXPECT_EQ(scene->matrix[1][3], 4);
    EXPECT_STREQ(g_strip_method(scene->method), "no-disp");
    EXPECT_TRUE(scene->suprop);
    EXPECT_EQ(((TIMESCENE *)scene->next_scene)->time, 2);
    function = (FE2D *)scene->object;
    double values[2];
    function->f(function, 0, Vec3(0.25, 0.25, 0.5), values);
    EXPECT_EQ(values[1], 3.5);

    // Whichever byte is wrong, and wherever the file ends, nothing breaks or is left over.
    const std::string whole = content_of("old.gr");
    const int objects = count(Scene) + count(Triang2d) + count(Fe2d) + count(TimeStep);
    printed(1, [&] {
        for (size_t i = 0; i < 2 * whole.size(); i++) {
            std::string damaged = i < whole.size() ? whole.substr(0, i) : whole;
            if (i >= whole.size()) damaged[i - whole.size()] ^= 0x7f;
            std::ofstream("bad") << damaged;
            with_file(InputFile, "bad", [&](auto) {
                SCENE *read = send(Scene, "read");
                EXPECT_TRUE(!read || i >= whole.size());
                if (read) send(read, "delete");
            });
        }
    });
    EXPECT_EQ(count(Scene) + count(Triang2d) + count(Fe2d) + count(TimeStep), objects);
}

TEST_F(Files, TheFirstVersionsHeldFloats)
{
    with_file(OutputFile, "floats", [](TEXTDEVICE *file) {
        for (const char *text : {"ZOLPA 2.0", "Triang3d"}) file->write_string(text);
        file->write_long(-1);
        file->write_string("corner");
        for (int count : {4, 2, 1, 1, 1, 0}) file->write_int(count);
        for (double x : {0., .5, 0., 0., 0., 0., .25, 0., 0., 0., 0., 2.}) file->write_float(x);
        for (int index : {0, 1, 2, 3, -1, -1, -1, -1}) file->write_int(index);
    });
    with_file(InputFile, "floats", [](auto) {
        TRIANG3D *mesh = send(Triang3d, "read");
        ASSERT_TRUE(mesh);
        EXPECT_EQ(mesh->max_number_of_points, 4);
        EXPECT_DOUBLE_EQ(std::fabs(tr3d_volume(mesh, 0)), 0.25 / 6);
        send(mesh, "delete");
    });
}

// They had one drawing mode instead of two, and no coordinate system.
TEST_F(Files, TheFirstStatusFilesAreStillRead)
{
    set_line_width(5);
    StoredStatus state(device);
    set_line_width(2);
    int version = 1, grid = 1, no_lights = 0;
    LIGHTSOURCE_DEV *lights = nullptr;
    XDR *file = g_xdr_open_file("first.st", omWrite);
    EXPECT_TRUE(file && xdr_int(file, &version) && xdr_int(file, &version) &&
                g_xdr_vec3(file, state.background) && g_xdr_vec3(file, state.line_color) &&
                xdr_int(file, &state.line_width) && xdr_int(file, &state.antialias) &&
                g_xdr_depthcue_type(file, &state.depth_cue) &&
                g_xdr_suprop_dev(file, &state.surface) && g_xdr_vec3(file, state.text_color) &&
                g_xdr_matrix44(file, state.model) && g_xdr_matrix44(file, state.view) &&
                g_xdr_matrix44(file, state.projection) && xdr_int(file, &grid) &&
                xdr_int(file, &no_lights) && g_xdr_array(file, &lights, 0, 0, "LIGHTSOURCE_DEV") &&
                xdr_int(file, &state.light_model) && g_xdr_close_file(file));
    g_default_cs_enable = 1;
    choose("read-st", "first.st");
    EXPECT_EQ(line_width(), 5);
    EXPECT_EQ(device->global_grid_patch, G_GRID);
    EXPECT_TRUE(std::exchange(g_default_cs_enable, 0)); // the axes stay as they were

    std::string content = content_of("first.st");
    content[content.find("GXDR") + 11] = 3;
    std::ofstream("future.st") << content;
    expect_box("Can't read or unsupported version", "No");
    printed(1, [&] { choose("read-st", "future.st"); });
}

TEST_F(Files, AFormatAppearsInTheOpenLayer)
{
    click_at("/main/manag/misc/I-O");
    IMPORT_EXPORT *format = send(Import_Export, "new-instance", "Grid");
    send(format, "set-export", actor, "act");
    EXPECT_TRUE(item_at("/I-O/Grid/export"));
    send(format, "set-extension", "grid");
    send(format, "change-flag", 0, IMPORT_EXPORT_FILE);
    char *path = nullptr;
    act = [&] { send(format, "get-filename", &path); };
    confirm(open_list("/I-O/Grid/export *.grid"), "mine.grid");
    EXPECT_EQ(path, directory.path + "mine.grid");
    g_strfree(path);

    // The method gets the format also when a scene shows the object.
    SCENE *scene = send(Scene, "new-instance", "scene");
    send(scene, "set-object", actor);
    add_method(Actor, "export-grid", actor_export_grid);
    send(format, "set-export", scene, "export-grid");
    send(scene, "delete");
    send(format, "export");
    EXPECT_EQ(exported, format);
    send(Actor, "delete-method", "export-grid");
    send(format, "delete");
    EXPECT_FALSE(item_at("/I-O/Grid"));
    EXPECT_EQ(actor->refcount, 0);
}

} // namespace
} // namespace zl::test
