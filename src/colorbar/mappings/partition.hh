// What CbmPart and CbmPartn have in common: bounds divide the values into areas, each with a module
// of its own. The two records differ, so everything is written once for both; `is_normed` tells
// them apart.
#pragma once

#include <span>

#include "colorbar/core/coded_text.hh"
#include "colorbar/core/registry.hh"
#include "colorbar/mappings/sorted.hh"
#include "kernel/system/text.hh"

namespace zl::partitions
{

using namespace controls;

template <class Partition> constexpr bool is_normed = std::is_same_v<Partition, CBMPARTN>;

// Reports begin with the name of the class.
template <class Partition> Report worded(const char *start, const char *text)
{
    return Report("%s%s %s", start, is_normed<Partition> ? "n" : "", text);
}

inline constexpr CBM_AREA empty_area = {no_mark, 0, nullptr, nullptr, nullptr};

inline CLASS **standard_modules[] = {&Cbm1c,  &Cbm2ci,  &CbmXci,   &CbmXcin,
                                     &CbmHsv, &CbmPart, &CbmPartn, nullptr};

inline constexpr const char *fixed_names[] = {"leftmost area", "rightmost area"};
inline double fixed_bounds[] = {0, 1};

template <class Partition> Registry registry_of(const Partition *partition)
{
    return {partition ? partition->modules : nullptr, partition ? partition->area_choice : nullptr,
            is_normed<Partition> ? "g_cbmpartn" : "g_cbmpart", "none (black)"};
}

template <class Partition> std::span<CBM_AREA> areas_of(const Partition *partition)
{
    return {partition->areas, size_t(partition->area_count)};
}

// ---- the mapping

// Whose module maps a value, and what that is asked for. No area means black.
struct Local {
    const CBM_AREA *area = nullptr;
    double argument = 0;
};

inline Local local_of(const CBM_AREA &area, double value, double fraction)
{
    if (!area.module || !area.descr) return {};
    return {&area, area.descr->flags & CBM_NORMED ? fraction : value};
}

template <class Partition> Local locate(const Partition *partition, double value)
{
    const auto areas = areas_of(partition);
    if (areas.empty()) return {};
    const double first = areas.front().bound, last = areas.back().bound;
    bool takes_left;
    if constexpr (is_normed<Partition>) {
        takes_left = partition->orientation == CBM_LEFT;
        if (value > last && !takes_left) return local_of(areas.back(), value, 1);
    } else {
        takes_left = partition->orientation != CBM_RIGHT;
        if (!is_known_mode(partition->mode)) return {};
        value = folded(value, partition->mode, first, last);
    }
    if (areas.size() < 2 || !(value >= first && value <= last)) return {};
    const Interval interval = interval_of(areas.data(), int(areas.size()), value);
    return local_of(areas[interval.index + takes_left], value, interval.fraction);
}

template <class Partition> int can_map(const Partition *partition)
{
    return partition->area_count >= (is_normed<Partition> ? 1 : 2);
}

template <class Partition> int map_color(Partition *partition, double value, double rgb[3])
{
    rgb[0] = rgb[1] = rgb[2] = 0;
    const auto [area, argument] = locate(partition, value);
    if (area && area->descr->get_color) area->descr->get_color(area->module, argument, rgb);
    return can_map(partition);
}

template <class Partition> int map_opacity(Partition *partition, double value, double *opacity)
{
    *opacity = 1;
    const auto [area, argument] = locate(partition, value);
    if (area && area->descr->get_opacity) area->descr->get_opacity(area->module, argument, opacity);
    return can_map(partition);
}

template <class Partition> int map_rgba(Partition *partition, double value, double rgba[4])
{
    const auto [area, argument] = locate(partition, value);
    module_rgba(area ? area->module : nullptr, area ? *area->descr : CBM_DESCR{}, argument, rgba);
    return can_map(partition);
}

// ---- the module of an area

inline bool is_partition(const COLORBARMODULE *mapping)
{
    return g_has_superclass(mapping, CbmPart) || g_has_superclass(mapping, CbmPartn);
}

// A partition can't be a part of itself, and its lookup goes as deep as the parts are nested.
inline bool may_stand_in(COLORBARMODULE *part, const void *whole, int levels_left = 32)
{
    if (!is_partition(part)) return true;
    if (part == whole || levels_left == 0) return false;
    const auto areas = g_has_superclass(part, CbmPart) ? areas_of(as<CBMPART>(part))
                                                       : areas_of(as<CBMPARTN>(part));
    return std::ranges::all_of(areas, [=](const CBM_AREA &area) {
        return may_stand_in(area.module, whole, levels_left - 1);
    });
}

// The area holds a reference to the panel, since its module may make a new one for another bar.
inline void drop_panel(CBM_AREA &area)
{
    ITEM *panel = std::exchange(area.item, nullptr);
    detach(panel);
    if (panel) send(panel, "delete");
}

inline void fetch_panel(CBM_AREA &area, COLORBAR *bar)
{
    drop_panel(area);
    if (!area.module) return;
    set_bar(area.module, bar);
    if (area.descr->get_interactives) area.item = area.descr->get_interactives(area.module);
    if (area.item) area.item->refcount++;
}

inline void clear_area(CBM_AREA &area)
{
    drop_panel(area);
    free_description(std::exchange(area.descr, nullptr));
    if (COLORBARMODULE *mapping = std::exchange(area.module, nullptr)) send(mapping, "delete");
}

// Takes over the caller's reference, unless it fails.
template <class Partition>
int install(Partition *partition, CBM_AREA &area, COLORBARMODULE *mapping)
{
    const Registry registry = registry_of(partition);
    if (mapping && !(registry.accepts(mapping->isa) && may_stand_in(mapping, partition)))
        return registry.fail(
            "moduleinst_set: module is instance of unexpected or unsupported class.");
    if (mapping == area.module) return 1;
    clear_area(area);
    if (!mapping) return 1;
    if (!registry.for_class(mapping->isa)) registry.add(mapping->isa);
    area.module = mapping;
    area.descr = new_description(mapping->isa);
    fetch_panel(area, partition->colorbar);
    return 1;
}

// ---- the current area

// Shows the module of the area whose bound is active in the editor.
template <class Partition> void show_current(Partition *partition)
{
    const int index =
        index_of_mark(partition->areas, partition->area_count, Marks(partition->editor).active());
    CBM_AREA *area = partition->current_area = index < 0 ? nullptr : partition->areas + index;
    GROUP *place = partition->module_group;
    if (!place) return;
    ITEM *panel = area ? area->item : nullptr;
    if (place->first_item != panel) {
        detach(place->first_item);
        detach(panel);
        add(place, {panel});
        update(place);
    }
    if (area) registry_of(partition).show(area->module);
    set_usable(partition->area_choice, area);
    set_usable(place, area);
}

template <class Partition> int set_current_module(Partition *partition, COLORBARMODULE *mapping)
{
    if (!partition->current_area)
        return registry_of(partition).fail("moduleinst_set: no area is chosen.");
    if (!install(partition, *partition->current_area, mapping)) return 0;
    show_current(partition);
    outdate_bar(partition);
    return 1;
}

// ---- all areas

// An area outside a partition.
struct Row {
    double bound = 0;
    OptionalText name;
    COLORBARMODULE *mapping = nullptr;
};

template <class Partition> std::vector<Row> rows_of(const Partition *partition)
{
    std::vector<Row> rows;
    for (const CBM_AREA &area : areas_of(partition))
        rows.push_back({area.bound, Marks(partition->editor).name(area.id), area.module});
    return rows;
}

// The two fixed bounds are known by their place and their name, and get their own marks again.
template <class Partition> int mark_for(Partition *partition, const Row &row)
{
    if constexpr (is_normed<Partition>) {
        for (int end = 0; end < 2; end++) {
            int &id = end ? partition->right_id : partition->left_id;
            if (id != no_mark || row.bound != fixed_bounds[end] ||
                row.name.text != fixed_names[end])
                continue;
            constexpr int flags = MRV_DRAWABLE | MRV_ACTIVATABLE | MRV_DEACTIVATABLE |
                                  MRV_GLOBAL_RCFG | MRV_GLOBAL_METHOD;
            const MR_INTERFACE fixed = {
                fixed_names[end], flags, fixed_bounds + end, dfDouble, nullptr, nullptr, nullptr};
            send(partition->editor, "add-variable", &id, &fixed);
            return id;
        }
    }
    return Marks(partition->editor).add(row.bound, row.name.get());
}

template <class Partition> bool add_row(Partition *partition, const Row &row)
{
    CBM_AREA area = empty_area;
    area.bound = row.bound;
    if (!install(partition, area, row.mapping)) return false;
    area.id = mark_for(partition, row);
    insert_sorted(partition->areas, partition->area_count, area);
    return true;
}

template <class Partition> void clear_areas(Partition *partition)
{
    partition->current_area = nullptr;
    for (CBM_AREA &area : areas_of(partition)) clear_area(area);
    resize_array(partition->areas, std::exchange(partition->area_count, 0), 0, empty_area);
}

// Takes over the references to the modules.
template <class Partition> void set_rows(Partition *partition, const std::vector<Row> &rows)
{
    clear_areas(partition);
    const Marks marks(partition->editor);
    for (int id : marks.all()) marks.remove(id);
    if constexpr (is_normed<Partition>) partition->left_id = partition->right_id = no_mark;
    for (const Row &row : rows)
        if (!add_row(partition, row)) send(row.mapping, "delete");
    show_current(partition);
}

template <class Partition> void show_settings(Partition *partition)
{
    if constexpr (!is_normed<Partition>)
        show_in_row(partition->interactives, "mode-group", partition->mode);
    show_in_row(partition->interactives, "orientation-group", partition->orientation);
    outdate_bar(partition);
}

template <class Partition> ITEM *partition_panel(Partition *partition)
{
    ITEM *mode = nullptr;
    if constexpr (!is_normed<Partition>)
        mode = labelled("mode-group", bfNoBorder, "mode-text",
                        "Mode :", mode_choice(partition, partition->mode));
    const BUTTON_LABEL sides[] = {{CBM_RIGHT, "right"}, {CBM_LEFT, "left"}, {0, nullptr}};
    ITEM *side = choice(ComboButton, "orientation", sides, partition->orientation, partition,
                        "set-orientation");
    ITEM *area = group(
        "area-group", "mapping for area", titled, rest,
        {labelled("area-mode-group", bfBorder, "area-mode", "Area mode:", partition->area_choice),
         partition->module_group});
    return group(
        is_normed<Partition> ? "split-interval-normed-once" : "partition",
        is_normed<Partition> ? "split interval (n/o) (experimental)" : "partition", titled, rest,
        {mode, labelled("orientation-group", bfNoBorder, "orientation", "Orientation :", side),
         partition->editor, area});
}

template <class Partition> ITEM *panel(Partition *partition)
{
    return panel_of(partition, partition_panel<Partition>,
                    {partition->editor, partition->area_choice, partition->module_group});
}

// ---- the bodies of the methods

template <class Partition> void prepare(Partition *partition)
{
    watch(partition->editor, Marks::new_editor("bounds of areas", partition, "catch-me-msg"));
    watch(partition->area_choice,
          Reply(choice(ComboButton, "local mapping", nullptr, 0, partition, "set-current-module")));
    watch(partition->module_group, Reply(group("module group", nullptr, bfNoBorder, rest, {})));
    partition->modules = send(G_List, "new-instance", "Modules");
    registry_of(partition).add(nullptr);
    send(partition, "add-modules", &standard_modules[0]);
    if constexpr (is_normed<Partition>) {
        set_rows(partition, {{fixed_bounds[0], fixed_names[0]}, {fixed_bounds[1], fixed_names[1]}});
        send(partition->editor, "rescale-to-values");
    }
    show_current(partition);
}

template <class Partition> void *make(const char *name)
{
    const Report failure = worded<Partition>("Cbmpart", "new-instance: superclass call failed.");
    return new_module<Partition>(name, failure, prepare<Partition>);
}

template <class Partition> void *release()
{
    ZL_RECEIVER(Partition);
    clear_areas<Partition>(self);
    discard(self->editor);
    discard(self->area_choice);
    discard(self->module_group);
    discard_panel<Partition>(self);
    release_registry(self->modules);
    return self.done(send(self, "^free"));
}

template <class Partition> void copy_partition(Partition *from, Partition *to)
{
    if constexpr (!is_normed<Partition>) to->mode = from->mode;
    to->orientation = from->orientation;
    std::vector<Row> rows = rows_of(from);
    for (Row &row : rows) {
        const COLORBARMODULE *model = row.mapping;
        row.mapping = model ? registry_of(to).create(model->isa, model->name) : nullptr;
        if (row.mapping) send(model, "softcopy", row.mapping);
    }
    set_rows(to, rows);
    show_settings(to);
}

// The modules of the areas serve the same bar.
template <class Partition> void pass_bar_on(Partition *partition, COLORBAR *bar)
{
    if (bar == partition->colorbar) return;
    send(partition, "^set-colorbar", bar);
    for (CBM_AREA &area : areas_of(partition)) fetch_panel(area, bar);
    show_current(partition);
}

template <class Partition> bool add_area(Partition *partition, const Row &row)
{
    if (!std::isfinite(row.bound))
        return error(worded<Partition>("cbmpart", "add-area: the bound is no number."));
    if (!add_row(partition, row)) return false;
    show_current(partition);
    outdate_bar(partition);
    return true;
}

template <class Partition> bool choose_module(Partition *partition, int value)
{
    const Registry registry = registry_of(partition);
    const CBM_HANDLER *handler = registry.for_value(value);
    if (!handler) return registry.fail("set_current_module: this mode is not supported.");
    if (!partition->current_area) return false; // it was given up while the list was open
    COLORBARMODULE *mapping = registry.create(handler->module_class, partition->name);
    if (handler->module_class && !mapping) return false;
    if (set_current_module(partition, mapping)) return true;
    if (mapping) send(mapping, "delete");
    return false;
}

// What the editor tells the partition.
template <class Partition> bool follow_editor(Partition *partition, int code, const int *message)
{
    const int id = message ? *message : no_mark;
    const int index = index_of_mark(partition->areas, partition->area_count, id);
    if (index < 0 && (code == MR_ACTIVATED || code == MR_CHANGED || code == MR_DELETED)) {
        const char *text = "catch-me-message: inconsistency: requested value not found.";
        return error(worded<Partition>("cbmpart", text));
    }
    if (code == MR_CREATED || code == MR_CHANGED || code == MR_DELETED) {
        CBM_AREA area =
            index < 0 ? empty_area : take_out(partition->areas, partition->area_count, index);
        area.id = id;
        area.bound = Marks(partition->editor).value(id);
        if (code == MR_DELETED)
            clear_area(area);
        else
            insert_sorted(partition->areas, partition->area_count, area);
        outdate_bar(partition);
    }
    show_current(partition);
    return true;
}

// In a file a partition has one holder: shared ones could make a small file a huge mapping.
inline bool code_row(XDR *xdrs, Row &row, const CBM_DESCR *descr, const void *partition)
{
    if (!xdr_double(xdrs, &row.bound) || !std::isfinite(row.bound))
        return error("Colobar xdr: reading/writing area value failed.");
    OptionalText kind = descr ? descr->text : "NULL"; // for people only
    if (!row.name.code(xdrs) || !kind.code(xdrs) ||
        !g_xdr_instance_of(xdrs, &row.mapping, ColorbarModule))
        return false;
    if (xdr::writes(xdrs) || !row.mapping) return true;
    if (is_partition(row.mapping) && row.mapping->refcount > 0) return false;
    return send(row.mapping->isa, "find-method", "get-descr") &&
           may_stand_in(row.mapping, partition);
}

// A partition that came under its former name is not written twice, as that class and as its own.
inline bool code_superclass(XDR *xdrs, void *partition)
{
    if (!xdr::writes(xdrs)) return g_xdr_superclass(xdrs, partition);
    g_class_cast_descriptor = {ColorbarModule, static_cast<INSTANCE *>(partition)};
    return g_xdr_superclass(xdrs, &g_class_cast_descriptor);
}

template <class Partition> bool code(Partition *partition, XDR *xdrs)
{
    const bool reads = !xdr::writes(xdrs);
    int version = 1, mode = 0, orientation = partition->orientation, count = partition->area_count;
    if constexpr (!is_normed<Partition>) mode = partition->mode;
    if (!(g_xdr_version(xdrs, &version) && code_superclass(xdrs, partition) &&
          (is_normed<Partition> || xdr_int(xdrs, &mode)) && xdr_int(xdrs, &orientation) &&
          xdr_int(xdrs, &count) && count >= 0))
        return error(
            worded<Partition>("Cbmpart", "xdr: reading/writing instance variables failed."));
    std::vector<Row> rows = reads ? std::vector<Row>() : rows_of(partition);
    bool whole = true;
    for (int i = 0; i < count && whole; i++)
        whole = reads ? code_row(xdrs, rows.emplace_back(), nullptr, partition)
                      : code_row(xdrs, rows[i], partition->areas[i].descr, partition);
    if (!reads) return whole;
    if (!whole) {
        for (const Row &row : rows)
            if (row.mapping) send(row.mapping, "delete");
        return false;
    }
    if constexpr (!is_normed<Partition>) partition->mode = mode;
    partition->orientation = orientation;
    set_rows(partition, rows);
    show_settings(partition);
    return true;
}

} // namespace zl::partitions
