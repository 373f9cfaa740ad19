// new_item: makes an item and sends it one message for each tag. What a tag takes, which classes
// understand it and what is sent stands in the table; the few tags that need more have a function.
#include "zolpa/widgets/new_item.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <initializer_list>
#include <optional>
#include <utility>

#include "widgets/face.hh"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

constexpr int most_errors = 25;

// An item in the making.
struct Draft {
    ITEM *item = nullptr;
    const char *name = nullptr; // as given by the tags so far
    const char *label = nullptr;
    const char *method = nullptr;
    const char *action = nullptr;
    bool has_variable = false;
    void *bar_variable = nullptr;
    bool has_step = false;
    std::optional<double> offset;
    int errors = 0;

    // By name, since some classes come with modules.
    bool is_a(const char *class_name) const
    {
        const CLASS *isa = item->isa;
        while (isa && strcmp(isa->name, class_name) != 0) isa = isa->superclass;
        return isa;
    }
    template <class Record> Record *as() const { return reinterpret_cast<Record *>(item); }

    [[gnu::format(printf, 2, 3)]] void complain(const char *message, ...)
    {
        va_list values;
        va_start(values, message);
        vfprintf(stderr, message, values);
        va_end(values);
        errors++;
    }
};

using Values = const TagValue *;

const char *text(const TagValue &value)
{
    return reinterpret_cast<const char *>(value.word);
}

void *pointer(const TagValue &value)
{
    return reinterpret_cast<void *>(value.word);
}

// ---- names: the first one that is given serves for what has none

void set_name_and_label(Draft &draft, const char *name)
{
    send(draft.item, "set-name", name);
    send(draft.item, "set-label", name);
}

void set_name(Draft &draft, Values values)
{
    draft.name = text(values[0]);
    send(draft.item, "set-name", draft.name);
    if (draft.is_a("Interactive") && !draft.label) send(draft.item, "set-label", draft.name);
}

void set_label(Draft &draft, Values values)
{
    draft.label = text(values[0]);
    send(draft.item, draft.is_a("Interactive") ? "set-label" : "set-text", draft.label);
    if (!draft.name) send(draft.item, "set-name", draft.label);
}

void set_method(Draft &draft, Values values)
{
    draft.method = text(values[0]);
    send(draft.item, "set-method", draft.method);
    if (!draft.name && !draft.label) set_name_and_label(draft, draft.method);
}

void set_action(Draft &draft, Values values)
{
    draft.action = text(values[0]);
    send(draft.item, "set-action", draft.action);
    if (!draft.name && !draft.label && !draft.method) set_name_and_label(draft, draft.action);
}

// ---- size and position. Groups lay out their members at once.

void set_size(Draft &draft, double width, double height)
{
    send(draft.item, "set-pref-size", width, height);
    if (draft.is_a("Group")) send(draft.item, "calc-inter");
}

void set_both_sizes(Draft &draft, Values values)
{
    set_size(draft, values[0].number, values[1].number);
}

void set_width(Draft &draft, Values values)
{
    bool relative_height = draft.item->item_flags & ITEM_RELATIVE_HEIGHT;
    set_size(draft, values[0].number, relative_height ? draft.item->pref_size[1] : 1.0);
}

void set_height(Draft &draft, Values values)
{
    bool relative_width = draft.item->item_flags & ITEM_RELATIVE_WIDTH;
    set_size(draft, relative_width ? draft.item->pref_size[0] : MENU_MAX_SIZE, values[0].number);
}

void set_relative_size(Draft &draft, Values values)
{
    send(draft.item, "set-rel-size-mode", 1, 1);
    set_size(draft, values[0].number, values[1].number);
}

void set_relative_width(Draft &draft, Values values)
{
    send(draft.item, "set-rel-size-mode", 1, 0);
    set_size(draft, values[0].number, draft.item->pref_size[1]);
}

void set_relative_height(Draft &draft, Values values)
{
    send(draft.item, "set-rel-size-mode", 0, 1);
    set_size(draft, MENU_MAX_SIZE, values[0].number);
}

void set_x(Draft &draft, Values values)
{
    send(draft.item, "set-pref-pos", values[0].number, draft.item->pref_pos[1]);
}

void set_y(Draft &draft, Values values)
{
    send(draft.item, "set-pref-pos", draft.item->pref_pos[0], values[0].number);
}

// ---- looks and state

void set_color(Draft &draft, Values values)
{
    VEC3 color = {values[0].number, values[1].number, values[2].number};
    send(draft.item, "set-color", &color);
}

void set_bar_color(Draft &draft, Values values)
{
    VEC3 color = {values[0].number, values[1].number, values[2].number};
    send(draft.item, "set-bar-color", &color);
}

void make_expert(Draft &draft, Values)
{
    send(draft.item, "set-user-level", 1);
}

void make_inactive(Draft &draft, Values)
{
    send(draft.item, "set", INACTIVE);
}

void target_itself(Draft &draft, Values)
{
    send(draft.item, "set-instance", draft.item);
}

// ---- bars

void set_min(Draft &draft, Values values)
{
    double min = values[0].number, max = draft.as<BAR1D>()->max_value;
    send(draft.item, "set-min-max", min, max > min ? max : 1e37);
}

void set_max(Draft &draft, Values values)
{
    double max = values[0].number, min = draft.as<BAR1D>()->min_value;
    send(draft.item, "set-min-max", min < max ? min : -1e37, max);
}

void set_step(Draft &draft, Values values)
{
    draft.has_step = true;
    send(draft.item, "set-step-size", values[0].number);
}

void fix_range(Draft &draft, Values)
{
    send(draft.item, "fix-min-max", 1, 1);
}

// Sent last, since the bar moves on when its value is out of sight.
void remember_offset(Draft &draft, Values values)
{
    draft.offset = values[0].number;
}

void replace_spline(Draft &draft, Values values)
{
    send(draft.item, "unset-spline");
    send(draft.item, "set-spline", pointer(values[0]));
}

// ---- the variable

const char *const dform_name[] = {"dfInt",    "dfFloat", "dfDouble",
                                  "dfString", "dfGroup", "dfRegexp"};

bool accepts_format(Draft &draft, int format, int highest)
{
    if (format >= dfInt && format <= highest) return true;
    bool known = format >= dfInt && format <= dfRegexp;
    draft.complain("new_item: DECLARATION_FORMAT \"%s\" not allowed for class \"%s\"\n",
                   known ? dform_name[format] : "unknown", draft.item->isa->name);
    return false;
}

// The bar meets its variable when it has its range: before, it would cut the value to another one.
void bind_bar(Draft &draft, Values values)
{
    int format = int(values[1].word);
    if (!accepts_format(draft, format, dfDouble)) return;
    draft.has_variable = true;
    draft.bar_variable = pointer(values[0]);
    send(draft.item, "set-var-and-type", nullptr, format);
    if (format == dfInt && !draft.has_step) send(draft.item, "set-step-size", 1.0);
}

// A text variable whose size nobody knows is never written.
void bind_field(Draft &draft, Values values)
{
    int format = int(values[1].word), size = int(values[2].word);
    bool accepted = accepts_format(draft, format, dfString);
    if (size > 0)
        send(draft.item, "set-max-size", size);
    else
        draft.complain("new_item: max input size must be positive\n");
    if (!accepted) return;
    draft.has_variable = true;
    bool safe = size > 0 || format != dfString;
    send(draft.item, "set-var-and-type", safe ? pointer(values[0]) : nullptr, format);
}

void set_default_value(Draft &draft, Values values)
{
    if (!draft.is_a("Input") && !draft.is_a("Bar1d")) return;
    int format = -1;
    send(draft.item, "get-type", &format);
    if (format != dfInt && format != dfFloat && format != dfDouble) return;
    INPUT_VALUE value;
    VHDL converter = {&value, format, nullptr, 0};
    g_vhdl_set_double(&converter, values[0].number);
    send(draft.item, "set-default-value", &value);
}

// ---- members

void add_member(Draft &draft, ITEM *member, int option)
{
    if (option > 0)
        send(draft.item, "add-inter-for-opt", member, option);
    else
        send(draft.item, "add-inter", member);
}

void add_buttons(Draft &draft, Values values)
{
    auto *row = static_cast<const BUTTON_DESCR *>(pointer(values[0]));
    for (; row->method; row++) {
        void *target = row->target ? *static_cast<void **>(row->target) : nullptr;
        if (row->target && !target)
            fprintf(stderr, "new_item: instance for button in buttonlist not initialized, will not "
                            "be used\n");
        ITEM *button = new_item(Button, I_Name, row->name, I_Method, row->method, I_Size,
                                row->size[0], row->size[1], I_Pos, row->position[0],
                                row->position[1], target ? I_Instance : I_End, target, I_End);
        if (button)
            add_member(draft, button, row->option);
        else
            draft.complain("new_item: can't create button from list\n");
    }
}

void add_bars(Draft &draft, Values values, CLASS *isa, const char *kind)
{
    auto *row = static_cast<const RULER_DESCR *>(pointer(values[0]));
    for (; row->variable; row++) {
        ITEM *bar = new_item(isa, I_Name, row->name, I_Var, row->variable, row->format, I_Pos,
                             row->position[0], row->position[1], row->action ? I_Action : I_End,
                             row->action, I_End);
        if (bar)
            add_member(draft, bar, row->option);
        else
            draft.complain("new_item: can't create %s from list\n", kind);
    }
}

void add_rulers(Draft &draft, Values values)
{
    add_bars(draft, values, Ruler, "ruler");
}

void add_sliders(Draft &draft, Values values)
{
    add_bars(draft, values, Slider, "slider");
}

void set_border(Draft &draft, Values values)
{
    send(draft.item, "change-border", values[0].word);
    if (draft.is_a("Group")) send(draft.item, "calc-inter");
}

void add_box(Draft &draft, Values values)
{
    if (g_has_superclass(pointer(values[1]), Checkbox))
        send(draft.item, "insert-checkbox", pointer(values[1]), values[0].word);
    else
        draft.complain("new_item: No CheckBox behind I_NewBox given\n");
}

// ---- the table

// The bits of the ints that a tag accepts.
constexpr unsigned up_to(int last)
{
    return (2u << last) - 1;
}
constexpr unsigned one_of(std::initializer_list<int> allowed)
{
    unsigned bits = 0;
    for (int each : allowed) bits |= 1u << each;
    return bits;
}

struct Row {
    I_TAG tag;
    const char *name;
    const char *takes = "";        // a letter for each value: i int, d double, p pointer
    const char *needs[2] = {};     // what the pointers are; one name for two: one of them will do
    const char *classes[3] = {};   // who understands the tag; none: every item
    unsigned accepts = 0;          // one_of the ints; 0 allows all
    const char *refusal = nullptr; // the message for other ints
    const char *message = nullptr; // what the item is sent, with the values,
    void (*apply)(Draft &, Values) = nullptr; // or what is done instead
};

#define TAG(tag_) .tag = tag_, .name = #tag_

// A tag may have several rows: the first one that fits the item's class counts.
const Row rows[] = {
    {TAG(I_Name), .takes = "p", .needs = {"name"}, .apply = set_name},
    {TAG(I_Size), .takes = "dd", .apply = set_both_sizes},
    {TAG(I_SizeX), .takes = "d", .apply = set_width},
    {TAG(I_SizeY), .takes = "d", .apply = set_height},
    {TAG(I_RSize), .takes = "dd", .apply = set_relative_size},
    {TAG(I_RSizeX), .takes = "d", .apply = set_relative_width},
    {TAG(I_RSizeY), .takes = "d", .apply = set_relative_height},
    {TAG(I_Pos), .takes = "dd", .message = "set-pref-pos"},
    {TAG(I_PosX), .takes = "d", .apply = set_x},
    {TAG(I_PosY), .takes = "d", .apply = set_y},
    {TAG(I_Color), .takes = "p", .needs = {"color"}, .message = "set-color"},
    {TAG(I_ColorRGB), .takes = "ddd", .apply = set_color},
    {TAG(I_ColorIndex), .takes = "i", .message = "set-color-index"},
    {TAG(I_TextcolorIndex), .takes = "i", .message = "set-textcolor-index"},
    {TAG(I_FillMode), .takes = "i", .accepts = up_to(mfWestNorth) & ~one_of({mfCreatorRelative}),
     .refusal = "new_item: only MENU_FILL_TOP/MENU_FILL_BOTTOM/MENU_FILL_LEFT/MENU_FILL_RIGHT/"
                "MENU_MOUSE_RELATIVE allowed as fill mode\n",
     .message = "set-fill-mode"},
    {TAG(I_AddAction), .takes = "pp", .needs = {"add- and remove action"},
     .message = "set-add-action"},
    {TAG(I_Expert), .apply = make_expert},

    {TAG(I_DrawMethod), .takes = "p", .needs = {"draw method"}, .classes = {"Button"},
     .message = "set-draw-method"},
    {TAG(I_State), .takes = "i", .classes = {"Button"}, .accepts = up_to(1),
     .refusal = "new_item: only (UN)PRESSED allowed for state\n", .message = "set-state"},
    {TAG(I_Align), .takes = "i", .classes = {"Textmessage"}, .accepts = up_to(afRight),
     .refusal = "new_item: unknown alignflag %d\n", .message = "set-align"},
    {TAG(I_Text), .takes = "p", .needs = {"text"}, .classes = {"Textmessage"}, .apply = set_label},

    {TAG(I_Action), .takes = "p", .needs = {"action"}, .classes = {"Interactive"},
     .apply = set_action},
    {TAG(I_Instance), .takes = "p", .needs = {"instance"}, .classes = {"Interactive"},
     .message = "set-instance"},
    {TAG(I_Self), .classes = {"Interactive"}, .apply = target_itself},
    {TAG(I_Method), .takes = "p", .needs = {"method"}, .classes = {"Interactive"},
     .apply = set_method},
    {TAG(I_Label), .takes = "p", .needs = {"label"}, .classes = {"Interactive", "Textmessage"},
     .apply = set_label},
    {TAG(I_LabelList), .takes = "p", .needs = {"label-list"}, .classes = {"Cycle_Button"},
     .message = "set-label-list"},
    {TAG(I_HelpText), .takes = "p", .needs = {"help_text"}, .message = "set-help-text"},
    {TAG(I_Redraw), .takes = "i", .classes = {"Interactive"}, .message = "set-redraw-flag"},
    {TAG(I_Inactive), .classes = {"Interactive"}, .apply = make_inactive},
    {TAG(I_SideEffect), .takes = "p", .needs = {"side_effect"}, .classes = {"Interactive"},
     .message = "add-side-effect"},

    {TAG(I_BarColor), .takes = "p", .needs = {"bar color"}, .message = "set-bar-color"},
    {TAG(I_BarColorRGB), .takes = "ddd", .classes = {"Bar1d"}, .apply = set_bar_color},
    {TAG(I_BarColorIndex), .takes = "i", .classes = {"Bar1d"}, .message = "set-bar-color-index"},
    {TAG(I_EvalFn), .takes = "pp", .needs = {"eval functions"}, .classes = {"Bar1d"},
     .message = "set-eval-fn"},
    {TAG(I_MinMax), .takes = "dd", .classes = {"Bar1d"}, .message = "set-min-max"},
    {TAG(I_Min), .takes = "d", .classes = {"Bar1d"}, .apply = set_min},
    {TAG(I_Max), .takes = "d", .classes = {"Bar1d"}, .apply = set_max},
    {TAG(I_FixMinMax), .classes = {"Bar1d"}, .apply = fix_range},
    {TAG(I_Offset), .takes = "d", .classes = {"Bar1d"}, .apply = remember_offset},
    {TAG(I_Scale), .takes = "d", .classes = {"Bar1d"}, .message = "set-scale"},
    {TAG(I_StepSize), .takes = "d", .classes = {"Bar1d"}, .apply = set_step},
    {TAG(I_ValueChanged), .takes = "p", .needs = {"value changed"}, .classes = {"Bar1d"},
     .message = "set-value-changed"},
    {TAG(I_BarSize), .takes = "d", .classes = {"Scrollbar"}, .message = "set-bar-size"},
    {TAG(I_TotalSize), .takes = "d", .classes = {"Scrollbar"}, .message = "set-total-size"},
    {TAG(I_PrintFormat), .takes = "p", .needs = {"print format"}, .classes = {"Bar1d", "Input"},
     .message = "set-print-format"},

    {TAG(I_Var), .takes = "pp", .classes = {"Plane_Editor"}, .message = "set-variable"},
    {TAG(I_Var), .takes = "p", .classes = {"Color_Sel"}, .message = "set-var"},
    {TAG(I_Var), .takes = "p", .needs = {"variable"}, .classes = {"CheckField", "Checkbox"},
     .message = "set-variable"},
    {TAG(I_Var), .takes = "pii", .classes = {"Input"}, .apply = bind_field},
    {TAG(I_Var), .takes = "pi", .classes = {"Bar1d"}, .apply = bind_bar},
    {TAG(I_DefaultValue), .takes = "d", .apply = set_default_value},
    {TAG(I_TabAction), .takes = "p", .needs = {"tab action"}, .classes = {"Input"},
     .message = "set-tab-action"},
    {TAG(I_Eval), .takes = "pp", .needs = {"eval", "inv eval"},
     .classes = {"Input", "Plane", "Sphere"}, .message = "set-eval"},
    {TAG(I_Type), .takes = "i", .classes = {"Line"}, .accepts = one_of({LINE_FLAT, LINE_ELEVATED}),
     .refusal = "new_item: only LINE_FLAT or LINE_ELEVATED allowed as line type\n",
     .message = "set-type"},
    {TAG(I_Type), .takes = "i", .classes = {"Plane"},
     .accepts = one_of({PLANE_INTEGER, PLANE_DOUBLE}),
     .refusal = "new_item: only PLANE_DOUBLE or PLANE_INTEGER allowed as plane type\n",
     .message = "set-type"},
    {TAG(I_Type), .takes = "i", .classes = {"Line", "Plane"}},

    {TAG(I_Item), .takes = "p", .needs = {"group item"}, .classes = {"Group"},
     .message = "add-inter"},
    {TAG(I_Border), .takes = "i", .classes = {"Group", "Textmessage"},
     .accepts = up_to(bfBorder | bfTitle), .refusal = "new_item: unknown borderflag %d\n",
     .apply = set_border},
    {TAG(I_ButtonList), .takes = "p", .needs = {"button list"}, .classes = {"Group"},
     .apply = add_buttons},
    {TAG(I_RulerList), .takes = "p", .needs = {"ruler list"}, .classes = {"Group"},
     .apply = add_rulers},
    {TAG(I_SliderList), .takes = "p", .needs = {"slider list"}, .classes = {"Group"},
     .apply = add_sliders},
    {TAG(I_FixSize), .takes = "ii", .classes = {"Layer"}, .message = "fix-size"},

    {TAG(I_Effect), .takes = "i", .classes = {"Function_Bar1d"}, .accepts = up_to(1),
     .refusal = "new_item: only ON or OFF allowed for effect\n", .message = "set-effect"},
    {TAG(I_Spline), .takes = "p", .needs = {"spline"}, .classes = {"Function_Bar1d"},
     .apply = replace_spline},
    {TAG(I_FunctionArg), .takes = "p", .needs = {"function_arg"}, .classes = {"Function_Bar1d"},
     .message = "set-function-arg"},
    {TAG(I_MaskMode), .takes = "i", .classes = {"CheckField"},
     .accepts = one_of({CHECK_AS_FIELD, CHECK_EXCLUSIVE, CHECK_INDEPENDENT}),
     .refusal = "new_item: invalid mask-mode %d given for I_MaskMode\n",
     .message = "set-mask-mode"},
    {TAG(I_NewBox), .takes = "ip", .needs = {"checkfield new box"}, .classes = {"CheckField"},
     .apply = add_box},
};

bool fits(const Row &row, const Draft &draft)
{
    if (!row.classes[0]) return true;
    for (const char *name : row.classes)
        if (name && draft.is_a(name)) return true;
    return false;
}

const Row *find_row(int tag, const Draft &draft)
{
    const Row *found = nullptr;
    for (const Row &row : rows) {
        if (row.tag != tag) continue;
        found = &row;
        if (fits(row, draft)) break;
    }
    return found;
}

// ---- one tag

const char *missing_pointer(const Row &row, Values values)
{
    const bool all_needed = row.needs[1];
    int pointers = 0;
    for (int i = 0; row.takes[i]; i++) {
        if (row.takes[i] != 'p') continue;
        if (values[i].word && !all_needed) return nullptr;
        if (!values[i].word && all_needed) return row.needs[pointers];
        pointers++;
    }
    return all_needed ? nullptr : row.needs[0];
}

void send_values(ITEM *item, const Row &row, Values values)
{
    const size_t count = strlen(row.takes);
    if (row.takes[0] != 'd') {
        if (count == 1) send(item, row.message, values[0].word);
        if (count == 2) send(item, row.message, values[0].word, values[1].word);
    } else {
        if (count == 1) send(item, row.message, values[0].number);
        if (count == 2) send(item, row.message, values[0].number, values[1].number);
    }
}

void apply(Draft &draft, const Row &row, Values values)
{
    const unsigned long number = values[0].word;
    if (const char *missing = missing_pointer(row, values))
        draft.complain("new_item: NULL pointer for %s\n", missing);
    else if (row.accepts && (number > 31 || !(row.accepts >> number & 1)))
        draft.complain(row.refusal, int(number));
    else if (!fits(row, draft))
        draft.complain("new_item: tag \"%s\" not allowed for class \"%s\"\n", row.name,
                       draft.item->isa->name);
    else if (row.apply)
        row.apply(draft, values);
    else
        send_values(draft.item, row, values);
}

// ---- the list of tags

class List
{
public:
    virtual int next_tag() = 0;
    // Answers false when the next value is not of the type.
    virtual bool take(char type, TagValue &value) = 0;

protected:
    ~List() = default;
};

void read_tags(Draft &draft, List &list)
{
    const Row *previous = nullptr;
    for (int tag = list.next_tag(); tag != I_End; tag = list.next_tag()) {
        if (const Row *row = find_row(tag, draft)) {
            TagValue values[3];
            bool whole = true;
            for (int i = 0; row->takes[i] && whole; i++)
                whole = list.take(row->takes[i], values[i]);
            if (whole)
                apply(draft, *row, values);
            else
                draft.complain("new_item: wrong value for tag \"%s\"\n", row->name);
            previous = row;
        } else {
            draft.complain("new_item: unknown tag %d\n", tag);
            if (previous && strchr(previous->takes, 'd'))
                fprintf(stderr, "          behind %s: write 12.0 for a double, not 12\n",
                        previous->name);
            previous = nullptr;
        }
        if (draft.errors >= most_errors) return;
    }
}

// ---- the item as a whole

// What an item needs to be of any use.
const char *missing_part(const Draft &draft)
{
    if ((draft.is_a("Bar1d") || draft.is_a("Input")) && !draft.has_variable)
        return "variable and type for this class";
    bool needs_method =
        draft.is_a("Button") && !draft.is_a("Checkbox") && !draft.is_a("Plane_Editor");
    return needs_method && !draft.method ? "a method" : nullptr;
}

bool is_usable(const Draft &draft)
{
    if (draft.errors >= most_errors) {
        fprintf(stderr, "new_item: too many errors, item not created\n"
                        "          perhaps missing I_End tag\n");
        return false;
    }
    const char *missing = missing_part(draft);
    if (!missing) return true;
    const char *name = draft.name ? draft.name : draft.label ? draft.label : "NULL";
    fprintf(stderr, "new_item: \"%s\" of class \"%s\" not created\n", name, draft.item->isa->name);
    fprintf(stderr, "          you have to specify %s\n", missing);
    return false;
}

ITEM *make_item(CLASS *isa, List &list)
{
    Draft draft;
    draft.item = send(isa, "new-item", "new-item");
    if (!draft.item) return nullptr;
    read_tags(draft, list);
    if (!is_usable(draft)) {
        send(draft.item, "delete");
        return nullptr;
    }
    if (!draft.name && !draft.label && !draft.method && !draft.action && !draft.is_a("Group"))
        fprintf(stderr, "new_item: no name given for \"%s\" of class \"%s\"\n", draft.item->name,
                draft.item->isa->name);
    if (draft.bar_variable) send(draft.item, "set-variable", draft.bar_variable);
    if (draft.offset) send(draft.item, "set-offset", *draft.offset);
    return draft.item;
}

// The arguments of a C program have the types that the table says, or else we can't know.
class Arguments final : public List
{
public:
    explicit Arguments(int first) : first(first) {}
    int next_tag() override { return first ? std::exchange(first, 0) : va_arg(list, int); }
    bool take(char type, TagValue &value) override
    {
        if (type == 'd')
            value = va_arg(list, double);
        else if (type == 'i')
            value = va_arg(list, int);
        else
            value = va_arg(list, void *);
        return true;
    }
    va_list list;

private:
    int first;
};

class TypedList final : public List
{
public:
    TypedList(Values list, int count) : at(list), end(list + count) {}
    int next_tag() override { return at < end ? int((at++)->word) : int(I_End); }
    bool take(char type, TagValue &value) override
    {
        if (at == end || at->kind == TagValue::tag) return false;
        value = *at++;
        if (type == 'd') return value.kind != TagValue::pointer;
        if (type == 'i') return value.kind == TagValue::whole;
        return value.kind == TagValue::pointer || (value.kind == TagValue::whole && !value.word);
    }

private:
    Values at, end;
};

} // namespace

void *new_item(CLASS *isa, int tag, ...)
{
    Arguments arguments(tag);
    va_start(arguments.list, tag);
    ITEM *item = make_item(isa, arguments);
    va_end(arguments.list);
    return item;
}

void *zl::zolpa_new_item_from(CLASS *isa, const TagValue *list, int count)
{
    TypedList typed(list, count);
    return make_item(isa, typed);
}
