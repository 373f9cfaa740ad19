// MethList, a choice list of the methods of a class, and the four such lists of the page "manag".
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>
#include <string_view>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "menus/pages/pages.hh"
#include "zolpa/scene/time_series.h"

using namespace zl;

ZL_CLASS(MethList, XList, METHLIST);

namespace
{

std::span<const char *const> extras_of(const METHLIST *list)
{
    return {list->extras, list->extras ? size_t(std::max(list->extra_count, 0)) : 0};
}

std::string_view suffix_of(const METHLIST *list)
{
    return list->suffix ? list->suffix : "";
}

// The next class on the way from the listed one down to the object's, or NULL.
CLASS *class_below(const METHLIST *list)
{
    CLASS *isa = list->object_class;
    while (isa && isa->superclass != list->listed_class) isa = isa->superclass;
    return isa;
}

void add_entry(METHLIST *list, const std::string &text)
{
    send(list, "add-to-list", text.c_str());
}

int add_method_entry(const char *method, void *data)
{
    auto *list = static_cast<METHLIST *>(data);
    const std::string_view name = method, suffix = suffix_of(list);
    const size_t end = suffix.empty() ? name.size() : name.rfind(suffix[0]);
    if (end != name.npos && name.substr(end) == suffix) add_entry(list, std::string(method, end));
    return 1;
}

void show_class(METHLIST *list, CLASS *isa)
{
    list->listed_class = isa;
    send(list, "get-methods");
}

// The name may follow the class at which the search for it begins: "@Scene:display".
bool is_extra(const METHLIST *list, std::string_view name)
{
    if (name.starts_with('@')) {
        const size_t colon = name.find(':');
        name = colon == name.npos ? "" : name.substr(colon + 1);
    }
    return std::ranges::any_of(extras_of(list), [&](const char *extra) { return name == extra; });
}

// Answers false when there is no room for it.
bool complete_with_suffix(METHLIST *list)
{
    const std::string_view name = list->choice, suffix = suffix_of(list);
    if (suffix.empty() || is_extra(list, name) || name.ends_with(suffix)) return true;
    if (name.size() + suffix.size() >= sizeof list->choice) return false;
    strcat(list->choice, list->suffix);
    return true;
}

} // namespace

/// Returns a list that sends `method` to `target`, as an XList does, when a method's name is
/// chosen. `suffix` and the `extra_count` texts of `extras` must live as long as the list.
extern "C" void *methlist_new_instance(const char *method, INSTANCE *target, const char *name,
                                       const char *suffix, int extra_count,
                                       const char *const *extras)
{
    ZL_RECEIVER(CLASS, on_class);
    METHLIST *list = send(self, "^new-instance", method, target, name);
    if (!list) return self.done(nullptr);
    list->suffix = suffix;
    list->extra_count = extra_count;
    list->extras = extras;
    list->sorting_mode = LIST_PARENTHESIS_FIRST;
    return self.done(list);
}
ZL_METHOD(MethList, "new-instance", methlist_new_instance, 0);

extern "C" void *methlist_new_item()
{
    Self<CLASS> self(on_class);
    fprintf(stderr, "methlist_new_item: not implemented\n");
    return self.done(nullptr);
}
ZL_METHOD(MethList, "new-item", methlist_new_item, 0);

/// Fills the list with the methods of its class; at first that is the class of the manager's
/// current object. Returns NULL when there is no such object.
extern "C" void *methlist_get_methods()
{
    ZL_RECEIVER(METHLIST);
    METHLIST *list = self;
    const void *asked = list->listed_class;
    if (!list->listed_class || !list->object_class) {
        asked = current_object();
        if (!asked) return self.done(nullptr);
        list->listed_class = list->object_class = current_object()->isa;
    }
    send(list, "remove-list");
    const CLASS *isa = list->listed_class;
    add_entry(list, format("./  (%s)", isa->name));
    if (isa->superclass) add_entry(list, format("../ (%s)", isa->superclass->name));
    if (const CLASS *below = class_below(list)) add_entry(list, format("%s/", below->name));
    for (const char *extra : extras_of(list)) add_entry(list, extra);
    send(asked, "enumerate-methods", add_method_entry, list);
    return self.done();
}
ZL_METHOD(MethList, "get-methods", methlist_get_methods, 0);

extern "C" void *methlist_chose_ready()
{
    ZL_RECEIVER(METHLIST);
    METHLIST *list = self;
    const std::string_view text = list->choice;
    if (text.starts_with('.')) {
        CLASS *above = list->listed_class ? list->listed_class->superclass : nullptr;
        if (text.starts_with("../") && above) show_class(list, above);
        return self.done();
    }
    if (text.ends_with('/')) {
        CLASS *below = list->listed_class ? class_below(list) : nullptr;
        if (!below) return self.done(nullptr);
        list->choice[0] = '\0';
        show_class(list, below);
        return self.done();
    }
    if (!text.empty() && !complete_with_suffix(list))
        return self.fail("methlist_chose_ready: the name is too long");
    return self.done(send(list, "^chose-ready"));
}
ZL_METHOD(MethList, "chose-ready", methlist_chose_ready, 0);

// ---- the lists of the page "manag"

namespace
{

void *close(Self<METHLIST> &self)
{
    send(self, "remove-list");
    self->listed_class = nullptr;
    g_hide_layer(as_item(self));
    return self.done();
}

void draw_with_new_panels()
{
    send(standard_manager, "new-handle", nullptr, 0);
    send(standard_manager, "set-graphic-redraw", 1);
}

// The current object, if it is a scene of this class and has an object.
SCENE *scene_to_change(CLASS *isa)
{
    auto *scene = reinterpret_cast<SCENE *>(current_object());
    if (!g_has_superclass(scene, isa))
        fprintf(stderr, "Must be on a (subclass of) %s to use change meth\n", isa->name);
    else if (!scene->object || (isa == TimeScene && !reinterpret_cast<TIMESCENE *>(scene)->dynamic))
        fprintf(stderr, "%s must have an object to use change meth\n", isa->name);
    else
        return scene;
    return nullptr;
}

// The lists of a scene get one message, first to fill them with the methods of what is displayed,
// and then with the choice.
template <class Store> void *fill_or_store(Self<METHLIST> &self, INSTANCE *displayed, Store store)
{
    if (!displayed) {
        close(self);
        return self.done(nullptr);
    }
    if (send(self, "list-is-empty")) {
        self->object_class = displayed->isa;
        show_class(self, displayed->isa);
        return self.done();
    }
    if (self->result) {
        store(self->result);
        draw_with_new_panels();
    }
    return close(self);
}

} // namespace

extern "C" void *methlist_display_method()
{
    ZL_RECEIVER(METHLIST);
    if (!self->result || !self->listed_class) return close(self);
    if (!g_has_superclass(current_object(), self->listed_class)) {
        fprintf(stderr, "Must be on a (subclass of) %s to use this disp-method: %s.\n",
                self->listed_class->name, self->result);
        return self.done();
    }
    send(standard_manager, "set-display-method", self->result);
    draw_with_new_panels();
    return close(self);
}
ZL_METHOD(MethList, "display-method", methlist_display_method, 0);

extern "C" void *methlist_send_method()
{
    ZL_RECEIVER(METHLIST);
    if (self->result && current_object()) {
        send_stored(current_object(), std::string(self->result).c_str());
        draw_with_new_panels();
    }
    return close(self);
}
ZL_METHOD(MethList, "send-method", methlist_send_method, 0);

extern "C" void *methlist_change_method()
{
    ZL_RECEIVER(METHLIST);
    SCENE *scene = scene_to_change(Scene);
    return fill_or_store(self, scene ? scene->object : nullptr, [&](const char *method) {
        send(scene, "set-method", strcmp(method, "default") == 0 ? nullptr : method);
    });
}
ZL_METHOD(MethList, "change-method", methlist_change_method, 0);

extern "C" void *methlist_dynamic_method()
{
    ZL_RECEIVER(METHLIST);
    auto *scene = reinterpret_cast<TIMESCENE *>(scene_to_change(TimeScene));
    return fill_or_store(self, scene ? scene->dynamic : nullptr, [&](std::string_view method) {
        const bool none = method == "NIL" || method == "NIL-disp"; // it has got its suffix
        g_strfree(scene->dynamic_method);
        scene->dynamic_method = none ? nullptr : new_text(method.data());
    });
}
ZL_METHOD(MethList, "dynamic-method", methlist_dynamic_method, 0);
