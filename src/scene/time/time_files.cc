// Time series in object files and in binary records.
#include <algorithm>
#include <cstdio>
#include <vector>

#include <rpc/xdr.h>

#include "kernel/files/object_file.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/upcast.hh"
#include "kernel/system/stack.hh"
#include "scene/time/time_step.hh"
#include "zolpa/kernel/textdev.h"
#include "zolpa/kernel/xdr.h"

using namespace zl;
using namespace zl::time;

static constexpr const char *nested_series =
    "a time series can't be stored as the object of a step";

// ---- object files: every step refers to its neighbours

namespace
{

bool is_linked(const TIMESTEP *step)
{
    const TIMESTEP *before = step->pre_step, *after = step->post_step;
    return (!before || before->post_step == step) && (!after || after->pre_step == step);
}

// Steps are read while their neighbours are. Only when the outermost one is complete can be seen
// whether they fit together: all steps stay alive until then, by more references than any links
// account for.
class StepReader
{
public:
    explicit StepReader(TIMESTEP *step)
    {
        depth++;
        steps.push_back(step);
        step->refcount += most_links + 1;
    }
    ~StepReader()
    {
        if (--depth) return;
        for (TIMESTEP *step : std::exchange(steps, {})) {
            step->refcount -= most_links;
            give_back_reference(as_instance(step));
        }
    }
    StepReader(const StepReader &) = delete;
    StepReader &operator=(const StepReader &) = delete;

    // A damaged file may link the steps in any way: then they are separated.
    static bool check()
    {
        if (depth > 1 || std::all_of(steps.begin(), steps.end(), is_linked)) return true;
        std::vector<TIMESTEP *> neighbours;
        for (TIMESTEP *step : steps)
            for (TIMESTEP **link : {&step->pre_step, &step->post_step})
                if (*link) neighbours.push_back(std::exchange(*link, nullptr));
        for (TIMESTEP *step : neighbours) send(step, "delete");
        return error("the steps of a time series do not fit together");
    }

private:
    static inline int depth;
    static inline std::vector<TIMESTEP *> steps;
};

// In the file each step lies within its neighbour.
bool code_neighbours(XDR *xdrs, TIMESTEP *step)
{
    return with_enough_stack([=] {
        return g_xdr_instance_of(xdrs, &step->pre_step, TimeStep) &&
               g_xdr_instance_of(xdrs, &step->post_step, TimeStep);
    });
}

// A series within a series could lead back to the outer one.
bool code_object(XDR *xdrs, INSTANCE *&object)
{
    const bool coded = g_xdr_instance(xdrs, &object);
    if (!g_has_superclass(object, TimeStep)) return coded;
    if (xdrs->x_op == XDR_DECODE) refer(object, nullptr);
    return error(nested_series);
}

bool code_step(XDR *xdrs, TIMESTEP *step)
{
    int version = 1;
    return g_xdr_version(xdrs, &version) && xdr_double(xdrs, &step->time) &&
           code_neighbours(xdrs, step) && code_object(xdrs, step->pre_object) &&
           code_object(xdrs, step->post_object);
}

} // namespace

extern "C" void *timestep_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TIMESTEP);
    if (xdrs->x_op != XDR_DECODE) return self.done_if(code_step(xdrs, self));
    leave_earlier(self);
    drop_later(self);
    StepReader reader(self);
    const bool read = code_step(xdrs, self);
    return self.done_if(StepReader::check() && read);
}
ZL_METHOD(TimeStep, "xdr", timestep_xdr, changes);

// ---- binary records: one for each step, in the order of their times

namespace
{

// Which objects a step has.
enum : char { one_for_both = 'Y', two = 'N', only_pre = '1', only_post = '2' };

char kind_of(const TIMESTEP *step)
{
    if (!step->pre_object) return only_post;
    if (!step->post_object) return only_pre;
    return step->pre_object == step->post_object ? one_for_both : two;
}

bool write_object(const TEXTDEVICE *device, const INSTANCE *object)
{
    if (g_has_superclass(object, TimeStep)) return error(nested_series);
    return device->write_string(object->isa->name) && send(object, "write");
}

bool write_step(const TIMESTEP *step, TEXTDEVICE *device)
{
    const char kind = kind_of(step);
    int position;
    g_make_header(step, "TimeStep", device, &position);
    printf("save TimeStep %s\n", step->name);
    const bool written =
        device->write_double(step->time) && device->write_char(later(step) ? 'Y' : 'N') &&
        device->write_char(kind) && (kind == only_post || write_object(device, step->pre_object)) &&
        (kind == one_for_both || kind == only_pre || write_object(device, step->post_object));
    g_make_bottom(device, position);
    return written;
}

// What a record says of a step. It owns the objects until a step takes them.
struct Record {
    char name[TEXTDEVICE_STRING_SIZE];
    double time = 0;
    char goes_on = 'N', kind = 0;
    INSTANCE *pre_object = nullptr, *post_object = nullptr;

    Record() = default;
    Record(const Record &) = delete;
    Record &operator=(const Record &) = delete;
    ~Record()
    {
        refer(pre_object, nullptr);
        refer(post_object, nullptr);
    }

    const char *read(TEXTDEVICE *device)
    {
        const char *too_short = "read : can't read enough data for TimeStep";
        if (g_position("TimeStep", device) <= 0) return "read : can't find TimeStep instance";
        if (!device->read_string(name) || !device->read_double(&time) ||
            !device->read_char(&goes_on) || !device->read_char(&kind))
            return too_short;
        if (const char *problem = read_object(device, kind == only_post ? post_object : pre_object))
            return problem;
        if (kind == one_for_both) refer(post_object, pre_object);
        const bool complete = kind == one_for_both || kind == only_pre || kind == only_post;
        return complete ? nullptr : read_object(device, post_object);
    }

private:
    static const char *read_object(TEXTDEVICE *device, INSTANCE *&object)
    {
        char class_name[TEXTDEVICE_STRING_SIZE];
        CLASS *isa = nullptr;
        if (device->read_string(class_name)) isa = send(Root, "find-class", class_name);
        if (!isa) return "read-timestep: class of object not found";
        if (g_is_subclass_of(isa, TimeStep)) return nested_series; // as deep as the file likes
        object = send(isa, "read");
        return object ? nullptr : "read-timestep: object no read";
    }
};

TIMESTEP *read_step(TEXTDEVICE *device, bool &goes_on)
{
    Record record;
    if (const char *problem = record.read(device)) {
        error(problem);
        return nullptr;
    }
    TIMESTEP *step = send(TimeStep, "new-instance", record.name);
    if (!step) return nullptr;
    printf("read TimeStep %s\n", step->name);
    step->time = record.time;
    hold_objects(step, record.pre_object, record.post_object);
    goes_on = record.goes_on == 'Y';
    return step;
}

// All steps or none.
TIMESTEP *read_series(TEXTDEVICE *device)
{
    bool goes_on = false;
    TIMESTEP *first = read_step(device, goes_on), *last = first;
    while (first && goes_on) {
        TIMESTEP *step = read_step(device, goes_on);
        if (!step) {
            send(first, "delete");
            return nullptr;
        }
        append(last, step);
        last = step;
    }
    return first;
}

} // namespace

/// Writes the whole series, whichever of its steps is the receiver, as binary records to the
/// standard text device.
extern "C" void *timestep_write()
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("write-timestep: no TimeStep to write");
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device) return self.done(nullptr);
    TIMESTEP *first = first_step(self);
    for (const TIMESTEP *step = first; step; step = later(step)) {
        if (!has_objects(step)) return self.fail("write-timestep : the TimeStep has no objects");
        if (const TIMESTEP *next = later(step); next && next->pre_step != step)
            error("write-timestep: the pre_step of the post_step isn't the current\n step; the "
                  "sequence of timesteps may be incorrect");
        if (!write_step(step, device)) return self.fail("write-timestep: can't write TimeStep");
    }
    return self.done(first);
}
ZL_METHOD(TimeStep, "write", timestep_write, METHOD_UPDATES);

/// Reads the next series from the standard text device. The class returns its first step, which the
/// caller owns; an instance becomes the first step itself, once all are read.
extern "C" void *timestep_read()
{
    Self<TIMESTEP> self(on_both);
    if (!self) return self.fail("read-timestep: no class or instance");
    TEXTDEVICE *device = send(TextDevice, "get-stddev");
    if (!device) return self.done(nullptr);
    TIMESTEP *first = read_series(device);
    if (!first || self.is_class()) return self.done(first);
    void *filled = send(first, "softcopy", self);
    send(first, "delete");
    return self.done(filled);
}
ZL_METHOD(TimeStep, "read", timestep_read, changes);
