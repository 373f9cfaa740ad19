// Finds the order in which the collected primitives are painted.
//
// They are taken from the farthest to the nearest. Before one is painted, everything that shows
// behind it has to be painted: so a chain of primitives grows in which each waits for the next. Of
// two that pierce each other, the smaller one is cut by the plane of the larger. When the chain
// closes to a ring, one of its members straddles the plane of any other, and is cut there.
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <set>

#include "devices/depthsort/patch_tree.hh"
#include "devices/depthsort/record.hh"
#include "kernel/system/terminal.hh"
#include "zolpa/kernel/error.h"

using namespace zl;
using namespace zl::depth;

namespace
{

constexpr int steps_between_polls = 512;
constexpr int patches_between_reports = 16384;
constexpr long steps_for_a_window = 20'000'000; // about two seconds

struct Request {
    bool intersections, exact, smooth, drop_hidden;
    bool on_terminal;         // reports there, and obeys keys
    bool *is_piece = nullptr; // is told before each primitive
};

// ---- painting

void draw_the_patch(const DEPTH_PATCH &patch, GRAPHICDEVICE *dev, bool smooth)
{
    auto set = [dev](int type, auto value) { dev->attribute_direct(G_MODE_SET, type, &value); };
    const Vertex *v = patch.vertex;
    switch (patch.type) {
    case DEPTH_PATCH::line:
        set(G_LINE_COLOR, (v[0].color + v[1].color) / 2);
        set(G_LINE_WIDTH, patch.extra);
        dev->move_direct(patch[0]);
        dev->draw_direct(patch[1]);
        break;
    case DEPTH_PATCH::text:
        set(G_TEXT_COLOR, v[0].color);
        dev->text_direct(patch[0], patches.texts[patch.extra].c_str());
        break;
    case DEPTH_PATCH::point:
        set(G_POINT_COLOR, v[0].color);
        set(G_POINT_SIZE, patch.extent);
        dev->point_direct(patch[0]);
        break;
    case DEPTH_PATCH::triangle:
        dev->begin_patch_direct();
        if (!smooth) dev->patch_color_direct((v[0].color + v[1].color + v[2].color) / 3);
        for (int i = 0; i < 3; i++) {
            if (smooth) dev->patch_color_direct(v[i].color);
            set(G_EDGE_FLAG, int(patch.edge[i]));
            dev->patch_vertex_direct(patch[i]);
        }
        dev->end_patch_direct();
    }
}

// ---- the terminal

// EOF when nothing was typed.
int typed_key()
{
    pollfd input = {STDIN_FILENO, POLLIN, 0};
    char key;
    return poll(&input, 1, 0) == 1 && read(STDIN_FILENO, &key, 1) == 1 ? key : EOF;
}

bool is_confirmed(const char *what)
{
    fprintf(stderr, "%s\nAre you sure (y/n)? ", what);
    return read_typed_answer() == 'y';
}

// ---- the sort

class Sort
{
public:
    Sort(GRAPHICDEVICE *dev, const Request &request)
        : dev(dev), request(request), fast(!request.exact)
    {
    }
    void run();

private:
    // A primitive of the chain, with its search for what lies behind it.
    struct Link {
        int leaf;
        size_t search_base;
        Bounds behind;
        Shadow shadow;
        bool weak; // it would do little harm to paint the link before it first
    };

    void step(double z, const char *doing);
    void check_user_break(double z, const char *doing);
    void find_intersects();
    std::vector<int> create_sorted_list();
    void depthsort_list(int first);
    void examine(int other);
    void open_ring(int first, bool closes_weakly);
    void waive(size_t link);
    void push(int leaf, bool weak);
    void shorten_chain(size_t length);
    size_t place_in_chain(int leaf) const;
    void split(int leaf, const Plane &plane);
    bool is_hidden(int leaf);
    void draw_and_delete(int leaf);

    GRAPHICDEVICE *dev;
    Request request;
    bool fast, stop = false;
    long steps = 0;
    int painted = 0, last_poll = g_time;
    double minimal_z = -1;

    PatchTree tree;
    std::vector<Link> chain;
    std::vector<int> searches;            // of all links, one after the other
    std::set<std::pair<int, int>> waived; // the first does not wait for the second
    std::vector<const DEPTH_PATCH *> covers;
};

void Sort::step(double z, const char *doing)
{
    if (++steps % steps_between_polls) return;
    if (request.on_terminal)
        check_user_break(z, doing);
    else if (steps > steps_for_a_window)
        fast = true;
}

void Sort::check_user_break(double z, const char *doing)
{
    if (std::exchange(last_poll, g_time) == g_time) return;
    switch (typed_key()) {
    case 'q':
        if (is_confirmed("User Break.")) fast = stop = true;
        break;
    case 'f':
        fast = fast || is_confirmed("Switching to fast mode.");
        break;
    case 's': // the screen is sorted as one part
        fprintf(stderr, "doing: %s\ndpatch_count = %d\tparts = %d\tglobal minimal z: %f\n", doing,
                patches.size() - painted, 1, minimal_z);
        fprintf(stderr, "parts left = %d\tthis part = %d\tlocal minimal z: %f\n", 1, 0, z);
        break;
    case '?':
        fprintf(stderr, "Keys: break: 'q'   fast: 'f'   state: 's'   help: '?'\n");
    }
}

void Sort::find_intersects()
{
    const int count = patches.size();
    PatchTree others = tree; // that were not compared with all yet
    for (int leaf : tree.waiting_leaves()) {
        const DEPTH_PATCH &patch = tree.patch(leaf);
        if (stop) break;
        others.remove(leaf);
        if (patch.type != DEPTH_PATCH::triangle) continue;
        const Plane plane = patch.plane();
        others.for_each_near(tree[leaf].bounds, [&](int other) {
            step(patch.min(2), "find_intersects");
            if (tree.patch(other).type == DEPTH_PATCH::triangle &&
                straddles(tree.patch(other), plane))
                add_cut_line(patch, tree.patch(other));
        });
    }
    if (patches.size() > count) tree = PatchTree();
}

// What waits, by its farthest point. At the same depth lines come after triangles, and otherwise
// what was drawn first comes last, so that it is seen.
std::vector<int> Sort::create_sorted_list()
{
    std::vector<std::tuple<double, bool, int, int>> keys;
    std::vector<int> leaves = tree.waiting_leaves();
    keys.reserve(leaves.size());
    for (int leaf : leaves) {
        const DEPTH_PATCH &patch = tree.patch(leaf);
        const double raised = patch.serial == cut_line_serial ? 0.01 * g_depthsort_z_interval : 0;
        keys.emplace_back(patch.min(2) + raised, patch.type != DEPTH_PATCH::triangle, -patch.serial,
                          leaf);
    }
    std::ranges::sort(keys);
    std::ranges::transform(keys, leaves.begin(), [](const auto &key) { return std::get<3>(key); });
    return leaves;
}

void Sort::push(int leaf, bool weak)
{
    Bounds behind = tree[leaf].bounds;
    behind.min[2] = -HUGE_VALF;
    chain.push_back({leaf, searches.size(), behind, Shadow(tree.patch(leaf)), weak});
    searches.push_back(PatchTree::root);
    tree[leaf].moved = true;
}

// Those who waited for the links that go will come across them, or their pieces, again.
void Sort::shorten_chain(size_t length)
{
    for (; chain.size() > length; chain.pop_back()) {
        tree[chain.back().leaf].moved = false;
        searches.resize(chain.back().search_base);
    }
}

size_t Sort::place_in_chain(int leaf) const
{
    size_t place = chain.size() - 1;
    while (chain[place].leaf != leaf) place--;
    return place;
}

void Sort::split(int leaf, const Plane &plane)
{
    if (tree[leaf].moved) shorten_chain(place_in_chain(leaf));
    tree.split(leaf, plane);
    painted++; // its pieces count instead
}

// The last link has to wait for `first`, which is in the chain already.
void Sort::open_ring(int first, bool closes_weakly)
{
    if (closes_weakly) return;
    const size_t start = place_in_chain(first);
    int largest = first;
    for (size_t i = chain.size() - 1; i > start; i--) {
        if (chain[i].weak) return waive(i);
        if (is_larger(tree.patch(chain[i].leaf), tree.patch(largest))) largest = chain[i].leaf;
    }
    const Plane plane = tree.patch(largest).plane();
    for (size_t i = chain.size(); i-- > start;) {
        const DEPTH_PATCH &member = tree.patch(chain[i].leaf);
        if (!member.flat && straddles(member, plane)) return split(chain[i].leaf, plane);
    }
    // Nothing can be cut. Then some link waits for one that is nearer than itself, as the plane
    // tells. It does so only by a hair, or by the width of a line: it need not wait.
    auto side = [&](size_t i) {
        const DEPTH_PATCH &member = tree.patch(chain[i].leaf);
        return int(reaches(member, plane, 1)) - int(reaches(member, plane, -1));
    };
    for (size_t i = chain.size() - 1; i > start; i--)
        if (side(i - 1) < side(i)) return waive(i);
}

void Sort::waive(size_t link)
{
    waived.emplace(chain[link - 1].leaf, chain[link].leaf);
    shorten_chain(link);
}

// Deals with a primitive that may show behind the last link.
void Sort::examine(int other)
{
    const int last = chain.back().leaf;
    if (chain.back().shadow.misses(tree.patch(other))) return;
    const Relation relation = compare(tree.patch(other), tree.patch(last));
    if (relation.side == Relation::pierces) {
        searches.push_back(other);
        if (is_larger(tree.patch(other), tree.patch(last)))
            split(last, tree.patch(other).plane());
        else
            split(other, tree.patch(last).plane());
    } else if (relation.side != Relation::behind || waived.contains({last, other})) {
        return;
    } else if (tree[other].moved) {
        open_ring(other, relation.weak);
    } else {
        searches.push_back(other);
        push(other, relation.weak);
    }
}

// Paints a primitive, or all of its pieces, after whatever shows behind it.
void Sort::depthsort_list(int first)
{
    while (!fast && tree[first].waiting) {
        int piece = first;
        while (tree[piece].children)
            for (piece = tree[piece].first; !tree[piece].waiting;) piece++;
        minimal_z = tree[piece].bounds.min[2];
        push(piece, false);
        while (!fast && !chain.empty()) {
            const Link &link = chain.back();
            step(link.behind.max[2], "depthsort_list");
            const int other = tree.next(searches, link.search_base, link.behind);
            if (other >= 0) {
                examine(other);
            } else {
                draw_and_delete(link.leaf);
                shorten_chain(chain.size() - 1);
            }
        }
    }
}

// All that still waits will be painted over it.
bool Sort::is_hidden(int leaf)
{
    Bounds column = tree[leaf].bounds;
    column.max[2] = HUGE_VALF;
    covers.clear();
    tree.for_each_near(column, [this](int other) {
        step(minimal_z, "check if patch is obscured");
        if (tree.patch(other).type == DEPTH_PATCH::triangle) covers.push_back(&tree.patch(other));
    });
    return obscured(tree.patch(leaf), covers);
}

void Sort::draw_and_delete(int leaf)
{
    tree.remove(leaf);
    painted++;
    if (request.drop_hidden && !fast && is_hidden(leaf)) return;
    if (request.is_piece) *request.is_piece = tree.patch(leaf).is_piece;
    draw_the_patch(tree.patch(leaf), dev, request.smooth);
}

void Sort::run()
{
    if (request.intersections) find_intersects();
    if (!fast)
        for (int leaf : create_sorted_list()) depthsort_list(leaf);
    for (int leaf : create_sorted_list()) {
        if (stop) break;
        minimal_z = tree[leaf].bounds.min[2];
        step(minimal_z, "writing out");
        draw_and_delete(leaf);
    }
}

void sort(GRAPHICDEVICE *dev, const Request &request)
{
    double near = -1, far = 1;
    for (int i = 0; i < patches.size(); i++) {
        near = std::max(near, patches[i].max(2));
        far = std::min(far, patches[i].min(2));
    }
    get_tolerance_values(g_depthsort_tolerance_factor, std::max(near - far, 0.0));
    Sort(dev, request).run();
}

} // namespace

void g_do_depthsort(GRAPHICDEVICE *dev, int intersections, int exact, int smooth, int drop_hidden)
{
    if (!dev || patches.size() == 0) return;
    for (int n = patches_between_reports; n <= patches.size(); n += patches_between_reports)
        fprintf(stderr, "You are the owner of %d of the finest patches.\n", n);
    fprintf(stderr,
            "Depthsorting. Press 'q'<RET> to exit, 'f'<RET> to switch to fast mode, '?'.\n");
    in_frame([&](ZBUFF_INFO &) {
        sort(dev, {intersections != 0, exact != 0, smooth != 0, drop_hidden != 0, true});
    });
}

void zl::depth::sort_for_window(GRAPHICDEVICE *dev, bool &is_piece)
{
    sort(dev, {false, true, false, false, false, &is_piece});
}
