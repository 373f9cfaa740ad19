// Scenes: what they draw and in which state, which messages they pass on, walks through the display
// tree, copies and object files.
#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <numbers>
#include <unistd.h>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"
#include "math/linear/box.hh"
#include "objects.hh"
#include "printed.hh"
#include "scene/tree/scene.hh"
#include "zolpa/math.h"

// An object that draws the unit square, or the line to (1, 0, 0), or nothing at all.
struct TILE {
    INSTANCE_FIELDS
    int asked;
    double time;
    SCENE *root;
};
ZL_CLASS(Tile, TreeObject, TILE);

extern "C" {
void *tile_display()
{
    zl::Self<TILE> self(zl::on_instance);
    GRAPHICDEVICE *device = standard_graphic_device;
    const VEC3 corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    device->begin_patch();
    for (const VEC3 &corner : corners) device->patch_vertex(corner);
    device->end_patch();
    return self.done();
}
void *tile_line_disp()
{
    zl::Self<TILE> self(zl::on_instance);
    const VEC3 from = {0, 0, 0}, to = {1, 0, 0};
    standard_graphic_device->move(from);
    standard_graphic_device->draw(to);
    return self.done();
}
void *tile_broken_disp()
{
    zl::Self<TILE> self(zl::on_instance);
    return self.done(nullptr);
}
void *tile_ask_send()
{
    zl::Self<TILE> self(zl::on_instance);
    self->asked++;
    return self.done(nullptr);
}
// As a long computation does, which shows how far it has come.
void *tile_work_send()
{
    zl::Self<TILE> self(zl::on_instance);
    return self.done(self->root ? zl::send(self->root, "line-disp") : nullptr);
}
void *tile_get_bnd_box(double *x0, double *x1, double *y0, double *y1, double *z0, double *z1)
{
    zl::Self<TILE> self(zl::on_instance);
    for (double *low : {x0, y0, z0}) *low = std::min(*low, -1.0);
    for (double *high : {x1, y1, z1}) *high = std::max(*high, 1.0);
    return self.done();
}
void *tile_get_min_max(double *min, double *max)
{
    zl::Self<TILE> self(zl::on_instance);
    *min = std::min(*min, 2.5);
    *max = std::max(*max, 2.5);
    return self.done();
}
void *tile_get_times(double *first, double *last)
{
    zl::Self<TILE> self(zl::on_instance);
    *first = *last = self->time;
    return self.done();
}
void *tile_set_time(double time)
{
    zl::Self<TILE> self(zl::on_instance);
    self->time = time;
    return self.done();
}
void *tile_is_time_dependent()
{
    zl::Self<TILE> self(zl::on_instance);
    return self->time > 0 ? self.done() : self.done(nullptr);
}
void *tile_add_to_list(const char *line)
{
    zl::Self<TILE> self(zl::on_instance);
    puts(line);
    return self.done();
}
void *tile_xdr(XDR *)
{
    zl::Self<TILE> self(zl::on_instance);
    return self.done();
}
}
ZL_METHOD(Tile, "display", tile_display, 0);
ZL_METHOD(Tile, "line-disp", tile_line_disp, 0);
ZL_METHOD(Tile, "broken-disp", tile_broken_disp, 0);
ZL_METHOD(Tile, "ask-send", tile_ask_send, 0);
ZL_METHOD(Tile, "work-send", tile_work_send, 0);
ZL_METHOD(Tile, "get-bnd-box", tile_get_bnd_box, 0);
ZL_METHOD(Tile, "get-min-max", tile_get_min_max, 0);
ZL_METHOD(Tile, "get-times", tile_get_times, 0);
ZL_METHOD(Tile, "set-time", tile_set_time, 0);
ZL_METHOD(Tile, "is-time-dependent", tile_is_time_dependent, 0);
ZL_METHOD(Tile, "add-to-list", tile_add_to_list, 0);
ZL_METHOD(Tile, "xdr", tile_xdr, 0);

namespace zl::test
{
namespace
{

// A scene with a tile; both belong to the caller.
SCENE *make_scene(const char *name, const char *method = nullptr)
{
    SCENE *scene = send(Scene, "new-instance", name);
    scene->object = send(Tile, "new-instance", "tile");
    send(scene, "set-method", method);
    return scene;
}

void move(SCENE *scene, double x, int flag = G_MATRIX_MODEL)
{
    scene->matrix[0][3] = x;
    scene->matrix_flag = flag;
}

// Two scenes, the second of which is held by the first alone.
class Scenes : public testing::Test
{
protected:
    SCENE *first = make_scene("first"), *second = make_scene("second");
    RecordingDevice device;

    Scenes()
    {
        send(first, "set-next", second);
        second->refcount--;
    }
    ~Scenes() override
    {
        send(first, "delete");
        for (CLASS *isa : {Scene, Chain, Tile, Suprop})
            EXPECT_EQ(isa->first_instance, nullptr) << isa->name;
    }
    TILE *tile(const SCENE *scene) { return reinterpret_cast<TILE *>(scene->object); }
};

TEST_F(Scenes, DrawEachObjectInItsOwnPlaceAndSurface)
{
    VEC3 white = {1, 1, 1};
    device->attribute(G_MODE_SET, G_LINE_COLOR, white);
    move(first, 5);
    send(first, "set-method", "line-disp");
    first->suprop = send(Suprop, "new-instance", "green lines");
    first->suprop->enable = SUPROP_LINE_COLOR;
    first->suprop->line_color[0] = first->suprop->line_color[2] = 0;
    SCENE *inner = second; // whose object is a scene, too
    SCENE *innermost = make_scene("innermost");
    send(inner->object, "delete");
    inner->object = reinterpret_cast<INSTANCE *>(innermost);
    move(inner, 1);
    move(innermost, 2);

    EXPECT_EQ(send(first, "display"), first);
    ASSERT_EQ(device.lines.size(), 1u);
    EXPECT_EQ(device.lines[0].from, Vec3(5, 0, 0));
    EXPECT_EQ(device.lines[0].color, Vec3(0, 1, 0));
    ASSERT_EQ(device.patches.size(), 1u);
    EXPECT_EQ(device.lowest()[0], 3);
    EXPECT_EQ(device.attribute<Vec3>(G_LINE_COLOR), Vec3(1, 1, 1));
    MATRIX44 model;
    device->transform(G_MODE_GET, G_MATRIX_MODEL, model);
    EXPECT_EQ(model[0][3], 0);
    EXPECT_EQ(device.messages, (std::vector{31, 32, 31, 31, 33, 33, 33}));
}

TEST_F(Scenes, DisplayMethods)
{
    struct {
        const char *method;
        size_t patches, lines;
        bool succeeds;
    } cases[] = {{nullptr, 2, 0, true},
                 {"", 2, 0, true},
                 {"line-disp", 1, 1, true},
                 {"no-display", 1, 0, true},
                 {"broken-disp", 0, 0, false}}; // the next scene is not drawn, either
    for (const auto &c : cases) {
        device.forget();
        send(first, "set-method", c.method);
        EXPECT_EQ(bool(send(first, "display")), c.succeeds) << c.method;
        EXPECT_EQ(device.patches.size(), c.patches) << c.method;
        EXPECT_EQ(device.lines.size(), c.lines) << c.method;
        EXPECT_EQ(device.messages.back(), G_SCENE_ENDS);
    }
}

TEST_F(Scenes, PassOnWhatTheyDoNotAnswer)
{
    EXPECT_EQ(send(first, "ask-send"), first);
    EXPECT_EQ(tile(first)->asked, 1);
    EXPECT_EQ(tile(second)->asked, 1);
    send(first, "set-method", "display"); // stands in for other display methods
    EXPECT_EQ(send(first, "line-disp"), first);
    EXPECT_EQ(device.patches.size(), 1u);
    EXPECT_EQ(device.lines.size(), 1u);
    send(first, "set-method", "no-display");
    EXPECT_EQ(send(first, "ask-send"), first);
    EXPECT_EQ(tile(first)->asked, 1);
    EXPECT_EQ(tile(second)->asked, 2);
}

TEST_F(Scenes, AreDrawnWhileTheyPassOnAMessage)
{
    tile(second)->root = first;
    EXPECT_EQ(reported([&] { send(first, "work-send"); }), "");
    EXPECT_EQ(device.lines.size(), 2u);
}

TEST(DisplayMethods, AreKnownByTheirNames)
{
    for (const char *name : {"display", "default", "clip-plane-disp"})
        EXPECT_TRUE(g_is_display_method(name)) << name;
    for (const char *name : {"no-display", "print-value-send", "", "a-disposal"})
        EXPECT_FALSE(g_is_display_method(name)) << name;
    EXPECT_FALSE(g_is_display_method(nullptr));
}

TEST_F(Scenes, HoldTheirParts)
{
    INSTANCE *shared = send(Tile, "new-instance", "shared");
    send(first, "set-object", shared);
    send(first, "set-object", shared); // is held as before
    send(second, "set-object", shared);
    EXPECT_EQ(shared->refcount, 2);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(first, "set-next", shared)); }),
              "scene_set_next: can only set a Scene as next_scene");
    EXPECT_EQ(first->next_scene, second);
    send(first, "set-object", nullptr);
    EXPECT_EQ(shared->refcount, 1);
    send(shared, "delete");
}

TEST(SceneChains, TakeNewObjects)
{
    SCENE *chain = send(Scene, "new-instance", "chain");
    INSTANCE *tiles[4];
    for (INSTANCE *&tile : tiles) tile = send(Tile, "new-instance", "tile");
    chain->matrix[0][3] = 5;
    EXPECT_EQ(send(chain, "insert-object", tiles[0], 0), chain); // fills the empty scene
    SCENE *second = send(chain, "insert-object", tiles[1], 0);
    EXPECT_EQ(second->matrix[0][3], 5);
    SCENE *between = send(chain, "insert-object", tiles[2], 0);
    SCENE *last = send(chain, "insert-object", tiles[3], 1);
    EXPECT_EQ(chain->next_scene, between);
    EXPECT_EQ(between->next_scene, second);
    EXPECT_EQ(second->next_scene, last);

    SCENE *other = send(Scene, "new-instance", "other"), *end = send(Scene, "new-instance", "end");
    send(other, "set-next", end);
    EXPECT_EQ(send(last, "insert-object", other, 0), other); // joins with all that follows it
    EXPECT_EQ(other->next_scene, end);
    SCENE *wrapped = send(chain, "insert-object", other, 0);
    EXPECT_EQ(wrapped->object, reinterpret_cast<INSTANCE *>(other));

    for (INSTANCE *tile : tiles) send(tile, "delete");
    send(other, "delete");
    send(end, "delete");
    send(chain, "delete");
    EXPECT_EQ(Scene->first_instance, nullptr);
    EXPECT_EQ(Tile->first_instance, nullptr);
}

TEST_F(Scenes, ThatContainThemselvesEndTheirWalks)
{
    send(second, "set-next", first);
    EXPECT_EQ(reported([&] { EXPECT_FALSE(send(first, "display")); }), "a scene is part of itself");
    EXPECT_EQ(device.patches.size(), 2u);
    printed(1, [&] {
        send(first, "ask-send");
        EXPECT_EQ(Box(first).max[0], 1);
        EXPECT_FALSE(send(first, "find-object", Suprop));
        EXPECT_FALSE(send(first, "hardcopy"));
    });
    second->next_scene = nullptr;
    first->refcount--;
}

TEST_F(Scenes, AnswerForTheWholeTree)
{
    EXPECT_EQ(send(first, "find-object", Scene), first);
    EXPECT_EQ(send(first, "find-object", Tile), first->object);
    EXPECT_FALSE(send(first, "find-object", Suprop));

    EXPECT_FALSE(send(first, "first-match-in-tree", "is-time-dependent"));
    tile(second)->time = 3;
    EXPECT_EQ(send(first, "first-match-in-tree", "is-time-dependent"), second->object);
    double early = 1, late = 2;
    send(first, "get-times", &early, &late);
    EXPECT_EQ(early, 0);
    EXPECT_EQ(late, 3);
    send(first, "set-time", 7.0);
    EXPECT_EQ(tile(first)->time + tile(second)->time, 14);

    INSTANCE *links[9];
    char marks[9];
    send(first, "follow", links, marks);
    EXPECT_EQ(std::string(marks, 9), "     d n ");
    EXPECT_EQ(links[5], first->object);
    EXPECT_EQ(static_cast<void *>(links[7]), second);
}

TEST_F(Scenes, HaveABoxAroundTheMovedObjects)
{
    MATRIX44 turn;
    double axis_and_angle[] = {0, 0, 1, std::numbers::pi / 4};
    g_build_transform_matrix(G_TRANSFORM_ROTATE, turn, axis_and_angle);
    g_matrix44_assign(turn, first->matrix);
    move(first, 3);
    Box box(first);
    EXPECT_NEAR(box.max[0], 3 + std::sqrt(2), 1e-12);
    EXPECT_NEAR(box.max[1], std::sqrt(2), 1e-12);
    EXPECT_EQ(box.min[0], -1); // of the second one
    move(first, 3, G_MATRIX_PROJECTION);
    EXPECT_EQ(Box(first).max[0], 1);
}

TEST_F(Scenes, TellTheUserTheirRanges)
{
    auto shown = [&](const char *method) { return printed(2, [&] { send(first, method); }); };
    EXPECT_EQ(shown("show-min-max-send"), "minimum/maximum: minimum = 2.5\nmaximum = 2.5\n");
    EXPECT_EQ(shown("show-bnd-box-send"), "bounding box: x: [-1,1]\ny: [-1,1]\nz: [-1,1]\n");
    first->matrix[2][2] = 0;
    first->matrix_flag = G_MATRIX_VIEW;
    send(second, "set-object", nullptr);
    EXPECT_EQ(shown("show-bnd-box-send"), "bounding box: No bounding box found.\n");
}

TEST_F(Scenes, TellAboutThemselves)
{
    send(first, "set-method", "line-disp");
    move(first, 1, G_MATRIX_VIEW);
    const std::string text = printed(1, [&] { send(first, "get-info", first->object); });
    EXPECT_EQ(text.substr(text.find("next scene")), "next scene    : second\n"
                                                    "object type   : Tile\n"
                                                    "object name   : tile\n"
                                                    "matrix type     : view matrix\n"
                                                    "display method: line-disp\n"
                                                    "surface prop  : OFF\n");
}

TEST_F(Scenes, Copies)
{
    send(first, "set-method", "line-disp");
    move(first, 4);
    send(first, "store-suprop");

    SCENE *copy = send(first, "copy");
    EXPECT_STREQ(copy->name, "C: first");
    EXPECT_EQ(copy->object, first->object);
    EXPECT_EQ(copy->suprop, first->suprop);
    EXPECT_EQ(copy->next_scene, second);

    SCENE *whole = send(first, "hardcopy");
    EXPECT_STREQ(whole->name, "H: first");
    EXPECT_STREQ(whole->next_scene->name, "H: second");
    EXPECT_EQ(whole->object->refcount, 0);
    EXPECT_NE(whole->object, first->object);
    EXPECT_NE(whole->suprop, first->suprop);

    move(first, 6);
    EXPECT_EQ(send(first, "softcopy", whole), whole);
    send(copy, "delete");
    for (SCENE *drawn : {first, whole}) {
        device.forget();
        send(drawn, "display");
        ASSERT_EQ(device.lines.size(), 1u);
        EXPECT_EQ(device.lines[0].to, Vec3(7, 0, 0));
        EXPECT_EQ(device.patches.size(), 1u);
    }
    send(whole, "delete");
}

// The object of the target is of another class.
TEST_F(Scenes, SoftcopiesReplaceWhatDoesNotFit)
{
    SCENE *target = send(Scene, "new-instance", "target");
    target->object = send(Suprop, "new-instance", "no tile");
    send(first, "softcopy", target);
    EXPECT_EQ(target->object->isa, Tile);
    send(target, "delete");
}

TEST_F(Scenes, AChainKeepsNoLinksOfAnEarlierState)
{
    CHAIN *state = send(Chain, "new-instance", "state"), *one = send(Chain, "new-instance", "one");
    for (const SCENE *later : {first, static_cast<SCENE *>(nullptr)}) {
        state->next_scene = send(Chain, "new-instance", "earlier");
        EXPECT_TRUE(send(state, "interpol", one, later, 0.0));
        EXPECT_FALSE(state->next_scene);
    }
    send(state, "delete");
    send(one, "delete");
}

TEST_F(Scenes, ComeBackFromObjectFiles)
{
    const std::string path = testing::TempDir() + "scene_" + std::to_string(getpid());
    CHAIN *chain = send(Chain, "new-instance", "chain");
    chain->flags = 1;
    send(chain, "set-next", first);
    send(first, "set-method", "line-disp");
    move(first, 4);
    send(first, "store-suprop");
    first->suprop->enable = SUPROP_ALL;
    first->suprop->point_size = 7;
    send(second, "set-object", first->object);

    EXPECT_TRUE(write_object(path, chain));
    CHAIN *read = nullptr;
    EXPECT_TRUE(read_object(path, &read));
    std::filesystem::remove(path);

    ASSERT_TRUE(read && read->next_scene && read->next_scene->next_scene);
    const SCENE *scene = read->next_scene;
    EXPECT_EQ(read->flags, 1);
    EXPECT_STREQ(scene->name, "first");
    EXPECT_STREQ(g_strip_method(scene->method), "line-disp");
    EXPECT_EQ(scene->matrix[0][3], 4);
    EXPECT_EQ(scene->matrix_flag, G_MATRIX_MODEL);
    EXPECT_EQ(scene->object, scene->next_scene->object);
    EXPECT_EQ(scene->suprop->enable, SUPROP_ALL);
    EXPECT_EQ(scene->suprop->point_size, 7);
    EXPECT_EQ(scene->suprop->grid_patch, G_PATCH);
    send(read, "delete");
    send(chain, "delete");
}

TEST_F(Scenes, FromFilesSendTheirObjectsNothingButDisplayMethods)
{
    const std::string path = testing::TempDir() + "scene_" + std::to_string(getpid());
    const std::pair<const char *, bool> methods[] = {
        {"my-own-look", true}, {"no-display", true},  {"free", false},
        {"^delete", false},    {"@Scene:xdr", false}, {"#\x81\x81\x81look", false}};
    for (const auto &[method, is_read] : methods) {
        g_strfree(first->method);
        first->method = g_strcat(g_convert_method(""), method);
        EXPECT_EQ(write_object(path, first), is_read); // the file has the name all the same
        SCENE *read = nullptr;
        const std::string report =
            reported([&] { EXPECT_EQ(read_object(path, &read), is_read) << method; });
        EXPECT_EQ(read->method != nullptr, is_read)
            << method; // what was made stays with its holder
        EXPECT_EQ(report.empty(), is_read) << report;
        if (read) send(read, "delete");
    }
    std::filesystem::remove(path);
}

} // namespace
} // namespace zl::test
