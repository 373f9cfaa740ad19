// Colours of items that are not in the control device's table. The device has few cells for them,
// so that a cell passes from the colour that was not drawn for longest to the next one.
#include "manager/items/item_colors.hh"

#include <algorithm>
#include <list>

#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/error.hh"
#include "manager/layers/clipping.hh"
#include "manager/standard.hh"
#include "zolpa/math.h"

using namespace zl;

namespace
{

struct Cell {
    int index;       // in the device's table
    const VEC3 *key; // whose colour it holds; NULL when it is free
    ITEM *owner;     // the item that was drawn with it last
    VEC3 color;      // what the device shows for this index
};

// The colour that was drawn last comes first.
std::list<Cell> &cells()
{
    static auto &all = *new std::list<Cell>;
    return all;
}
using Position = std::list<Cell>::iterator;

void release(Cell &cell)
{
    cell.key = nullptr;
    cell.owner = nullptr;
}

Position cell_of(const VEC3 *key)
{
    auto is_for = [key](const Cell &cell) { return cell.key == key; };
    return std::find_if(cells().begin(), cells().end(), is_for);
}

bool is_hidden(const Cell &cell)
{
    return !cell.owner || !send(cell.owner, "is-visible");
}

// A new window has a table of its own.
void device_freed(INSTANCE *, void *)
{
    cells().clear();
}

// The cell for a colour: its own, a free one, a new one, or one taken from another colour.
Position choose_cell(const VEC3 *key, CONTROLDEVICE *device)
{
    Position chosen = cell_of(key);
    if (chosen == cells().end()) chosen = cell_of(nullptr);
    if (chosen != cells().end()) return chosen;
    if (int index = device->get_free_color_index()) {
        if (cells().empty()) when_freed(device, device_freed, nullptr);
        // No colour is at this distance from one that can be drawn.
        cells().push_front({index, nullptr, nullptr, {-9, -9, -9}});
        return cells().begin();
    }
    chosen = std::find_if(cells().begin(), cells().end(), is_hidden);
    return chosen == cells().end() && !cells().empty() ? std::prev(chosen) : chosen;
}

} // namespace

int g_item_realize_color_from_vec(int index, VEC3 *rgb, ITEM *item)
try {
    if (!item) error("g_item_realize_color_from_vec: NULL item");
    if (!rgb) error("g_item_realize_color_from_vec: NULL color");
    if (!item || !rgb) return BACKGROUND_COLOR;
    if (index != RGB_COLOR) return index;
    CONTROLDEVICE *device = control_device();
    if (!device) return BACKGROUND_COLOR;
    Position cell = choose_cell(rgb, device);
    if (cell == cells().end()) return BACKGROUND_COLOR;
    if (cell->key != rgb || g_vec3_dist(cell->color, *rgb) > 0.0001) {
        device->change_color(cell->index, rgb);
        std::copy_n(*rgb, 3, cell->color);
    }
    cell->key = rgb;
    cell->owner = item;
    cells().splice(cells().begin(), cells(), cell);
    return cell->index;
} catch (...) {
    return without_memory(__func__);
}

int g_item_realize_color(ITEM *item)
try {
    if (!item) {
        error("g_item_realize_color: NULL item");
        return BACKGROUND_COLOR;
    }
    if (item->refresh == 1 && is_refreshing())
        return g_item_realize_color_from_vec(item->color_index, &item->color, item);
    error("g_item_realize_color: want to draw item without refresh set\n"
          "only call this function inside a \"draw\" method and\n"
          "use the \"set-refresh\" refresh mechanism described in the ZOLPA manual\n"
          "to maintain compatibility with future versions.");
    return YELLOW_COLOR;
} catch (...) {
    return without_memory(__func__);
}

void *g_item_free_color(VEC3 *key)
try {
    Position cell = key ? cell_of(key) : cells().end();
    if (cell == cells().end()) return nullptr;
    release(*cell);
    return &*cell;
} catch (...) {
    return without_memory(__func__);
}

void g_item_free_all_colors(void)
try {
    for (Cell &cell : cells()) release(cell);
} catch (...) {
    without_memory(__func__);
}

void zl::forget_colors_of(const ITEM *item)
{
    for (Cell &cell : cells())
        if (cell.owner == item || cell.key == &item->color) release(cell);
}
