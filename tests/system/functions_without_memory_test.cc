// Functions that clients call without a message go on without memory: each call is made while one
// of its allocations fails, and then once more.
#include "devices/common/device_state.hh"
#include "geom2d/surfaces.hh"
#include "kernel/memory/heap.hh"
#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "mesh/core/elements.hh"
#include "mesh/reference_mesh.hh"
#include "objects.hh"
#include "projects/tools/images/images.hh"
#include "scratch_directory.hh"
#include "triang/mesh.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

TRIANG2D *square()
{
    static TRIANG2D *mesh = make_square();
    return mesh;
}

GRAPHICDEVICE *paper()
{
    static GRAPHICDEVICE *device = send(GraphicPs, "new-instance", "picture");
    return device;
}

bool writes_image()
{
    IRGB_FILE *image = irgb_open_write("image", 1, 3, 4, 2, 3, "image");
    if (!image) return false;
    const unsigned char values[] = {1, 2, 3, 3};
    bool written = true;
    for (int i = 0; i < 6; i++) written &= irgb_write(image, i / 3, i % 3, values) != 0;
    return irgb_close_write(image) && written;
}

bool reads_image()
{
    IRGB_FILE *image = irgb_open_read("image");
    if (!image) return false;
    unsigned char values[4] = {};
    const bool read = irgb_read(image, 1, 2, values) && values[1] == 2;
    return irgb_close_read(image) && read;
}

// A picture that misses something leaves no file.
bool writes_picture(CLASS *format)
{
    constexpr int width = 4, height = 3;
    const unsigned char pixels[4 * width * height] = {};
    IMGFILE *writer = send(format, "new-instance", "film");
    if (!writer) return false;
    char path[PATH_MAX] = "";
    bool is_whole = send(writer, "open", "film", 1, width, height) && send(writer, "start-image");
    if (is_whole) {
        strcpy(path, writer->file_name);
        is_whole = bool(send(writer, "put-data", pixels, width * height));
        is_whole &= bool(send(writer, "end-image"));
    }
    send(writer, "delete");
    EXPECT_EQ(unlink(path) == 0, is_whole) << path;
    return is_whole;
}

bool writes_film()
{
    return writes_picture(Imgfile_rgb) && writes_picture(Imgfile_tga) &&
           writes_picture(Imgfile_ppm);
}

bool writes_object()
{
    XDR *file = g_xdr_open_file("object", omWrite);
    if (!file) return false;
    void *object = square();
    const bool written = g_xdr_instance(file, &object);
    return g_xdr_close_file(file) && written;
}

bool reads_object()
{
    XDR *file = g_xdr_open_file("object", omRead);
    if (!file) return false;
    INSTANCE *object = nullptr;
    const bool read = g_xdr_instance(file, &object);
    g_xdr_close_file(file);
    if (object) send(object, "delete");
    return read && object;
}

// A picture that misses something must not take the place of the file.
bool prints_frame()
{
    send(paper(), "set-stddev");
    paper()->clear();
    for (int i = 0; i < 300; i++) {
        paper()->begin_patch();
        for (const Vec3 &corner : {Vec3(0, 0, i / 400.0), Vec3(0.5, 0, 0), Vec3(0.5, 0.5, 0)})
            paper()->patch_vertex(corner);
        paper()->end_patch();
    }
    paper()->text(Vec3(0, 0.5, 0), "a text that has a block of its own");
    std::filesystem::remove("picture.ps");
    send(paper(), "set-filename", "picture.ps");
    const bool ended = paper()->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr) >= 0;
    EXPECT_EQ(ended, std::filesystem::exists("picture.ps"));
    return ended;
}

bool writes_scene_file()
{
    const void *written = send(square(), "rayshade");
    return written;
}

bool reads_settings()
{
    g_resourcedev_parse(Colorbar, "/Colorbar");
    return true;
}

bool reads_formula()
{
    static char text[] = "sin(x) * x;";
    FILE *file = fmemopen(text, strlen(text), "r");
    if (!file) return false;
    T_FUN *formula = get_t_fun("x", file);
    fclose(file);
    if (formula) send(formula, "delete");
    return formula;
}

bool clips_surface()
{
    TRIANG2D *copy = send(square(), "hardcopy");
    if (!copy) return false;
    fix_clip_t2(
        copy, [](double x, double, double, void *) { return x - 0.3; }, nullptr);
    const bool is_clipped = copy->number_of_points > square()->number_of_points;
    send(copy, "delete");
    return is_clipped;
}

bool makes_small_objects()
{
    TRIANG2D *icosahedron = get_icosaeder(std::array<double, 4>{0, 0, 0, 1}.data());
    G_LIST *methods = get_method_list(Scene);
    CS_AXIS *axis = g_create_coordaxis();
    if (axis) delete_coordaxis(axis);
    if (methods) send(methods, "delete");
    return icosahedron && methods && axis && g_triang2d_get_size(square()) > 0;
}

bool draws_solids()
{
    Vec3 tip(0.5, 0, 0);
    send(paper(), "set-stddev");
    g_draw_arrow(Vec3(), tip.v, 0.1, 8, 0, 0, nullptr, paper());
    g_draw_tube(square(), 4, g_vec3_assign_triang_node, 6, 0.1);
    const bool ended = paper()->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr) >= 0;
    return ended;
}

bool converts_names()
{
    static int number;
    char name[30], other[30]; // not known yet
    snprintf(name, sizeof name, "first-name-%d", ++number);
    snprintf(other, sizeof other, "second-name-%d", number);
    char *coded = g_convert_method(name);
    const bool is_converted = coded && g_get_string_mhcode(other);
    if (coded) g_strfree(coded);
    return is_converted && _find_method(Root, Root, "find-method");
}

// The report has a text that must be made first.
bool removes_what_is_not_there()
{
    static G_LIST *list = send(G_List, "new-instance", "a list with a name that is rather long");
    return !g_list_remove(list, list);
}

// Sewing takes a point from all triangles, or from none.
bool sews_surface()
{
    static const Geom plane = patch(3, 3);
    const int failing = std::exchange(heap::failing_allocation, 0);
    const Geom surface = send(plane, "hardcopy");
    heap::failing_allocation = failing;

    const int corner = surface.curve(1)->vertex[0];
    bnd_id(surface.curve(3), surface.curve(1), -1);
    const std::span triangles(surface->vertex, surface->number_of_elements);
    const bool is_sewn = !(surface.curve(1)->flags & BND_ACTIVE);
    EXPECT_EQ(is_sewn, std::ranges::none_of(triangles, [=](const auto &triangle) {
                  return corner_with(triangle, corner) >= 0;
              }));
    return is_sewn;
}

// Also through call-backs of the library, which have no guard of their own.
bool walks_through_mesh()
{
    static ReferenceMesh square({.levels = 1});
    static const auto many_components = [](const double *, double, double *values) {
        std::fill_n(values, 50, 1);
    };
    static GENMESH_GENERAL context = {};
    if (!context.f_data) context.f_data = square.add_function("v", 50, many_components);
    static MESH_VECTORS vectors[2];
    void *levels[] = {&vectors[0], &vectors[1]};
    const bool is_traversed =
        g_traverse_mesh2d(square.mesh2d(), &context, MESH_LEAVES, 1, hm2_vec_fct_simpl_projection,
                          hm2_test_if_proceed, nullptr, levels, nullptr, FILL_ALL);

    MM_TRACE_INFO particle = {};
    particle.scheme = G_SCHEME_FIRST;
    particle.span = particle.step_size = 0.1;
    Vec3(0.2, 0.2, 0).copy_to(particle.position);
    Located<HELEMENT2D> at;
    if (at.search(square.mesh, particle.position)) g_element2d_trace(&at.element, &particle);
    at.clear();
    EXPECT_EQ(square.outstanding(), 0);
    return is_traversed && particle.position[0] > 0.2;
}

bool defines_terms()
{
    static DAT *dat = send(Dat, "new-instance", "terms");
    dat_add_usr_func("twice", "MULT(2,x)", dat);
    char command[DAT_TEXT_SIZE] = "ADD(twice,a_long_name_of_a_function)";
    const bool is_replaced = dat_sub_usr_func_in_command(command, dat);
    dat_del_usr_func("twice", dat);
    return is_replaced;
}

constexpr struct {
    const char *name;
    bool (*call)();
} calls[] = {{"image written", writes_image},
             {"image read", reads_image},
             {"film", writes_film},
             {"object written", writes_object},
             {"object read", reads_object},
             {"frame", prints_frame},
             {"scene file", writes_scene_file},
             {"settings", reads_settings},
             {"formula", reads_formula},
             {"clip", clips_surface},
             {"small objects", makes_small_objects},
             {"solids", draws_solids},
             {"names", converts_names},
             {"report", removes_what_is_not_there},
             {"sewn surface", sews_surface},
             {"mesh", walks_through_mesh},
             {"terms", defines_terms}};

} // namespace

TEST(FunctionsWithoutMemory, FailAndWorkAgain)
{
    g_batch_mode = 1;
    const ScratchDirectory scratch;
    g_project_use("images", 1);
    for (const auto &[name, call] : calls) {
        EXPECT_TRUE(call()) << name;
        bool had_enough = false;
        for (int allocation = 1; !had_enough; allocation += 1 + allocation / 10) {
            SCOPED_TRACE(std::string(name) + ", allocation " + std::to_string(allocation));
            heap::failing_allocation = allocation;
            call();
            had_enough = std::exchange(heap::failing_allocation, 0) > 0;
            EXPECT_TRUE(call());
        }
    }
}
