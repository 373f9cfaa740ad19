// Curved boundaries of adaptive triangulations. The code of a boundary edge chooses an entry of the
// mesh's table, whose function is 0 on the curve. New points and smoothed ones are put there.
//
// The tables belong to clients, and several meshes may have the same. So a mesh that needs another
// one gets its own. That stays until the process ends: clients may hand it on.
#include "fe/adapt/boundary_functions.hh"

#include <cmath>
#include <cstddef>
#include <deque>
#include <map>
#include <set>
#include <span>

#include <sys/uio.h>
#include <unistd.h>

#include "fe/adapt/records.hh"
#include "projects/project.hh"
#include "triang/improve/mollify.hh"
#include "zolpa/math/matrices.h"

using namespace zl;
using namespace zl::adapt;
using namespace zl::triang;

// ---- tables

namespace
{

using Table = std::vector<BND_FUNCTION>;

Table table_of(const ADAPT2D *mesh)
{
    return mesh->bnd_function ? Table(mesh->bnd_function,
                                      mesh->bnd_function + std::max(mesh->max_nr_of_bnd_func, 0))
                              : Table();
}

template <class Value> Value *keep(Value value)
{
    static auto &kept = *new std::deque<Value>;
    return &kept.emplace_back(std::move(value));
}

void install(ADAPT2D *mesh, const Table &table)
{
    const Table old = table_of(mesh);
    const size_t size = table.size() * sizeof(BND_FUNCTION);
    if (table.size() == old.size() && (!size || !memcmp(table.data(), old.data(), size))) return;
    mesh->bnd_function = table.empty() ? nullptr : keep(table)->data();
    mesh->nr_of_bnd_func = mesh->max_nr_of_bnd_func = int(table.size());
}

BND_FUNCTION entry_in(const Table &table, int code)
{
    const int entry = entry_of(code);
    return entry < int(table.size()) ? table[entry] : BND_FUNCTION{};
}

struct Parameters {
    alignas(std::max_align_t) char bytes[400] = {};
};

// Clients do not say how many they have. The system copies up to the first page that is not there.
size_t copy_what_is_there(Parameters &copy, const void *from)
{
    const auto address = reinterpret_cast<uintptr_t>(from);
    const size_t page = sysconf(_SC_PAGESIZE);
    const size_t first = std::min(sizeof copy.bytes, page - address % page);
    const iovec to = {copy.bytes, sizeof copy.bytes};
    const iovec parts[] = {{const_cast<void *>(from), first},
                           {reinterpret_cast<void *>(address + first), sizeof copy.bytes - first}};
    return std::max<ssize_t>(process_vm_readv(getpid(), &to, 1, parts, 2, 0), 0);
}

} // namespace

const BND_FUNCTION *g_a2_bnd_function(const ADAPT2D *self, int code)
{
    const int entry = entry_of(code);
    if (code >= 0 || !self->bnd_function || entry >= self->max_nr_of_bnd_func) return nullptr;
    return self->bnd_function[entry].f ? &self->bnd_function[entry] : nullptr;
}

void zl::adapt::set_boundary_function(ADAPT2D *mesh, int code, BND_FUNCTION_F f, void *parameters)
{
    Table table = table_of(mesh);
    const size_t entry = entry_of(code);
    if (table.size() <= entry) {
        if (!f) return;
        table.resize(entry + 1);
    }
    table[entry] = {table[entry].number, f, 0, f ? parameters : nullptr};
    Parameters copy;
    if (f && copy_what_is_there(copy, parameters)) {
        table[entry].size_of_data = sizeof copy.bytes;
        table[entry].data = keep(copy)->bytes;
    }
    install(mesh, table);
}

void zl::adapt::copy_boundary_functions(const ADAPT2D *from, ADAPT2D *copy)
{
    bool lies_there = from->number_of_points == copy->number_of_points;
    for (auto axis : {&ADAPT2D::x, &ADAPT2D::y, &ADAPT2D::z}) {
        const double *here = copy->*axis, *there = from->*axis;
        if (!lies_there || !from->bnd_function || !here || !there) continue;
        const std::span places(there, from->number_of_points);
        const auto [least, most] = std::ranges::minmax(places);
        // A state between two equal ones is the same but for rounding.
        const double near_enough = 1e-9 * std::max(std::abs(least), std::abs(most));
        lies_there =
            std::ranges::equal(places, std::span(here, places.size()),
                               [=](double a, double b) { return std::abs(a - b) <= near_enough; });
    }
    install(copy, lies_there ? table_of(from) : Table());
}

// ---- moving

namespace
{

// A curve that has moved with its mesh.
struct MovedCurve {
    BND_FUNCTION at_home;
    MATRIX44 there, back; // from the place where the function was made, and back to it
};

Vec3 image(const MATRIX44 m, const Vec3 &point)
{
    Vec3 out;
    g_matrix44_mult_vec3_1(out, m, point);
    return out;
}

double ask_at_home(double x, double y, double z, void *data, ADAPT2D *mesh)
{
    const auto *curve = static_cast<const MovedCurve *>(data);
    const Vec3 p = image(curve->back, {x, y, z});
    return curve->at_home.f(p[0], p[1], p[2], curve->at_home.data, mesh);
}

// NULL for one that is where its function was made.
const MovedCurve *moved_curve(const BND_FUNCTION &curve)
{
    return curve.f == ask_at_home ? static_cast<const MovedCurve *>(curve.data) : nullptr;
}

// False when the map flattens space. Its last row is not used.
bool invert_affine(const MATRIX44 m, MATRIX44 inverse)
{
    g_matrix44_set_identity(inverse);
    if (g_matrix44_inv(m, inverse)) return false;
    const Vec3 origin = image(inverse, {m[0][3], m[1][3], m[2][3]});
    for (int i = 0; i < 3; i++) inverse[i][3] = -origin[i];
    return true;
}

BND_FUNCTION moved(const BND_FUNCTION &curve, const MATRIX44 m, const MATRIX44 inverse)
{
    const MovedCurve *before = moved_curve(curve);
    MovedCurve after = before ? *before : MovedCurve{curve, {}, {}};
    if (!before) {
        g_matrix44_set_identity(after.there);
        g_matrix44_set_identity(after.back);
    }
    g_matrix44_mult(after.there, m, after.there);
    g_matrix44_mult(after.back, after.back, inverse);
    return {curve.number, ask_at_home, sizeof after, keep(after)};
}

} // namespace

extern "C" void *adapt2d_follow_map(const MATRIX44 m)
{
    ZL_RECEIVER(ADAPT2D);
    if (!send(self, "^follow-map", m)) return self.done(nullptr);
    MATRIX44 affine, inverse;
    g_matrix44_set_identity(affine);
    std::copy_n(m[0], 12, affine[0]);
    const bool is_invertible = invert_affine(affine, inverse);
    Table table = table_of(self);
    for (BND_FUNCTION &curve : table)
        if (curve.f) curve = is_invertible ? moved(curve, affine, inverse) : BND_FUNCTION{};
    install(self, table);
    return self.done();
}
ZL_METHOD(Adapt2d, "follow-map", adapt2d_follow_map, 0);

// ---- merging

namespace
{

bool is_same(const BND_FUNCTION &a, const BND_FUNCTION &b)
{
    return a.f == b.f && (!a.f || a.data == b.data);
}

// The triangles from `first` on come from the other mesh. Their edges keep their codes, unless
// these mean something else here: then they get one that is free.
class JointTable
{
public:
    JointTable(const ADAPT2D *mesh, const ADAPT2D *other, int first)
        : own(table_of(mesh)), theirs(table_of(other)), joint(own)
    {
        if (is_empty()) return;
        for_each_code(mesh, 0, first, [&](int code) { used_here.insert(entry_of(code)); });
        for_each_code(mesh, first, mesh->number_of_elements,
                      [&](int code) { used_there.insert(entry_of(code)); });
    }

    void install_in(ADAPT2D *mesh, int first)
    {
        if (is_empty()) return;
        std::map<int, int> codes;
        for_each_code(mesh, first, mesh->number_of_elements, [&](int &code) {
            const auto [place, is_new] = codes.try_emplace(code);
            if (is_new) place->second = joint_code(code);
            code = place->second;
        });
        install(mesh, joint);
    }

private:
    bool is_empty() const { return own.empty() && theirs.empty(); }

    template <class Mesh> static void for_each_code(Mesh *mesh, int from, int to, auto action)
    {
        for (int e = from; mesh->neighbour && e < to; e++)
            for (auto &across : mesh->neighbour[e])
                if (across < 0) action(across);
    }

    bool is_free_here(int entry) const
    {
        return !used_here.contains(entry) && !entry_in(own, -entry).f;
    }

    int joint_code(int code)
    {
        const BND_FUNCTION curve = entry_in(theirs, code);
        int entry = entry_of(code);
        if (!is_free_here(entry) && !is_same(entry_in(own, code), curve)) {
            entry = 2; // 1 is the plain border
            while (!is_free_here(entry) || !used_there.insert(entry).second) entry++;
        }
        if (curve.f) {
            if (joint.size() <= size_t(entry)) joint.resize(entry + 1);
            joint[entry] = curve;
        }
        return code + entry_of(code) - entry;
    }

    const Table own, theirs;
    Table joint;
    std::set<int> used_here, used_there;
};

} // namespace

extern "C" void *adapt2d_follow_merge(const TRIANG2D *mesh, int points, int elements)
{
    ZL_RECEIVER(ADAPT2D);
    if (!send(self, "^follow-merge", mesh, points, elements)) return self.done(nullptr);
    static const ADAPT2D plain = {}; // what another triangulation has of an adaptive one
    const ADAPT2D *other =
        g_has_superclass(mesh, Adapt2d) ? reinterpret_cast<const ADAPT2D *>(mesh) : &plain;
    if (!copy_records<ADAPT2D>(other, self, elements))
        return self.fail("merge : can't allocate memory for the refine records");
    JointTable(self, other, elements).install_in(self, elements);
    return self.done();
}
ZL_METHOD(Adapt2d, "follow-merge", adapt2d_follow_merge, 0);

// ---- points of the boundary

namespace
{

double value_at(ADAPT2D *mesh, const BND_FUNCTION &curve, int point)
{
    const Vec3 p = point_at(mesh, point);
    return std::abs(curve.f(p[0], p[1], p[2], curve.data, mesh));
}

void send_fit_boundary(ADAPT2D *mesh, const BND_FUNCTION &curve, int from, int to, int moved)
{
    // "fit-boundary" does not know of the function's last argument.
    const struct Bound {
        const BND_FUNCTION &curve;
        ADAPT2D *mesh;
    } bound = {curve, mesh};
    auto *f = +[](double x, double y, double z, const Bound *bound) {
        return bound->curve.f(x, y, z, bound->curve.data, bound->mesh);
    };
    send(mesh, "fit-boundary", f, &bound, from, to, moved);
}

// "fit-boundary" looks for the curve in the plane of x and y. The mesh may have left that since the
// function was made, so the points go back there for a moment.
void fit_at_home(ADAPT2D *mesh, const MovedCurve &curve, int from, int to, int moved)
{
    std::map<int, Vec3> places;
    for (int point : {from, to, moved}) places[point] = point_at(mesh, point);
    for (const auto &[point, place] : places) put_point(mesh, point, image(curve.back, place));
    send_fit_boundary(mesh, curve.at_home, from, to, moved);
    places[moved] = image(curve.there, point_at(mesh, moved));
    for (const auto &[point, place] : places) put_point(mesh, point, place);
}

// A point for which no zero was found, or only one beyond its edge, stays where it is, and the
// answer is false.
bool fit_to_curve(ADAPT2D *mesh, const BND_FUNCTION &curve, int from, int to, int moved)
{
    const Vec3 start = point_at(mesh, moved);
    const double edge = length(point_at(mesh, to) - point_at(mesh, from));
    const double off = value_at(mesh, curve, moved);
    if (const MovedCurve *elsewhere = moved_curve(curve))
        fit_at_home(mesh, *elsewhere, from, to, moved);
    else
        send_fit_boundary(mesh, curve, from, to, moved);
    const bool found = value_at(mesh, curve, moved) <= 1e-6 * std::max(off, 1.0) &&
                       length(point_at(mesh, moved) - start) <= edge;
    if (!found) put_point(mesh, moved, start);
    return found;
}

} // namespace

/// Moves the end of each boundary edge that is farther off the zeros of its boundary function onto
/// them.
extern "C" void *adapt2d_fit_bndfunctions_send()
{
    Self<ADAPT2D> self(on_instance);
    if (!self) return self.fail("fit-bndfunctions : failed");
    if (!self->bnd_function || !self->neighbour) return self.done();
    if (!has_sound_corners<ADAPT2D>(self)) return self.done(nullptr);
    for (int e = 0; e < self->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const BND_FUNCTION *curve = g_a2_bnd_function(self, self->neighbour[e][k]);
            if (!curve) continue;
            const int p = self->vertex[e][next(k)], q = self->vertex[e][previous(k)];
            const double p_off = value_at(self, *curve, p), q_off = value_at(self, *curve, q);
            if (p_off != 0 || q_off != 0) fit_to_curve(self, *curve, p, q, p_off > q_off ? p : q);
        }
    return self.done();
}
ZL_METHOD(Adapt2d, "fit-bndfunctions-send", adapt2d_fit_bndfunctions_send, changes);

/// As for Triang2d. New points of the boundary are moved onto the zeros of its functions.
extern "C" void *adapt2d_refine4_send()
{
    ZL_RECEIVER(ADAPT2D);
    return self.done_if(send(self, "^refine4-send") && send(self, "fit-bndfunctions-send"));
}
ZL_METHOD(Adapt2d, "refine4-send", adapt2d_refine4_send, changes);

/// Moves each inner point to the mean of its neighbours, once. Points within a curved part of the
/// boundary move, too, and are put back onto their curve. Then the mesh is displayed.
extern "C" void *adapt2d_mollify_send()
{
    Self<ADAPT2D> self(on_instance);
    if (!self) return self.fail("mollify_send : can't manage classes");
    auto *mesh = reinterpret_cast<TRIANG2D *>(static_cast<ADAPT2D *>(self));
    auto slide = [&](int point, const Star &star) {
        const Star::Member first = star.members.front(), last = star.members.back();
        const int code = mesh->neighbour[first.element][first.entry()];
        const BND_FUNCTION *curve = g_a2_bnd_function(self, code);
        if (!curve || code == -1 || code != mesh->neighbour[last.element][last.exit]) return;
        const Vec3 before = point_at(mesh, point);
        move_to_mean(mesh, point, star);
        if (!fit_to_curve(self, *curve, mesh->vertex[first.element][first.exit],
                          mesh->vertex[last.element][last.entry()], point))
            put_point(mesh, point, before);
    };
    if (!mollify(mesh, slide)) return self.done(nullptr);
    send(self, "display");
    return self.done();
}
ZL_PROJECT_METHOD("grid-edit", Adapt2d, "mollify-send", adapt2d_mollify_send, changes);
