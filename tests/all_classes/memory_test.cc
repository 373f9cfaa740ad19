// Lack of memory ends no process: messages are sent while one allocation fails, and then again. The
// object must be whole, and the message succeed once there is memory.
//
// The test takes some messages and some of their allocations. With ZL_ALL_MESSAGES=1 it takes every
// message without arguments to every class, the usual ones with arguments, and most allocations;
// with the name of a message only that one.
#include <execinfo.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "all_classes/typical_objects.hh"
#include "geom2d/core/upkeep.hh"
#include "kernel/memory/heap.hh"
#include "meshdisp/display_desk.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::test;

namespace
{

const std::string asked_for = getenv("ZL_ALL_MESSAGES") ? getenv("ZL_ALL_MESSAGES") : "";
const bool takes_all = !asked_for.empty();

// ---- messages

// Sends a message to the first object. The second is another one of the same kind.
using Sending = std::function<bool(INSTANCE *, INSTANCE *)>;
using Messages = std::map<std::string, Sending>;

template <class... Arguments> Sending sending(const char *name, Arguments... arguments)
{
    return [=](INSTANCE *object, INSTANCE *) { return bool(send(object, name, arguments...)); };
}

constexpr MATRIX44 mirror = {{-1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

struct WithArguments {
    const char *name;
    unsigned signature; // other classes may take other arguments
    Sending send;
};
const WithArguments with_arguments[] = {
    {"set-name", signature_of<void *>(), sending("set-name", "other")},
    {"softcopy", signature_of<void *>(), sending("softcopy", nullptr)},
    {"copy", signature_of<void *>(), sending("copy", "copy")},
    {"list-alloc", signature_of<int, int>(), sending("list-alloc", 900, 900)},
    {"set-dim-of-value", signature_of<int>(), sending("set-dim-of-value", 2)},
    {"get-info", signature_of<void *>(),
     [](INSTANCE *object, INSTANCE *) {
         const Reply list = send(G_List, "new-instance", "info");
         return list && send(object, "get-info", list);
     }},
    {"reflect", signature_of<void *, int>(), sending("reflect", mirror, 1)},
    {"merge", signature_of<void *>(),
     [](INSTANCE *object, INSTANCE *other) { return bool(send(object, "merge", other)); }},
    {"interpol", signature_of<void *, void *, double>(),
     [](INSTANCE *object, INSTANCE *other) {
         return bool(send(object, "interpol", other, other, 0.5));
     }},
};

// These end the object, or wait for the user.
bool is_left_out(const std::string &name)
{
    static const std::set<std::string> names = {"free", "delete", "delete-class",
                                                "get-picked-point", "virtual-inter-send"};
    return names.contains(name) || (asked_for != "1" && asked_for != name);
}

Messages all_messages_to(CLASS *isa)
{
    Messages messages;
    for (const CLASS *each = isa; each; each = each->superclass) {
        G_LIST *list = get_method_list(each);
        for (const G_LIST_NODE *node = list->head; node; node = node->next) {
            const char *name = static_cast<const char *>(node->data);
            const METHOD *method = send(isa, "find-method", name);
            if (method && method->signature == signature_of<>() && !is_left_out(name))
                messages[name] = sending(method->name);
        }
        send(list, "delete");
    }
    for (const WithArguments &row : with_arguments) {
        const METHOD *method = send(isa, "find-method", row.name);
        if (method && method->signature == row.signature && !is_left_out(row.name))
            messages[row.name] = row.send;
    }
    return messages;
}

Messages messages_to(CLASS *isa)
{
    if (takes_all) return all_messages_to(isa);
    Messages messages;
    for (const char *name : {"hardcopy", "display", "isoline-disp", "refine4-send",
                             "refine-global-send", "equiangulate-send", "clip-isoline-disp"})
        if (send(isa, "find-method", name)) messages[name] = sending(name);
    return messages;
}

// Which allocations of a message fail. In the full mode these are the first 40, and then every
// seventh; with ZL_ALLOCATIONS=8 only as many, which are others for every class.
std::vector<int> chosen_allocations(int count)
{
    static const char *given = getenv("ZL_ALLOCATIONS");
    static const double shift = given ? getpid() % 97 / 97.0 : 0;
    std::vector<int> chosen;
    if (takes_all && !given) {
        for (int i = 1; i <= count; i += i < 40 ? 1 : 7) chosen.push_back(i);
        return chosen;
    }
    const int most = std::min(count, given ? atoi(given) : 8);
    for (int i = 0; i < most; i++) chosen.push_back(1 + int((i + shift) * count / most));
    return chosen;
}

// ---- what happens in a process of its own

// What it tells its parent.
struct Course {
    int allocations;
    bool succeeded;
    bool was_sound, is_sound; // as "check-send" says, before and afterwards
    const char *step;         // the last one, which failed when the process ended there
    bool has_failed;
    int depth;
    void *frames[40]; // where it ended
};
Course &course = *static_cast<Course *>(
    mmap(nullptr, sizeof(Course), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

// What it prints.
const int output = memfd_create("output", MFD_CLOEXEC);

std::string last_output()
{
    constexpr int most = 1500;
    const off_t length = lseek(output, 0, SEEK_END);
    std::string text(std::min<off_t>(length, most), 0);
    (void)!pread(output, text.data(), text.size(), length - text.size());
    return text;
}

void begin(const char *step)
{
    course.step = step;
    printf("-- %s\n", step);
}

void tell_where(int signal)
{
    course.depth = backtrace(course.frames, std::size(course.frames));
    ::signal(signal, SIG_DFL);
    raise(signal);
}

[[noreturn]] void exit_at_once()
{
    fflush(nullptr);
    _exit(0);
}

bool has_edge(const GEOM2D *surface, int a, int b)
{
    const std::span triangles(surface->vertex, surface->number_of_elements);
    return std::ranges::any_of(triangles, [=](const int(&corners)[3]) {
        return triang::corner_with(corners, a) >= 0 && triang::corner_with(corners, b) >= 0;
    });
}

bool has_sound_lines(const GEOM2D *surface)
{
    for (const CONS *line : geom2d::lines_of(surface))
        for (int i = 1; i < line->number_of_points; i++)
            if (!has_edge(surface, line->vertex[i - 1], line->vertex[i])) return false;
    return geom2d::curves_cover_boundary(surface);
}

bool is_sound(INSTANCE *object)
{
    if (send(object, "find-method", "check-send") && !send(object, "check-send")) return false;
    return object->isa != Geom2d || has_sound_lines(reinterpret_cast<GEOM2D *>(object));
}

void expect(bool condition)
{
    if (condition) return;
    course.has_failed = true;
    exit_at_once();
}

class WithoutMemory : public DisplayDesk, public testing::WithParamInterface<CLASS *>
{
protected:
    // What the work reports, without the text that it prints.
    template <class Work> static Course run(const Work &work)
    {
        fflush(nullptr);
        course = {};
        (void)!ftruncate(output, 0);
        lseek(output, 0, SEEK_SET);
        const pid_t child = fork();
        if (!child) {
            alarm(60);
            for (int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGALRM}) ::signal(signal, tell_where);
            for (int stream : {STDOUT_FILENO, STDERR_FILENO}) dup2(output, stream);
            [&]() noexcept { work(); }();
            exit_at_once();
        }
        int status;
        waitpid(child, &status, 0);
        if (status) course.has_failed = true;
        return course;
    }

    Course run_with_memory(const Sending &message)
    {
        return run([&] {
            course.was_sound = is_sound(object.get());
            heap::failing_allocation = INT_MAX;
            course.succeeded = message(object.get(), other.get());
            course.allocations = INT_MAX - heap::failing_allocation;
            course.is_sound = is_sound(object.get());
        });
    }

    Course run_without(int allocation, const Sending &message, const Course &usual)
    {
        return run([&] {
            begin("without memory");
            heap::failing_allocation = allocation;
            const bool succeeded = message(object.get(), other.get());
            heap::failing_allocation = 0;
            begin("the same again");
            const bool succeeds = message(object.get(), other.get());
            expect(succeeds || succeeded || !usual.succeeded);
            begin("check-send");
            expect(is_sound(object.get()) || !usual.was_sound || !usual.is_sound);
            begin("display");
            if (is_displayed(object->isa)) send(object.get(), "display");
            begin("delete");
            object.reset();
        });
    }

    Typical object, other;
};

// The functions in which a process ended, the innermost first.
std::string place_of(const Course &course)
{
    std::string text;
    char **names = backtrace_symbols(course.frames, course.depth);
    for (int i = 2; i < course.depth; i++) text += std::string("\n    ") + names[i];
    free(names);
    return text;
}

constexpr int most_failures = 3; // of one message: there may be several causes

TEST_P(WithoutMemory, AMessageFailsAndTheObjectIsWhole)
{
    const TypicalRow *row = typical_row(GetParam());
    if (!row || row->makers.empty()) return;
    object = row->makers.front()();
    other = row->makers.front()();
    for (const auto &[name, message] : messages_to(GetParam())) {
        const Course usual = run_with_memory(message);
        int failures = 0;
        for (int allocation : chosen_allocations(usual.allocations)) {
            const Course without = run_without(allocation, message, usual);
            EXPECT_FALSE(without.has_failed)
                << GetParam()->name << " " << name << ": allocation " << allocation << " of "
                << usual.allocations << ": " << without.step << place_of(without) << "\n"
                << last_output();
            if (without.has_failed && ++failures == most_failures) break;
        }
    }
}

std::vector<CLASS *> classes()
{
    if (takes_all) return classes_below(TreeObject);
    return {class_named("Geom2d"), class_named("Adapt3d"), class_named("HMesh3d"),
            class_named("Scene")};
}

INSTANTIATE_TEST_SUITE_P(Of, WithoutMemory, testing::ValuesIn(classes()),
                         [](const auto &test) { return std::string(test.param->name); });

} // namespace
