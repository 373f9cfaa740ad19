// Which elements of a mesh are neighbours. Two elements are, when they share a side: the edge of a
// triangle, or the face of a tetrahedron.
//
// The sides of all elements are dealt out to small groups, by a hash of their points, and within a
// group equal sides are found with a table that stays in the processor's cache. So the time for an
// element does not grow with the mesh, however its points and elements are numbered.
#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <sys/mman.h>
#include <vector>

#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// Where more than two elements share a side, each of them gets one of the others.
enum class Prefer { lowest, highest };

template <size_t length> struct Side {
    std::array<int, length> points; // in increasing order
    int element;
    int corner; // the one that the side does not touch

    // A collapsed element may have sides that are none.
    bool is_degenerate() const
    {
        for (size_t i = 1; i < length; i++)
            if (points[i - 1] == points[i]) return true;
        return false;
    }
    uint64_t hash() const
    {
        uint64_t hash = 0;
        for (int point : points) {
            hash = (hash + point) * 0x9E3779B97F4A7C15u;
            hash ^= hash >> 32;
        }
        return hash;
    }
};

// Faster than the comparison of the arrays, which is a call.
template <size_t length>
bool equal(const std::array<int, length> &a, const std::array<int, length> &b)
{
    int difference = 0;
    for (size_t i = 0; i < length; i++) difference |= a[i] ^ b[i];
    return !difference;
}

inline Side<2> side_of(const INT3 &vertex, int element, int k)
{
    const int a = vertex[(k + 1) % 3], b = vertex[(k + 2) % 3];
    return {{std::min(a, b), std::max(a, b)}, element, k};
}

inline Side<3> side_of(const INT4 &vertex, int element, int k)
{
    int a = vertex[(k + 1) % 4], b = vertex[(k + 2) % 4], c = vertex[(k + 3) % 4];
    if (a > b) std::swap(a, b);
    if (b > c) std::swap(b, c);
    if (a > b) std::swap(a, b);
    return {{a, b, c}, element, k};
}

template <class Mesh, class Function> void for_each_side(const Mesh *mesh, Function function)
{
    constexpr int corners = corner_count<Mesh>;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < corners; k++) {
            const auto side = side_of(mesh->vertex[e], e, k);
            if (side.is_degenerate())
                mesh->neighbour[e][k] = -1;
            else
                function(side);
        }
}

// Sides with the same points, and the first two elements that have them.
template <size_t length> struct Shared {
    std::array<int, length> points;
    int first = -1, second = -1;
};

template <size_t length> class Matcher
{
public:
    // Links the elements whose sides are from `begin` to `end`. The sides of one element may come
    // in any order, the elements as they are preferred.
    template <class Iterator, class Neighbour>
    void link(Iterator begin, Iterator end, Neighbour *neighbour)
    {
        size_t size = 16;
        while (size < 2 * size_t(end - begin)) size *= 2;
        table.assign(size, {});
        places.clear();
        for (auto side = begin; side != end; ++side) places.push_back(enter(*side));
        auto place = places.begin();
        for (auto side = begin; side != end; ++side) {
            const Shared<length> &shared = table[*place++];
            bool is_first = side->element == shared.first;
            neighbour[side->element][side->corner] = is_first ? shared.second : shared.first;
        }
    }

private:
    uint32_t enter(const Side<length> &side)
    {
        const size_t mask = table.size() - 1;
        size_t place = side.hash() & mask;
        while (table[place].first >= 0 && !equal(table[place].points, side.points))
            place = (place + 1) & mask;
        Shared<length> &shared = table[place];
        if (shared.first < 0) {
            shared.points = side.points;
            shared.first = side.element;
        } else if (shared.second < 0 && shared.first != side.element) {
            shared.second = side.element;
        }
        return place;
    }

    std::vector<Shared<length>> table;
    std::vector<uint32_t> places;
};

// Room for the sides. The system hands out small pages more slowly than they are filled here, so
// that a large room lies in huge ones, from its first byte to its last.
class Room
{
public:
    explicit Room(size_t size)
    {
        constexpr size_t huge_page = 2 << 20;
        const bool is_large = size >= huge_page;
        if (is_large) size += -size % huge_page;
        size_t with_margin = size + (is_large ? huge_page : 1);
        start = block = calloc(with_margin, 1); // the only allocator that touches no page
        if (!block) throw std::bad_alloc();
        if (is_large) madvise(std::align(huge_page, size, start, with_margin), size, MADV_HUGEPAGE);
    }
    ~Room() { free(block); }
    Room(const Room &) = delete;
    Room &operator=(const Room &) = delete;

    void *start;

private:
    void *block;
};

template <class Mesh> void find_neighbours(Mesh *mesh, Prefer prefer)
{
    constexpr int corners = corner_count<Mesh>;
    using Side = ::Side<corners - 1>;
    constexpr size_t group_size = 2048, most_groups = 4096; // the fastest among powers of 2
    const size_t sides = size_t(mesh->number_of_elements) * corners;
    int bits = 1;
    while (sides >> bits > group_size && 1u << bits < most_groups) bits++;
    auto group_of = [=](const Side &side) { return side.hash() >> (64 - bits); };

    std::vector<size_t> ends((1 << bits) + 1);
    for_each_side(mesh, [&](const Side &side) { ends[group_of(side) + 1]++; });
    for (size_t i = 1; i < ends.size(); i++) ends[i] += ends[i - 1];
    // Each group begins where the one before it ends; dealing moves the beginnings to the ends.
    const Room room(sides * sizeof(Side));
    auto *dealt = static_cast<Side *>(room.start);
    for_each_side(mesh, [&](const Side &side) { dealt[ends[group_of(side)]++] = side; });

    Matcher<corners - 1> matcher;
    size_t begin = 0;
    for (size_t i = 0; i + 1 < ends.size(); begin = ends[i++]) {
        Side *first = dealt + begin, *last = dealt + ends[i];
        if (prefer == Prefer::lowest)
            matcher.link(first, last, mesh->neighbour);
        else
            matcher.link(std::reverse_iterator(last), std::reverse_iterator(first),
                         mesh->neighbour);
    }
}

// The codes of boundary sides stand in the table that is made anew. Those below -1 tell borders
// apart, and stay where no partner is found. -1 is what every other side gets.
template <class Mesh> class BoundaryCodes
{
public:
    explicit BoundaryCodes(const Mesh *mesh)
    {
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < corner_count<Mesh>; k++)
                if (mesh->neighbour[e][k] < -1 && is_known(mesh, e))
                    codes.push_back({e, k, mesh->neighbour[e][k]});
    }

    void put_back(Mesh *mesh) const
    {
        for (const auto &[element, corner, code] : codes) {
            int &across = mesh->neighbour[element][corner];
            if (across < 0 && !side_of(mesh->vertex[element], element, corner).is_degenerate())
                across = code;
        }
    }

private:
    struct Code {
        int element, corner, code;
    };

    // A client may have filled in other elements since the table was made. Then those that it names
    // do not lie beside this one.
    static bool is_known(const Mesh *mesh, int e)
    {
        bool is_alone = true;
        for (int k = 0; k < corner_count<Mesh>; k++) {
            const int other = mesh->neighbour[e][k];
            if (other < 0) continue;
            if (other < mesh->number_of_elements && has_side(mesh->vertex[other], mesh, e, k))
                return true;
            is_alone = false;
        }
        return is_alone;
    }
    static bool has_side(const auto &vertex, const Mesh *mesh, int e, int k)
    {
        for (int i = 0; i < corner_count<Mesh>; i++)
            if (i != k && corner_with(vertex, mesh->vertex[e][i]) < 0) return false;
        return true;
    }

    std::vector<Code> codes;
};

template <class Mesh>
void *link_neighbours(Mesh *mesh, Prefer prefer, const char *complaint, Place where = Place::here())
{
    const int maximum = mesh->max_number_of_elements;
    if (!has_sound_corners(mesh, where) || !own_arrays(mesh)) return nullptr;
    try {
        const int known = mesh->neighbour ? mesh->number_of_elements : 0;
        if (!mesh->neighbour && !resize_array(mesh->neighbour, 0, 0, maximum))
            throw std::bad_alloc();
        clear_links(mesh->neighbour, known, maximum);
        const BoundaryCodes<Mesh> codes(mesh);
        find_neighbours(mesh, prefer);
        codes.put_back(mesh);
    } catch (const std::bad_alloc &) {
        error(complaint, where);
        return nullptr;
    }
    return mesh;
}

} // namespace

/// Computes the array `neighbour`: for each corner of a triangle the triangle across the opposite
/// edge, or -1 at the boundary. Boundary codes below -1 stay as they are.
extern "C" void *triang2d_make_neighbour_send()
{
    ZL_RECEIVER(TRIANG2D);
    return self.done(link_neighbours<TRIANG2D>(
        self, Prefer::lowest, "triang2d_make_neighbour_send: can't alloc neighbour"));
}
ZL_METHOD(Triang2d, "make-neighbour-send", triang2d_make_neighbour_send, changes);

/// Like "make-neighbour-send". Where more than two triangles share an edge it prefers the one with
/// the highest number instead of the lowest.
extern "C" void *triang2d_identify_nbs_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    return self.done(link_neighbours<TRIANG2D>(
        self, Prefer::highest, "identify-nbs : can not allocate memory (n_to_t, ...)"));
}
ZL_METHOD(Triang2d, "identify-nbs-send", triang2d_identify_nbs_send, changes);

/// Computes the array `neighbour`: for each corner of a tetrahedron the tetrahedron across the
/// opposite face, or -1 at the boundary. Boundary codes below -1 stay as they are.
extern "C" void *triang3d_identify_nbs_send()
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    return self.done(link_neighbours<TRIANG3D>(
        self, Prefer::highest, "identify-nbs : can not allocate memory (n_to_t, ...)"));
}
ZL_METHOD(Triang3d, "identify-nbs-send", triang3d_identify_nbs_send, changes);
