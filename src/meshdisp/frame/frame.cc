// The frame of the display methods.
#include "meshdisp/frame/frame.hh"

#include <cmath>

#include "manager/standard.hh"
#include "math/linear/box.hh"
#include "zolpa/devices.h"

namespace zl::display
{

Frame::Frame(void *(*display)(), const Complaint &no_receiver)
    : self(on_instance), object(self), key(reinterpret_cast<const void *>(display))
{
    if (!object) {
        fail(no_receiver);
        return;
    }
    dev = graphic_device();
    is_sound = dev;
}

Frame::~Frame()
{
    restore();
}

// Each comes to its turn, also when there was no memory for the one before.
void Frame::restore()
{
    for (; !undos.empty(); undos.pop_back())
        guarded("end of a display", [&] { return undos.back()(), true; });
}

void *Frame::fail()
{
    is_sound = false;
    return done();
}

void *Frame::fail(const Complaint &complaint)
{
    const auto &[text, expression, where] = complaint;
    if (expression)
        g_errorbox(text, where.file, where.line, expression);
    else
        error(text, where);
    return fail();
}

COLORBAR *Frame::use_colorbar(const char *title, bool is_drawn)
{
    colorbar = send(Colorbar, "get-stdcolorbar", key, title);
    if (colorbar && is_drawn) send(colorbar, "display");
    return colorbar;
}

bool Frame::shows_panels()
{
    return standard_manager && standard_manager->drawing;
}

double Frame::quality()
{
    double quality = 1;
    if (standard_manager) send(standard_manager, "get-display-quality", &quality);
    return quality;
}

void Frame::admit_low_quality()
{
    if (standard_manager) send(standard_manager, "low-display-quality");
}

void Frame::show(ControlPanel &shown)
{
    panel = &shown;
    show(shown, key);
}

void Frame::show(ControlPanel &shown, const void *panel_key)
{
    GROUP *group = shows_panels() ? shown.prepare(*this) : nullptr;
    // With other displays between two objects of this one, the manager asks twice.
    if (!group || !send(standard_manager, "new-handle", panel_key, 1) || group->group) return;
    send(group, "update"); // other panels may share its variables
    send(standard_manager, "add-inter", group);
}

void Frame::show_shared(void *item) const
{
    if (item && shows_panels()) send(standard_manager, "display-item", item, item, nullptr);
}

double Frame::hover_scale()
{
    if (scale) return scale;
    const Box box(object);
    const Vec3 size = box.is_empty() ? Vec3() : box.size();
    const double width = std::max({size[0], size[1], size[2]});
    return scale = std::isnormal(width) ? width / std::clamp(width, 1.0, 10.0) : 1;
}

void Frame::keep_matrix(int matrix)
{
    struct {
        MATRIX44 matrix;
    } kept;
    g_matrix44_set_identity(kept.matrix);
    dev->transform(G_MODE_GET, matrix, kept.matrix);
    at_end([=, this]() mutable { dev->transform(G_MODE_SET, matrix, kept.matrix); });
}

bool Frame::bind_colorbar_texture(bool lit)
{
    const int texture = colorbar ? g_colorbar_get_texture(colorbar, dev) : 0;
    if (!texture) return false;
    g_texture_set_attribute(dev, G_TEXTURE_MODE, texture,
                            lit ? G_TEXTURE_MODULATE_MODE : G_TEXTURE_DECAL_MODE);
    at_end([this] { dev->end_texture(); });
    if (!dev->begin_texture(texture)) g_colorbar_update_texture(colorbar, dev);
    return true;
}

} // namespace zl::display
