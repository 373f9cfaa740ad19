// ControlPS: the control window as encapsulated PostScript. The file has hundredths of control
// units, and short procedures for lines and colours.
#include "zolpa/manager/ctl_ps.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "devices/postscript/latin_fonts.hh"
#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/printing.h"

using namespace zl;

ZL_CLASS(ControlPS, ControlDevice, CONTROLPS);

namespace
{

struct NamedColor {
    const char *comment, *procedure;
    int index;
    const char *on_paper, *on_screen = on_paper;
};

constexpr NamedColor named_colors[] = {
    {"black", "Ck", BLACK_COLOR, "0 0 0"},
    {"blue", "Cl", BLUE_COLOR, "0 0 1"},
    {"red", "Cr", RED_COLOR, "1 0 0"},
    {"green", "Cg", GREEN_COLOR, "0 1 0"},
    {"cyan", "Cc", CYAN_COLOR, "0 1 1"},
    {"magenta", "Cm", MAGENTA_COLOR, "1 0 1"},
    {"yellow", "Cy", YELLOW_COLOR, "1 1 0"},
    {"white", "Cw", WHITE_COLOR, "1 1 1"},
    {"lower", "Co", PRESSED_LOWER_COLOR, ".2 .2 .2"},
    {"upper", "Cu", PRESSED_UPPER_COLOR, ".9 .9 .9", ".7 .7 .7"},
    {"foreground", "Cf", FOREGROUND_COLOR, "0 0 0", "1 1 1"},
    {"background", "Cb", BACKGROUND_COLOR, ".7 .7 .7", ".4 .4 .4"},
    {"text", "Ct", TEXT_COLOR, ".1 .1 .1", ".9 .9 .9"},
    {"line", "Ci", LINE_COLOR, ".1 .1 .1"},
    {"light", "Ch", LIGHT_ON_COLOR, ".85 .65 0"}};

constexpr char procedures[] = "/s{exch 100 div exch 100 div my exch sub}bd\n"
                              "/S{s lineto stroke}bd\n/m{s moveto}bd\n/l{s lineto}bd\n"
                              "/L{4 2 roll m l}bd\n/X{L stroke}bd\n"
                              "/r{s /y2 ed /x2 ed s /y1 ed /x1 ed x1 y1 moveto\n"
                              "x1 y2 lineto x2 y2 lineto x2 y1 lineto closepath fill}bd\n"
                              "/C{/ra ed s ra 0 360 arc fill}bd\n/c{setrgbcolor}bd\n"
                              "/t{/tx ed s moveto tx show newpath}bd\n";

Vec3 colors[256]; // items change them only when they need another one, whoever listens

struct Writer : CTL_INFO_PS {
    CONTROLPS *device = nullptr;
    double x = 0, y = 0;
    int segments = 0;                 // of the path that is not stroked yet
    const NamedColor *name = nullptr; // the colour written last,
    Vec3 rgb = Vec3(-1, -1, -1);      // or this one

    void point(double px, double py) { fprintf(file, "%.0f %.0f ", 100 * px, 100 * py); }

    void end_line()
    {
        if (segments) fputs(segments == 1 ? "X\n" : "S\n", file);
        segments = 0;
    }
    void line_to(double px, double py)
    {
        if (!segments)
            point(x, y);
        else
            fputs(segments == 1 ? "L " : segments % 6 ? "l " : "l\n", file);
        segments++;
        point(x = px, y = py);
    }
    void use_color(int index)
    {
        end_line();
        const NamedColor *named = std::ranges::find(named_colors, index, &NamedColor::index);
        if (named != std::end(named_colors)) {
            if (named != name) fprintf(file, "%s\n", named->procedure);
            name = named;
        } else if (const Vec3 &wanted = colors[index & 255];
                   name || dot(wanted - rgb, wanted - rgb) >= 0.001) {
            fprintf(file, "%4.3f %4.3f %4.3f c\n", wanted[0], wanted[1], wanted[2]);
            rgb = wanted;
            name = nullptr;
        }
    }
};

Writer *current_ctl_info_ps;

// The host's operations work only while it is the standard device.
template <auto operation, class Result, class... Arguments> Result on_host(Arguments... arguments)
{
    const Writer *writer = current_ctl_info_ps;
    if (!writer) return Result();
    struct Turn {
        CONTROLPS *tee;
        ~Turn() { send(tee, "set-stddev"); }
    } turn = {writer->device};
    send(writer->host, "set-stddev");
    return (writer->host->*operation)(arguments...);
}

template <auto operation, class Result, class... Arguments>
void pass_on(Result (*&slot)(Arguments...))
{
    slot = on_host<operation, Result, Arguments...>;
}

template <auto... operations> void pass_on_all(CONTROLDEVICE *device)
{
    (pass_on<operations>(device->*operations), ...);
}

// Draws on the host. Answers where to write, or NULL.
template <auto operation, class... Arguments> Writer *after(Arguments... arguments)
{
    on_host<operation, void>(arguments...);
    return current_ctl_info_ps;
}

void fill_drawing_slots(CONTROLDEVICE *dev)
{
    using D = CONTROLDEVICE;
    dev->update = [] {
        if (Writer *out = after<&D::update>()) out->end_line();
    };
    dev->set_color = [](int index) {
        if (Writer *out = after<&D::set_color>(index)) out->use_color(out->color = index);
    };
    dev->set_text_color = [](int index) {
        if (Writer *out = after<&D::set_text_color>(index)) out->text_color = index;
    };
    dev->change_color = [](int index, VEC3 *rgb) {
        if (after<&D::change_color>(index, rgb) && rgb) colors[index & 255] = Vec3(*rgb);
    };
    dev->moveto = [](double x, double y) {
        Writer *out = after<&D::moveto>(x, y);
        if (!out) return;
        out->end_line();
        out->x = x;
        out->y = y;
    };
    dev->drawto = [](double x, double y) {
        if (Writer *out = after<&D::drawto>(x, y)) out->line_to(x, y);
    };
    dev->relative_drawto = [](double dx, double dy) {
        if (Writer *out = after<&D::relative_drawto>(dx, dy))
            out->line_to(out->x + dx, out->y + dy);
    };
    dev->draw_string = [](double x, double y, const char *text) {
        Writer *out = after<&D::draw_string>(x, y, text);
        if (!out || !text || !*text) return;
        out->use_color(out->text_color);
        fprintf(out->file, "%.0f %.0f(%s)t\n", 100 * x, 100 * y, g_ps_str_ctops(text));
        out->use_color(out->color);
    };
    dev->rectangle = [](double x0, double y0, double x1, double y1) {
        Writer *out = after<&D::rectangle>(x0, y0, x1, y1);
        if (!out) return;
        out->end_line();
        out->point(x0, y0);
        out->point(x1, y1);
        fputs("r\n", out->file);
    };
    dev->circle = [](double x, double y, double radius) {
        Writer *out = after<&D::circle>(x, y, radius);
        if (!out) return;
        out->end_line();
        out->point(x, y);
        fprintf(out->file, "%.2f C\n", radius);
    };
}

void fill_slots(CONTROLDEVICE *dev)
{
    using D = CONTROLDEVICE;
    pass_on_all<&D::attribute, &D::clear, &D::set_rgb_color, &D::get_color, &D::get_mouse,
                &D::fix_mouse, &D::free_mouse, &D::set_mouse, &D::reinit, &D::get_control_size,
                &D::wait, &D::clear_event_queue, &D::spaceball, &D::handle_events, &D::menu_button,
                &D::read_string, &D::middle_button, &D::get_free_color_index, &D::kind_of_clipping,
                &D::set_clip_rects, &D::get_unit_per_pixel, &D::stringwidth, &D::stringheight,
                &D::copy_string>(dev);
    fill_drawing_slots(dev);
}

void g_unset_control_ps(CONTROLDEVICE *device)
{
    if (!device) error("No ControlPS device to unset standard device");
    current_ctl_info_ps = nullptr;
}

} // namespace

void g_ps_ctl_write_header(double x0, double y0, double x1, double y1, double height)
{
    Writer *out = current_ctl_info_ps;
    if (!out) return;
    constexpr double margin = 72;
    const double scale = std::min(452 / std::max(x1, 12.0), 699 / std::max(y1, 26.0));
    fprintf(out->file,
            "%%!PS-Adobe-2.0 EPSF-1.2\n%%%%Creator: ZOLPA PostScript Driver\n"
            "%%%%Title: Zolpa Output\n%%%%Pages: 1\n%%%%BoundingBox: %.0f %.0f %.0f %.0f\n"
            "%%%%DocumentFonts: Courier-Bold\n%%%%EndComments\n/D 50 dict def D begin\n"
            "/bd{bind def}bind def/ed{exch def}bd\n/my %.4f def\n%s%s",
            floor(margin + scale * x0), floor(margin + scale * y0), ceil(margin + scale * x1),
            ceil(margin + scale * y1), height, procedures, ps::latin_fonts);
    const bool as_on_screen = getenv("ZOLPAdrvctlpsXcolors");
    for (const NamedColor &color : named_colors)
        fprintf(out->file, "%%%s\n/%s{%s c}bd\n", color.comment, color.procedure,
                as_on_screen ? color.on_screen : color.on_paper);
    fprintf(out->file,
            "end\n%%%%EndProlog\n\n%%%%Page: 1 1\nD begin\n%.4f %.4f translate %.4f dup scale\n"
            "/Courier-Bold findfont latin\n1.66 3 matrix scale makefont %f scalefont setfont\n"
            "1 27 div 1.5 mul setlinewidth\n/x1 %.4f def /y1 %.4f def /x2 %.4f def /y2 %.4f def\n"
            "x1 y1 moveto x1 y2 lineto x2 y2 lineto x2 y1 lineto closepath clip newpath\n",
            margin, margin, scale, out->device->stringwidth("X"), x0, y0, x1, y1);
    out->name = nullptr;
    out->use_color(BACKGROUND_COLOR);
}

/// Opens the file of that name. Returns NULL when it can't be written.
extern "C" void *controlps_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    CONTROLDEVICE *host = send(ControlDevice, "get-stddev");
    if (!host) return self.fail("controlps_new_instance: no host device found");
    CONTROLPS *tee = send(self, "^new-instance", name);
    if (!tee) return self.fail("controlps_new_instance: superclass failed");
    FILE *file = name ? fopen(name, "w") : nullptr;
    if (!file) {
        send(tee, "delete");
        return self.done(nullptr);
    }
    host->refcount++;
    tee->mode = 2;
    tee->info = new Writer{{host, file, TEXT_COLOR, LINE_COLOR}, tee};
    tee->write_header = g_ps_ctl_write_header;
    fill_slots(reinterpret_cast<CONTROLDEVICE *>(tee));
    return self.done(tee);
}
ZL_METHOD(ControlPS, "new-instance", controlps_new_instance, 0);

/// From now on what is drawn in the control window is recorded, until another device becomes the
/// standard one.
extern "C" void *controlps_set_stddev()
{
    Self<CONTROLDEVICE> self(on_instance);
    if (!self) return self.fail("No CONTROLPS device to make standard device");
    controldevice_define_stddev(self, g_unset_control_ps);
    current_ctl_info_ps = static_cast<Writer *>(self->info);
    return self.done();
}
ZL_METHOD(ControlPS, "set-stddev", controlps_set_stddev, 0);

/// Ends and closes the file.
extern "C" void *controlps_free()
{
    ZL_RECEIVER(CONTROLPS);
    if (auto *out = static_cast<Writer *>(self->info)) {
        out->end_line();
        fputs("showpage end\n", out->file);
        if (ferror(out->file) | fclose(out->file)) error("controlps_free: cannot write the file");
        send(out->host, "delete");
        delete out;
    }
    return self.done(send(self, "^free"));
}
ZL_METHOD(ControlPS, "free", controlps_free, 0);
