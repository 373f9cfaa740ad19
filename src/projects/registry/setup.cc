// The description of a project: recorded through ProjectSetup by the built-in ones, and through
// "setup" or "set" by clients and modules. Nothing is installed yet.
#include <cstdarg>
#include <cstdio>

#include "kernel/containers/list.hh"
#include "kernel/memory/optional_text.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/variadic.hh"
#include "kernel/system/text.hh"
#include "projects/registry/entries.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"

using namespace zl;

ItemEntry *zl::append_item(PROJECT *project, ITEM *item, const void *row, int page)
{
    ItemEntry *entry = append(project->items, ItemEntry{nullptr, row, page});
    watch(entry->item, item);
    return entry;
}

namespace
{

void add_bars(PROJECT *project, const RULER_DESCR *row, CLASS *isa, const char *failure)
{
    for (; !g_batch_mode && row && row->variable; row++) {
        ITEM *bar = new_item(isa, I_Name, row->name, I_Var, row->variable, row->format, I_Pos,
                             row->position[0], row->position[1], row->action ? I_Action : I_End,
                             row->action, I_End);
        if (!bar) return void(error(failure));
        append_item(project, bar, row, row->option);
    }
}

} // namespace

void ProjectSetup::needs(const char *name)
{
    append(self->required, RequiredEntry{name});
}

void ProjectSetup::new_class(CLASS *&superclass, CLASS *&variable, const char *name, int size)
{
    append(self->classes, ClassEntry{{&superclass}, &variable, name, size});
}

void ProjectSetup::classes(const CLASS_DESCR *row)
{
    for (; row && row->superclass && row->variable && row->name; row++)
        new_class(*row->superclass, *row->variable, row->name, row->instance_size);
}

void ProjectSetup::method(const ProjectMethod &given)
{
    append(self->methods,
           MethodEntry{{given.isa}, given.name, given.function, given.flags, given.signature});
}

void ProjectSetup::methods(const METHOD_DESCR *row)
{
    for (; row && row->isa && row->name && row->function; row++)
        method({row->isa, row->name, row->function});
}

void ProjectSetup::add_item(void *item, int page)
{
    if (item) append_item(self, static_cast<ITEM *>(item), nullptr, page);
}

void ProjectSetup::buttons(const BUTTON_DESCR *row)
{
    for (; !g_batch_mode && row && row->method; row++) {
        ITEM *button =
            new_item(Button, I_Name, row->name, I_Method, row->method, I_Size, row->size[0],
                     row->size[1], I_Pos, row->position[0], row->position[1], I_End);
        if (!button) return void(error("project_setup: can't create button"));
        append_item(self, button, row, row->option);
    }
}

void ProjectSetup::rulers(const RULER_DESCR *rows)
{
    add_bars(self, rows, Ruler, "project_setup: can't create ruler");
}

void ProjectSetup::sliders(const RULER_DESCR *rows)
{
    add_bars(self, rows, Slider, "project_setup: can't create slider");
}

void ProjectSetup::on_init(const char *name, void *(*function)(int))
{
    method(Project, name, function, 0);
    store_optional(self->init_method, name);
}

void ProjectSetup::on_exit(const char *name, void *(*function)())
{
    method(Project, name, function, 0);
    store_optional(self->exit_method, name);
}

void ProjectSetup::on_add(const char *name, void *(*function)())
{
    method(Project, name, function, 0);
    store_optional(self->add_method, name);
}

void ProjectSetup::on_update(const char *name, void *(*function)(INSTANCE *))
{
    method(Project, name, function, 0);
    store_optional(self->update_method, name);
}

void ProjectSetup::version(int major, int minor, const char *date, const char *author)
{
    self->version = int(unsigned(major) << 8 | unsigned(minor));
    if (date) store_optional(self->date, date);
    if (author) store_optional(self->author, author);
}

// ---- lists of tags

namespace
{

// Takes the values of one tag after the other. A tag with a mistake is reported and left out.
class TagReader
{
public:
    TagReader(PROJECT *project, va_list &values) : self(project), setup(project), values(values) {}

    void read_from(int tag)
    {
        constexpr int most_errors = 25;
        for (; tag != PJ_END; tag = next<int>()) {
            read(tag);
            if (errors == most_errors)
                return void(fprintf(stderr, "project_setup: too many errors, aborted\n"));
        }
    }

private:
    PROJECT *self;
    ProjectSetup setup;
    va_list &values;
    int errors = 0;

    template <class Value> Value next() { return va_arg(values, Value); }

    bool check(bool condition, const std::string &complaint)
    {
        if (condition) return true;
        fprintf(stderr, "project_setup: %s\n", complaint.c_str());
        errors++;
        return false;
    }
    bool given(bool is_given, const char *role)
    {
        return check(is_given, format("NULL pointer for %s", role));
    }

    // The next value, which may be NULL after a report.
    template <class Record> const Record *next_given(const char *role)
    {
        auto *value = next<const Record *>();
        given(value, role);
        return value;
    }

    struct Link : ClassLink {
        bool is_given;
    };
    Link next_link(bool by_name)
    {
        if (by_name) {
            auto *name = next<const char *>();
            return {{nullptr, name ? name : ""}, name != nullptr};
        }
        auto *variable = next<CLASS **>();
        return {{variable}, variable != nullptr};
    }

    void read_class(bool by_name)
    {
        Link superclass = next_link(by_name);
        auto *variable = next<CLASS **>();
        auto *name = next<const char *>();
        int size = next<int>();
        if (given(superclass.is_given, by_name ? "class superclass name" : "class superclass") &&
            given(variable, "class pointer") && given(name, "class name") &&
            check(size > 0, format("invalid class size %d", size)))
            append(self->classes, ClassEntry{superclass, variable, name, size});
    }

    void read_class_addon(bool by_name)
    {
        auto *variable = next<CLASS **>();
        Link addon = next_link(by_name);
        int offset = next<int>();
        if (!given(addon.is_given, by_name ? "addon pointer name" : "addon pointer") ||
            !given(variable, "class pointer"))
            return;
        for (ClassEntry *entry : entries<ClassEntry>(self->classes))
            if (entry->variable == variable) return entry->addons.push_back({addon, offset});
        check(false, "class not found");
    }

    void read_addon(bool by_name, bool has_parent)
    {
        Link base = next_link(by_name);
        auto *parent = has_parent ? next<CLASS **>() : nullptr;
        int shared = has_parent ? next<int>() : 0;
        auto *variable = next<CLASS **>();
        auto *name = next<const char *>();
        int size = next<int>();
        if (given(base.is_given, by_name ? "addon base class name" : "addon base class") &&
            given(parent || !has_parent, "addon parent pointer") &&
            given(variable, "addon pointer") && given(name, "addon name") &&
            check(size >= 0, format("invalid addon size %d", size)) &&
            check(shared == 0 || shared == 1, format("invalid shared_struct %d", shared)))
            append(self->addons, AddonEntry{base, variable, name, size, parent, shared});
    }

    void read_method(bool by_name)
    {
        Link isa = next_link(by_name);
        auto *name = next<const char *>();
        auto function = next<ZL_CODE>();
        if (given(isa.is_given, by_name ? "method class name" : "method class") &&
            given(name, "method name") && given(function, "method function"))
            append(self->methods, MethodEntry{isa, name, function});
    }

    void read_item(bool has_page)
    {
        auto *item = next<ITEM *>();
        int page = has_page ? next<int>() : -1;
        if (!g_batch_mode && given(item, "item") &&
            check(!has_page || unsigned(page) <= 5, format("invalid option menu %d", page)))
            append_item(self, item, nullptr, page);
    }

    template <class Row> const Row *next_controls(const char *role)
    {
        return g_batch_mode ? next<const Row *>() : next_given<Row>(role);
    }

    void read_text(char *&field, const char *role)
    {
        if (const char *text = next_given<char>(role)) store_optional(field, text);
    }

    void read_version()
    {
        int major = next<int>(), minor = next<int>();
        if (check(major >= 0 && minor >= 0, "version and revision negativ"))
            setup.version(major, minor);
    }

    void read(int tag)
    {
        switch (tag) {
        case PJ_PROJECT:
            if (const char *name = next_given<char>("project name")) setup.needs(name);
            return;
        case PJ_PROJECT_DESCR:
            for (auto *name = next_given<char *>("project descriptor"); name && *name; name++)
                setup.needs(*name);
            return;
        case PJ_CLASS:
        case PJ_CLASS_BY_NAME:
            return read_class(tag == PJ_CLASS_BY_NAME);
        case PJ_CLASS_DESCR:
            return setup.classes(next_given<CLASS_DESCR>("class descriptor"));
        case PJ_CLASS_ADDON:
        case PJ_CLASS_ADDON_BY_NAME:
            return read_class_addon(tag == PJ_CLASS_ADDON_BY_NAME);
        case PJ_ADDON:
        case PJ_ADDON_BY_NAME:
        case PJ_ADDON_SHARED:
            return read_addon(tag == PJ_ADDON_BY_NAME, tag == PJ_ADDON_SHARED);
        case PJ_METHOD:
        case PJ_METHOD_BY_CLASSNAME:
            return read_method(tag == PJ_METHOD_BY_CLASSNAME);
        case PJ_METHOD_DESCR:
            return setup.methods(next_given<METHOD_DESCR>("method descriptor"));
        case PJ_ITEM:
        case PJ_ITEM_FOR_OPT:
            return read_item(tag == PJ_ITEM_FOR_OPT);
        case PJ_BUTTON_DESCR:
            return setup.buttons(next_controls<BUTTON_DESCR>("button descriptor"));
        case PJ_RULER_DESCR:
            return setup.rulers(next_controls<RULER_DESCR>("ruler descriptor"));
        case PJ_SLIDER_DESCR:
            return setup.sliders(next_controls<RULER_DESCR>("slider descriptor"));
        case PJ_INIT:
            return read_text(self->init_method, "init method");
        case PJ_EXIT:
            return read_text(self->exit_method, "exit method");
        case PJ_ADD:
            return read_text(self->add_method, "add method");
        case PJ_UPDATE:
            return read_text(self->update_method, "update method");
        case PJ_VERSION:
            return read_version();
        case PJ_DATE:
            return read_text(self->date, "date");
        case PJ_AUTHOR:
            return read_text(self->author, "author");
        }
        check(false, format("unknown tag %d", tag));
    }
};

// A project is described only once.
bool begin_setup(PROJECT *project, const char *function)
{
    if (project->flags & PROJECT_SET_UP) {
        fprintf(stderr, "%s: setup already called on project %s\n", function, project->name);
        return false;
    }
    project->flags |= PROJECT_SET_UP;
    return true;
}

void *set_up(int tag, va_list &values)
{
    ZL_RECEIVER(PROJECT);
    if (!begin_setup(self, "project_setup")) return self.done(nullptr);
    TagReader(self, values).read_from(tag);
    return self.done();
}

} // namespace

/// Describes the project by a list of tags (PJ_TAG) that ends with PJ_END. Sent once, by the
/// project's set-up method. Tags with mistakes are reported and left out.
extern "C" void *project_setup(int tag, ...)
{
    va_list values;
    va_start(values, tag);
    void *project = guarded("project_setup", [&] { return set_up(tag, values); });
    va_end(values);
    return project;
}
ZL_METHOD(Project, "setup", project_setup, 0);

/// Like "setup", with a fixed list of arguments. Each of them may be NULL.
extern "C" void *project_set(const char *const *required, const CLASS_DESCR *classes,
                             const METHOD_DESCR *methods, const RULER_DESCR *rulers,
                             const BUTTON_DESCR *buttons, const RULER_DESCR *sliders,
                             const char *init_method, const char *exit_method,
                             const char *add_method, INSTANCE *object, const char *remark)
{
    ZL_RECEIVER(PROJECT);
    if (!begin_setup(self, "project_set")) return self.done(nullptr);
    ProjectSetup setup(self);
    for (; required && *required; required++) setup.needs(*required);
    setup.classes(classes);
    setup.methods(methods);
    setup.buttons(buttons);
    setup.rulers(rulers);
    setup.sliders(sliders);
    store_optional(self->init_method, init_method);
    store_optional(self->exit_method, exit_method);
    store_optional(self->add_method, add_method);
    store_optional(self->remark, remark);
    if (object) send(self, "set-object", object);
    return self.done();
}
ZL_METHOD(Project, "set", project_set, 0);

// ---- what is added later

/// Gives the project an item for a page of the options. It is shown at once when the others are.
extern "C" void *project_add_item_for_opt(ITEM *item, int page)
{
    ZL_RECEIVER(PROJECT);
    if (!item) return self.fail("project_add_item: NULL pointer for item");
    const ItemEntry *entry = append_item(self, item, nullptr, page);
    if (self->flags & PROJECT_ITEMS_SHOWN) show_item(*entry);
    return self.done();
}
ZL_METHOD(Project, "add-item-for-opt", project_add_item_for_opt, 0);

/// Gives the project an item for the first page of the options.
extern "C" void *project_add_item(ITEM *item)
{
    ZL_RECEIVER(PROJECT);
    return self.done(send(self, "add-item-for-opt", item, -1));
}
ZL_METHOD(Project, "add-item", project_add_item, 0);

/// Returns the item that was made from a BUTTON_DESCR or RULER_DESCR row, or NULL.
extern "C" void *project_get_item_for_descr(const void *row)
{
    ZL_RECEIVER(PROJECT);
    for (const ItemEntry *entry : entries<ItemEntry>(self->items))
        if (row && entry->row == row) return self.done(entry->item);
    return self.done(nullptr);
}
ZL_METHOD(Project, "get-item-for-descr", project_get_item_for_descr, 0);

/// Sets the object that "add" puts into the chain of scenes. The caller's reference goes to that
/// scene.
extern "C" void *project_set_object(INSTANCE *object)
{
    ZL_RECEIVER(PROJECT);
    if (!object) return self.fail("project_set_object: NULL object given");
    if (object != self->object) self->object_placed = 0;
    watch(self->object, object);
    return self.done();
}
ZL_METHOD(Project, "set-object", project_set_object, 0);
