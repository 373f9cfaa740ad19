// A user who does anything at all with the whole system: the standard menus and the projects, with
// scenes, meshes and a time series on show. Nothing crashes.
//
// RANDOM_SEED chooses another run, RANDOM_EVENTS sets its length. With an odd seed all projects are
// in use from the start; otherwise the user adds them one by one. He also writes files wherever he
// gets to, and so plays in a process of his own that can change nothing outside its folder.
#include <fcntl.h>
#include <linux/landlock.h>
#include <random>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "all_classes/typical_objects.hh"
#include "manager/desk.hh"
#include "manager/playground.hh"
#include "manager/random_user.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "system/sessions.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr int cannot_confine = 77;

// Answers false where the system cannot do that.
bool confine_to(const std::string &folder)
{
    constexpr uint64_t reading =
        LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
    constexpr uint64_t writing = (LANDLOCK_ACCESS_FS_MAKE_SYM * 2 - 1) & ~reading;
    landlock_ruleset_attr rules = {}; // newer systems have more members
    rules.handled_access_fs = writing;
    const int set = int(syscall(SYS_landlock_create_ruleset, &rules, sizeof rules, 0));
    auto allow = [set](const char *path, uint64_t access) {
        const landlock_path_beneath_attr rule = {access, open(path, O_PATH)};
        return syscall(SYS_landlock_add_rule, set, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
    };
    return set >= 0 && allow(folder.c_str(), writing) &&
           allow("/dev/null", LANDLOCK_ACCESS_FS_WRITE_FILE) &&
           prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
           syscall(SYS_landlock_restrict_self, set, 0) == 0;
}

class Session : public Desk
{
public:
    explicit Session(unsigned seed) : random(seed), user(control, seed)
    {
        device->refcount += 1000; // he may close it
        device.abilities[G_CLIPPLANE_ABILITY] = 1;
        device.abilities[G_CLIPPLANE] = 6;
        user.prepare = [this] {
            answer_picks(device);
            if (!idle) idle = zolpa_stack;
            if (zolpa_stack == idle && random() % 50 == 0) try_something_else();
        };
        send(manager, "set-user-level", 1);
        for (CLASS *isa : {Mesh2d, Mesh3d, Triang1d, Triang2d, Triang3d, Fe2d, Geom2d})
            add_scene(Scene, "set-object", isa);
        add_scene(TimeScene, "set-dynamic", TimeStep);
        g_batch_mode = 0; // typical objects are made without windows
        if (seed % 2)
            for (PROJECT *project : all_projects()) send(project, "use", 0);
    }

    void play(int events)
    {
        control.later([=, this] { user.act(events); });
        while (!control.steps.empty() || !control.events.empty()) {
            idle = nullptr;
            send(manager, "handle", first); // until the user finds the exit
        }
        send(first, "delete");
    }
    void TestBody() override {}

private:
    void add_scene(CLASS *isa, const char *method, const CLASS *shown)
    {
        SCENE *scene = send(isa, "new-instance", shown->name);
        objects.push_back(typical_row(shown)->makers[0]());
        send(scene, method, objects.back().get());
        scene->next_scene = first;
        first = scene;
    }

    // He would get there by himself, but not often.
    void try_something_else()
    {
        if (random() % 3 == 0)
            for (LAYER *layer = manager->menu->above, *next; layer; layer = next) {
                next = layer->above;
                send(layer, "hide");
            }
        const char *pages[] = {"light", "surf", "trans", "manag", "opts"};
        show_page(pages[random() % std::size(pages)]);
        send(some_project(), "add");
    }

    PROJECT *some_project()
    {
        const std::vector<PROJECT *> all = all_projects();
        return all[random() % all.size()];
    }

    std::mt19937 random;
    RandomUser user;
    const CALL_FRAME *idle = nullptr; // the top of the stack while nobody waits for an answer
    std::vector<Typical> objects;
    SCENE *first = nullptr;
};

} // namespace

TEST(RandomUser, DoesNotCrashTheStandardMenus)
{
    const unsigned seed = setting("RANDOM_SEED", 1);
    const int events = int(setting("RANDOM_EVENTS", 5000));
    SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
    const ScratchDirectory directory;
    const pid_t player = fork();
    if (!player) {
        if (!confine_to(directory.path)) _exit(cannot_confine);
        Session(seed).play(events);
        fflush(nullptr);
        _exit(HasFailure());
    }
    int status;
    ASSERT_EQ(waitpid(player, &status, 0), player);
    if (WIFEXITED(status) && WEXITSTATUS(status) == cannot_confine)
        GTEST_SKIP() << "he could write files anywhere";
    EXPECT_EQ(status, 0);
}
