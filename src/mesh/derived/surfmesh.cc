// SurfMesh: collecting polygons into a surface with shared vertices, drawing it, and keeping it in
// a scene of its own and in object files. Its records are carved from blocks that serve one frame
// after the other.
#include "mesh/derived/surfmesh.hh"

#include <cstdio>
#include <cstdlib>
#include <new>
#include <unordered_map>

#include "devices/common/device_state.hh"
#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/upcast.hh"
#include "scene/tree/scene.hh"

using namespace zl;
using namespace zl::surfmesh;

/// A surface with shared vertices, collected from the polygons of a display.
ZL_CLASS(SurfMesh, TreeObject, SURFMESH);

struct SURFMESH_BLOCK {
    SURFMESH_BLOCK *next = nullptr;
    alignas(double) char data[100000];
};

SURFMESH *surfmesh::current;

namespace
{

// ---- storage

SURFMESH_BLOCK *block; // of the current surface, from which records are carved
size_t used;           // of its bytes

// Makes sure that records of this size fit in: a patch must not be left half made.
void make_room(size_t size)
{
    constexpr long unused = sizeof(SURFMESH_VERTEX); // at the end of a block, at most
    constexpr long usable = sizeof block->data - unused;
    SURFMESH_BLOCK *last = block;
    for (long room = usable - long(used); room < long(size); room += usable, last = last->next)
        if (!last->next) {
            printf("allocate new surfmesh memory block\n");
            last->next = new SURFMESH_BLOCK;
        }
}

// What was collected goes on where it was, also when another surface could not be filled.
class Collecting
{
public:
    Collecting() = default;
    ~Collecting() { std::tie(block, used) = before; }
    Collecting(const Collecting &) = delete;
    Collecting &operator=(const Collecting &) = delete;

private:
    const std::pair<SURFMESH_BLOCK *, size_t> before{block, used};
};

template <class Record> Record *carve()
{
    if (used + sizeof(Record) > sizeof block->data) {
        make_room(sizeof(Record));
        block = block->next;
        used = 0;
    }
    return new (block->data + std::exchange(used, used + sizeof(Record))) Record();
}

// ---- shared vertices

// Finds the vertices of the current surface by their distance along a random direction.
class VertexTable
{
public:
    void clear()
    {
        const auto random = [] { return rand() / 2147483647.0; };
        for (int axis = 0; axis < 3; axis++) direction[axis] = random();
        offset = random() * bucket_count;
        direction *= 1730000 / (length(direction) + 1e-10);
        buckets.assign(bucket_count, nullptr);
    }

    // The vertex at a point, which is made if there is none.
    SURFMESH_VERTEX *at(const Vec3 &point)
    {
        double key = std::abs(dot(direction, point) + offset);
        if (!(key < 1e18)) key = 0;
        const long whole = long(key), bucket = whole % bucket_count;
        SURFMESH_VERTEX *vertex = find(bucket, point);
        // Rounding may have put the same point into the next bucket.
        if (!vertex && key - whole > 0.999) vertex = find((bucket + 1) % bucket_count, point);
        if (!vertex && key - whole < 0.001)
            vertex = find((bucket + bucket_count - 1) % bucket_count, point);
        if (vertex) return vertex;

        vertex = carve<SURFMESH_VERTEX>();
        point.copy_to(vertex->point);
        vertex->next = std::exchange(current->vertices, vertex);
        vertex->next_in_bucket = std::exchange(buckets[bucket], vertex);
        return vertex;
    }

private:
    SURFMESH_VERTEX *find(long bucket, const Vec3 &point) const
    {
        const auto is_near = [](double a, double b) { return (a - b) * (a - b) <= 1e-10; };
        SURFMESH_VERTEX *vertex = buckets[bucket];
        while (vertex && !std::equal(point.v, point.v + 3, vertex->point, is_near))
            vertex = vertex->next_in_bucket;
        return vertex;
    }

    static constexpr long bucket_count = 100000;
    Vec3 direction;
    double offset = 0;
    std::vector<SURFMESH_VERTEX *> buckets;
} table;

void draw(GRAPHICDEVICE *device, std::vector<ShownCorner> &polygon)
{
    if (device->grid_patch == G_GRID) {
        device->move(polygon[0].point);
        for (size_t i = 1; i <= polygon.size(); i++)
            device->draw(polygon[i % polygon.size()].point);
        return;
    }
    device->begin_patch();
    for (ShownCorner &corner : polygon) {
        device->patch_normal(corner.normal);
        device->patch_vertex(corner.point);
    }
    device->end_patch();
}

} // namespace

SURFMESH_CORNER *surfmesh::new_corner(SURFMESH_VERTEX *vertex)
{
    auto *corner = carve<SURFMESH_CORNER>();
    corner->vertex = vertex;
    corner->next_at_vertex = std::exchange(vertex->corners, corner);
    return corner;
}

// Answers its first corner. vertex(i) finds or makes the vertex of each.
template <class Vertex> static SURFMESH_CORNER *new_patch(SURFMESH *surface, int n, Vertex vertex)
{
    make_room(sizeof(SURFMESH_PATCH) + n * (sizeof(SURFMESH_CORNER) + sizeof(SURFMESH_VERTEX)));
    auto *patch = carve<SURFMESH_PATCH>();
    patch->next = std::exchange(surface->patches, patch);
    SURFMESH_CORNER *last = nullptr;
    for (int i = 0; i < n; i++) {
        SURFMESH_CORNER *corner = new_corner(vertex(i));
        corner->previous = last;
        (last ? last->next : patch->corner) = corner;
        last = corner;
    }
    last->next = patch->corner;
    patch->corner->previous = last;
    return patch->corner;
}

int g_InitSurfaceMesh()
try {
    if (!current) watch(current, send(SurfMesh, "new-instance", "isosurface"));
    if (!current) return 0;
    if (!current->blocks) current->blocks = new SURFMESH_BLOCK;
    block = current->blocks;
    used = 0;
    current->vertices = nullptr;
    current->patches = nullptr;
    table.clear();
    return 0;
} catch (...) {
    return without_memory(__func__);
}

SURFMESH_CORNER *g_SurfMeshInsertPatch(VEC3 *points, int n, const VEC3 normal)
try {
    if (!current || n < 1) return nullptr;
    return new_patch(current, n, [&](int i) {
        SURFMESH_VERTEX *vertex = table.at(points[i]);
        (Vec3(vertex->normal) + normal).copy_to(vertex->normal);
        return vertex;
    });
} catch (...) {
    return without_memory(__func__);
}

void *g_MollifyCurrSurfMesh()
{
    if (!current) return nullptr;
    return send(current, "mollify-send");
}

void *g_DisplayCurrSurfMesh()
{
    if (!current) return nullptr;
    return send(current, "display");
}

extern "C" void *surfmesh_free()
{
    ZL_RECEIVER(SURFMESH);
    remove_clip_planes(self);
    while (self->blocks) delete std::exchange(self->blocks, self->blocks->next);
    return self.done(send(self, "^free"));
}
ZL_METHOD(SurfMesh, "free", surfmesh_free, 0);

/// Draws what the clip planes leave of the patches: shaded with the normals of their vertices, or
/// as outlines.
extern "C" void *surfmesh_display()
{
    Self<SURFMESH> self(on_instance);
    if (!self) return self.fail("surfmesh display failed");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    std::vector<ShownCorner> polygon, spare;
    for (const SURFMESH_PATCH *patch = self->patches; patch; patch = patch->next) {
        polygon.clear();
        const SURFMESH_CORNER *corner = patch->corner;
        do {
            polygon.push_back({corner->vertex->point, corner->vertex->normal});
            corner = corner->next;
        } while (corner != patch->corner);
        if (self->post_processing) clip(self, polygon, spare);
        if (!polygon.empty()) draw(device, polygon);
    }
    return self.done();
}
ZL_METHOD(SurfMesh, "display", surfmesh_display, METHOD_UPDATES);

// ---- object files

namespace
{

// A surface as files hold it: patches name their vertices by number.
struct StoredSurface {
    std::vector<ShownCorner> vertices;
    std::vector<std::vector<int>> patches;

    StoredSurface() = default;
    explicit StoredSurface(const SURFMESH *surface)
    {
        std::unordered_map<const SURFMESH_VERTEX *, int> numbers;
        for (const SURFMESH_VERTEX *vertex = surface->vertices; vertex; vertex = vertex->next) {
            numbers[vertex] = int(vertices.size());
            vertices.push_back({vertex->point, vertex->normal});
        }
        for (const SURFMESH_PATCH *patch = surface->patches; patch; patch = patch->next) {
            std::vector<int> &corners = patches.emplace_back();
            const SURFMESH_CORNER *corner = patch->corner;
            do {
                corners.push_back(numbers[corner->vertex]);
                corner = corner->next;
            } while (corner != patch->corner);
        }
    }

    bool code(XDR *xdrs)
    {
        return xdr::code_entries(xdrs, vertices,
                                 [=](ShownCorner &vertex) {
                                     return g_xdr_vec3(xdrs, vertex.point) &&
                                            g_xdr_vec3(xdrs, vertex.normal);
                                 }) &&
               xdr::code_entries(xdrs, patches, [this, xdrs](std::vector<int> &corners) {
                   return xdr::code_entries(xdrs, corners,
                                            [=](int &number) { return xdr_int(xdrs, &number); }) &&
                          !corners.empty() && std::ranges::all_of(corners, [this](int number) {
                              return number >= 0 && size_t(number) < vertices.size();
                          });
               });
    }

    // New entries come to the front of their lists.
    void copy_to(SURFMESH *surface) const
    {
        if (surface == current) watch(current, nullptr); // it is no longer what was collected
        const Collecting goes_on;
        if (!surface->blocks) surface->blocks = new SURFMESH_BLOCK;
        block = surface->blocks;
        used = 0;
        surface->vertices = nullptr;
        surface->patches = nullptr;
        std::vector<SURFMESH_VERTEX *> made(vertices.size());
        for (size_t i = made.size(); i-- > 0;) {
            SURFMESH_VERTEX *vertex = made[i] = carve<SURFMESH_VERTEX>();
            vertices[i].point.copy_to(vertex->point);
            vertices[i].normal.copy_to(vertex->normal);
            vertex->next = std::exchange(surface->vertices, vertex);
        }
        for (size_t p = patches.size(); p-- > 0;)
            new_patch(surface, int(patches[p].size()), [&](int i) { return made[patches[p][i]]; });
    }
};

} // namespace

extern "C" void *surfmesh_xdr(XDR *xdrs)
{
    ZL_RECEIVER(SURFMESH);
    const bool reading = !xdr::writes(xdrs);
    int version = 1;
    StoredSurface stored = reading ? StoredSurface() : StoredSurface(self);
    if (!g_xdr_version(xdrs, &version) || !stored.code(xdrs) || !code_clip_planes(xdrs, self))
        return self.done(nullptr);
    if (reading) stored.copy_to(self);
    return self.done();
}
ZL_METHOD(SurfMesh, "xdr", surfmesh_xdr, changes);

extern "C" void *surfmesh_softcopy(SURFMESH *target)
{
    ZL_RECEIVER(SURFMESH);
    SURFMESH *copy = send(self, "^softcopy", target);
    if (!copy || copy == self) return self.done(copy);
    StoredSurface(self).copy_to(copy);
    copy_clip_planes(self, copy);
    return self.done(copy);
}
ZL_METHOD(SurfMesh, "softcopy", surfmesh_softcopy, METHOD_UPDATES);

/// Smooths the surface that was collected last and keeps it in a new scene "fixed" behind this one.
/// Returns NULL when there is no such surface.
extern "C" void *scene_fix_surfmesh_send()
{
    ZL_RECEIVER(SCENE);
    SURFMESH *surface = current;
    SCENE *fixed = surface ? add_scene_behind(self, "fixed") : nullptr;
    if (!fixed) return self.done(nullptr);
    send(surface, "mollify-send");
    watch(current, nullptr);
    fixed->object = as_instance(surface);
    send(fixed, "set-method", "display");
    tell_tree_changed();
    return self.done();
}
ZL_METHOD(Scene, "fix-surfmesh-send", scene_fix_surfmesh_send, changes);
