// Computed surfaces and curves for tests, from the task files of the examples or from a text.
#pragma once

#include "geom2d/surfaces.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "source_tree.hh"
#include "surfaces/explicit/domain.hh"

namespace zl::test
{

struct TaskKind {
    const char *project;
    CLASS **isa;
    const char *extension;
};

// Owns an object of that kind.
template <class Record, const TaskKind &kind> class Computed
{
public:
    Computed(Reply reply)
        : object(static_cast<Record *>(reply), [](Record *old) { old &&send(old, "delete"); })
    {
    }
    explicit Computed(const std::string &name) : Computed(make(name))
    {
        read(source_path("examples/tasks/"));
        EXPECT_TRUE(was_read) << output;
    }
    Computed(const std::string &name, const std::string &text) : Computed(make(name))
    {
        const ScratchDirectory directory;
        std::ofstream(name + kind.extension) << text;
        read("");
    }
    Record *operator->() const { return object.get(); }
    operator Record *() const { return object.get(); }

    GEOM2D *grid(CHAIN *Record::*family = &Record::geometry) const
    {
        return parametric::present_grid(object.get(), object.get()->*family);
    }

    void read(const std::string &directory)
    {
        listen([&] { was_read = bool(send(object.get(), "read-data", directory.c_str())); });
    }

    // Anew.
    bool compute()
    {
        bool computed;
        send(object.get(), "reset-send");
        listen([&] { computed = bool(send(object.get(), "compute-send")); });
        return computed;
    }

    // As the user would.
    void move(void *ruler, double value)
    {
        g_bar1d_put_bar_value(static_cast<BAR1D *>(ruler), value);
        listen([&] { send(ruler, static_cast<BAR1D *>(ruler)->action); });
    }

    bool said(const std::string &text) const { return output.find(text) != output.npos; }

    bool was_read = false;
    std::string output; // on both streams, of the last of these

private:
    static Reply make(const std::string &name)
    {
        g_batch_mode = 1;
        g_project_use(kind.project, 1);
        return send(*kind.isa, "new-instance", name.c_str());
    }
    void listen(const std::function<void()> &work)
    {
        const std::string errors = printed(2, [&] { output = printed(1, work); });
        output += errors;
    }

    std::shared_ptr<Record> object;
};

} // namespace zl::test
