// The recording control device. Like every control device it has operations without a device
// argument, which work on the current one.
#include "manager/recording_control.hh"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <iterator>
#include <utility>

#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::test;

ZL_CLASS(ControlRecorder, ControlDevice, CONTROLDEVICE);

namespace
{

constexpr double character_width = 0.25, line_height = 0.5, pixel = 1.0 / 28;

// The drawing state, and where the pointer was at the last event that was handed out.
struct State {
    explicit State(RecordingControl *owner) : owner(owner) {}
    RecordingControl *owner;
    int color = BACKGROUND_COLOR;
    int text_color = TEXT_COLOR;
    double pen[2] = {};
    std::vector<GRECT> clip;
    double pointer[2] = {};
    int held = 0;
    bool fixed = false;
    GRECT fence = {};
};

State *current;

void record(Drawn::Kind kind, GRECT rect, int color, const char *label = "")
{
    current->owner->drawn.push_back({kind, rect, color, label, current->clip});
}

// ---- drawing

void set_color(int index)
{
    current->color = index;
}

int get_color(int *index)
{
    return *index = current->color;
}

void set_text_color(int index)
{
    current->text_color = index;
}

void clear()
{
    std::vector<GRECT> clip = std::exchange(current->clip, {});
    double *size = current->owner->size;
    record(Drawn::rectangle, {0, 0, size[0], size[1]}, BACKGROUND_COLOR);
    current->clip = clip;
}

void moveto(double x, double y)
{
    current->pen[0] = x;
    current->pen[1] = y;
}

void drawto(double x, double y)
{
    record(Drawn::line, {current->pen[0], current->pen[1], x, y}, current->color);
    moveto(x, y);
}

void relative_drawto(double dx, double dy)
{
    drawto(current->pen[0] + dx, current->pen[1] + dy);
}

void rectangle(double x0, double y0, double x1, double y1)
{
    record(Drawn::rectangle,
           {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)},
           current->color);
}

void circle(double x, double y, double radius)
{
    record(Drawn::circle, {x - radius, y - radius, x + radius, y + radius}, current->color);
}

double stringwidth(const char *text)
{
    return character_width * strlen(text);
}

double stringheight(const char *)
{
    return line_height;
}

void draw_string(double x, double y, const char *text)
{
    record(Drawn::text, {x, y - line_height, x + stringwidth(text), y}, current->text_color, text);
}

void set_clip_rects(GRECT_LIST *list)
{
    current->clip.clear();
    for (; list; list = list->next) current->clip.push_back(*list->rect);
}

int *kind_of_clipping()
{
    static int kind[2] = {1, 1000};
    return kind;
}

// ---- colours and sizes

int get_free_color_index()
{
    auto &colors = current->owner->free_colors;
    int index = 16 + int(colors.size());
    if (index == 30) return 0;
    colors[index] = {0, 0, 0};
    return index;
}

void change_color(int index, VEC3 *rgb)
{
    auto &colors = current->owner->free_colors;
    EXPECT_TRUE(colors.contains(index)) << "only free colours can be changed";
    colors[index].assign(*rgb, *rgb + 3);
    current->color = index;
}

void get_control_size(double *width, double *height)
{
    *width = current->owner->size[0];
    *height = current->owner->size[1];
}

double get_unit_per_pixel()
{
    return pixel;
}

int attribute(int, int, int *value)
{
    if (value) *value = 0;
    return 1;
}

// ---- the user

void get_mouse(double *x, double *y)
{
    const GRECT &fence = current->fence;
    *x = current->pointer[0];
    *y = current->pointer[1];
    if (!current->fixed) return;
    *x = std::max(std::min(*x, fence.x1), fence.x0);
    *y = std::max(std::min(*y, fence.y1), fence.y0);
}

void set_mouse(double x, double y)
{
    current->pointer[0] = x;
    current->pointer[1] = y;
}

void fix_mouse(double x, double xmin, double xmax, double y, double ymax, double ymin)
{
    set_mouse(x, y);
    current->fixed = true;
    current->fence = {xmin, ymin, xmax, ymax};
}

void free_mouse()
{
    current->fixed = false;
}

int menu_button()
{
    return current->held & EV_BUTTON1;
}

int middle_button()
{
    return current->held & EV_BUTTON2;
}

void clear_event_queue()
{
    current->owner->events.clear();
}

int handle_events(CTL_EVENT *event, int wait)
{
    RecordingControl &owner = *current->owner;
    while (owner.events.empty() && !owner.steps.empty()) {
        auto step = std::move(owner.steps.front());
        owner.steps.pop_front();
        step();
    }
    *event = {};
    if (owner.events.empty()) return !wait;
    *event = owner.events.front();
    owner.events.pop_front();
    if (event->type & (EV_REFRESH | EV_RESIZE)) return 1;
    set_mouse(event->x, event->y);
    current->held = event->state & EV_BUTTONS;
    if (event->type == EV_PRESS) current->held |= event->code;
    if (event->type == EV_RELEASE) current->held &= ~event->code;
    return 1;
}

int read_string(double, double, char *buffer, double)
{
    auto &answers = current->owner->answers;
    *buffer = 0;
    if (answers.empty()) return 1;
    strcpy(buffer, answers.front().substr(0, 255).c_str());
    answers.pop_front();
    return 0;
}

void copy_string(const char *text)
{
    current->owner->copied = text;
}

void unset(CONTROLDEVICE *)
{
    current = nullptr;
}

} // namespace

extern "C" void *controlrecorder_set_stddev()
{
    ZL_RECEIVER(CONTROLDEVICE);
    controldevice_define_stddev(self, unset);
    current = static_cast<State *>(self->info);
    return self.done();
}
ZL_METHOD(ControlRecorder, "set-stddev", controlrecorder_set_stddev, 0);

RecordingControl::RecordingControl(double width, double height) : size{width, height}
{
    dev = send(ControlRecorder, "new-instance", "recorder");
    dev->info = new State(this);
    dev->attribute = attribute;
    dev->clear = clear;
    dev->set_color = set_color;
    dev->set_text_color = set_text_color;
    dev->get_color = get_color;
    dev->change_color = change_color;
    dev->moveto = moveto;
    dev->drawto = drawto;
    dev->relative_drawto = relative_drawto;
    dev->draw_string = draw_string;
    dev->get_mouse = get_mouse;
    dev->fix_mouse = fix_mouse;
    dev->free_mouse = free_mouse;
    dev->set_mouse = set_mouse;
    dev->rectangle = rectangle;
    dev->circle = circle;
    dev->get_control_size = get_control_size;
    dev->clear_event_queue = clear_event_queue;
    dev->handle_events = handle_events;
    dev->menu_button = menu_button;
    dev->read_string = read_string;
    dev->middle_button = middle_button;
    dev->get_free_color_index = get_free_color_index;
    dev->kind_of_clipping = kind_of_clipping;
    dev->set_clip_rects = set_clip_rects;
    dev->get_unit_per_pixel = get_unit_per_pixel;
    dev->stringwidth = stringwidth;
    dev->stringheight = stringheight;
    dev->copy_string = copy_string;
    send(dev, "set-stddev");
}

RecordingControl::~RecordingControl()
{
    for (CTL_EVENT &event : events) grect_list_free(event.rects);
    auto *state = static_cast<State *>(dev->info);
    if (current == state) controldevice_define_stddev(nullptr, nullptr);
    send(dev, "delete");
    delete state;
}

// ---- what was drawn

static bool contains(const GRECT &rect, double x, double y)
{
    return x >= rect.x0 && x <= rect.x1 && y >= rect.y0 && y <= rect.y1;
}

static bool is_clipped(const Drawn &drawn, double x, double y)
{
    return !drawn.clip.empty() &&
           std::ranges::none_of(drawn.clip, [=](auto &rect) { return contains(rect, x, y); });
}

bool Drawn::covers(double x, double y) const
{
    if (kind == line || kind == text || is_clipped(*this, x, y)) return false;
    double radius = (rect.x1 - rect.x0) / 2;
    return kind == rectangle ? contains(rect, x, y)
                             : std::hypot(x - rect.x0 - radius, y - rect.y0 - radius) <= radius;
}

std::vector<Drawn> RecordingControl::all(Drawn::Kind kind) const
{
    std::vector<Drawn> result;
    std::ranges::copy_if(drawn, std::back_inserter(result),
                         [kind](const Drawn &entry) { return entry.kind == kind; });
    return result;
}

int RecordingControl::color_at(double x, double y) const
{
    for (auto entry = drawn.rbegin(); entry != drawn.rend(); ++entry)
        if (entry->covers(x, y)) return entry->color;
    return BACKGROUND_COLOR;
}

// Whether the middle of the text is neither cut off nor painted over.
static bool is_visible(const std::vector<Drawn> &drawn, const Drawn &text)
{
    double x = (text.rect.x0 + text.rect.x1) / 2, y = (text.rect.y0 + text.rect.y1) / 2;
    auto covers = [=](const Drawn &entry) { return entry.covers(x, y); };
    return !is_clipped(text, x, y) && std::none_of(&text, &*drawn.begin() + drawn.size(), covers);
}

std::vector<std::string> RecordingControl::texts() const
{
    std::vector<std::string> result;
    for (const Drawn &entry : drawn)
        if (entry.kind == Drawn::text && is_visible(drawn, entry)) result.push_back(entry.label);
    return result;
}

bool RecordingControl::shows(const std::string &text) const
{
    return std::ranges::count(texts(), text) > 0;
}

GRECT RecordingControl::place_of(const std::string &text) const
{
    for (auto entry = drawn.rbegin(); entry != drawn.rend(); ++entry)
        if (entry->kind == Drawn::text && entry->label == text && is_visible(drawn, *entry))
            return entry->rect;
    ADD_FAILURE() << "the control window doesn't show \"" << text << '"';
    return {-1, -1, -1, -1};
}

// ---- what the user does

void RecordingControl::append(int type, int code, double x, double y)
{
    CTL_EVENT event = {};
    event.type = type;
    event.code = code;
    event.state = modifiers | held;
    event.x = x;
    event.y = y;
    if (type & (EV_MOTION | EV_RELEASE)) {
        event.dx = x - pointer[0];
        event.dy = y - pointer[1];
    }
    event.window = EV_CONTROL_WINDOW;
    events.push_back(event);
    pointer[0] = x;
    pointer[1] = y;
}

void RecordingControl::press(double x, double y, int button)
{
    append(EV_PRESS, button, x, y);
    held |= button;
}

void RecordingControl::move(double x, double y)
{
    if (held) append(EV_MOTION, held, x, y);
    pointer[0] = x;
    pointer[1] = y;
}

void RecordingControl::release(double x, double y)
{
    append(EV_RELEASE, held, x, y);
    held = 0;
}

void RecordingControl::hold(int ticks)
{
    while (ticks-- > 0) append(EV_HELD, held, pointer[0], pointer[1]);
}

void RecordingControl::click(double x, double y, int button)
{
    press(x, y, button);
    release(x, y);
}

void RecordingControl::click(const std::string &text, int button)
{
    GRECT place = place_of(text);
    click((place.x0 + place.x1) / 2, (place.y0 + place.y1) / 2, button);
}

void RecordingControl::drag(double x0, double y0, double x1, double y1, int button)
{
    press(x0, y0, button);
    move(x1, y1);
    release(x1, y1);
}

void RecordingControl::type(const std::string &text)
{
    for (char c : text)
        append(EV_CHAR, modifiers & EV_CONTROL ? toupper(c) : c, pointer[0], pointer[1]);
}

void RecordingControl::key(int special_key)
{
    append(EV_CTLKEY, special_key, pointer[0], pointer[1]);
}

void RecordingControl::expose(std::vector<GRECT> rects)
{
    CTL_EVENT event = {};
    event.type = EV_REFRESH;
    event.window = EV_CONTROL_WINDOW;
    for (const GRECT &rect : rects)
        event.rects =
            grect_list_append(event.rects, grect_alloc(rect.x0, rect.y0, rect.x1, rect.y1));
    events.push_back(event);
}

void RecordingControl::resize(double width, double height)
{
    size[0] = width;
    size[1] = height;
    CTL_EVENT event = {};
    event.type = EV_RESIZE;
    event.dx = width;
    event.dy = height;
    event.window = EV_CONTROL_WINDOW;
    events.push_back(event);
}
