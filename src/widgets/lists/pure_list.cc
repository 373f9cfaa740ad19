// PureList, a list of texts that draws itself. The first mouse button marks an entry, the third one
// turns pages. A choice is told to the target.
#include <algorithm>
#include <cstring>
#include <string>

#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "widgets/face.hh"
#include "widgets/lists/pure_list.hh"
#include "widgets/lists/string_list.hh"

using namespace zl;

ZL_CLASS(PureList, Interactive, PURELIST);

namespace
{

constexpr double least_width = 1.75, least_height = 0.75; // of a cell
constexpr int most_columns = 20, most_rows = 80;

int held_entry = -1;       // the entry under the pointer while the button is held,
const PURELIST *held_list; // and its list
int old_chosen;
int old_start;

// Cells are a pixel apart. There is a margin of four pixels around them.
struct Grid {
    int columns, rows;
    double width, height; // from one cell to the next

    Grid(const PURELIST *list, double u)
    {
        const double *size = list->constr_size;
        // The widest text is not cut off: it has a frame and a margin on both sides.
        columns = fitting(size[0] - 8 * u, list->col_width + 11 * u, most_columns);
        rows = fitting(size[1] - 4 * u, list->row_height + 8 * u, most_rows);
        width = (size[0] - 8 * u) / columns;
        height = (size[1] - 8 * u) / rows;
    }
    static int fitting(double room, double cell, int most)
    {
        return static_cast<int>(std::clamp(room / cell, 1.0, double(most)));
    }
};

Grid grid_of(const PURELIST *list)
{
    CONTROLDEVICE *device = control_device();
    return Grid(list, device ? device->get_unit_per_pixel() : 0.05);
}

// What callers don't want to know goes nowhere.
void recalc(PURELIST *list, const char *string, int *columns, int *rows)
{
    int unused;
    send(list, "recalc-visible", string, columns ? columns : &unused, rows ? rows : &unused);
}

void reset(PURELIST *list)
{
    g_string_list_delete_all(&list->first);
    list->index->entries.clear();
    list->count = list->start = 0;
    list->chosen = -1;
    list->col_width = least_width;
    list->row_height = least_height;
}

// ---- drawing

void draw_cell(const Face &cell, const PURELIST *list, int index, const char *string)
{
    auto box = [&cell](double inset, int upper, int lower) {
        Face inner = cell.inset(inset);
        g_filled_3d_rect(cell.device, cell.u, cell.color, upper, lower, inner.left, inner.bottom,
                         inner.right, inner.top);
    };
    bool pressed = list == held_list && index == held_entry;
    if (index == list->chosen) {
        g_3d_rect(cell.device, cell.u, PRESSED_LOWER_COLOR, PRESSED_UPPER_COLOR, cell.left,
                  cell.bottom, cell.right, cell.top);
        int frame = pressed ? RED_COLOR : BACKGROUND_COLOR;
        box(2, frame, frame);
    } else if (pressed) {
        box(0, RED_COLOR, RED_COLOR);
    } else {
        box(0, PRESSED_UPPER_COLOR, PRESSED_LOWER_COLOR);
    }
    cell.inset(4).print(string, 2);
}

void draw_cells(const Face &face, PURELIST *list)
{
    const Grid grid(list, face.u);
    int index = grid.columns * list->start;
    STRING_LIST *node = send(list, "get-list-element", index);
    for (int i = 0; i < grid.columns * grid.rows; i++, index++) {
        Face cell = face;
        cell.left += 4 * face.u + i % grid.columns * grid.width;
        cell.right = cell.left + grid.width - face.u;
        cell.top += 5 * face.u + i / grid.columns * grid.height;
        cell.bottom = cell.top + grid.height - face.u;
        if (node)
            draw_cell(cell, list, index, node->string);
        else
            g_filled_rect(face.device, face.color, cell.left, cell.bottom, cell.right, cell.top);
        if (node) node = node->next;
    }
}

// ---- the mouse

int entry_at(PURELIST *list, const CTL_EVENT *event)
{
    CONTROLDEVICE *device = control_device();
    if (!device || !g_is_inside_event(as_item(list), event)) return -1;
    double left, bottom, right, top, u = device->get_unit_per_pixel();
    int state;
    g_get_abs_pos(as_item(list), &left, &bottom, &right, &top, &state);
    return g_get_element_at(list, u, event->x - left - 4 * u, event->y - top - 4 * u);
}

void mark_entry(PURELIST *list, int index)
{
    if (held_list == list && held_entry == index) return;
    held_list = list;
    held_entry = index;
    send(list, "set-refresh", 1);
}

// Pages go down from the lower half of the list and up from the upper one.
void turn_page(PURELIST *list, const CTL_EVENT *event)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(list), &left, &bottom, &right, &top, &state);
    const Grid grid = grid_of(list);
    if (event->y > (top + bottom) / 2) {
        int last = (list->count - 1) / grid.columns - grid.rows + 1;
        list->start = std::max(std::min(list->start + grid.rows, last), 0);
    } else {
        list->start = std::max(list->start - grid.rows, 0);
    }
    if (event->state & EV_BUTTON1 && g_is_inside_event(as_item(list), event))
        held_entry = entry_at(list, event);
    send(list, "set-refresh", 1);
    send(list, "mark-side-effect");
}

void choose(PURELIST *list)
{
    Held held(list);
    list->chosen = held_entry;
    held_entry = -1;
    send(list, "set-refresh", 1);
    if (list->method && list->target)
        send_stored(list->target, list->method, list);
    else if (list->method)
        send_stored(list, list->method);
    send(list, "mark-side-effect");
}

} // namespace

bool zl::remove_first(PURELIST *list, const std::function<bool(const STRING_LIST *)> &is_meant)
{
    auto &entries = list->index->entries;
    auto found = std::find_if(entries.begin(), entries.end(), is_meant);
    if (found == entries.end()) return false;
    remove_entry(&list->first, *list->index, size_t(found - entries.begin()));
    list->count--;
    return true;
}

int g_get_element_at(const PURELIST *list, double u, double x, double y)
{
    const Grid grid(list, u);
    auto cell = [](double place, double size, int count) {
        return static_cast<int>(std::clamp(place / size, 0.0, count - 1.0));
    };
    int index = (list->start + cell(y, grid.height, grid.rows)) * grid.columns +
                cell(x, grid.width, grid.columns);
    return index < list->count ? index : -1;
}

// ---- made and freed

/// Makes a list of texts. When the user has clicked on an entry, the list sends the target the
/// method with itself as argument; `chosen` is the index of the entry.
extern "C" void *purelist_new_instance(const char *method, INSTANCE *target, const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    PURELIST *list = send(self, "^new-instance", name);
    if (!list) return self.fail("Can't create list instance");
    list->index = new STRING_INDEX;
    reset(list);
    send(list, "set-method", method);
    send(list, "set-instance", target);
    send(list, "set-pref-size", 4.0, 2.0);
    return self.done(list);
}
ZL_METHOD(PureList, "new-instance", purelist_new_instance, 0);

extern "C" void *purelist_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, name));
}
ZL_METHOD(PureList, "new-item", purelist_new_item, 0);

extern "C" void *purelist_free()
{
    ZL_RECEIVER(PURELIST);
    if (held_list == self) held_list = nullptr;
    if (self->index) reset(self); // there was memory to finish it
    delete self->index;
    return self.done(send(self, "^free"));
}
ZL_METHOD(PureList, "free", purelist_free, 0);

// ---- entries

/// Adds a copy of a text with a key of the client. `mode` is LIST_APPEND or another order. Stores
/// how many columns and rows of entries are visible; both pointers may be NULL.
extern "C" void *purelist_add_to_list(const char *string, int key, int mode, int *columns,
                                      int *rows)
{
    ZL_RECEIVER(PURELIST);
    if (!add_entry(&self->first, *self->index, string, key, mode)) return self.done(nullptr);
    self->count++;
    recalc(self, string, columns, rows);
    return self.done();
}
ZL_METHOD(PureList, "add-to-list", purelist_add_to_list, 0);

/// Removes the first entry with this text. Stores the visible columns and rows like "add-to-list".
extern "C" void *purelist_remove_from_list(const char *string, int *columns, int *rows)
{
    ZL_RECEIVER(PURELIST);
    remove_first(self, [string](const STRING_LIST *entry) {
        return string && strcmp(entry->string, string) == 0;
    });
    recalc(self, nullptr, columns, rows);
    return self.done();
}
ZL_METHOD(PureList, "remove-from-list", purelist_remove_from_list, 0);

/// Removes all entries. Stores the visible columns and rows like "add-to-list".
extern "C" void *purelist_remove_list(int *columns, int *rows)
{
    ZL_RECEIVER(PURELIST);
    reset(self);
    recalc(self, nullptr, columns, rows);
    return self.done();
}
ZL_METHOD(PureList, "remove-list", purelist_remove_list, 0);

/// Returns the STRING_LIST entry with this index, or NULL. It belongs to the list.
extern "C" void *purelist_get_list_element(int index)
{
    ZL_RECEIVER(PURELIST);
    if (index == -1 || index >= self->count) return self.done(nullptr);
    return self.done(index < 0 ? self->first : self->index->entries[size_t(index)]);
}
ZL_METHOD(PureList, "get-list-element", purelist_get_list_element, 0);

// ---- size

/// Makes the cells large enough for a text, if there is one, and stores how many columns and rows
/// are visible.
extern "C" void *purelist_recalc_visible(const char *string, int *columns, int *rows)
{
    ZL_RECEIVER(PURELIST);
    CONTROLDEVICE *device = string ? control_device() : nullptr;
    if (device) {
        self->col_width = std::max(self->col_width, device->stringwidth(string));
        self->row_height = std::max(self->row_height, device->stringheight(string));
    }
    const Grid grid = grid_of(self);
    if (columns) *columns = grid.columns;
    if (rows) *rows = grid.rows;
    send(self, "update");
    return self.done();
}
ZL_METHOD(PureList, "recalc-visible", purelist_recalc_visible, 0);

extern "C" void *purelist_set_constr_size(double width, double height)
{
    ZL_RECEIVER(PURELIST);
    if (!(width > 0.5 && height > 0.5)) return self.done(nullptr);
    return self.done(send(self, "^set-constr-size", width, height));
}
ZL_METHOD(PureList, "set-constr-size", purelist_set_constr_size, 0);

// ---- drawing and clicks

extern "C" void *purelist_draw()
{
    ZL_RECEIVER(PURELIST);
    Face face(as_item(self));
    if (!face) return self.done();
    Face inner = face.inset(4);
    g_3d_rect(face.device, face.u, BACKGROUND_COLOR, BACKGROUND_COLOR, inner.left, inner.bottom,
              inner.right, inner.top);
    draw_cells(face, self);
    g_standard_border(face.device, face.u, PRESSED_LOWER_COLOR, PRESSED_UPPER_COLOR,
                      face.background, face.left, face.bottom, face.right, face.top);
    return self.done();
}
ZL_METHOD(PureList, "draw", purelist_draw, 0);

extern "C" void *purelist_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PURELIST);
    bool first_button = event->code & EV_BUTTON1;
    if (event->type == EV_PRESS || event->type == EV_MOTION) {
        if (first_button) mark_entry(self, entry_at(self, event));
    } else if (event->type == EV_RELEASE) {
        if (event->code & EV_BUTTON3)
            turn_page(self, event);
        else if (first_button && g_is_inside_event(as_item(self), event))
            choose(self);
        else
            send(self, "cancel-action");
    }
    return self.done();
}
ZL_METHOD(PureList, "cause-action", purelist_cause_action, 0);

extern "C" void *purelist_save_status()
{
    ZL_RECEIVER(PURELIST);
    old_chosen = self->chosen;
    old_start = self->start;
    return self.done();
}
ZL_METHOD(PureList, "save-status", purelist_save_status, 0);

extern "C" void *purelist_cancel_action()
{
    ZL_RECEIVER(PURELIST);
    self->chosen = old_chosen;
    self->start = old_start;
    held_entry = -1;
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(PureList, "cancel-action", purelist_cancel_action, 0);

/// Copies all entries to the selection of the window: one in a line, the chosen one in brackets.
extern "C" void *purelist_copy_text_send()
{
    ZL_RECEIVER(PURELIST);
    std::string text;
    int index = 0;
    for (const STRING_LIST *node = self->first; node; node = node->next) {
        std::string line = node->string;
        text += (index++ == self->chosen ? "[" + line + "]" : line) + "\n";
    }
    if (!text.empty()) send(self, "copy-text", text.c_str());
    return self.done();
}
ZL_METHOD(PureList, "copy-text-send", purelist_copy_text_send, 0);
