// GraphicRay, the device that describes what is drawn as a scene for the Rayshade ray tracer:
// patches become triangles with a normal at each corner, materials and colours become surfaces.
#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "devices/common/attribute_table.hh"
#include "devices/common/device_state.hh"
#include "devices/common/polygon.hh"
#include "devices/common/transform_matrix.hh"
#include "kernel/files/replace_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/printing.h"

using namespace zl;

ZL_CLASS(GraphicRay, GraphicDevice, GRAPHICDEVICE);

struct RAY_INFO : DeviceMatrices {
    explicit RAY_INFO(const char *name) : file(name) {}

    struct Corner {
        Vec3 position; // to be divided by w
        double w;
        Vec3 normal, color;
        double opacity;

        friend Corner between(const Corner &a, const Corner &b, double t)
        {
            return {zl::between(a.position, b.position, t), std::lerp(a.w, b.w, t),
                    zl::between(a.normal, b.normal, t), zl::between(a.color, b.color, t),
                    std::lerp(a.opacity, b.opacity, t)};
        }
    };
    ReplacedFile file;
    SUPROP_DEV suprop = {};
    SUPROP_DEV written_surface = {}; // which the next triangle would have
    int surface_number = 0;
    int light_model = 1;
    std::vector<Corner> corners;  // of the patch so far
    size_t corners_per_patch = 0; // after so many the next patch begins; 0: any number
    Vec3 normal;                  // 0 while the patch has none
    Vec3 color;
    double opacity = 1;
    bool has_color = false;
    bool lines_reported = false;
    bool is_incomplete = false; // there was no memory for a patch
};

extern "C" {
RAY_INFO *current_info_ray ZL_SYMBOL(current_info_ray); // NULL unless the standard device is one
}

namespace
{

RAY_INFO *info_of(const GRAPHICDEVICE *dev)
{
    return static_cast<RAY_INFO *>(dev->dev_info);
}

void write(FILE *file, const char *word, const Vec3 &v)
{
    fprintf(file, "%s%6.4f %6.4f %6.4f\n", word, v[0], v[1], v[2]);
}

void write_surface(RAY_INFO &info, const SUPROP_DEV &p)
{
    DecimalPoint decimal_point;
    info.written_surface = p;
    fprintf(info.file, "\nsurface S%d\n", ++info.surface_number);
    write(info.file, "ambient ", p.ambient);
    write(info.file, "diffuse ", p.diffuse);
    write(info.file, "specular ", p.specular);
    fprintf(info.file, "specpow %6.4f  reflect %6.4f\ntransp %6.4f\n\n", p.shininess, 0.0,
            1 - p.opacity);
}

// A colour of the patch's own takes the place of the material's. Without light it is seen as it is.
SUPROP_DEV surface_with(const RAY_INFO &info, const Vec3 &color, double opacity)
{
    SUPROP_DEV surface = info.suprop;
    if (!info.has_color) return surface;
    color.copy_to(surface.ambient);
    (info.light_model ? color : Vec3()).copy_to(surface.diffuse);
    if (!info.light_model) Vec3().copy_to(surface.specular);
    surface.opacity = opacity;
    return surface;
}

// The ray tracer cannot cope with corners that coincide, or that are not numbers, and leaves out
// triangles without normals. The corners of small triangles need more digits to be told apart.
void write_triangle(RAY_INFO &info, const std::array<RAY_INFO::Corner, 3> &corners)
{
    double shortest = HUGE_VAL;
    for (int i = 0; i < 3; i++) {
        const double side = length(corners[i].position - corners[(i + 1) % 3].position);
        if (!std::isfinite(side + length(corners[i].normal))) return;
        shortest = std::min(shortest, side);
    }
    if (shortest < 1e-6) return;
    const int digits = shortest < 1e-3 ? 7 : 4;
    const auto &[a, b, c] = corners;
    const SUPROP_DEV surface = surface_with(info, (a.color + b.color + c.color) / 3,
                                            (a.opacity + b.opacity + c.opacity) / 3);
    if (memcmp(&surface, &info.written_surface, sizeof surface)) write_surface(info, surface);
    const Vec3 upright = unit(cross(b.position - a.position, c.position - a.position));
    DecimalPoint decimal_point;
    fprintf(info.file, "triangle S%d\n", info.surface_number);
    for (const RAY_INFO::Corner &corner : corners) {
        const Vec3 &p = corner.position, &n = length(corner.normal) > 0 ? corner.normal : upright;
        fprintf(info.file, "%.*f %.*f %.*f %6.4f %6.4f %6.4f\n", digits, p[0], digits, p[1], digits,
                p[2], n[0], n[1], n[2]);
    }
}

int lose_patch(RAY_INFO &info)
{
    info.corners.clear();
    info.is_incomplete = true;
    return without_memory("GraphicRay");
}

// The view of the file has no perspective. That of a camera is in the places of the corners, once
// what lies too near to it, or behind it, is cut off.
void apply_perspective(std::vector<RAY_INFO::Corner> &corners)
{
    if (std::ranges::all_of(corners, [](const auto &corner) { return corner.w == 1; })) return;
    std::vector<RAY_INFO::Corner> seen(corners.size() * 3 / 2 + 1);
    const auto distance = [](const auto &corner) { return corner.w - corner.position[2]; };
    seen.resize(cut_polygon(corners.data(), int(corners.size()), distance, seen.data()));
    for (RAY_INFO::Corner &corner : seen) corner.position *= 1 / corner.w;
    corners = std::move(seen);
}

int finish_patch(RAY_INFO &info)
{
    try {
        apply_perspective(info.corners);
    } catch (...) {
        return lose_patch(info);
    }
    for (size_t i = 2; i < info.corners.size(); i++)
        write_triangle(info, {info.corners[0], info.corners[i - 1], info.corners[i]});
    info.corners.clear();
    return 0;
}

// Once is enough: a report waits for the user.
int refuse_line()
{
    if (!current_info_ray || std::exchange(current_info_ray->lines_reported, true)) return 0;
    return error("rayshade doesn't accept lines");
}

int set_color(const double *rgb, double opacity)
{
    if (!current_info_ray) return 0;
    current_info_ray->color = rgb;
    current_info_ray->opacity = opacity;
    current_info_ray->has_color = true;
    return 0;
}

int patch_color4(const VEC4 rgba)
{
    return set_color(rgba, rgba[3]);
}

template <size_t corners_per_patch> int begin_patch()
{
    if (!current_info_ray) return 0;
    current_info_ray->corners.clear();
    current_info_ray->corners_per_patch = corners_per_patch;
    return 0;
}

} // namespace

// ---- the operations

extern "C" {

int g_ray_attribute(int mode, int type, void *data)
{
    if (mode == G_MODE_ASK) return type == G_COLOR_ABILITY || type == G_ZBUFF_ABILITY;
    if (!data || !current_info_ray) return 0;
    RAY_INFO &info = *current_info_ray;
    if (type == G_LIGHT_MODEL) plain<&RAY_INFO::light_model>(info, mode, data);
    if (type != G_PATCH_SUPROP) return 0;
    plain<&RAY_INFO::suprop>(info, mode, data);
    if (mode == G_MODE_SET) write_surface(info, info.suprop);
    return 0;
}

int g_ray_transform(int mode, int matrix, void *data)
{
    if (!data) return error("g_ray_transform: nil matrix pointer");
    if (current_info_ray) current_info_ray->transform(__func__, nullptr, mode, matrix, data);
    return 0;
}

int g_ray_move(const VEC3)
{
    return refuse_line();
}
int g_ray_draw(const VEC3)
{
    return refuse_line();
}
int g_ray_begin_patch()
{
    return begin_patch<0>();
}

int g_ray_patch_normal(const VEC3 n)
{
    RAY_INFO *info = current_info_ray;
    if (!info) return 0;
    info->normal = {};
    for (int i = 0; i < 3; i++) info->normal += Vec3(info->inverse[i]) * n[i];
    return 0;
}

int g_ray_end_patch()
{
    RAY_INFO *info = current_info_ray;
    if (!info) return 0;
    const int result = finish_patch(*info);
    info->normal = {};
    info->has_color = false;
    return result;
}

int g_ray_patch_vertex(const VEC3 p)
{
    RAY_INFO *info = current_info_ray;
    if (!info) return 0;
    Vec3 position;
    g_matrix44_mult_vec3_1(position, info->combined, p);
    const double *row = info->combined[3], w = dot(row, p) + row[3];
    try {
        info->corners.push_back({position, w, info->normal, info->color, info->opacity});
    } catch (...) {
        return lose_patch(*info);
    }
    return info->corners.size() == info->corners_per_patch ? finish_patch(*info) : 0;
}

int g_ray_patch_color(const VEC3 rgb)
{
    return set_color(rgb, 1);
}

// What a scene file has no words for.
int g_ray_update()
{
    return 0;
}
int g_ray_clear()
{
    return 0;
}
int g_ray_message(int, void *)
{
    return 0;
}
int g_ray_text(const VEC3, const char *)
{
    return 0;
}
int g_ray_generate_lightsource(int)
{
    return 0;
}
int g_ray_lightsource(int, int, LIGHTSOURCE_DEV *)
{
    return 0;
}
int g_ray_delete_lightsource(int)
{
    return 0;
}

void g_unset_graphic_ray(GRAPHICDEVICE *dev)
{
    if (dev)
        current_info_ray = nullptr;
    else
        error("No GraphicRay device to unset standard device");
}

} // extern "C"

void g_init_ray(RAY_INFO *info)
{
    static_cast<DeviceMatrices &>(*info) = {};
    info->corners.clear();
    info->surface_number = 0;
}

// ---- the class

namespace
{

void fill_operations(GRAPHICDEVICE *dev)
{
    dev->update = g_ray_update;
    dev->clear = g_ray_clear;
    dev->message = g_ray_message;
    dev->attribute = dev->attribute_direct = g_ray_attribute;
    dev->transform = dev->transform_direct = g_ray_transform;
    dev->move = dev->move_direct = g_ray_move;
    dev->draw = dev->draw_direct = g_ray_draw;
    dev->begin_patch = dev->begin_patch_direct = g_ray_begin_patch;
    dev->begin_patch3 = dev->begin_patch3_direct = begin_patch<3>;
    dev->begin_patch4 = dev->begin_patch4_direct = begin_patch<4>;
    dev->patch_color = dev->patch_color_direct = g_ray_patch_color;
    dev->patch_color4 = dev->patch_color4_direct = patch_color4;
    dev->patch_normal = dev->patch_normal_direct = g_ray_patch_normal;
    dev->patch_vertex = dev->patch_vertex_direct = g_ray_patch_vertex;
    dev->end_patch = dev->end_patch_direct = g_ray_end_patch;
    dev->text = dev->text_direct = g_ray_text;
    dev->generate_lightsource = g_ray_generate_lightsource;
    dev->lightsource = g_ray_lightsource;
    dev->delete_lightsource = g_ray_delete_lightsource;
    dev->grid_patch = G_PATCH;
    dev->on_screen = 0;
}

bool finish_file(RAY_INFO &info)
{
    return (!info.is_incomplete && info.file.finish()) ||
           error("rayshade : can't write the scene file");
}

// The ray tracer has no use for an ambient light: its surfaces bring their ambient colour along.
void write_view(FILE *file, const DeviceState &state)
{
    fputs("eyep 0.0 0.0 12.0\nlookp 0.0 0.0 0.0\nup 0.0 1.0 0.0\nfov 10.0\nscreen 768 768\n"
          "background 0.0 0.0 0.0\naperture 0.0\nfocaldist 10.0\nmaxdepth 3\ncutoff 0.001\n",
          file);
    DecimalPoint decimal_point;
    for (int i = 0; i < state.light_count; i++) {
        const LIGHTSOURCE_DEV &light = state.lights[i];
        if (!light.on || light.type <= G_LIGHT_AMBIENT) continue;
        const bool is_far = light.type == G_LIGHT_DIRECTIONAL;
        write(file, "light ", light.color);
        write(file, is_far ? "      directional " : "      point ",
              -Vec3(is_far ? light.direction : light.position));
    }
}

} // namespace

/// A device that writes the file of that name.
extern "C" void *graphicray_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.fail("Cannot create new GRAPHICRAY instance");
    auto *info = new (std::nothrow) RAY_INFO(name ? name : "");
    dev->dev_info = info;
    if (!info || !info->file) {
        const char *why = info ? "Rayshade OUTPUT FILE COULDN'T BE OPENED\n"
                               : "cannot allocate info for ray device";
        send(dev, "delete");
        return self.fail(why);
    }
    fill_operations(dev);
    return self.done(dev);
}
ZL_METHOD(GraphicRay, "new-instance", graphicray_new_instance, 0);

extern "C" void *graphicray_free()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICRAY device to free");
    if (self == standard_graphic_device) graphicdevice_define_stddev(nullptr, nullptr);
    if (RAY_INFO *info = info_of(self)) {
        if (info->file) finish_file(*info);
        delete info;
        self->dev_info = nullptr;
    }
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(GraphicRay, "free", graphicray_free, 0);

extern "C" void *graphicray_set_stddev()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICRAY device to make standard device");
    graphicdevice_define_stddev(self, g_unset_graphic_ray);
    current_info_ray = info_of(self);
    return self.done();
}
ZL_METHOD(GraphicRay, "set-stddev", graphicray_set_stddev, 0);

/// Writes what the receiver displays to the file zolpa.ray, with the lights, the material and the
/// matrices of the standard graphic device. Answers NULL when the file could not be written.
extern "C" void *root_rayshade()
{
    Self<INSTANCE> self(on_both);
    if (!self) return self.fail("rayshade : can't get instance");
    GRAPHICDEVICE *screen = graphic_device();
    if (!screen) return self.done(nullptr);
    GRAPHICDEVICE *ray = send(GraphicRay, "new-instance", "zolpa.ray");
    if (!ray) return self.fail("rayshade : can't open rayshade device");
    DeviceState state = {};
    SUPROP_DEV surface = {};
    state.read_from(screen);
    get(screen, G_PATCH_SUPROP, surface);
    write_view(info_of(ray)->file, state);
    {
        StandardDevice standard(ray);
        set(ray, G_PATCH_SUPROP, surface);
        ray->transform(G_MODE_SET, G_MATRIX_MODEL, state.model);
        ray->transform(G_MODE_SET, G_MATRIX_VIEW, state.view);
        ray->transform(G_MODE_SET, G_MATRIX_PROJECTION, state.projection);
        send(self, "display");
        if (CLASS *colorbars = class_named("Colorbar")) send(colorbars, "display-instances");
    }
    const bool is_written = finish_file(*info_of(ray));
    send(ray, "delete");
    return self.done_if(is_written);
}
ZL_METHOD(Root, "rayshade", root_rayshade, 0);
