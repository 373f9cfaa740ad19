// A whole session with a real mouse and keyboard: a client shows an object, and the user moves,
// minimizes and restores layers, answers a question, interrupts a computation and leaves.
#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <atomic>
#include <chrono>
#include <cmath>
#include <functional>
#include <thread>
#include <unistd.h>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "manager/standard.hh"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/vhdl.h"

using namespace zl;

namespace
{

struct GLOBE {
    INSTANCE_FIELDS
    std::atomic<int> frames;
    std::atomic<int> answer;
    std::atomic<int> steps; // of a long computation
    std::atomic<bool> stopped;
};

// Gets the keys that the user presses, and tells him where an item is.
struct KEYCOUNTER {
    INTERACTIVE_FIELDS
    std::atomic<int> keys;
    const char *path;
    double x, y; // the item's middle
};

} // namespace

ZL_CLASS(Globe, TreeObject, GLOBE);
ZL_CLASS(KeyCounter, Interactive, KEYCOUNTER);

extern "C" void *globe_display()
{
    Self<GLOBE> self(on_instance);
    GRAPHICDEVICE *dev = send(GraphicDevice, "get-stddev");
    constexpr int steps = 24;
    for (int i = 0; i < steps; i++)
        for (int j = 0; j < steps; j++) {
            dev->begin_patch4();
            for (auto [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
                double u = 2 * M_PI * (i + a) / steps, v = M_PI * (j + b) / steps;
                VEC3 n = {std::cos(u) * std::sin(v), std::cos(v), std::sin(u) * std::sin(v)};
                VEC3 p = {0.7 * n[0], 0.7 * n[1], 0.7 * n[2]};
                dev->patch_normal(n);
                dev->patch_vertex(p);
            }
            dev->end_patch4();
        }
    self->frames++;
    return self.done();
}
ZL_METHOD(Globe, "display", globe_display, 0);

extern "C" void *globe_ask_send()
{
    Self<GLOBE> self(on_instance);
    self->answer = g_msgbox("Question", "Is the globe round?", mbfYes | mbfNo);
    return self.done();
}
ZL_METHOD(Globe, "ask-send", globe_ask_send, 0);

extern "C" void *globe_compute_send()
{
    Self<GLOBE> self(on_instance);
    MANAGER *manager = send(Manager, "get-stdmgr");
    int i = 0;
    send(manager, "disable-menu", &i, 0.0, 400.0, int(dfInt));
    for (; i < 400 && send(manager, "process-events", nullptr); i++) {
        self->steps = i + 1;
        usleep(10000);
    }
    send(manager, "enable-menu");
    self->stopped = i < 400;
    return self.done();
}
ZL_METHOD(Globe, "compute-send", globe_compute_send, 0);

extern "C" void *keycounter_cause_action(CTL_EVENT *)
{
    Self<KEYCOUNTER> self(on_instance);
    ITEM *item = self->path ? send(standard_manager, "path-to-item", self->path) : nullptr;
    EXPECT_TRUE(item || !self->path) << self->path;
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    self->x = (left + right) / 2;
    self->y = (top + bottom) / 2;
    self->keys++;
    return self.done();
}
ZL_METHOD(KeyCounter, "cause-action", keycounter_cause_action, 0);

namespace
{

struct Picture {
    int width, height;
    std::vector<unsigned long> pixels;
    bool operator==(const Picture &) const = default;
};

// Prints where two pictures differ, instead of all pixels.
testing::AssertionResult same(const Picture &a, const Picture &b)
{
    if (a == b) return testing::AssertionSuccess();
    int count = 0, x0 = a.width, y0 = a.height, x1 = 0, y1 = 0;
    for (int i = 0; i < a.width * a.height; i++) {
        if (a.pixels[i] == b.pixels[i]) continue;
        int x = i % a.width, y = i / a.width;
        x0 = std::min(x0, x), x1 = std::max(x1, x);
        y0 = std::min(y0, y), y1 = std::max(y1, y);
        count++;
    }
    return testing::AssertionFailure()
           << count << " pixels differ, x " << x0 << " to " << x1 << ", y " << y0 << " to " << y1;
}

// Sits in front of the display: looks at the control window, and uses the mouse and the keyboard.
class User
{
public:
    explicit User(KEYCOUNTER *counter) : counter(counter), display(XOpenDisplay(nullptr))
    {
        const CTL_INFO_X11 &info = *current_ctl_info_x11;
        window = info.window;
        scale_x = info.scale_x;
        scale_y = info.scale_y;
        Window root = DefaultRootWindow(display), child;
        XTranslateCoordinates(display, window, root, 0, 0, &x0, &y0, &child);
    }
    ~User() { XCloseDisplay(display); }

    static void run(const std::string &command)
    {
        EXPECT_EQ(system(command.c_str()), 0) << command;
    }

    // Positions are control units.
    std::string at(double x, double y) const
    {
        return format(" mousemove %d %d", x0 + int(x * scale_x), y0 + int(y * scale_y));
    }
    std::string to(const char *path)
    {
        counter->path = path;
        act("");
        counter->path = nullptr;
        return at(counter->x, counter->y);
    }
    void click(const char *path) { act(to(path) + " click 1"); }
    void drag(double from_x, double from_y, double to_x, double to_y, int button = 1)
    {
        std::string actions = at(from_x, from_y) + format(" mousedown %d", button);
        for (int step = 1; step <= 7; step++)
            actions +=
                at(from_x + (to_x - from_x) * step / 7, from_y + (to_y - from_y) * step / 7) +
                " sleep 0.01";
        act(actions + format(" mouseup %d", button));
    }

    // Does something and waits until the program has seen it all.
    void act(const std::string &actions)
    {
        int before = counter->keys;
        run("xdotool " + actions + " key F9");
        wait_until([&] { return counter->keys > before; });
    }

    template <class Condition> void wait_until(Condition holds)
    {
        for (int i = 0; i < 1000 && !holds(); i++) usleep(10000);
        EXPECT_TRUE(holds());
    }

    Picture look()
    {
        Picture last = {}, now = picture();
        while (now != last) {
            usleep(50000);
            last = std::exchange(now, picture());
        }
        return now;
    }

    // Everything in the window is drawn anew.
    void wipe()
    {
        XClearArea(display, window, 0, 0, 0, 0, True);
        XSync(display, False);
        act("");
    }

    void save_picture(const char *name)
    {
        if (const char *folder = getenv("ZL_TEST_PICTURES"))
            run(format("import -window root %s/%s.png", folder, name));
    }

private:
    Picture picture()
    {
        XWindowAttributes size;
        XGetWindowAttributes(display, window, &size);
        XImage *image =
            XGetImage(display, window, 0, 0, size.width, size.height, AllPlanes, ZPixmap);
        Picture result = {size.width, size.height, {}};
        for (int y = 0; y < size.height; y++)
            for (int x = 0; x < size.width; x++) result.pixels.push_back(XGetPixel(image, x, y));
        XDestroyImage(image);
        return result;
    }

    KEYCOUNTER *counter;
    Display *display;
    Window window;
    double scale_x, scale_y;
    int x0, y0;
};

class Session : public testing::Test
{
protected:
    Session()
    {
        manager = send(Manager, "get-stdmgr");
        globe = send(Globe, "new-instance", "globe");
        counter = send(KeyCounter, "new-instance", "keys");
    }
    ~Session() override
    {
        for (LAYER *layer : layers) {
            send(manager, "remove-layer", layer);
            send(layer, "delete");
        }
        send(counter, "delete");
        send(globe, "delete");
    }

    LAYER *add_layer(const char *name, double left, double top, const char *method)
    {
        LAYER *layer = send(Layer, "new-instance", name);
        send(layer, "set-pref-size", 6.0, 5.0);
        send(layer, "set-pref-pos", left, top + 5);
        send(layer, "add-inter", send(Button, "new-instance", method, globe, method));
        send(manager, "add-layer", layer);
        layers.push_back(layer);
        return layer;
    }

    // Shows the globe while the user acts. He leaves at the end.
    void play(std::function<void(User &)> actions)
    {
        manager->key_active = reinterpret_cast<ITEM *>(counter);
        std::thread thread([&] {
            User user(counter);
            user.wait_until([&] { return globe->frames > 0; });
            user.act(user.at(1, 3.5)); // keys go to the window under the pointer
            actions(user);
            user.click("/main/top-row/exit");
            user.save_picture("exit");
            user.run("xdotool" + user.to("/msgbox/Alert/Yes") + " click 1");
        });
        EXPECT_EQ(send(manager, "handle", globe), manager);
        thread.join();
    }

    std::vector<LAYER *> layers;
    MANAGER *manager;
    GLOBE *globe;
    KEYCOUNTER *counter;
};

} // namespace

TEST_F(Session, LayersLeaveNoTrail)
{
    add_layer("first", 1, 10, "ask-send");
    LAYER *second = add_layer("second", 4, 17.3, "ask-send");
    play([&](User &user) {
        user.save_picture("start");
        const Picture start = user.look();
        user.drag(6, 17.6, 4.2, 11.7);
        user.save_picture("dragged");
        const Picture dragged = user.look();
        EXPECT_FALSE(same(dragged, start));
        user.wipe();
        EXPECT_TRUE(same(user.look(), dragged));

        const std::string minimize = user.at(7.8, 11.9) + " click 1"; // the title button
        user.act(minimize);
        user.save_picture("minimized");
        const Picture minimized = user.look();
        EXPECT_FALSE(same(minimized, dragged));
        user.wipe();
        EXPECT_TRUE(same(user.look(), minimized));
        user.act(minimize);
        EXPECT_TRUE(same(user.look(), dragged));

        user.drag(2.25, 14, 3.25, 14, 3); // the third button resizes
        EXPECT_NEAR(second->constr_size[0], 5, 0.04);
        user.drag(3.25, 14, 2.25, 14, 3);
        user.drag(4.2, 11.7, 6, 17.6);
        EXPECT_TRUE(same(user.look(), start));
    });
}

// On a small screen the units are lower than wide.
TEST_F(Session, LayersKeepTheirFramesInALowWindow)
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    auto set_height = [&](int height) {
        XResizeWindow(info.display, info.window, info.width, height);
        manager->control->reinit();
    };
    const int usual_height = info.height;
    set_height(480);
    add_layer("lower", 1, 4, "ask-send");
    for (int i = 0; i < 4; i++) add_layer("upper", 2 + i, 7 + 1.3 * i, "ask-send");
    play([&](User &user) {
        user.drag(3, 4.5, 5, 9.5); // under the others
        const Picture dragged = user.look();
        user.wipe();
        EXPECT_TRUE(same(user.look(), dragged));
    });
    set_height(usual_height);
}

TEST_F(Session, QuestionsAndLongComputations)
{
    add_layer("questions", 1, 10, "ask-send");
    add_layer("work", 1, 17, "compute-send");
    play([&](User &user) {
        const Picture start = user.look();
        user.click("/questions/ask-send");
        user.save_picture("question");
        EXPECT_EQ(globe->answer, 0);
        user.click("/msgbox/Question/Yes");
        EXPECT_EQ(globe->answer, mbfYes);
        EXPECT_TRUE(same(user.look(), start));

        user.run("xdotool" + user.to("/work/compute-send") + " click 1");
        user.wait_until([&] { return globe->steps > 20; });
        user.save_picture("computation");
        user.click("/Wait.../pause");
        user.act("");
        int steps = globe->steps;
        user.act("");
        EXPECT_EQ(globe->steps, steps);
        user.click("/Wait.../abort");
        user.wait_until([&] { return bool(globe->stopped); });
        EXPECT_TRUE(same(user.look(), start));
    });
}

TEST_F(Session, LayersOutOfSightComeBack)
{
    LAYER *layer = add_layer("shy", 1, 10, "ask-send");
    ITEM *button = send(Button, "new-instance", "make-invisible-send", layer, "hide");
    send(layer, "add-inter", button);
    play([&](User &user) {
        const Picture start = user.look();
        user.click("/shy/hide");
        user.save_picture("hidden");
        EXPECT_EQ(manager->hidden_layers, 1);
        user.act(user.to("/restore-layers/restore") + " mousedown 1 mousemove_relative 20 0");
        user.save_picture("list");
        user.act("mouseup 1");
        EXPECT_EQ(manager->hidden_layers, 0);
        EXPECT_TRUE(same(user.look(), start));
    });
}
