// The loops of crossed edges for one pattern of signs.
#include "mesh3d/cell_cut.hh"

#include <algorithm>

namespace zl::display
{

namespace
{

constexpr int lookup_vertices = 10;

// The piece of a loop on one face.
struct Link {
    CrossedEdge from, to;
};

bool operator==(CrossedEdge a, CrossedEdge b)
{
    return a.positive == b.positive && a.negative == b.negative;
}

// One for each run of positive vertices, from the edge before it to the edge after it.
int find_links(const ELEMENT3D_DESCRIPTION *type, SignPattern pattern, Link *links)
{
    int count = 0;
    for (int face = 0; face < type->number_of_polygons; face++) {
        const int n = type->polygon_length[face];
        const auto vertex = [&](int i) { return uint8_t(type->polygon_vertex[face][i % n]); };
        const auto is_positive = [&](int i) { return pattern >> vertex(i) & 1; };
        for (int before = 0; before < n && count < most_edges; before++) {
            if (is_positive(before) || !is_positive(before + 1)) continue;
            int last = before + 1;
            while (is_positive(last + 1)) last++;
            links[count++] = {{vertex(before + 1), vertex(before)},
                              {vertex(last), vertex(last + 1)}};
        }
    }
    return count;
}

// Polygons are drawn as fans. The apex shares a face with as few corners as possible, so that a
// loop that crosses a face twice lays no triangle into it. It lies between two corners of such a
// face where it can: from there the fan does not fold.
void choose_apex(const ELEMENT3D_DESCRIPTION *type, std::span<CrossedEdge> loop)
{
    const auto face_mates = [&](CrossedEdge apex) {
        long count = 0;
        for (int i = 0; i < type->number_of_polygons; i++) {
            const std::span face(type->polygon_vertex[i], type->polygon_length[i]);
            const auto lies_on_it = [&](CrossedEdge edge) {
                return std::ranges::count(face, edge.positive) &&
                       std::ranges::count(face, edge.negative);
            };
            if (lies_on_it(apex)) count += std::ranges::count_if(loop, lies_on_it);
        }
        return count;
    };
    const auto rank = [&](const CrossedEdge &apex) {
        const size_t n = loop.size(), i = &apex - loop.data();
        return std::pair(face_mates(apex),
                         -face_mates(loop[(i + 1) % n]) - face_mates(loop[(i + n - 1) % n]));
    };
    if (loop.size() > 5)
        std::rotate(loop.begin(), std::ranges::min_element(loop, {}, rank), loop.end());
}

} // namespace

CellCut::CellCut(const ELEMENT3D_DESCRIPTION *type)
    : type(type),
      table(type->number_of_vertices <= lookup_vertices ? 1 << type->number_of_vertices : 1)
{
}

void CellCut::find_loops(SignPattern pattern, Case &entry) const
{
    entry.is_known = true;
    entry.edges.clear();
    entry.lengths.clear();
    Link links[most_edges];
    Link *end = links + find_links(type, pattern, links);
    while (end != links) {
        const size_t start = entry.edges.size();
        CrossedEdge edge = end[-1].from;
        // A link is followed backwards, too: clients do not always wind all faces alike.
        const auto has_edge = [&](const Link &link) {
            return link.from == edge || link.to == edge;
        };
        for (Link *link = end - 1; link != end; link = std::find_if(links, end, has_edge)) {
            entry.edges.push_back(edge);
            edge = link->from == edge ? link->to : link->from;
            *link = *--end;
        }
        choose_apex(type, std::span(entry.edges).subspan(start));
        entry.lengths.push_back(uint8_t(entry.edges.size() - start));
    }
}

} // namespace zl::display
