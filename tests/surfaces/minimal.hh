// Minimal surfaces for tests, from the task files of the examples or from a text.
#pragma once

#include "geom2d/surfaces.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "source_tree.hh"
#include "surfaces/weierstrass/dedevez.hh"

namespace zl::test
{

using namespace zl::minimal;

// Owns a Dedevez.
class Minimal
{
public:
    Minimal(Reply reply)
        : surface(static_cast<DEDEVEZ *>(reply), [](DEDEVEZ *old) { old &&send(old, "delete"); })
    {
    }
    explicit Minimal(const std::string &name) : Minimal(make(name))
    {
        read(source_path("examples/tasks/"));
        EXPECT_TRUE(was_read) << output;
    }
    Minimal(const std::string &name, const std::string &text) : Minimal(make(name))
    {
        const ScratchDirectory directory;
        std::ofstream(name + ".am") << text;
        read("");
    }
    DEDEVEZ *operator->() const { return surface.get(); }
    operator DEDEVEZ *() const { return surface.get(); }

    GEOM2D *grid(CHAIN *DEDEVEZ::*family = &DEDEVEZ::geometry) const
    {
        return present_grid(surface.get(), surface.get()->*family);
    }

    // Anew.
    bool compute()
    {
        bool computed;
        send(surface.get(), "reset-send");
        output = printed(1, [&] { computed = bool(send(surface.get(), "compute-send")); });
        return computed;
    }

    bool said(const std::string &text) const { return output.find(text) != output.npos; }

    bool was_read = false;
    std::string output; // of reading, or of the last computation

private:
    static Reply make(const std::string &name)
    {
        g_batch_mode = 1;
        g_project_use("dedevez", 1);
        return send(Dedevez, "new-instance", name.c_str());
    }
    void read(const std::string &directory)
    {
        output = printed(
            1, [&] { was_read = bool(send(surface.get(), "read-data", directory.c_str())); });
    }

    std::shared_ptr<DEDEVEZ> surface;
};

} // namespace zl::test
