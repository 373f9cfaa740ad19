// The project "tuneogl": a dialog whose four gizmos show the state of OpenGL and change it
// directly, past the attributes of the graphic device.
#include <algorithm>
#include <cstring>
#include <string>

#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "projects/tool_layer.hh"
#include "widgets/composite.hh"
#include "zolpa/projects/opengl_tools.h"
#include "zolpa/widgets.h"

#include "devices/opengl/ogl.hh"

using namespace zl;

CLASS *TuneOgl;

namespace
{

#define NAMED(value)                                                                               \
    {                                                                                              \
        value, #value                                                                              \
    }
const BUTTON_LABEL hint_modes[] = {NAMED(GL_FASTEST), NAMED(GL_NICEST), NAMED(GL_DONT_CARE), {}};
const BUTTON_LABEL compare_func_features[] = {
    NAMED(GL_NEVER),  NAMED(GL_LESS),    NAMED(GL_EQUAL),
    NAMED(GL_LEQUAL), NAMED(GL_GREATER), NAMED(GL_NOTEQUAL),
    NAMED(GL_GEQUAL), NAMED(GL_ALWAYS),  {}};
#undef NAMED

LAYER *project_layer;

// ---- OpenGL

// What the device has gathered is drawn before anything changes.
bool has_context()
{
    if (current_info_ogl) flush_draw();
    if (!current_info_ogl) g_infobox(nullptr, "The graphic device\ndoes not use OpenGL.");
    return current_info_ogl;
}

int whole(GLenum name)
{
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

double real(GLenum name)
{
    GLdouble value = 0;
    glGetDoublev(name, &value);
    return value;
}

const char *text_of(GLenum name)
{
    const GLubyte *text = glGetString(name);
    return text ? reinterpret_cast<const char *>(text) : "";
}

void enable(GLenum ability, bool on)
{
    (on ? glEnable : glDisable)(ability);
}

// ---- the controls of a gizmo, each at its place

class Controls
{
public:
    Controls(TUNEOGL *dialog, LAYER *layer, const std::string &kind)
        : dialog(dialog), layer(layer), method("handle-" + kind + "-l")
    {
    }

    struct Place {
        double x, y, width;
    };

    void text(const char *name, const std::string &text, Place at, int color = TEXT_COLOR) const
    {
        add(new_item(StaticText, I_Name, name, I_Text, text.c_str(), I_Align, afLeft,
                     I_TextcolorIndex, color, I_End),
            at);
    }
    void box(const char *name, const char *label, int *flag, Place at,
             int color = YELLOW_COLOR) const
    {
        add(new_item(Checkbox, I_Name, name, I_Label, label, I_Var, flag, I_TextcolorIndex, color,
                     I_Instance, dialog, I_Method, method.c_str(), I_End),
            at);
    }
    template <class Number>
    void field(const char *name, const char *pattern, Number *variable, Place at) const
    {
        add(new_item(Input, I_Name, name, I_Var, variable,
                     std::is_integral_v<Number> ? dfInt : dfDouble, 24, I_PrintFormat, pattern,
                     I_Instance, dialog, I_Method, method.c_str(), I_End),
            at);
    }
    void choice(const char *name, const BUTTON_LABEL *labels, Place at) const
    {
        add(new_item(ComboButton, I_Name, name, I_LabelList, labels, I_Instance, dialog, I_Method,
                     method.c_str(), I_End),
            at);
    }
    void separator(const char *name, double y) const
    {
        add(new_item(Line, I_Name, name, I_Type, LINE_FLAT, I_ColorIndex, PRESSED_LOWER_COLOR,
                     I_End),
            {0.5, y, 9}, 0.25);
    }

private:
    void add(ITEM *item, Place at, double height = 1) const
    {
        send(item, "set-pref-size", at.width, height);
        send(item, "set-pref-pos", at.x, at.y);
        send(item, "set-fill-mode", mfNorthWest);
        send(layer, "add-inter", item);
    }

    TUNEOGL *dialog;
    LAYER *layer;
    std::string method;
};

void set_choice(LAYER *layer, const char *name, int value)
{
    if (ITEM *button = send(layer, "get-entry-by-name", name, 0)) send(button, "set-value", value);
}

// ---- lines

void fill_line(TUNEOGL *dialog, const Controls &add)
{
    GLdouble range[2] = {};
    glGetDoublev(GL_LINE_WIDTH_RANGE, range);
    add.text("st-line-width", "line width", {0, 1, 3}, YELLOW_COLOR);
    add.field("i-line-width", "%g", &dialog->line_width, {3, 3, 4});
    add.text("st-line-width", "current:", {0, 3, 3});
    add.text("st-line-width",
             format("min: %g  max: %g  step size: %g", range[0], range[1],
                    real(GL_LINE_WIDTH_GRANULARITY)),
             {0, 2, 10});
    add.box("st-line-stipple", "line stipple", &dialog->line_stipple, {0, 5, 3.75});
    add.field("i-line-stipple-repeat", "repeat: %d", &dialog->stipple_repeat, {0, 6, 5});
    add.field("i-line-stipple-pattern", "pattern: %d", &dialog->stipple_pattern, {5, 6, 5});
    add.box("st-line-smooth", "line smooth", &dialog->line_smooth, {0, 8, 3.75});
    add.text("st-line-smooth-hint", "hint:", {0, 9, 3});
    add.choice("cb-line-smooth-hint", hint_modes, {3, 9, 4});
    add.separator("line1", 3.5);
    add.separator("line2", 6.5);
}

void read_line(TUNEOGL *dialog)
{
    dialog->line_width = real(GL_LINE_WIDTH);
    dialog->line_stipple = glIsEnabled(GL_LINE_STIPPLE);
    dialog->stipple_pattern = whole(GL_LINE_STIPPLE_PATTERN);
    dialog->stipple_repeat = whole(GL_LINE_STIPPLE_REPEAT);
    dialog->line_smooth = glIsEnabled(GL_LINE_SMOOTH);
    dialog->line_smooth_hint = whole(GL_LINE_SMOOTH_HINT);
    if (dialog->line_layer)
        set_choice(dialog->line_layer, "cb-line-smooth-hint", dialog->line_smooth_hint);
}

// ---- the depth buffer and the alpha test

void fill_zbuffer(TUNEOGL *dialog, const Controls &add)
{
    add.box("cb-zbuffer", "zbuffer", &dialog->depth_test, {0, 1, 4});
    add.text("st-zbuffer-func", "function:", {0, 2, 3});
    add.choice("cb-zbuffer-func", compare_func_features, {3, 2, 3.5});
    add.box("cb-zbuffer-mask", "write enable", &dialog->depth_write, {6.5, 2, 3.5}, TEXT_COLOR);
    add.text("st-depth-range", "range:", {0, 3, 3});
    add.field("i-depth-range-near", "near: %g", dialog->depth_range, {3, 3, 3.5});
    add.field("i-depth-range-far", "far: %g", dialog->depth_range + 1, {6.5, 3, 3.5});
    add.box("cb-alpha-test", "alpha test", &dialog->alpha_test, {0, 5, 4});
    add.text("st-alpha-func", "function:", {0, 6, 3});
    add.choice("cb-alpha-func", compare_func_features, {3, 6, 3.5});
    add.text("st-alpha-ref", "ref. value:", {0, 7, 3});
    add.field("cb-alpha-ref", "%g", &dialog->alpha_reference, {3, 7, 3.5});
    add.separator("line1", 3.5);
}

void read_zbuffer(TUNEOGL *dialog)
{
    dialog->depth_test = glIsEnabled(GL_DEPTH_TEST);
    dialog->depth_function = whole(GL_DEPTH_FUNC);
    dialog->depth_write = whole(GL_DEPTH_WRITEMASK) != 0;
    glGetDoublev(GL_DEPTH_RANGE, dialog->depth_range);
    dialog->alpha_test = glIsEnabled(GL_ALPHA_TEST);
    dialog->alpha_function = whole(GL_ALPHA_TEST_FUNC);
    dialog->alpha_reference = real(GL_ALPHA_TEST_REF);
    if (!dialog->zbuffer_layer) return;
    set_choice(dialog->zbuffer_layer, "cb-zbuffer-func", dialog->depth_function);
    set_choice(dialog->zbuffer_layer, "cb-alpha-func", dialog->alpha_function);
}

// ---- about the implementation

void fill_info(TUNEOGL *dialog, const Controls &)
{
    send(dialog->info_layer, "add-inter",
         new_item(StaticText, I_Name, "st0", I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE, I_FillMode,
                  mfNorthWest, I_Align, afTop | afLeft, I_End));
}

// The list of extensions is cut after the last one that has room.
void read_info(TUNEOGL *dialog)
{
    std::string extensions = text_of(GL_EXTENSIONS);
    std::ranges::replace(extensions, ' ', '\n');
    std::string text =
        format("Vendor: %s\nRenderer: %s\nVersion: %s\n\ncolor buffer: (%d,%d,%d,%d)\nzbuffer: %d\n"
               "acc. buffer: (%d,%d,%d,%d)\n\nExtensions:\n%s",
               text_of(GL_VENDOR), text_of(GL_RENDERER), text_of(GL_VERSION), whole(GL_RED_BITS),
               whole(GL_GREEN_BITS), whole(GL_BLUE_BITS), whole(GL_ALPHA_BITS),
               whole(GL_DEPTH_BITS), whole(GL_ACCUM_RED_BITS), whole(GL_ACCUM_GREEN_BITS),
               whole(GL_ACCUM_BLUE_BITS), whole(GL_ACCUM_ALPHA_BITS), extensions.c_str());
    constexpr size_t room = sizeof dialog->info_text - 1;
    if (text.size() > room) text.resize(std::min(text.rfind('\n', room), room));
    strcpy(dialog->info_text, text.c_str());
    if (!dialog->info_layer) return;
    if (ITEM *item = send(dialog->info_layer, "get-entry", nullptr, StaticText))
        send(item, "set-text", dialog->info_text);
}

// ---- what the gizmos have in common

struct Gizmo {
    std::string kind;
    double height;
    LAYER *TUNEOGL::*layer;
    void (*fill)(TUNEOGL *, const Controls &);
    void (*read)(TUNEOGL *);
};

enum { line, zbuffer, color, info };

const Gizmo &gizmo(int index)
{
    static const Gizmo gizmos[] = {
        {"line", 12.25, &TUNEOGL::line_layer, fill_line, read_line},
        {"zbuffer", 10.25, &TUNEOGL::zbuffer_layer, fill_zbuffer, read_zbuffer},
        {"color", 12.25, &TUNEOGL::color_layer, nullptr, nullptr},
        {"info", 12.25, &TUNEOGL::info_layer, fill_info, read_info}};
    return gizmos[index];
}

// "apply" only draws the picture again.
GROUP *new_button_row(TUNEOGL *dialog, const std::string &kind)
{
    auto button = [dialog](const char *name, const char *label,
                           const std::string &method) -> ITEM * {
        return new_item(Button, I_Name, name, I_Label, label, I_Instance, dialog, I_Method,
                        method.c_str(), I_RSizeX, 1.0 / 3, I_FillMode, mfNorthWest, I_End);
    };
    return new_item(Group, I_Name, "g-apply-close", I_RSizeX, 1, I_SizeY, 1, I_FillMode,
                    mfSouthEast, I_Item, button("b-refresh", "refresh", "refresh-" + kind + "-l"),
                    I_Item, button("b-apply", "apply", "no-operation-send"), I_Item,
                    button("b-dismiss", "close", "close-" + kind + "-l"), I_End);
}

void refresh(TUNEOGL *dialog, const Gizmo &gizmo)
{
    if (gizmo.read) gizmo.read(dialog);
    if (dialog->*gizmo.layer) send(dialog->*gizmo.layer, "update");
}

void close(TUNEOGL *dialog, const Gizmo &gizmo)
{
    LAYER *&layer = dialog->*gizmo.layer;
    if (layer) unbind_members(as_group(layer));
    close_layer(layer);
}

void open(TUNEOGL *dialog, const Gizmo &gizmo)
{
    LAYER *&layer = dialog->*gizmo.layer;
    if (!layer) {
        watch(layer, new_item(Layer, I_Name, ("l-" + gizmo.kind).c_str(), I_Label,
                              (gizmo.kind + " gizmo").c_str(), I_Size, 10.5, gizmo.height,
                              I_FillMode, mfMouseRelative, I_Pos, 0, 0, I_Item,
                              new_button_row(dialog, gizmo.kind), I_End));
        if (gizmo.fill) gizmo.fill(dialog, Controls(dialog, layer, gizmo.kind));
        send(layer, "show");
    }
    refresh(dialog, gizmo);
}

template <int index> void *open_gizmo()
{
    ZL_RECEIVER(TUNEOGL);
    if (!has_context()) return self.done(nullptr);
    open(self, gizmo(index));
    return self.done();
}

template <int index> void *refresh_gizmo()
{
    ZL_RECEIVER(TUNEOGL);
    if (!has_context()) return self.done(nullptr);
    refresh(self, gizmo(index));
    return self.done();
}

template <int index> void *close_gizmo()
{
    ZL_RECEIVER(TUNEOGL);
    close(self, gizmo(index));
    return self.done();
}

template <int index> void add_gizmo_methods(ProjectSetup &project)
{
    static const std::string open = "open-" + gizmo(index).kind + "-l",
                             refresh = "refresh-" + gizmo(index).kind + "-l",
                             close = "close-" + gizmo(index).kind + "-l";
    project.method(TuneOgl, open.c_str(), method_entry<open_gizmo<index>>, 0);
    project.method(TuneOgl, refresh.c_str(), method_entry<refresh_gizmo<index>>, 0);
    project.method(TuneOgl, close.c_str(), method_entry<close_gizmo<index>>, 0);
}

} // namespace

// ---- made and freed

extern "C" void *tuneogl_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    TUNEOGL *dialog = send(self, "^new-instance", name);
    if (!dialog) return self.done(nullptr);
    send(dialog, "set-pref-size", 8.0, 7.25);
    send(dialog, "set-label", "OpenGL configuration");
    for (int index : {line, zbuffer, color, info}) {
        const std::string &kind = gizmo(index).kind;
        send(dialog, "add-inter",
             new_item(Button, I_Name, ("b-" + kind).c_str(), I_Label, (kind + " gizmo").c_str(),
                      I_Instance, dialog, I_Method, ("open-" + kind + "-l").c_str(), I_RSizeX, 1,
                      I_FillMode, mfNorthWest, I_Redraw, 0, I_End));
    }
    return self.done(dialog);
}
ZL_PROJECT_METHOD("tuneogl", TuneOgl, "new-instance", tuneogl_new_instance, 0);

extern "C" void *tuneogl_free()
{
    ZL_RECEIVER(TUNEOGL);
    for (int index : {line, zbuffer, color, info}) close(self, gizmo(index));
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("tuneogl", TuneOgl, "free", tuneogl_free, 0);

// ---- changes. A choice button sends its value; other controls send themselves in its place.

extern "C" void *tuneogl_handle_line_l(intptr_t value)
{
    ZL_RECEIVER(TUNEOGL);
    if (!has_context()) return self.done(nullptr);
    if (value >= GL_DONT_CARE && value <= GL_NICEST) self->line_smooth_hint = int(value);
    if (self->line_width > 0) glLineWidth(float(self->line_width));
    glLineStipple(self->stipple_repeat, self->stipple_pattern & 0xffff);
    enable(GL_LINE_STIPPLE, self->line_stipple);
    glHint(GL_LINE_SMOOTH_HINT, self->line_smooth_hint);
    enable(GL_LINE_SMOOTH, self->line_smooth);
    refresh(self, gizmo(line));
    return self.done();
}
ZL_PROJECT_METHOD("tuneogl", TuneOgl, "handle-line-l", tuneogl_handle_line_l, 0);

extern "C" void *tuneogl_handle_zbuffer_l(intptr_t value, const ITEM *item)
{
    ZL_RECEIVER(TUNEOGL);
    if (!has_context()) return self.done(nullptr);
    if (value >= GL_NEVER && value <= GL_ALWAYS && item) {
        if (strcmp(item->name, "cb-zbuffer-func") == 0) self->depth_function = int(value);
        if (strcmp(item->name, "cb-alpha-func") == 0) self->alpha_function = int(value);
    }
    glDepthRange(self->depth_range[0], self->depth_range[1]);
    glDepthFunc(self->depth_function);
    glDepthMask(self->depth_write != 0);
    enable(GL_DEPTH_TEST, self->depth_test);
    glAlphaFunc(self->alpha_function, float(self->alpha_reference));
    enable(GL_ALPHA_TEST, self->alpha_test);
    refresh(self, gizmo(zbuffer));
    return self.done();
}
ZL_PROJECT_METHOD("tuneogl", TuneOgl, "handle-zbuffer-l", tuneogl_handle_zbuffer_l, 0);

// ---- the project

extern "C" void *project_tuneogl_init(int)
{
    ZL_RECEIVER(PROJECT);
    return self.done_if(open_tool_layer(project_layer, TuneOgl, "tuneogl"));
}

extern "C" void *project_tuneogl_exit()
{
    ZL_RECEIVER(PROJECT);
    close_tool_layer(project_layer);
    return self.done();
}

extern "C" void *project_tuneogl_add()
{
    Self<PROJECT> self(on_instance);
    return self ? self.done() : self.refuse();
}

ZL_PROJECT("tuneogl", project_tuneogl_setup, offered)
{
    /// A dialog that shows the state of OpenGL and changes it directly, past the attributes of the
    /// graphic device. "open-line-l", "open-zbuffer-l", "open-color-l" and "open-info-l" open its
    /// four gizmos, "refresh-line-l" and so on read the state anew, "close-line-l" and so on close
    /// them.
    project.new_class(Layer, TuneOgl, "TuneOgl", sizeof(TUNEOGL));
    add_gizmo_methods<line>(project);
    add_gizmo_methods<zbuffer>(project);
    add_gizmo_methods<color>(project);
    add_gizmo_methods<info>(project);
    project.method(TuneOgl, "handle-color-l", method_entry<refresh_gizmo<color>>, 0);
    project.on_init("tuneogl-init", project_tuneogl_init);
    project.on_exit("tuneogl-exit", project_tuneogl_exit);
    project.on_add("tuneogl-add", project_tuneogl_add);
    project.version(1, 0, "Aug 19, 1998");
}
