// What every display method does before and after it draws. A Frame is the method's receiver, with
// the device, the colour bar and the panel; what it has changed on the device comes back on every
// path.
//
//     extern "C" void *fe2d_height_disp()
//     {
//         static ControlPanel panel("fe2d-height", {bar_button(), ruler("factor", factor)});
//         FrameOf<FE2D> frame(fe2d_height_disp, "height-disp : can't manage classes");
//         if (!frame) return frame.done();
//         frame.use_colorbar("height-disp");
//         frame.show(panel);
//         frame.unlit();
//         ...
//         return frame.done();
//     }
//
// Displays of call-back meshes use a MeshFrame (mesh_frame.hh), which adds functions and the lens.
#pragma once

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "meshdisp/frame/controls.hh"
#include "zolpa/colorbar/colorbar.h"

namespace zl::display
{

// How a display says that it cannot draw: on the terminal, or in a box that names an expression.
struct Complaint {
    Complaint(const char *text, const char *expression = nullptr, Place where = Place::here())
        : text(text), expression(expression), where(where)
    {
    }
    const char *text, *expression;
    Place where;
};

// The key of a display method that takes arguments.
template <class Method> void *(*as_display(Method *method))()
{
    return reinterpret_cast<void *(*)()>(reinterpret_cast<void *>(method));
}

class Frame
{
public:
    // The display function is the key of its panel and of its colour bar.
    Frame(void *(*display)(), const Complaint &no_receiver);
    ~Frame();
    Frame(const Frame &) = delete;
    Frame &operator=(const Frame &) = delete;

    // Whether there is a receiver and a device, and nothing has failed since.
    explicit operator bool() const { return is_sound; }

    // The ways to leave the method: with the receiver unless something has failed; with NULL.
    void *done() { return self.done_if(is_sound); }
    void *fail();
    void *fail(const Complaint &complaint);

    // Takes the display's standard colour bar, and as a rule has it drawn with the picture.
    COLORBAR *use_colorbar(const char *title, bool is_drawn = true);

    // Shows the panel while the manager draws this display.
    void show(ControlPanel &panel);
    // A further panel, which all displays that give this key share.
    void show(ControlPanel &panel, const void *shared_key);
    // The same for an item that several displays share, such as the rulers of a plane.
    void show_shared(void *item) const;
    // Whether a manager is drawing, so that items are worth making.
    static bool shows_panels();

    // From 0 to 1; below 1 while the user drags something and frames take too long. A display that
    // then draws less admits it, so that a whole frame follows.
    static double quality();
    static void admit_low_quality();

    // Lines and marks hover a little over the faces that they belong to. Such distances are meant
    // for objects from 1 to 10 units wide; for others they are multiplied by this.
    double hover_scale();

    // ---- the device, until the end of the frame

    bool is_wire() const { return dev->grid_patch == G_GRID; }

    // The attribute gets its present value back; and until then another one.
    template <class Value> Value keep(int type)
    {
        Value value = {};
        get(dev, type, value);
        at_end([=, this] { set(dev, type, value); });
        return value;
    }
    template <class Value> void change(int type, const Value &value)
    {
        keep<Value>(type);
        set(dev, type, value);
    }
    void unlit() { change(G_LIGHT_MODEL, 0); }
    Vec3 keep_line_color() { return keep<Vec3>(G_LINE_COLOR); }
    void keep_matrix(int matrix);
    // Binds the texture of the colour bar. False when the device has none.
    bool bind_colorbar_texture(bool lit);
    // A field of the mesh, or any other variable.
    template <class Value> void change_variable(Value &variable, std::type_identity_t<Value> value)
    {
        at_end([&variable, old = variable] { variable = old; });
        variable = value;
    }
    // Anything else. The last one comes first.
    void at_end(std::function<void()> undo) { undos.push_back(std::move(undo)); }
    // Does all that now, before something is drawn that needs the device as it was.
    void restore();

private:
    Self<INSTANCE> self;

public:
    INSTANCE *const object;
    GRAPHICDEVICE *dev = nullptr;
    COLORBAR *colorbar = nullptr;
    ControlPanel *panel = nullptr; // once it is shown

private:
    const void *const key;
    bool is_sound = false;
    double scale = 0; // see hover_scale
    std::vector<std::function<void()>> undos;
};

template <class Record> class FrameOf : public Frame
{
public:
    using Frame::Frame;
    Record *const mesh = reinterpret_cast<Record *>(object);
};

} // namespace zl::display
