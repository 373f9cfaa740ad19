// Cloud, points without any connection that are shown as small balls, and Parcloud, which also
// knows their time.
#include <rpc/xdr.h>

#include "devices/common/device_state.hh"
#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/info.hh"
#include "kernel/objects/refer.hh"
#include "scene/tracks/cloud.hh"
#include "scene/tracks/polyline.hh"
#include "scene/tree/scene.hh"
#include "triang/storage/storage.hh"
#include "widgets/display_panel.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::tracks;

/// Points without any connection, shown as small balls.
ZL_CLASS(Cloud, TreeObject, CLOUD);
/// A cloud that knows the time to which its points belong.
ZL_CLASS(Parcloud, Cloud, PARCLOUD);

namespace
{

std::span<VEC3> points_of(const CLOUD *cloud)
{
    return {cloud->position, size_t(cloud->number_of_points)};
}

bool has_positions(const CLOUD *cloud, Place where = Place::here())
{
    return !cloud->number_of_points || cloud->position || error("missing positions", where);
}

// The points that it had are lost unless the number stays.
bool resize(CLOUD *cloud, int number)
{
    if ((number != cloud->number_of_points || !cloud->position) &&
        !triang::resize_array(cloud->position, 0, cloud->number_of_points, number))
        return false;
    cloud->number_of_points = number;
    return true;
}

void *convert(const char *no_receiver)
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail(no_receiver);
    return self.done(new_cloud(Cloud, self));
}

void draw_ball(GRAPHICDEVICE *dev, const Vec3 &centre, double radius)
{
    constexpr double a = 0.707, b = 0.577;
    // clang-format off
    static constexpr Vec3 normals[] = {
        {-a, -a, 0}, {a, -a, 0}, {a, a, 0}, {-a, a, 0}, {0, 0, -1}, {0, 0, 1}, {b, -b, b}, {0, -1, 0},
        {-b, -b, b}, {b, b, b}, {1, 0, 0}, {-b, b, b}, {0, 1, 0}, {-1, 0, 0}, {b, -b, -b},
        {-b, -b, -b}, {b, b, -b}, {-b, b, -b}};
    static constexpr INT3 triangles[] = {
        {6, 7, 8}, {9, 10, 6}, {11, 12, 9}, {8, 13, 11}, {14, 15, 7}, {16, 14, 10}, {17, 16, 12},
        {15, 17, 13}, {0, 8, 7}, {1, 6, 10}, {2, 9, 12}, {3, 11, 13}, {0, 7, 15}, {1, 10, 14},
        {2, 12, 16}, {3, 13, 17}, {5, 6, 8}, {5, 9, 6}, {5, 11, 9}, {5, 8, 11}, {1, 14, 7},
        {2, 16, 10}, {3, 17, 12}, {0, 15, 13}, {1, 7, 6}, {2, 10, 9}, {3, 12, 11}, {0, 13, 8},
        {4, 15, 14}, {4, 14, 16}, {4, 16, 17}, {4, 17, 15}};
    // clang-format on
    if (dev->grid_patch != G_PATCH) {
        for (const Vec3 &arm : {Vec3(radius, 0, 0), Vec3(0, radius, 0), Vec3(0, 0, radius)}) {
            dev->move(centre + arm);
            dev->draw(centre - arm);
        }
        return;
    }
    for (const INT3 &triangle : triangles) {
        dev->begin_patch();
        for (int corner : {triangle[0], triangle[2], triangle[1]}) { // anticlockwise
            dev->patch_normal(normals[corner]);
            dev->patch_vertex(centre + normals[corner] * radius);
        }
        dev->end_patch();
    }
}

} // namespace

CLOUD *zl::tracks::new_cloud(CLASS *isa, const TRIANG1D *points)
{
    if (!triang::has_places(points)) return nullptr;
    CLOUD *cloud = send(isa, "new-instance", "copy");
    if (cloud && !resize(cloud, points->number_of_points)) return send(cloud, "delete"), nullptr;
    for (int i = 0; cloud && i < points->number_of_points; i++)
        point_of(points, i).copy_to(cloud->position[i]);
    return cloud;
}

extern "C" void *cloud_free()
{
    ZL_RECEIVER(CLOUD);
    resize(self, 0);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Cloud, "free", cloud_free, 0);

/// Draws a ball round each point in patch mode, and else a cross. Returns NULL without points.
extern "C" void *cloud_display()
{
    Self<CLOUD> self(on_instance);
    if (!self) return self.fail("display : can't manage classes");
    GRAPHICDEVICE *dev = self->number_of_points > 0 ? graphic_device() : nullptr;
    if (!dev || !has_positions(self)) return self.done(nullptr);
    static double delta = 0.02;
    show_panel(cloud_display, [] {
        return Panel{send(Ruler, "new-instance", &delta, "cloud ball radius", dfDouble)};
    });
    for (const VEC3 &point : points_of(self)) draw_ball(dev, point, delta);
    return self.done();
}
ZL_METHOD(Cloud, "display", cloud_display, METHOD_UPDATES);

/// Applies an affine map to the points. The last row of the matrix is not used.
extern "C" void *cloud_matrix_mult(MATRIX44 matrix)
{
    Self<CLOUD> self(on_instance);
    if (!self) return self.fail("triang1d_matrix_mult: can 't manage class");
    if (!has_positions(self)) return self.done(nullptr);
    for (VEC3 &point : points_of(self)) g_matrix44_mult_vec3_1(point, matrix, Vec3(point));
    return self.done();
}
ZL_METHOD(Cloud, "matrix-mult", cloud_matrix_mult, changes);

/// Becomes (1 - factor) * pre + factor * post, or a copy of pre when post is NULL.
extern "C" void *cloud_interpol(const CLOUD *pre, const CLOUD *post, double factor)
{
    ZL_RECEIVER(CLOUD);
    if (!g_has_superclass(pre, Cloud) ||
        (post &&
         (!g_has_superclass(post, Cloud) || post->number_of_points != pre->number_of_points)))
        return self.fail("interpol : different number_of_points in cloud");
    if (!has_positions(pre) || (post && !has_positions(post))) return self.done(nullptr);
    if (!resize(self, pre->number_of_points)) return self.done(nullptr);
    const bool is_copy = !post || std::abs(factor) < 1e-10;
    for (int i = 0; i < pre->number_of_points; i++)
        (is_copy ? Vec3(pre->position[i]) : blend(pre->position[i], post->position[i], factor))
            .copy_to(self->position[i]);
    return self.done();
}
ZL_METHOD(Cloud, "interpol", cloud_interpol, changes);

/// Copies the points into `target`, or for NULL into a new cloud that the caller owns.
extern "C" void *cloud_softcopy(CLOUD *target)
{
    ZL_RECEIVER(CLOUD);
    CLOUD *copy = send(self, "^softcopy", target);
    if (!g_has_superclass(copy, Cloud) || !send(copy, "interpol", self, nullptr, 0.0))
        return self.done(nullptr);
    if (g_has_superclass(self, Parcloud) && g_has_superclass(copy, Parcloud))
        reinterpret_cast<PARCLOUD *>(copy)->parameter =
            reinterpret_cast<PARCLOUD *>(&*self)->parameter;
    return self.done(copy);
}
ZL_METHOD(Cloud, "softcopy", cloud_softcopy, METHOD_UPDATES);

extern "C" void *cloud_xdr(XDR *xdrs)
{
    Self<CLOUD> self(on_instance);
    if (!self) return g_errorbox("", "cloud", __LINE__, "cl"), self.done(nullptr);
    int version = 1, number = self->number_of_points;
    if (!g_xdr_version(xdrs, &version) || !xdr_int(xdrs, &number) || number < 0)
        return self.done(nullptr);
    if (number != self->number_of_points) resize(self, 0);
    self->number_of_points = number;
    if (triang::code_array(xdrs, self->position, number, number, "VEC3") &&
        (self->position || !number))
        return self.done();
    if (!xdr::writes(xdrs)) resize(self, 0);
    return self.done(nullptr);
}
ZL_METHOD(Cloud, "xdr", cloud_xdr, changes);

extern "C" void *parcloud_xdr(XDR *xdrs)
{
    Self<PARCLOUD> self(on_instance);
    if (!self) return g_errorbox("", "cloud", __LINE__, "self"), self.done(nullptr);
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                        xdr_double(xdrs, &self->parameter));
}
ZL_METHOD(Parcloud, "xdr", parcloud_xdr, changes);

/// Adds the number of points to `list`, an object that answers "add-to-list".
extern "C" void *cloud_get_info(INSTANCE *list)
{
    ZL_RECEIVER(CLOUD);
    send(self, "^get-info", list);
    InfoLines{list}(format("num of points       : %d", self->number_of_points));
    return self.done();
}
ZL_METHOD(Cloud, "get-info", cloud_get_info, METHOD_UPDATES);

/// Adds the number and the time of the points to `list`.
extern "C" void *parcloud_get_info(INSTANCE *list)
{
    ZL_RECEIVER(PARCLOUD);
    send(self, "^get-info", list);
    InfoLines{list}(format("parametre       : %lf", self->parameter));
    return self.done();
}
ZL_METHOD(Parcloud, "get-info", parcloud_get_info, METHOD_UPDATES);

/// Returns a new Cloud of the points.
extern "C" void *triang1d_2cloud()
{
    return convert("2cloud: error");
}
ZL_METHOD(Triang1d, "2cloud", triang1d_2cloud, METHOD_UPDATES);

/// Returns a new Cloud of the points.
extern "C" void *triang2d_2cloud()
{
    return convert("2cloud: error ");
}
ZL_METHOD(Triang2d, "2cloud", triang2d_2cloud, METHOD_UPDATES);

/// Replaces the scene's polygon or triangulation by the cloud of its points.
extern "C" void *scene_2cloud_send()
{
    Self<SCENE> self(on_instance);
    if (!self) return self.fail("2cloud-send: error ");
    INSTANCE *cloud = nullptr;
    if (self->object && send(self->object, "find-method", "2cloud"))
        cloud = send(self->object, "2cloud");
    if (!cloud) return self.fail("2cloud-send: no cloud generated ");
    refer(self->object, cloud);
    send(cloud, "delete");
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Scene, "2cloud-send", scene_2cloud_send, changes);
