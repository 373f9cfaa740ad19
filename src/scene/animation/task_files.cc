// How computed animations read their task files, and how the user chooses one.
#include "zolpa/scene/task_files.h"

#include <cstring>
#include <memory>

#include "kernel/objects/exported.hh"
#include "manager/items/members.hh"
#include "scene/animation/time_object.hh"
#include "zolpa/widgets/file_list.h"

using namespace zl;
using namespace zl::animation;

namespace
{

int complain(const char *message)
{
    fputs(message, stdout);
    return 0;
}

template <class Value>
bool read_values(FILE *input, int count, std::vector<Value> &values, int (*get)(Value *, FILE *),
                 const char *kind)
{
    for (int i = 0; i < count; i++) {
        if (get(&values.emplace_back(), input)) continue;
        printf("time_parm_get_data: not enough %s parms\n", kind);
        printf("                    last read number was i = %d\n", i);
        return false;
    }
    return true;
}

} // namespace

const char *g_task_name(int task)
{
    for (const Task &known : tasks)
        if (known.bit == task) return known.name;
    return "None";
}

int g_read_task(FILE *input, int allowed)
{
    char name[256];
    if (!get_string(name, input)) {
        fprintf(stderr, "g_read_task: error reading task string\n");
        return 0;
    }
    int task = 0;
    for (const Task &known : tasks)
        if (strcmp(known.name, name) == 0) task = known.bit;
    if (!(task & allowed))
        fprintf(stderr, "g_read_task: task %s %s\n", name, task ? "not allowd" : "unknown");
    return task & allowed;
}

int get_frame_number(FILE *input, TIME_OBJECT *object)
{
    int frame, frames;
    if (!get_int(&frame, input))
        return complain("get_frame_number: error in reading frame number\n");
    if (!get_int(&frames, input) || frames > G_MAX_FRAMES)
        return complain("get_frame_number: error in reading num_of_frames\n");
    if (frame < 0 || frame > frames)
        return complain("get_frame_number: frame not in [0, num_of_frames]\n");
    object->frame = frame;
    object->num_of_frames = frames;
    return 1;
}

bool Parameters::read(FILE *input)
{
    auto read_count = [=](int &n) { return get_int(&n, input) && n >= 0 && n <= G_MAX_TIME_PARMS; };
    int whole_count, real_count;
    if (!read_count(whole_count))
        return complain("time_parm_get_data: no number of integer parm\n");
    if (!read_count(real_count)) return complain("time_parm_get_data: no number of double parm\n");
    return read_values(input, whole_count, whole, get_int, "integer") &&
           read_values(input, real_count, real, get_double, "double");
}

int g_time_parm_get_data(FILE *input, TIME_PARM *parm, const char *name, const char *directory,
                         double *time)
try {
    Parameters parameters;
    return parameters.read(input) &&
           parameters.give_to(parm, name, directory ? directory : "", time);
} catch (...) {
    return without_memory(__func__);
}

/// Reads the file with the receiver's name and the extension "to" in a directory, which ends with
/// a slash or is empty, and computes all frames. After a mistake in it the object is as it was.
extern "C" void *time_object_read_data(const char *directory)
{
    ZL_RECEIVER(TIME_OBJECT);
    FILE *file;
    if (!g_open_input_file(&file, self->name, directory, "to"))
        return self.fail("time_object-read-data: can't open inputfile\n");
    const std::unique_ptr<FILE, int (*)(FILE *)> closer(file, fclose);
    const int task = g_read_task(file, self->allowed_tasks);
    if (!task) return self.fail("time_object_read_data: error in inputfile: unknown task\n");
    TIME_OBJECT frames = {};
    if (!get_frame_number(file, &frames))
        return self.fail("time_object_read_data: error in inputfile: unknown frame no.\n");
    const char *complaint = "time_object_read_data: error in inputfile: error in time_parm\n";
    Parameters parameters;
    if (!parameters.read(file)) return self.fail(complaint);

    send(self, "list-free");
    if (!parameters.give_to(self->time_parm, self->name, directory ? directory : "", self->time))
        return self.fail(complaint);
    connect_rulers(self);
    self->task = task;
    self->num_of_frames = frames.num_of_frames;
    if (!send(self, "list-alloc")) return self.done(nullptr);
    send(self, "set-task", task);
    send(self, "set-frame", frames.frame);
    send(self, "compute-video-send");
    return self.done();
}
ZL_METHOD(Time_Object, "read-data", time_object_read_data, changes);

/// Returns the pattern of the task files of the receiver's class. Each subclass has its own.
extern "C" void *time_object_get_extension()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (self->isa == Time_Object) return self.done("*.to");
    fprintf(stderr, "ERROR: method get-extension needed for class %s\n", self->isa->name);
    return self.done(nullptr);
}
ZL_METHOD(Time_Object, "get-extension", time_object_get_extension, METHOD_UPDATES);

extern "C" void *time_object_write_in()
{
    ZL_RECEIVER(TIME_OBJECT);
    printf("time_object_write_in: not implemented yet\n");
    return self.done();
}
ZL_METHOD(Time_Object, "write-in", time_object_write_in, METHOD_UPDATES);

// ---- the list of task files

namespace
{

void read_chosen_file(const FILELIST *list)
{
    TIME_OBJECT *object = object_on_show();
    if (!object) return void(error("filelist_read_in: need a time_object to read input files"));
    const char *pattern = send(object, "get-extension");
    if (!pattern || !list->pattern || strcmp(pattern, list->pattern) != 0)
        return void(error("filelist_read_in: wrong type of time_object"));
    const std::string path = list->result;
    const std::string directory = path.substr(0, path.rfind('/') + 1);
    const std::string file = path.substr(directory.size());
    send(object, "set-name", file.substr(0, file.rfind('.')).c_str());
    send(Time_Object, "update-panel");
    send(object, "list-free");
    send(object, "read-data", directory.c_str());
    send(standard_manager, "set-graphic-redraw", 1);
}

} // namespace

// Lists the files that the object on show can read.
extern "C" void *filelist_create_read_in()
{
    ZL_RECEIVER(FILELIST);
    TIME_OBJECT *object = object_on_show();
    const char *pattern = nullptr;
    if (object)
        pattern = send(object, "get-extension");
    else
        fprintf(stderr, "filelist_create_read_in: need a timeobject\n");
    self->pattern = g_strchange(self->pattern, pattern ? pattern : "");
    if (!g_strempty(pattern)) {
        send(self, "calc-filter");
        return self.done(send(self, "get-files"));
    }
    send(self, "chose-cancel");
    return self.done(nullptr);
}
ZL_METHOD(FileList, "create-read-in", filelist_create_read_in, 0);

extern "C" void *filelist_read_in()
{
    ZL_RECEIVER(FILELIST);
    if (self->result) read_chosen_file(self);
    send(self, "remove-list");
    g_hide_layer(as_item(self));
    return self.done();
}
ZL_METHOD(FileList, "read-in", filelist_read_in, 0);
