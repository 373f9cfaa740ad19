// Plug-in modules, compiled on the spot: found, loaded on demand, replaced, unloaded and refused.
#include <dlfcn.h>
#include <sys/stat.h>

#include "kernel/objects/class_tree.hh"
#include "printed.hh"
#include "projects/loader/modules.hh"
#include "projects/project.hh"
#include "source_tree.hh"
#include "zolpa/triang.h"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

class Modules : public testing::Test
{
protected:
    Modules()
    {
        g_batch_mode = 1;
        start_kernel();
        setenv("ZLDSO", ("/nowhere;;" + folder).c_str(), 1);
    }
    ~Modules() override
    {
        EXPECT_TRUE(open_modules().empty());
        std::filesystem::remove_all(folder);
    }

    std::string compile(const std::string &source, const char *name, const std::string &flags)
    {
        const std::string path = folder + "/" + name;
        const std::string command =
            "umask 022; cc -shared -fPIC $(pkg-config --cflags libtirpc) -I'" +
            source_path("include") + "' '" + source_path(source) + "' " + flags + " -o " + path;
        EXPECT_EQ(system(command.c_str()), 0);
        return path;
    }
    std::string probe(const char *name, const std::string &ident, const std::string &flags = "")
    {
        return compile("tests/projects/loader/probe_module.c", name,
                       "-DNAME='\"" + ident + "\"' " + flags);
    }
    static bool is_in_memory(const std::string &path)
    {
        std::ifstream maps("/proc/self/maps");
        for (std::string line; std::getline(maps, line);)
            if (line.ends_with(path)) return true;
        return false;
    }
    static int count()
    {
        int answer = 0;
        send(class_named("Counter"), "count", &answer);
        return answer;
    }

    char pattern[32] = "/tmp/modules-XXXXXX";
    const std::string folder = mkdtemp(pattern);
};

TEST_F(Modules, TheExampleIsLoadedOnDemandReplacedAndUnloaded)
{
    const std::string first = compile("examples/plugin/twist.c", "twist.gso", "");
    g_rescan_libs();
    EXPECT_FALSE(is_in_memory(first));
    ASSERT_TRUE(g_project_use("twist", 1));

    auto *state =
        find_lib(first.c_str())->code.value<DSO_STRUCT_DESCR>("g_DSO_struct_replace").data;
    *static_cast<double *>(state) = M_PI / 2;
    BAR1D *ruler = new_item(Ruler, I_Var, state, dfDouble, I_End);
    const std::string second = compile("examples/plugin/twist.c", "twist2.gso", "-DVERSION=2");
    ASSERT_TRUE(g_replace_lib_by_descr(second.c_str()));
    EXPECT_FALSE(is_in_memory(first));
    EXPECT_EQ(g_vhdl_get_double(ruler->vhdl), M_PI / 2);

    TRIANG2D *mesh = send(Triang2d, "new-instance", "point");
    send(mesh, "list-alloc", 1, 1);
    mesh->number_of_points = 1;
    mesh->x[0] = mesh->z[0] = 1;
    mesh->y[0] = 0;
    send(mesh, "twist-send");
    EXPECT_NEAR(mesh->y[0], 1, 1e-12);

    // The ruler keeps the code in memory, but a new build under that name is loaded all the same.
    ASSERT_TRUE(g_unload_lib(second.c_str(), 1));
    EXPECT_FALSE(send(mesh, "find-method", "twist-send"));
    EXPECT_EQ(g_vhdl_get_double(ruler->vhdl), M_PI / 2);
    compile("examples/plugin/twist.c", "twist2.gso", "-DVERSION=3");
    ASSERT_TRUE(g_project_use("twist", 1));
    EXPECT_EQ(project_named("twist")->version, 3 << 8);
    EXPECT_TRUE(g_unload_lib(second.c_str(), 1));
    send(ruler, "delete");
    send(mesh, "delete");
}

TEST_F(Modules, ClassesAndStateOutliveAReplacementAndAFailedOneChangesNothing)
{
    const std::string project = "-DFROM_TABLE -DPROJECT_NAME='\"counter\"'";
    const std::string first = probe("a.gso", "counter", project);
    g_rescan_libs();
    ASSERT_TRUE(g_project_use("counter", 1));
    EXPECT_EQ(count(), 1);

    const std::string bad = probe("b.gso", "counter", project + " -DVERSION=5 -DREPLACES=0");
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(g_replace_lib(first.c_str(), bad.c_str())); }),
              "g_call_replace_fun: replace function failed\n");
    EXPECT_FALSE(is_in_memory(bad));
    EXPECT_EQ(count(), 2);

    const std::string good = probe("c.gso", "counter", project + " -DVERSION=10");
    ASSERT_TRUE(g_replace_lib(first.c_str(), good.c_str()));
    EXPECT_FALSE(is_in_memory(first));
    EXPECT_EQ(count(), 12);

    EXPECT_FALSE(g_unload_lib(good.c_str(), 1)) << "it has no exit function";
    EXPECT_TRUE(g_unload_lib(good.c_str(), 0));
    EXPECT_FALSE(is_in_memory(good));
    EXPECT_EQ(class_named("Counter"), nullptr);
}

TEST_F(Modules, TheSearchTakesTheNewestAndPassesOverWhatOthersCanWrite)
{
    probe("old.gso", "tool", "-DPROJECT_NAME='\"old\"'");
    probe("zlmnew.so", "tool", "-DPROJECT_NAME='\"new\"' -DVERSION=2");
    probe(".hidden.gso", "hidden", "-DPROJECT_NAME='\"hidden\"'");
    const std::string open = probe("open.gso.1", "open", "-DPROJECT_NAME='\"open\"'");
    chmod(open.c_str(), 0757);
    EXPECT_NE(printed(2, g_rescan_libs).find(open + " passed over"), std::string::npos);
    EXPECT_TRUE(project_named("new"));
    for (const char *name : {"old", "hidden", "open"}) EXPECT_FALSE(project_named(name)) << name;

    chmod(open.c_str(), 0755);
    chmod(folder.c_str(), 0777);
    printed(2, g_rescan_libs);
    EXPECT_FALSE(project_named("open"));
    chmod(folder.c_str(), 0755);
    g_rescan_libs();
    EXPECT_TRUE(project_named("open"));
}

TEST_F(Modules, AGroupMayWriteThemWhenItHasOnlyTheUser)
{
    if (geteuid() != 0) GTEST_SKIP() << "only root can give a file to another group";
    const std::string shared = probe("shared.gso", "shared", "-DPROJECT_NAME='\"shared\"'");
    chmod(shared.c_str(), 0775);
    EXPECT_EQ(chown(shared.c_str(), -1, 1), 0);
    printed(2, g_rescan_libs);
    EXPECT_FALSE(project_named("shared"));
    EXPECT_EQ(chown(shared.c_str(), -1, 0), 0);
    g_rescan_libs();
    EXPECT_TRUE(project_named("shared"));
}

TEST_F(Modules, DependenciesComeAndGoWithAModuleAndFailuresLeaveNothingOpen)
{
    const std::string base = probe("base.gso", "base");
    const std::string top = probe("top.gso", "top", "-DNEEDS='\"base\", \"$objinfo\"'");
    std::ofstream(folder + "/text.gso") << "no code";
    const std::pair<std::string, const char *> faulty[] = {
        {folder + "/text.gso", ""},
        {compile("tests/install/own_variables.c", "plain.gso", ""), "No ZOLPA DSO"},
        {probe("foreign.gso", "foreign", "-DFOREIGN"), ""}, // nobody answers the question
        {probe("lacks.gso", "lacks", "-DNEEDS='\"base\", \"none\"'"),
         "loading dependencies failed"},
        {probe("self.gso", "self", "-DNEEDS='\"self\"'"), "recursion error"},
        {probe("fails.gso", "fails", "-DNEEDS='\"base\"' -DSTARTS=0 -DPROJECT_NAME='\"fails\"'"),
         "init function failed"}};
    printed(2, g_rescan_libs);

    for (const auto &[path, message] : faulty) {
        const std::string said = printed(2, [&] { EXPECT_FALSE(g_load_lib(path.c_str(), 1)); });
        EXPECT_NE(said.find(message), std::string::npos) << said;
        EXPECT_TRUE(open_modules().empty()) << path;
    }
    for (int attempt = 0; attempt < 2; attempt++)
        EXPECT_EQ(reported([] { g_project_use("fails", 1); }),
                  "project_use: demand loading failed");

    ASSERT_TRUE(g_load_lib(top.c_str(), 1));
    EXPECT_TRUE(is_in_memory(base));
    EXPECT_EQ(project_named("objinfo")->use_count, 1);
    EXPECT_TRUE(g_unload_lib(top.c_str(), 0));
    EXPECT_FALSE(is_in_memory(base));
    EXPECT_EQ(project_named("objinfo")->use_count, 0);
}

TEST_F(Modules, NothingRunsBecauseItLiesInTheWorkingDirectory)
{
    probe("here.gso", "here", "-DPROJECT_NAME='\"here\"'");
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    unsetenv("ZLDSO");
    g_scan_libs();
    EXPECT_FALSE(project_named("here"));
    printed(2, g_rescan_libs);
    EXPECT_TRUE(project_named("here"));
    std::filesystem::current_path(before);
}

} // namespace
