// Lack of memory ends no process: messages are sent while one allocation fails, and then again.
//
// The test takes some messages and some of their allocations. With ZL_ALL_MESSAGES=1 it takes every
// message without arguments to every class, and up to 40 allocations of each.
#include <execinfo.h>
#include <sys/wait.h>
#include <unistd.h>

#include "all_classes/typical_objects.hh"
#include "kernel/memory/heap.hh"
#include "meshdisp/display_desk.hh"

using namespace zl;
using namespace zl::test;

namespace
{

const bool takes_all = getenv("ZL_ALL_MESSAGES");

// These end the object, or wait for the user.
bool is_left_out(const std::string &name)
{
    static const std::set<std::string> names = {"free", "delete", "delete-class",
                                                "get-picked-point"};
    return names.contains(name);
}

std::set<std::string> messages_to(CLASS *isa)
{
    if (!takes_all)
        return {"hardcopy",          "display",           "isoline-disp",      "refine4-send",
                "identify-nbs-send", "equiangulate-send", "clip-isoline-disp", "edges"};
    std::set<std::string> names;
    for (const CLASS *each = isa; each; each = each->superclass) {
        G_LIST *list = get_method_list(each);
        for (const G_LIST_NODE *node = list->head; node; node = node->next) {
            const char *name = static_cast<const char *>(node->data);
            const METHOD *method = send(isa, "find-method", name);
            if (method && method->signature == 1 && !is_left_out(name)) names.insert(name);
        }
        send(list, "delete");
    }
    return names;
}

int report_stream;

// Where a process has ended: the names of the innermost functions.
void tell_where(int signal)
{
    void *frames[12];
    backtrace_symbols_fd(frames, backtrace(frames, 12), report_stream);
    ::signal(signal, SIG_DFL);
    raise(signal);
}

class WithoutMemory : public DisplayDesk, public testing::WithParamInterface<CLASS *>
{
protected:
    // How a process ends in which this happens; 0 is good.
    template <class Work> static int outcome(const Work &work)
    {
        fflush(nullptr);
        const pid_t child = fork();
        if (!child) {
            alarm(20);
            report_stream = dup(STDERR_FILENO);
            for (int signal : {SIGSEGV, SIGABRT, SIGFPE}) ::signal(signal, tell_where);
            for (FILE *stream : {stdout, stderr}) (void)!freopen("/dev/null", "w", stream);
            work();
            _exit(0);
        }
        int status;
        waitpid(child, &status, 0);
        return status;
    }

    // The number of allocations, as far as it can be told by a process.
    int allocations_of(const Typical &object, const std::string &message)
    {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        outcome([&] {
            heap::failing_allocation = INT_MAX;
            send(object.get(), message.c_str());
            const int count = INT_MAX - heap::failing_allocation;
            (void)!write(ends[1], &count, sizeof count);
        });
        close(ends[1]);
        int count = 0;
        (void)!read(ends[0], &count, sizeof count);
        close(ends[0]);
        return count;
    }

    void send_without(int allocation, const Typical &object, const std::string &message)
    {
        heap::failing_allocation = allocation;
        send(object.get(), message.c_str());
        heap::failing_allocation = 0;
        send(object.get(), message.c_str());
        send(object.get(), "display");
    }
};

TEST_P(WithoutMemory, AMessageFailsAndTheProcessGoesOn)
{
    const TypicalRow *row = typical_row(GetParam());
    if (!row || row->makers.empty()) return;
    const Typical object = row->makers.front()();
    const int most = takes_all ? 40 : 8;
    for (const std::string &message : messages_to(GetParam())) {
        const int count = allocations_of(object, message);
        for (int i = 0; i < std::min(count, most); i++) {
            const int allocation = 1 + int(long(i) * count / std::min(count, most));
            const int status = outcome([&] { send_without(allocation, object, message); });
            EXPECT_EQ(status, 0) << GetParam()->name << " " << message << ": allocation "
                                 << allocation << " of " << count;
            if (status) break;
        }
    }
}

std::vector<CLASS *> classes()
{
    if (takes_all) return classes_below(TreeObject);
    return {class_named("Fe2d"), class_named("Adapt3d"), class_named("HMesh3d"),
            class_named("Scene")};
}

INSTANTIATE_TEST_SUITE_P(Of, WithoutMemory, testing::ValuesIn(classes()),
                         [](const auto &test) { return std::string(test.param->name); });

} // namespace
