// Every display method that the user is offered, on a typical object and on an empty one.
#include "all_classes/picture_text.hh"
#include "all_classes/typical_objects.hh"
#include "meshdisp/display_desk.hh"
#include "objects.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa/geom2d/geom2d.h"
#include "zolpa/menus/plane_editor.h"
#include "zolpa/scene/tracks.h"

using namespace zl;
using namespace zl::test;

// What a plane is shown in.
extern "C" void *actor_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                   double *z_min, double *z_max)
{
    Self<ACTOR> self(on_instance);
    *x_min = *y_min = *z_min = -1;
    *x_max = *y_max = *z_max = 1;
    return self.done();
}
ZL_METHOD(Actor, "get-bnd-box", actor_get_bnd_box, 0);

namespace
{

// Whether a typical object alone shows nothing.
bool needs_more(const CLASS *isa, const std::string &method)
{
    static const std::set<std::string> methods = {
        "no-disp",             // hides the object
        "refine-pick-disp",    // waits for the mouse,
        "coarsen-pick-disp",   // and so does this one
        "region-disp",         // shows the area that the user is just selecting,
        "texture-editor-disp", // and this one the texture that he edits
        "multi-lines-disp",    // sends the "lines-disp" that a client has added
        "magnet-disp",         // follows the vector field of a scene
    };
    return methods.contains(method) ||
           (isa == StreakLine && method == "tracing-disp") || // it is no path
           (isa == Geom2d && method == "vect-disp");          // it has one value
}

// As the list "display method" has them, where the user can also go up to the superclasses.
std::set<std::string> displays_of(CLASS *isa)
{
    if (!is_displayed(isa)) return {};
    std::set<std::string> names = {"display"};
    const auto add = +[](const char *name, void *names) {
        if (std::string_view(name).ends_with("-disp"))
            static_cast<std::set<std::string> *>(names)->insert(name);
        return 1;
    };
    for (; isa; isa = isa->superclass) send(isa, "enumerate-methods", add, &names);
    return names;
}

class EveryDisplay : public DisplayDesk, public testing::WithParamInterface<CLASS *>
{
protected:
    // Answers whether something has been drawn.
    bool draws(const Typical &object, const std::string &method)
    {
        bool any = false;
        send(manager, "push-instance", object.get(), ' ');
        for (int mode : {G_GRID, G_PATCH, G_TEXTURE}) {
            draw(object.get(), method.c_str(), mode);
            any |= !picture().patches.empty() || !picture().lines.empty() ||
                   !picture().points.empty() || !picture().texts.empty();
        }
        send(manager, "pop-instance");
        return any;
    }
    // And nothing has been complained about.
    bool draws_silently(const Typical &object, const std::string &method)
    {
        bool any = false;
        std::string errors;
        std::string output =
            printed(1, [&] { errors = printed(2, [&] { any = draws(object, method); }); });
        output += errors;
        std::cout << output; // failures, too
        return any && output.find("ZOLPA") == output.npos;
    }
    std::string picture_of(void *object, const std::string &method)
    {
        send(manager, "push-instance", object, ' ');
        draw(object, method.c_str());
        send(manager, "pop-instance");
        return text_of(picture());
    }
};

TEST_P(EveryDisplay, LeavesTheDeviceAsItWas)
{
    CLASS *const isa = GetParam();
    const TypicalRow *row = typical_row(isa);
    ASSERT_TRUE(row) << "The user can display objects of the class " << isa->name
                     << ": add a row for it to tests/all_classes/typical_objects.cc";
    for (const std::string &method : displays_of(isa)) {
        bool succeeds = row->makers.empty() || needs_more(isa, method);
        for (const auto &make : row->makers) succeeds |= draws_silently(make(), method);
        EXPECT_TRUE(succeeds) << isa->name << " " << method << " draws nothing, or complains";
        for (const Typical &object : empty_objects(isa)) draws(object, method);
    }
}

TEST_P(EveryDisplay, ShowsCopiesAndFilesLikeTheirOriginal)
{
    CLASS *const isa = GetParam();
    const TypicalRow *row = typical_row(isa);
    if (!row || isa == Plane_Object) return; // which shows variables of the program
    const ScratchDirectory directory;
    for (const auto &make : row->makers) {
        const Typical object = make();
        std::map<std::string, void *> copies = {{"file", nullptr}};
        copies["softcopy"] = send(object.get(), "softcopy", nullptr);
        copies["hardcopy"] = send(object.get(), "hardcopy");
        ASSERT_TRUE(write_object("object", object.get()) && read_object("object", &copies["file"]));
        for (const std::string &method : displays_of(isa)) {
            if (needs_more(isa, method)) continue;
            const std::string original = picture_of(object.get(), method);
            for (const auto &[name, copy] : copies)
                EXPECT_TRUE(picture_of(copy, method) == original)
                    << isa->name << " " << method << " shows another " << name;
        }
        for (const auto &[name, copy] : copies) send(copy, "delete");
    }
}

std::vector<CLASS *> shown_classes()
{
    std::vector<CLASS *> classes = classes_below(TreeObject);
    std::erase(classes, Actor);
    return classes;
}

INSTANTIATE_TEST_SUITE_P(Of, EveryDisplay, testing::ValuesIn(shown_classes()),
                         [](const auto &test) { return std::string(test.param->name); });

} // namespace
