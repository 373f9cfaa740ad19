// The ready-made mappings that the editor offers in a list.
#include <string>

#include "colorbar/mappings/mapping.hh"
#include "manager/items/members.hh"

using namespace zl;

namespace
{

VEC3 red = {1, 0, 0}, yellow = {1, 1, 0}, green = {0, 1, 0}, turquoise = {0, 1, 1},
     blue = {0, 0, 1};

// From the deep sea to the snow, in steps of 500 metres.
constexpr int height_count = 12;
constexpr VEC3 heights[height_count] = {{0, 0, 0.5},   {0, 0, 1},     {0.4, 0.4, 1}, {0.6, 0.6, 1},
                                        {0.3, 1, 0.3}, {0, 1, 0},     {0, 0.5, 0},   {0.3, 0.2, 0},
                                        {0.5, 0.3, 0}, {0.8, 0.5, 0}, {1, 0.7, 0.5}, {1, 1, 1}};

std::string metres(int step, int above = 0)
{
    return std::to_string(500 * step - 2000 + above);
}

COLORBARMODULE *install(COLORBAR *bar, CLASS *isa, const char *name)
{
    COLORBARMODULE *mapping = send(isa, "new-instance", name);
    send(bar, "set-module-inst", mapping);
    return mapping;
}

template <VEC3 &high, VEC3 &low> void blend(COLORBAR *bar)
{
    g_colorbar_set_maxcolor(bar, &high);
    g_colorbar_set_mincolor(bar, &low);
    g_colorbar_set_module_inst(bar, nullptr);
}

// The entries at the ends are in sight, too.
void show_all_entries(COLORBARMODULE *table)
{
    send(as<CBMXCI>(table)->editor, "rescale-to-values");
}

void rainbow(COLORBAR *bar)
{
    COLORBARMODULE *table = install(bar, CbmXcin, "multi interpol rgyb once");
    send(table, "add-icolor", "red", 1.0, &red);
    send(table, "add-icolor", "yellow", 0.75, &yellow);
    send(table, "add-icolor", "green", 0.5, &green);
    send(table, "add-icolor", "turquoise", 0.25, &turquoise);
    send(table, "add-icolor", "blue", 0.0, &blue);
    show_all_entries(table);
}

void blended_heights(COLORBAR *bar)
{
    COLORBARMODULE *table = install(bar, CbmXcin, "multi interpol rgyb once");
    for (int i = 0; i < height_count; i++) {
        const double from = i == 0 ? 0 : (i + 0.1) / height_count;
        const double to = i == height_count - 1 ? 1 : (i + 0.9) / height_count;
        send(table, "add-icolor", metres(i).c_str(), from, &heights[i]);
        send(table, "add-icolor", metres(i, 490).c_str(), to, &heights[i]);
    }
    show_all_entries(table);
}

void stepped_heights(COLORBAR *bar)
{
    COLORBARMODULE *partition = install(bar, CbmPartn, "geographical-partn");
    for (int i = 0; i < height_count; i++) {
        COLORBARMODULE *band = send(Cbm1c, "new-instance", metres(i).c_str());
        send(partition, "add-area", band->name, double(i) / height_count, band);
        send(band, "set-color", &heights[i]);
    }
}

void hues(COLORBAR *bar, const char *name, double offset)
{
    send(install(bar, CbmHsv, name), "set-offset", offset);
}

void hues_and_back(COLORBAR *bar, double peak, double offset)
{
    hues(bar, "hsv all colors", offset);
    SPLINE1D *curve = send(Spline1d, "new-instance", "new-spline");
    send(curve, "set-linear", 0.0, 0.0, 0.0, 1.0, 3, 2);
    send(curve, "set-value-for", 0.5, peak, 0.0, 1);
    SPLINE1D *unused = as<CBMHSV>(bar->module)->filter;
    send(bar->module, "set-filter-spline", curve);
    send(unused, "delete");
    send(bar->module, "apply-filter", 1);
}

const struct {
    const char *name;
    void (*apply)(COLORBAR *bar);
} samples[] = {
    {"red blue (interpol min/max)", blend<red, blue>},
    {"red turquoise (interpol min/max)", blend<red, turquoise>},
    {"yellow blue (interpol min/max)", blend<yellow, blue>},
    {"yellow turquoise (interpol min/max)", blend<yellow, turquoise>},
    {"red yellow green turquoise blue (interpol multi normed)", rainbow},
    {"geographical (interpol multi normed)", blended_heights},
    {"geographical (partition normed)", stepped_heights},
    {"red to blue (hsv mapping)", [](COLORBAR *bar) { hues(bar, "hsv redtoblue", 0.135); }},
    {"blue to green (hsv mapping)", [](COLORBAR *bar) { hues(bar, "hsv bluetogreen", 0.5); }},
    {"green to violet and back (hsv mapping)",
     [](COLORBAR *bar) { hues_and_back(bar, 0.65, 0.5); }},
    {"violet to turquoise and back (hsv mapping)",
     [](COLORBAR *bar) { hues_and_back(bar, 0.4, 0); }},
};

constexpr int sample_count = std::size(samples);

} // namespace

/// Fills the list with the names of the ready-made mappings.
extern "C" void *xlist_colorbar_get_samples()
{
    ZL_RECEIVER(XLIST);
    send(self, "remove-list");
    for (int key = 0; key < sample_count; key++)
        send(self, "add-key-to-list", samples[key].name, key);
    return self.done();
}
ZL_METHOD(XList, "colorbar-get-samples", xlist_colorbar_get_samples, 0);

/// Gives the bar the ready-made mapping that was chosen in a list filled by "colorbar-get-samples".
extern "C" void *colorbar_eval_samples_xlist(XLIST *list)
{
    ZL_RECEIVER(COLORBAR);
    const int key = list && list->result ? list->result_key : -1;
    if (key >= 0 && key < sample_count) samples[key].apply(self);
    request_redraw();
    return self.done();
}
ZL_METHOD(Colorbar, "eval-samples-xlist", colorbar_eval_samples_xlist, changes);

/// Does what "eval-samples-xlist" does, and hides the layer of the list.
extern "C" void *colorbar_eval_samples_layer(XLIST *list)
{
    ZL_RECEIVER(COLORBAR);
    send(self, "eval-samples-xlist", list);
    if (list) g_hide_layer(as_item(list));
    return self.done();
}
ZL_METHOD(Colorbar, "eval-samples-layer", colorbar_eval_samples_layer, changes);
