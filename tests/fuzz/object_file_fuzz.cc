// Object files with any content: read into a new object, used, read once more into what came out,
// written and deleted; and read as the state of a graphic device. The input is a file, or, so that
// the fuzzer gets further, its records with a line "--" between them, or a plan of objects that
// refer to each other in any way.
#include <algorithm>
#include <arpa/inet.h>
#include <cstdio>
#include <cstdlib>
#include <list>
#include <span>
#include <sys/mman.h>
#include <unistd.h>
#include <vector>

#include "fuzz/blind_device.hh"
#include "fuzz/start.hh"
#include "kernel/files/object_file.hh"
#include "kernel/files/stored_classes.hh"
#include "kernel/objects/held.hh"
#include "objects.hh"
#include "triang/algorithms/loans.hh"
#include "triang/mesh.hh"
#include "zolpa/geom2d.h"
#include "zolpa/kernel/packed_file.h"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/math/formula.h"
#include "zolpa/math/spline.h"
#include "zolpa/mesh/genmesh.h"
#include "zolpa/scene/time_object.h"
#include "zolpa/scene/time_series.h"
#include "zolpa/triang/triang.h"

using namespace zl;

namespace
{

void collect(CLASS *isa, std::vector<INSTANCE *> &objects)
{
    for (INSTANCE *object = isa->first_instance; object; object = object->next)
        objects.push_back(object);
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        collect(below, objects);
}

template <class Record = INSTANCE> std::vector<Record *> all(CLASS *isa)
{
    std::vector<INSTANCE *> objects;
    collect(isa, objects);
    std::vector<Record *> records;
    for (INSTANCE *object : objects) records.push_back(reinterpret_cast<Record *>(object));
    return records;
}

// Objects that hold each other in ways that only their own methods know. What a file has tied into a
// circle stays, but is not seen again.
void forget(CLASS *isa)
{
    isa->first_instance = nullptr;
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling) forget(below);
}

INSTANCE *newest_own_list; // of those that the library made before any file was read

// What refers to each other in circles outlives its holder: all let go, and go exactly one time.
void delete_the_rest()
{
    for (CLASS *isa : {GenMesh, Geom2d, Bnd_Curve, Cons, Time_Object}) forget(isa);
    for (SCENE *scene : all<SCENE>(Scene))
        scene->next_scene = nullptr, scene->object = nullptr, scene->suprop = nullptr;
    for (TIMESCENE *scene : all<TIMESCENE>(TimeScene)) scene->dynamic = nullptr;
    for (TIMESTEP *step : all<TIMESTEP>(TimeStep))
        step->pre_step = step->post_step = nullptr, step->pre_object = step->post_object = nullptr;
    for (LIST_OF_INST *list : all<LIST_OF_INST>(List_Of_Inst)) list->number = 0;
    for (INSTANCE *mesh : all(SimplexGrid))
        if (triang::Loan *loan = triang::loan_of(mesh)) {
            loan->arrays.clear();
            loan->before = loan->after = nullptr;
        }
    for (CLASS *isa : {TreeObject, Suprop, T_Fun, Spline1d, Array, Swarm, Node})
        for (INSTANCE *object : all(isa)) {
            object->refcount = 0;
            send(object, "delete");
        }
    while (G_List->first_instance != newest_own_list) {
        G_List->first_instance->refcount = 0;
        send(G_List->first_instance, "delete");
    }
}

// What was accepted can be worked with.
void use_objects()
{
    double box[6] = {1e37, -1e37, 1e37, -1e37, 1e37, -1e37};
    for (INSTANCE *mesh : all(Triang2d)) send(mesh, "orient-send");
    for (CLASS *isa : {Triang2d, Triang3d})
        for (INSTANCE *mesh : all(isa)) send(mesh, "identify-nbs-send");
    // Drawing may delete objects: what a time scene shows is replaced.
    const std::vector<INSTANCE *> objects = all(TreeObject);
    const std::list<Held> held(objects.begin(), objects.end());
    for (INSTANCE *object : objects) {
        send(object, "get-bnd-box", box, box + 1, box + 2, box + 3, box + 4, box + 5);
        send(object, "get-times", box, box + 1);
        send(object, "display");
        for (INSTANCE *copy : {send(object, "softcopy", nullptr), send(object, "hardcopy")})
            if (copy) send(copy, "delete");
    }
    for (INSTANCE *step : all(TimeStep))
        if (INSTANCE *state = send(step, "get-object", nullptr, 0.5)) send(state, "delete");
    for (INSTANCE *curve : all(Spline1d))
        for (double x : {-1.0, 0.0, 0.5, 2.0}) {
            send(curve, "eval", x);
            send(curve, "inv-eval", x);
        }
    for (T_FUN *formula : all<T_FUN>(T_Fun))
        formula->eval(formula, std::vector<double>(formula->variable_count).data());
}

// ---- files

// One object of a plan. Links count the objects; those beyond the last are NULL.
struct Plan {
    uint8_t kind, time, links[3];
};

INSTANCE *make(const Plan &plan)
{
    CLASS *const kinds[] = {Scene, TimeScene, TimeStep, List_Of_Inst, Triang1d, Triang3d};
    CLASS *isa = kinds[plan.kind % std::size(kinds)];
    if (isa == Triang1d) return reinterpret_cast<INSTANCE *>(test::make_line({{0, 0, 0}}));
    return send(isa, "new-instance", "o");
}

void connect(INSTANCE *object, const Plan &plan, const std::vector<INSTANCE *> &objects)
{
    auto link = [&](int k, CLASS *isa = Root) {
        const size_t index = plan.links[k] % 8;
        const bool fits = index < objects.size() && g_has_superclass(objects[index], isa);
        return Reply(fits ? objects[index] : nullptr);
    };
    if (g_has_superclass(object, Scene)) {
        auto *scene = reinterpret_cast<TIMESCENE *>(object);
        scene->next_scene = link(0, Scene), scene->object = link(1);
        if (object->isa == TimeScene) scene->dynamic = link(2), scene->time = plan.time % 4 / 2.;
    } else if (object->isa == TimeStep) {
        auto *step = reinterpret_cast<TIMESTEP *>(object);
        step->time = plan.time % 4, step->pre_object = link(0), step->post_object = link(1);
        if (TIMESTEP *next = link(2, TimeStep)) step->post_step = next, next->pre_step = step;
    } else if (object->isa == List_Of_Inst) {
        auto *list = reinterpret_cast<LIST_OF_INST *>(object);
        send(list, "list-alloc", 3, nullptr, nullptr);
        for (int &k = list->number; k < 3; k++) list->entries[k] = link(k), list->flags[k] = 1;
    }
}

void write_plan(const std::string &path, std::span<const Plan> plans)
{
    std::vector<INSTANCE *> objects;
    for (const Plan &plan : plans) objects.push_back(make(plan));
    for (size_t i = 0; i < plans.size(); i++) connect(objects[i], plans[i], objects);
    test::write_object(path, objects[0]);
    delete_the_rest();
}

std::string file_of(const std::string &input)
{
    if (!input.empty() && input[0] & 0x80) return input;
    std::string file;
    for (size_t at = 0, end; at <= input.size(); at = end + 4) {
        end = std::min(input.find("\n--\n", at), input.size());
        uint32_t head = htonl(0x80000000u | (end - at));
        file.append(reinterpret_cast<char *>(&head), sizeof head).append(input, at, end - at);
    }
    return file;
}

// Status files have such states behind their objects.
void read_device_states(const std::string &path)
{
    XDR *file = g_xdr_open_file(path.c_str(), omRead);
    if (!file) return;
    GRAPHICDEVICE *device = send(Blind, "new-instance", "other");
    INSTANCE *object = nullptr;
    if (g_xdr_instance(file, &object))
        while (g_xdr_graphicdevice(file, device)) {
        }
    g_xdr_close_file(file);
    if (object) send(object, "delete");
    send(device, "delete");
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    send(send(Blind, "new-instance", "blind"), "set-stddev");
    g_kill_pipe_server(); // what looks packed is read as it is
    xdr::spare_room = 1 << 14;
    send(send(Mesh2d, "new-instance", "first"), "delete"); // reads the settings
    newest_own_list = G_List->first_instance;
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static int memory = memfd_create("object file", 0);
    static const std::string path = "/proc/self/fd/" + std::to_string(memory);
    if (size > sizeof(Plan) && data[0] == 'P') {
        const size_t count = std::min<size_t>((size - 1) / sizeof(Plan), 7);
        write_plan(path, {reinterpret_cast<const Plan *>(data + 1), count});
    } else {
        std::string file = file_of({reinterpret_cast<const char *>(data), size});
        if (ftruncate(memory, 0) != 0 || pwrite(memory, file.data(), file.size(), 0) < 0) return 0;
    }
    INSTANCE *object = nullptr;
    if (test::read_object(path, &object) && object) send(object, "display");
    use_objects();
    if (test::read_object(path, &object)) test::write_object("/dev/null", object);
    if (object) send(object, "delete");
    read_device_states(path);
    delete_the_rest();
    return 0;
}
