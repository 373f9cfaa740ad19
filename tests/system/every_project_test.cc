// Every built-in project, on an empty desk and with objects that it is for: it is added, every
// control that comes with it is used, and it is removed; then all of that once more. One session
// serves all, as it would a user who tries one project after the other. LOUD=1 shows what is
// printed.
#include "all_classes/typical_objects.hh"
#include "kernel/containers/list.hh"
#include "kernel/objects/refer.hh"
#include "manager/thorough_user.hh"
#include "menus/menu_desk.hh"
#include "printed.hh"
#include "projects/project.hh"
#include "projects/registry/entries.hh"
#include "scratch_directory.hh"
#include "system/dangling_names.hh"
#include "system/sessions.hh"
#include "zolpa.h"
#include "zolpa/devices/picking.h"

using namespace zl;
using namespace zl::test;

namespace
{

using Maker = std::function<Typical()>;

struct Row {
    const char *project;
    Maker object;                          // that is on show
    std::vector<std::string> reports = {}; // parts of the lines that are right here
};

void PrintTo(const Row &row, std::ostream *out)
{
    *out << row.project;
}

// ---- what is on show

Maker typical(CLASS *&isa, int number = 0)
{
    return [&isa, number] { return typical_row(isa)->makers[number](); };
}

Typical with_parts(void *whole, const std::vector<Typical> &parts)
{
    return {static_cast<INSTANCE *>(whole), [parts](INSTANCE *old) { send(old, "delete"); }};
}

// A chain of scenes, one for each object, or one for what the project brings.
Maker scenes(std::vector<Maker> makers = {})
{
    return [makers] {
        SCENE *first = send(Scene, "new-instance", "first"), *last = first;
        std::vector<Typical> objects;
        for (const Maker &make : makers) {
            if (last->object) last = last->next_scene = send(Scene, "new-instance", "next");
            send(last, "set-object", objects.emplace_back(make()).get());
        }
        return with_parts(first, objects);
    };
}

Typical moving_curve()
{
    const Typical series = typical(TimeStep)();
    void *scene = send(TimeScene, "new-instance", "curve");
    send(scene, "set-dynamic", series.get());
    return with_parts(scene, {series});
}

const Maker some_scenes = typical(Scene);

const std::vector<std::string> no_display = {"open X display", "visual list", "No graphicdevice"};

// What users are told who ask for what isn't there.
const std::vector<std::string> answers = {
    "ZOLPA: No method", // a panel may be for several kinds of objects
    "need a timeobject",        "no timeobject", "no current instance", "empty surface->inter",
    "no correct triang2d found"};

const Row rows[] = {
    {"about", some_scenes, {""}},
    {"build", scenes(), {"no build_parm"}},
    {"build", typical(Surface_Build), {"chain(->object) missing"}},
    {"clipogl", some_scenes},
    {"clipping", typical(Triang3d)},
    {"clock", some_scenes},
    {"coordsys", some_scenes},
    {"curve", scenes(), {"no geometry"}},
    {"curve", typical(Time_Curve)},
    {"dedevez", scenes()},
    {"dedevez", typical(Dedevez), {"is degenerated", "all points are identical"}},
    {"diri", scenes(), {"no build_parm", "no model", "no geometry", "operations.cc"}},
    {"diri", typical(Surface_Build), {"chain(->object) missing"}},
    {"disp-style", moving_curve},
    {"dso", some_scenes, {"File cannot be opened"}},
    {"dual", typical(Surface)},
    {"explicit", scenes()},
    {"explicit", typical(Explicit)},
    {"grfont", some_scenes, no_display},
    {"grid-edit", scenes({typical(Geom2d)}), {"values are negative"}},
    {"help", some_scenes},
    {"house", some_scenes},
    {"images", some_scenes},
    {"inode-edit", some_scenes},
    {"item-clone", some_scenes, {"item not found", "sym: macro", "\t"}},
    {"magnet", scenes({typical(Mesh2d)})},
    {"mesh-move", scenes({typical(Mesh2d), typical(Triang1d)})},
    {"model", some_scenes},
    {"move-trace",
     scenes({typical(Fe2d, 1), typical(Triang1d)}),
     {"File cannot be", "no object to move"}},
    {"objinfo", some_scenes},
    {"probe", scenes({typical(Mesh3d), typical(Triang1d)})},
    {"refine", typical(Surface)},
    {"rgbvideo", some_scenes, {"does not support"}},
    {"scene-tree", some_scenes, no_display},
    {"surface", scenes()},
    {"surface", typical(Surface)},
    {"switch-dev", some_scenes, {"opened recorder", "PostScript", "Depthsorting"}},
    {"texedit", some_scenes},
    {"time_object", scenes()},
    {"time_object", typical(Time_Object)},
    {"tr2d-edit", scenes({typical(Triang2d)}), {"values are negative"}},
    {"tuneogl", some_scenes, {"Note: The graphic device", "does not use OpenGL."}},
    {"uif-gm", typical(Mesh2d)},
    {"uif-m2", typical(Mesh2d)},
    {"uif-m3", typical(Mesh3d)},
    {"item-edit", some_scenes}, // the last one: its user changes and deletes what he can get at
};

// ---- the session

class Session : public MenuDesk
{
public:
    Session()
    {
        refer(own_device, device.dev);
        device.abilities[G_CLIPPLANE_ABILITY] = 1;
        device.abilities[G_CLIPPLANE] = 6;
        std::ofstream("vi") << "#!/bin/sh\n"; // for the help texts of items
        std::filesystem::permissions("vi", std::filesystem::perms::owner_all);
        setenv("PATH", (directory.path + ":" + getenv("PATH")).c_str(), 1);
        show_page("opts");
        send(manager, "set-user-level", 1);
        // Typical objects set up their projects in batch mode: there would be no panels.
        printed(1, [] {
            for (PROJECT *project : all_projects()) {
                send(project, "use", 1);
                send(project, "unuse");
            }
        });
    }
    ~Session() override { refer(own_device, nullptr); }
    void TestBody() override {}

    void show(const Typical &object)
    {
        g_batch_mode = 0;
        send(manager, "push-instance", object.get(), ' ');
        send(manager, "recalc-cross");
        g_ctl_draw_procedure(manager);
    }

    // Everything is as before, whatever the project has left behind.
    void clear()
    {
        for (PROJECT *project : all_projects())
            while (project->use_count > 0) send(project, "unuse"); // the object has used it, too
        while (manager->instances) send(manager, "pop-instance");
        for (LAYER *layer = manager->menu->above, *next; layer; layer = next) {
            next = layer->above;
            send(layer, "hide");
        }
        ITEM *row = item_at("/main/opts/opt-row");
        send(row, "set-all-active");
        send(row, "active-this", item_at("/main/opts/opt-row/opt-0"));
        if (manager->graphic == device.dev) return;
        send(manager->graphic, "delete");
        send(device.dev, "set-stddev");
    }

    // Answers how many controls the project has brought.
    int try_project(PROJECT *project, ThoroughUser &user)
    {
        user.prepare = [this] { answer_picks(device); };
        const int count = user.try_all_of([project] { send(project, "add"); });
        if (strcmp(project->name, "item-edit") != 0) dangling += dangling_names(is_on_desk);
        if (project->add_count) g_project_remove(project->name);
        for (const ItemEntry *entry : entries<ItemEntry>(project->items))
            if (entry->item && entry->item->group && !project->use_count)
                dangling += std::string(entry->item->name) + " is still there\n";
        return count;
    }

    const ThoroughUser beginner{control}; // knows the standard menu alone
    std::string dangling;

private:
    const ScratchDirectory directory;
    GRAPHICDEVICE *own_device = nullptr;
};

// ---- what is reported

class EveryProject : public testing::TestWithParam<Row>
{
protected:
    static void SetUpTestSuite() { session = std::make_unique<Session>(); }
    static void TearDownTestSuite() { session.reset(); }
    void TearDown() override { session->clear(); }

    // Answers how many controls there were each time.
    int try_twice()
    {
        PROJECT *project = project_named(GetParam().project);
        int counts[2];
        ThoroughUser user = session->beginner;
        user.look_around();
        ThoroughUser users[] = {user, user};
        auto work = [&] {
            for (int i : {0, 1}) counts[i] = session->try_project(project, users[i]);
        };
        std::string output, errors;
        session->dangling.clear();
        if (getenv("LOUD"))
            work();
        else
            errors = printed(2, [&] { output = printed(1, work); });
        read_reports(output, "ZOLPA ERROR: ");
        read_reports(errors, "");
        EXPECT_EQ(session->dangling, "");
        return std::min(counts[0], counts[1]);
    }

    static void read_reports(const std::string &output, const std::string &mark)
    {
        std::istringstream lines(output);
        for (std::string line; std::getline(lines, line);) {
            auto has = [&](const std::string &part) { return line.find(part) != line.npos; };
            const bool is_report = has(mark) && !line.empty();
            if (std::string place; is_report && line == mark && std::getline(lines, place))
                line += place; // there is no other text
            EXPECT_TRUE(!is_report || std::ranges::any_of(answers, has) ||
                        std::ranges::any_of(GetParam().reports, has))
                << line;
        }
    }

    static inline std::unique_ptr<Session> session;
};

} // namespace

TEST(ProjectRows, HaveEveryProject)
{
    ASSERT_FALSE(all_projects().empty());
    for (const PROJECT *project : all_projects())
        EXPECT_TRUE(std::ranges::count(rows, std::string_view(project->name), &Row::project))
            << project->name;
}

TEST_P(EveryProject, Works)
{
    try_twice();
    session->clear();
    const Typical object = GetParam().object();
    session->show(object);
    const bool has_panel = strcmp(GetParam().project, "house") != 0;
    EXPECT_EQ(try_twice() > 0, has_panel);
}

INSTANTIATE_TEST_SUITE_P(Built, EveryProject, testing::ValuesIn(rows), [](const auto &info) {
    std::string name = info.param.project;
    const bool is_second = info.index > 0 && rows[info.index - 1].project == name;
    std::ranges::replace(name, '-', '_');
    return name + (is_second ? "_2" : "");
});
