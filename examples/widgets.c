/* A prism, and two panels with one of each widget that shape it. Every widget is bound to a
 * variable of the program or sends a message, and what the prism is like is printed at first and
 * after every change. The script use_widgets plays the user. */
#include <math.h>
#include <stdio.h>
#include <string.h>

#include <zolpa.h>

#ifndef M_PI
#    define M_PI 3.14159265358979323846
#endif

/* What the widgets show and change. */
static double length = 1.2;
static int sides = 6;
static double radius = 0.5;
static double twist = 0;
static char title[16] = "prism";
static int striped = 1;
static int ends = 2; /* bits: 1 the upper end is closed, 2 the lower one */
static int material;
static int stripes;
static double tilt = 0.6;
static int turn;            /* around the axis, in degrees */
static double scrolled = 2; /* the window shows 2 of 6 units, from here on */

static const BUTTON_LABEL materials[] = {{0, "glass"}, {1, "wood"}, {2, "steel"}, {0, NULL}};
static const BUTTON_LABEL paints[] = {{0, "white"}, {1, "red"}, {0, NULL}};
static const VEC3 material_colours[] = {{0.4, 0.8, 0.8}, {0.7, 0.5, 0.2}, {0.5, 0.5, 0.6}};
static const VEC3 paint_colours[] = {{0.9, 0.9, 0.9}, {0.9, 0.2, 0.1}};

typedef struct SHAPE {
    const char *name;
    double length, radius;
    int sides;
} SHAPE;
static const SHAPE shapes[] = {{"pencil", 1.8, 0.1, 6},
                               {"coin", 0.1, 0.8, 12},
                               {"brick", 0.8, 0.6, 4},
                               {"tower", 1.6, 0.3, 8},
                               {NULL, 0, 0, 0}};

static LAYER *panel;
static ITEM *turn_ruler, *volume_text, *colour_sample;

/* ---- the prism: an object of a class of its own, which answers these messages */

static double angle_of(double corner)
{
    return 2 * M_PI * (corner / sides + turn / 360.0);
}

static void set_corner(int corner, double z, VEC3 point)
{
    double angle = angle_of(corner) + twist * z;
    point[0] = radius * cos(angle);
    point[1] = 0.5 * length * z;
    point[2] = radius * sin(angle);
}

static void draw_side(GRAPHICDEVICE *dev, int side)
{
    VEC3 corners[4];
    set_corner(side, -0.5, corners[0]);
    set_corner(side, 0.5, corners[1]);
    set_corner(side + 1, 0.5, corners[2]);
    set_corner(side + 1, -0.5, corners[3]);
    VEC3 normal = {cos(angle_of(side + 0.5)), 0, sin(angle_of(side + 0.5))};
    dev->begin_patch4();
    dev->patch_color(striped && side % 2 ? paint_colours[stripes] : material_colours[material]);
    dev->patch_normal(normal);
    for (int i = 0; i < 4; i++) dev->patch_vertex(corners[i]);
    dev->end_patch4();
}

static void draw_end(GRAPHICDEVICE *dev, double z)
{
    VEC3 normal = {0, z, 0}, corner;
    dev->begin_patch();
    dev->patch_color(material_colours[material]);
    dev->patch_normal(normal);
    for (int side = 0; side < sides; side++) {
        set_corner(side, z, corner);
        dev->patch_vertex(corner);
    }
    dev->end_patch();
}

static void *prism_display(void)
{
    double c = cos(tilt), s = sin(tilt);
    MATRIX44 view = {{1, 0, 0, 0}, {0, c, -s, 0}, {0, s, c, 0}, {0, scrolled - 2, 0, 1}};
    void *self = start_method(2);
    GRAPHICDEVICE *dev = ZOLPA(GraphicDevice, "get-stddev")();
    dev->transform(G_MODE_SET, G_MATRIX_MODEL, view);
    for (int side = 0; side < sides; side++) draw_side(dev, side);
    if (ends & 1) draw_end(dev, 0.5);
    if (ends & 2) draw_end(dev, -0.5);
    static int was_drawn;
    if (!was_drawn) ZOLPA(self, "changed")();
    was_drawn = 1;
    end_method(self);
    return self;
}

/* Sent by the widgets after each change. */
static void *prism_changed(void)
{
    void *self = start_method(2);
    printf("%s: length %g, %d sides, radius %.2f, twist %g, ends %d, %s", title, length, sides,
           radius, twist, ends, materials[material].label);
    if (striped) printf(" with %s stripes", paints[stripes].label);
    if (scrolled != 2) printf(", scrolled to %.2f", scrolled);
    if (turn) printf(", turned by %d", turn);
    printf("\n");
    fflush(stdout);

    char text[40];
    double base = sides * radius * radius * sin(2 * M_PI / sides) / 2;
    snprintf(text, sizeof text, "volume %.3g", base * length);
    ZOLPA(volume_text, "set-text")(text);
    ZOLPA(colour_sample, "set-color")(&material_colours[material]);
    end_method(self);
    return self;
}

/* Buttons with several labels send the value of the chosen one. NULL would refuse it. */
static void *prism_set_material(int value)
{
    void *self = start_method(2);
    material = value;
    ZOLPA(self, "changed")();
    end_method(self);
    return self;
}

static void *prism_set_stripes(int value)
{
    void *self = start_method(2);
    stripes = value;
    ZOLPA(self, "changed")();
    end_method(self);
    return self;
}

/* Other buttons send themselves. */
static void *prism_look(const BUTTON *from)
{
    void *self = start_method(2);
    tilt = strcmp(from->name, "above") == 0 ? 0.6 : strcmp(from->name, "below") == 0 ? -0.6 : 0;
    end_method(self);
    return self;
}

/* Widgets must be told when the program itself changes their variables. */
static void take_shape(void *prism, const SHAPE *shape)
{
    length = shape->length;
    radius = shape->radius;
    sides = shape->sides;
    ZOLPA(panel, "update")();
    ZOLPA(prism, "changed")();
}

static void *prism_reset(void)
{
    static const SHAPE start = {"prism", 1.2, 0.5, 6};
    void *self = start_method(2);
    twist = 0;
    scrolled = 2;
    take_shape(self, &start);
    end_method(self);
    return self;
}

/* A click behind the last entry of a list chooses none. */
static void *prism_take(const PURELIST *list)
{
    void *self = start_method(2);
    if (list->chosen >= 0) take_shape(self, &shapes[list->chosen]);
    end_method(self);
    return self;
}

/* Sent by four buttons. The ruler keeps the angle in its range when it is updated. */
static void *prism_turn(const BUTTON *from)
{
    void *self = start_method(2);
    if (strcmp(from->name, "<") == 0) turn--;
    if (strcmp(from->name, ">") == 0) turn++;
    if (strcmp(from->name, "mirror") == 0) turn = -turn;
    if (strcmp(from->name, "back") == 0) turn = 0;
    ZOLPA(turn_ruler, "update")();
    ZOLPA(self, "changed")();
    end_method(self);
    return self;
}

static void set_title(void *prism, const char *text)
{
    snprintf(title, sizeof title, "%s", text);
    ZOLPA(panel, "update")();
    ZOLPA(prism, "changed")();
}

/* A choice list has no result when the user cancels. */
static void *prism_title_chosen(XLIST *list)
{
    void *self = start_method(2);
    if (list->result) set_title(self, list->result);
    g_hide_layer((ITEM *)list);
    end_method(self);
    return self;
}

/* The text of a prompt belongs to its receiver. */
static void *prism_title_typed(char *text)
{
    void *self = start_method(2);
    set_title(self, text);
    g_strfree(text);
    end_method(self);
    return self;
}

static INSTANCE *new_prism(void)
{
    CLASS *Prism = ZOLPA(TreeObject, "new-class")("Prism", (int)sizeof(INSTANCE));
    ZOLPA(Prism, "add-method")("display", prism_display);
    ZOLPA(Prism, "add-method")("changed", prism_changed);
    ZOLPA(Prism, "add-method")("set-material", prism_set_material);
    ZOLPA(Prism, "add-method")("set-stripes", prism_set_stripes);
    ZOLPA(Prism, "add-method")("look", prism_look);
    ZOLPA(Prism, "add-method")("reset", prism_reset);
    ZOLPA(Prism, "add-method")("take", prism_take);
    ZOLPA(Prism, "add-method")("turn", prism_turn);
    ZOLPA(Prism, "add-method")("title-chosen", prism_title_chosen);
    ZOLPA(Prism, "add-method")("title-typed", prism_title_typed);
    return ZOLPA(Prism, "new-instance")("prism");
}

/* ---- the panels */

/* The button that opens a choice list has it filled each time. */
static void *xlist_fill_titles(void)
{
    static const char *const titles[] = {"column", "cone", "crystal", "drum", "nut", "pipe", NULL};
    void *list = start_method(2);
    ZOLPA(list, "remove-list")();
    for (const char *const *text = titles; *text; text++) ZOLPA(list, "add-to-list")(*text);
    end_method(list);
    return list;
}

/* Items go where there is room first: from the left to the right, line by line. */
#define CELL(width)     I_FillMode, mfNorthWest, I_Size, width, 1.0
#define LINE_OF_ITS_OWN CELL(MENU_MAX_SIZE)

/* Lists of tags are read best with a line for each thought. */
/* clang-format off */
static LAYER *new_panel(INSTANCE *prism)
{
    ITEM *upper = new_item(Checkbox, I_Name, "upper end", CELL(5.0),
                           I_Instance, prism, I_Method, "changed", I_End);
    ITEM *lower = new_item(Checkbox, I_Name, "lower end", CELL(5.0),
                           I_Instance, prism, I_Method, "changed", I_End);
    ITEM *above = new_item(Button, I_Name, "above", CELL(3.0),
                           I_Instance, prism, I_Method, "look", I_End);
    ITEM *front = new_item(Button, I_Name, "front", CELL(3.0),
                           I_Instance, prism, I_Method, "look", I_End);
    ITEM *below = new_item(Button, I_Name, "below", CELL(3.0),
                           I_Instance, prism, I_Method, "look", I_End);
    ITEM *view = new_item(Radio, I_Name, "view", LINE_OF_ITS_OWN, I_Redraw, 1,
                          I_Item, above, I_Item, front, I_Item, below, I_End);
    ZOLPA(view, "active-this")(above);

    ITEM *list = new_item(PureList, I_Name, "shapes", I_FillMode, mfNorthWest,
                          I_Size, MENU_MAX_SIZE, 1.25,
                          I_Instance, prism, I_Method, "take", I_End);
    for (const SHAPE *shape = shapes; shape->name; shape++)
        ZOLPA(list, "add-to-list")(shape->name, 0, LIST_APPEND, NULL, NULL);

    return new_item(
        Layer, I_Name, "Prism", I_Size, 10.5, 14.5, I_Pos, 0.5, 19.25,

        I_Item, new_item(StaticText, I_Text, "Title", CELL(4.0), I_End),
        I_Item, new_item(Input, I_Name, "title", CELL(6.0),
                         I_Var, title, dfString, (int)sizeof title,
                         I_Instance, prism, I_Method, "changed", I_End),

        I_Item, new_item(StaticText, I_Text, "Length", CELL(4.0), I_End),
        I_Item, new_item(Input, I_Name, "length", CELL(6.0),
                         I_Var, &length, dfDouble, 12, I_PrintFormat, "%g m", I_DefaultValue, 1.2,
                         I_Instance, prism, I_Method, "changed", I_End),

        I_Item, new_item(Ruler, I_Name, "sides", LINE_OF_ITS_OWN,
                         I_Var, &sides, dfInt, I_MinMax, 3.0, 12.0, I_Scale, 12.0, I_Offset, 1.0,
                         I_Instance, prism, I_Method, "changed", I_End),
        I_Item, new_item(Slider, I_Name, "radius", LINE_OF_ITS_OWN,
                         I_Var, &radius, dfDouble, I_MinMax, 0.1, 0.9,
                         I_BarColorRGB, 0.25, 0.4, 0.6,
                         I_Instance, prism, I_Method, "changed", I_End),
        I_Item, new_item(Ruler, I_Name, "twist", LINE_OF_ITS_OWN,
                         I_Var, &twist, dfDouble, I_StepSize, 0.25,
                         I_Instance, prism, I_Method, "changed", I_End),

        I_Item, new_item(Line, I_Name, "line", LINE_OF_ITS_OWN, I_Type, LINE_ELEVATED, I_End),

        I_Item, new_item(Checkbox, I_Name, "striped", LINE_OF_ITS_OWN, I_Var, &striped,
                         I_Instance, prism, I_Method, "changed", I_End),
        I_Item, new_item(CheckField, I_Name, "ends", LINE_OF_ITS_OWN,
                         I_Var, &ends, I_MaskMode, CHECK_INDEPENDENT,
                         I_NewBox, 1, upper, I_NewBox, 2, lower, I_End),

        I_Item, new_item(Cycle_Button, I_Name, "material", CELL(5.0), I_LabelList, materials,
                         I_Instance, prism, I_Method, "set-material", I_End),
        I_Item, new_item(ComboButton, I_Name, "stripes", CELL(5.0), I_LabelList, paints,
                         I_Instance, prism, I_Method, "set-stripes", I_End),
        I_Item, view,
        I_Item, new_item(Button, I_Name, "reset", LINE_OF_ITS_OWN,
                         I_Instance, prism, I_Method, "reset", I_End),

        I_Item, list,
        I_Item, new_item(Scrollbar, I_Name, "scroll", LINE_OF_ITS_OWN, I_Redraw, 1,
                         I_Var, &scrolled, dfDouble, I_TotalSize, 6.0, I_BarSize, 2.0,
                         I_BarColorIndex, PRESSED_UPPER_COLOR,
                         I_Instance, prism, I_Method, "changed", I_End),
        I_End);
}

static GROUP *new_turn_page(INSTANCE *prism)
{
    ITEM *back = new_item(IconButton, I_Name, "back", I_Label, "", CELL(1.0),
                          I_Instance, prism, I_Method, "turn", I_End);
    ZOLPA(back, "set-icon")("C(T)M(0.5,0.5)O(0.2)");
    turn_ruler = new_item(Bounded_Ruler, I_Name, "degrees", LINE_OF_ITS_OWN,
                          I_Var, &turn, dfInt, I_MinMax, -60.0, 60.0, I_StepSize, 15.0,
                          I_Scale, 120.0, I_Offset, -60.0,
                          I_Instance, prism, I_Method, "changed", I_End);
    return new_item(
        Group, I_Name, "turn", I_FillMode, mfNorthWest, I_Size, 10.0, 2.0,
        I_Item, turn_ruler,
        I_Item, new_item(Step_Button, I_Name, "<", CELL(1.0), I_DrawMethod, "draw-arrow",
                         I_Instance, prism, I_Method, "turn", I_End),
        I_Item, back,
        I_Item, new_item(Step_Button, I_Name, ">", CELL(1.0), I_DrawMethod, "draw-arrow",
                         I_Instance, prism, I_Method, "turn", I_End),
        I_Item, new_item(Bigbutton, I_Name, "mirror", LINE_OF_ITS_OWN,
                         I_Instance, prism, I_Method, "turn", I_End),
        I_End);
}

static GROUP *new_title_page(INSTANCE *prism)
{
    XLIST *list = new_item(XList, I_Name, "Titles",
                           I_Instance, prism, I_Method, "title-chosen", I_End);
    ZOLPA(XList, "add-method")("fill-titles", xlist_fill_titles);
    BUTTON *opener = new_item(Button, I_Name, "choose...", LINE_OF_ITS_OWN,
                              I_Method, "fill-titles", I_End);
    g_xlist_connect_button(list, opener, "fill-titles");

    /* Prompts are outdated, and say so: new programs take an Input. */
    ITEM *prompt = new_item(Prompt, I_Name, "type...", LINE_OF_ITS_OWN,
                            I_Instance, prism, I_Method, "title-typed", I_End);
    ZOLPA(prompt, "set-display")("Title: ");
    return new_item(Group, I_Name, "title", I_FillMode, mfNorthWest, I_Size, 10.0, 2.0,
                    I_Item, opener, I_Item, prompt, I_End);
}

/* A selector shows the page of its chosen button in the room that is left beside it. */
static LAYER *new_paged_panel(INSTANCE *prism)
{
    volume_text = new_item(Textmessage, I_Name, "volume", CELL(7.0), I_End);
    colour_sample = new_item(Rectangle, I_Name, "colour", CELL(3.0), I_End);
    ITEM *pages = new_item(Selector, I_Name, "pages", LINE_OF_ITS_OWN, I_End);
    BUTTON *first = ZOLPA(pages, "add-group")(new_turn_page(prism), 5.0, 1.0);
    ZOLPA(pages, "add-group")(new_title_page(prism), 5.0, 1.0);
    ZOLPA(pages, "active-this")(first);
    return new_item(Layer, I_Name, "More", I_Size, 10.5, 5.5, I_Pos, 0.5, 25.0,
                    I_Item, volume_text, I_Item, colour_sample, I_Item, pages, I_End);
}

/* clang-format on */

int main(void)
{
    MANAGER *manager = ZOLPA(Manager, "get-stdmgr")();
    if (!manager) return 1;
    INSTANCE *prism = new_prism();
    panel = new_panel(prism);
    ZOLPA(manager, "add-layer")(panel);
    ZOLPA(manager, "add-layer")(new_paged_panel(prism));
    ZOLPA(manager, "handle")(prism); /* until the user presses "exit" */
    return 0;
}
