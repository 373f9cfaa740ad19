// Panels as C source that builds them again. "c-show" of each class writes the lines for what the
// class adds; what no message can express becomes a comment.
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kernel/files/replace_file.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "projects/project.hh"
#include "projects/tools/items/value_names.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::item_edit;
using std::string;

namespace
{

// ---- names

constexpr char record_types[] =
    " GROUP INTERACTIVE ITEM LINE LAYER MATRIX_EDIT METHLIST BAR1D FUNCTION_BAR1D PURERULER "
    "PURESCROLLBAR SCROLLBAR BUTTON CHECKBOX CHECKFIELD CYCLE_BUTTON ICONBUTTON RADIO "
    "SELECTOR COLOR_SEL COLORALPHA_SEL PURESPLINEEDITOR SPLINE_EDITOR FILELIST METHLAYER "
    "PURELIST XLIST MULTIEDITOR MULTIRULER PUREMULTIRULER PLANE SPHERE INPUT PROMPT "
    "TEXTMESSAGE ";

constexpr char taken_names[] =
    " asm auto bool break case char const continue default do double else enum errno extern false "
    "float for goto if inline int linux long mgr register restrict return short signed sizeof "
    "static stderr stdin stdout struct switch true typedef typeof union unix unsigned void "
    "volatile while zolpa ";

bool is_among(const string &word, const char *words)
{
    return strstr(words, (" " + word + " ").c_str());
}

// That of a superclass, when the public headers have no record for the class.
string type_name(const CLASS *isa)
{
    for (; isa; isa = isa->superclass) {
        string name = isa->name;
        for (char &letter : name) letter = letter == '-' ? '_' : char(toupper(letter));
        if (is_among(name, record_types)) return name;
    }
    return "ITEM";
}

bool is_letter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Keywords, classes, types and constants such as mfNorthWest.
bool is_taken(const string &name)
{
    return name.empty() || is_among(name, taken_names) || class_named(name.c_str()) ||
           std::ranges::all_of(name, isupper) ||
           (name.size() > 2 && name[1] == 'f' && isupper(name[2]));
}

string variable_name(const ITEM *item, const GROUP *among = nullptr, const string &group_name = "")
{
    string name;
    for (const char *c = item->name; *c; c++)
        name += is_letter(*c) ? string(1, *c) : format("_%02x", static_cast<unsigned char>(*c));
    int namesakes = 0, before = 0;
    for (const ITEM *other = among ? among->first_item : nullptr; other; other = other->next_item) {
        if (other == item) before = namesakes;
        namesakes += strcmp(other->name, item->name) == 0;
    }
    if (namesakes > 1) name += format("__%d", before);
    while (is_taken(name) || name == group_name) name += '_';
    return name;
}

// ---- values

string number(double value, const char *pattern = "%.16g")
{
    if (!(std::abs(value) < 1.79e308)) // what would not be read back
        return format("%.17g", std::isnan(value) ? 0 : std::clamp(value, -DBL_MAX, DBL_MAX));
    const string text = format(pattern, value);
    return text.find_first_of(".eE") == text.npos ? text + "." : text;
}

string pair(const VEC2 values, const char *automatic)
{
    auto text = [&](double value) { return value == MENU_MAX_SIZE ? automatic : number(value); };
    return text(values[0]) + "," + text(values[1]);
}

string named(int value, const BUTTON_LABEL *names)
{
    const char *name = name_of(value, names);
    return name ? name : std::to_string(value);
}

string truth(int flag)
{
    return flag ? "TRUE" : "FALSE";
}

// With an indent, it is broken into lines.
string literal(const char *text, const char *indent = nullptr)
{
    if (!text) return "NULL";
    constexpr char special[] = "\a\b\t\n\r\"\\", letters[] = "abtnr\"\\";
    string result = "\"";
    int column = 0;
    for (const char *at = text; *at; at++) {
        if (indent && column >= 40) {
            result += format("\"\n%s  \"", indent);
            column = 0;
        }
        const size_t before = result.size();
        const auto c = static_cast<unsigned char>(*at);
        if (const char *found = strchr(special, c))
            result += {'\\', letters[found - special]};
        else if (c < ' ' || c >= 127) // a digit behind it would count as its own
            result +=
                format("\\x%02x%s", c, isxdigit(static_cast<unsigned char>(at[1])) ? "\"\"" : "");
        else
            result += c == '?' && result.back() == '?' ? "\\?" : string(1, *at); // no trigraphs
        column += result.size() - before > 1 ? 2 : 1;
    }
    return result + "\"";
}

string method_literal(const char *stored)
{
    return literal(stored ? g_strip_method(stored) : nullptr);
}

// ---- the lines of each class

struct Source {
    FILE *file;
    const char *indent, *variable;

    void send(const char *method, const string &arguments) const
    {
        fprintf(file, "%sZOLPA(%s,\"%s\")(%s);\n", indent, variable, method, arguments.c_str());
    }
    void remark(bool applies, const char *text) const
    {
        if (applies) fprintf(file, "%s/* can't %s */\n", indent, text);
    }
};

void item_lines(const Source &out, const ITEM *item)
{
    out.send("set-pref-size", pair(item->pref_size, "MENU_MAX_SIZE"));
    out.send("set-pref-pos", pair(item->pref_pos, "MENU_AUTO_POSITION"));
    out.send("set-rel-size-mode", truth(item->item_flags & ITEM_RELATIVE_WIDTH) + "," +
                                      truth(item->item_flags & ITEM_RELATIVE_HEIGHT));
    out.send("set-fill-mode", named(item->fill_mode, fill_mode_names));
    if (item->color_index == RGB_COLOR)
        fprintf(out.file,
                "%s{VEC3 item_color={%s,%s,%s};\n%s ZOLPA (%s, \"set-color\")(item_color);}\n",
                out.indent, number(item->color[0], "%.5g").c_str(),
                number(item->color[1], "%.5g").c_str(), number(item->color[2], "%.5g").c_str(),
                out.indent, out.variable);
    else
        out.send("set-color-index", named(item->color_index, color_names));
    out.send("set-add-action",
             method_literal(item->add_action) + "," + method_literal(item->remove_action));
    out.send("set-help-text", literal(item->help_text, out.indent));
}

void text_lines(const Source &out, const TEXTMESSAGE *text)
{
    auto side = [](int value, const char *one, const char *two) {
        return string(value == 1 ? one : value == 2 ? two : "afCenter");
    };
    out.send("set-text", literal(text->text));
    out.send("set-align", side(text->horizontal, "afRight", "afLeft") + " | " +
                              side(text->vertical, "afTop", "afBottom"));
    out.send("change-border", named(text->border, border_names));
}

void interactive_lines(const Source &out, const INTERACTIVE *item)
{
    out.remark(item->side_effects, "write effects");
    out.send("set-action", method_literal(item->action));
    out.send("set-method", method_literal(item->method));
    out.send("set-state-mask", format("0x%x", item->state_mask));
    out.remark(item->more_methods && item->more_methods->head, "more methods yet");
    const void *target = item->target;
    if (!target || target == item || target == item->isa)
        out.send("set-instance", !target          ? "NULL"
                                 : target == item ? out.variable
                                                  : item->isa->name);
    else
        out.remark(true, "write instance");
    out.send("set-label", literal(item->label));
    out.remark(item->layers, "write layers");
    out.send("set", named(item->active, active_names));
    out.send("set-redraw-flag", named(item->redraw_flag, redraw_names));
}

void button_lines(const Source &out, const BUTTON *button)
{
    out.send("set-state", truth(button->state));
    out.send("set-draw-method", method_literal(button->draw_method));
}

void box_lines(const Source &out, const CHECKBOX *box)
{
    out.remark(box->variable || box->owner, "write variable");
}

void choice_lines(const Source &out, const CYCLE_BUTTON *button)
{
    if (!button->count) return;
    string labels;
    for (int i = 0; i < button->count; i++)
        labels +=
            format("{%d,%s},", button->labels[i].value, literal(button->labels[i].label).c_str());
    out.send("set-label-list", "(BUTTON_LABEL[]){" + labels + "{0,NULL}}");
    out.send("select-labelnr", std::to_string(button->selected));
}

void icon_lines(const Source &out, const ITEM *)
{
    out.remark(true, "write icons");
}

void group_lines(const Source &out, const GROUP *group)
{
    out.remark(group->replacements, "write replace_to");
    out.remark(group->replaced_by, "write replacer_of");
    out.remark(group->replaced_items, "write replaced_items");
    out.send("change-border", named(group->border, border_names));
    if (!group->first_item) return;
    string indent = string(out.indent) + "  ";
    if (indent.starts_with("        ")) indent.replace(0, 8, "\t");
    const Source inside = {out.file, indent.c_str(), out.variable};
    fprintf(out.file, "%s{\n", out.indent);
    for (const ITEM *member : members(group))
        fprintf(out.file, "%s%s*%s;\n", inside.indent, type_name(member->isa).c_str(),
                variable_name(member, group, out.variable).c_str());
    for (const ITEM *member : members(group)) {
        const string name = variable_name(member, group, out.variable);
        fputc('\n', out.file);
        send(member, "c-show", 0, out.file, inside.indent, 1, name.c_str(),
             type_name(member->isa).c_str());
        inside.send("add-inter", name);
    }
    fprintf(out.file, "%s}\n", out.indent);
}

void layer_lines(const Source &out, const LAYER *layer)
{
    out.remark(layer->creator, "write creator");
    if (layer->layer_flags)
        fprintf(out.file, "%s%s->layer_flags=%d;\n", out.indent, out.variable, layer->layer_flags);
}

void bar_lines(const Source &out, const BAR1D *bar)
{
    out.remark(bar->eval_fn, "write eval");
    out.remark(bar->inv_eval_fn, "write inv_eval");
    out.remark(bar->vhdl && bar->vhdl->value, "write variable");
    out.send("set-type", named(bar->vhdl ? bar->vhdl->declaration_format : dfDouble, format_names));
    out.send("set-min-max", number(bar->min_value) + "," + number(bar->max_value));
    out.send("set-offset", number(bar->offset));
    out.send("set-step-size", number(bar->step_size));
    out.send("set-scale", number(bar->scale));
    out.remark(bar->fix_flags, "write bar1d_flags");
}

void scrollbar_lines(const Source &out, const SCROLLBAR *bar)
{
    out.send("set-total-size", number(bar->total_size));
    out.send("set-bar-size", number(bar->bar_size));
}

// Widgets without lines of their own, which their superclass could not draw.
const CLASS *plain_widget_class(const void *item)
{
    for (CLASS *isa : {Input, Line, Rectangle, Plane, Sphere, PureList, Step_Button})
        if (g_has_superclass(item, isa)) return isa;
    return nullptr;
}

// What "c-show" of one class consists of.
template <class Record> struct Lines {
    const char *isa;       // that makes the item, or NULL
    const char *arguments; // of its "new-instance", around the item's name
    void (*own)(const Source &, const Record *) = nullptr;
    const char *inherited = "^c-show";

    void *write(int skip, const Source &out, int with_creation, const char *type) const
    {
        ZL_RECEIVER(Record);
        if (skip) return self.done();
        if (!out.file || !out.indent || !out.variable || !type)
            return self.fail("c-show: NULL argument");
        if (const CLASS *plain = with_creation ? plain_widget_class(self) : nullptr)
            fprintf(out.file, "%s%s=(%s*)ZOLPA(%s,\"new-item\")(%s);\n", out.indent, out.variable,
                    type, plain->name, literal(self->name).c_str());
        else if (with_creation && isa)
            fprintf(out.file, "%s%s=(%s*)ZOLPA(%s,\"new-instance\")(%s);\n", out.indent,
                    out.variable, type, isa,
                    format(arguments, literal(self->name).c_str()).c_str());
        if (inherited) send(self, inherited, 0, out.file, out.indent, 0, out.variable, type);
        if (own) own(out, self);
        return self.done();
    }
};

void write_item(const ITEM *item, FILE *file)
{
    send(item, "c-show", 0, file, "  ", 1, variable_name(item).c_str(),
         type_name(item->isa).c_str());
}

} // namespace

#define C_SHOW(Class, function, ...)                                                               \
    extern "C" void *function(int skip, FILE *file, const char *indent, int with_creation,         \
                              const char *variable, const char *type)                              \
    {                                                                                              \
        return __VA_ARGS__.write(skip, {file, indent, variable}, with_creation, type);             \
    }                                                                                              \
    ZL_PROJECT_METHOD("item-edit", Class, "c-show", function, 0)

/// Writes the lines of C source for what the class adds to the item: see "c-show-send".
C_SHOW(Item, item_c_show, Lines<ITEM>{"Item", "%s", item_lines, nullptr});
C_SHOW(Textmessage, textmessage_c_show, Lines<TEXTMESSAGE>{"Textmessage", "%s", text_lines});
C_SHOW(StaticText, statictext_c_show, Lines<ITEM>{"StaticText", "%s, NULL"});
C_SHOW(Interactive, interactive_c_show, Lines<INTERACTIVE>{"Interactive", "%s", interactive_lines});
C_SHOW(Button, button_c_show, Lines<BUTTON>{"Button", "NULL,NULL,%s", button_lines});
C_SHOW(Bigbutton, bigbutton_c_show, Lines<ITEM>{"Bigbutton", "NULL,NULL,%s"});
C_SHOW(Checkbox, checkbox_c_show, Lines<CHECKBOX>{"Checkbox", "%s,NULL", box_lines});
C_SHOW(Cycle_Button, cycle_button_c_show,
       Lines<CYCLE_BUTTON>{"Cycle_Button", "NULL,NULL,%s,NULL", choice_lines});
C_SHOW(ComboButton, combobutton_c_show, Lines<ITEM>{"ComboButton", "NULL,NULL,%s,NULL"});
C_SHOW(IconButton, iconbutton_c_show, Lines<ITEM>{"IconButton", "NULL,NULL,%s", icon_lines});
C_SHOW(Group, group_c_show, Lines<GROUP>{"Group", "%s", group_lines});
C_SHOW(Layer, layer_c_show, Lines<LAYER>{"Layer", "%s", layer_lines});
C_SHOW(Bar1d, bar1d_c_show, Lines<BAR1D>{nullptr, nullptr, bar_lines, "@Interactive:c-show"});
C_SHOW(Ruler, ruler_c_show, Lines<ITEM>{"Ruler", "NULL,%s,dfDouble"});
C_SHOW(Slider, slider_c_show, Lines<ITEM>{"Slider", "NULL,%s,dfDouble"});
C_SHOW(Scrollbar, scrollbar_c_show,
       Lines<SCROLLBAR>{"Scrollbar", "NULL,%s,dfDouble", scrollbar_lines});

/// Prints C source that builds the item with all its members, and writes it into "items.c" as a
/// whole program. Returns NULL when that file could not be written.
extern "C" void *item_c_show_send()
{
    ZL_RECEIVER(ITEM);
    write_item(self, stdout);
    fflush(stdout);
    ReplacedFile file("items.c");
    if (!file) return self.done(nullptr);
    const string name = variable_name(self);
    fprintf(file,
            "/* created by c-show */\n#include <zolpa.h>\nint main(void)\n{\n"
            "  MANAGER *mgr = (MANAGER *)ZOLPA (Manager, \"get-stdmgr\")();\n  %s *%s;\n",
            type_name(self->isa).c_str(), name.c_str());
    write_item(self, file);
    fprintf(file,
            "  ZOLPA(mgr,\"add-inter\")(%s);\n"
            "  ZOLPA(mgr,\"handle\")(ZOLPA(Scene,\"new-instance\")(\"main\"));\n  return 0;\n}\n",
            name.c_str());
    return self.done_if(file.finish());
}
ZL_PROJECT_METHOD("item-edit", Item, "c-show-send", item_c_show_send, 0);

// The user has marked the track, and means the bar.
extern "C" void *pureruler_c_show_send()
{
    ZL_RECEIVER(ITEM);
    return self.done_if(!self->group || send(self->group, "c-show-send"));
}
ZL_PROJECT_METHOD("item-edit", PureRuler, "c-show-send", pureruler_c_show_send, 0);
