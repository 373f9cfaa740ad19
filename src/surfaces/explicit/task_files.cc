// The task files of surfaces. All begin alike; those with a domain go on with it, and with three
// formulas or the kind of their Weierstrass data.
#include "surfaces/explicit/explicit.hh"

using namespace zl;
using namespace zl::parametric;

bool TaskHead::read(TIME_OBJECT *object, const char *directory, const char *extension,
                    const Complaints &complaints)
{
    FILE *opened;
    if (!g_open_input_file(&opened, object->name, directory, extension))
        return error(complaints.no_file.c_str());
    file.reset(opened);
    const int task = g_read_task(stream(), object->allowed_tasks);
    if (!task) return error(complaints.task.c_str());
    object->task = task;
    if (!get_frame_number(stream(), object)) return error(complaints.frames.c_str());
    return g_time_parm_get_data(stream(), object->time_parm, object->name, directory,
                                object->time) ||
           error(complaints.parameters.c_str());
}

TaskFile::TaskFile(SURFACE *surface, const char *directory, const char *class_name,
                   const char *extension)
    : surface(surface), directory(directory), class_name(class_name), extension(extension)
{
}

std::string TaskFile::mistake(const char *what) const
{
    return format("%s_read_data: %s: %s\n", class_name, err_in_inp, what);
}

bool TaskFile::read_head()
{
    const int task = surface->task;
    const bool was_read =
        read(surface::as_animation(surface), directory, extension,
             {format("%s-read-data: can't open inputfile\n", class_name), mistake("unknown task"),
              mistake("unknown frame no."), mistake("error in time_parm")});
    if (task != surface->task) refer(surface->model, nullptr);
    return was_read;
}

bool TaskFile::read_domain()
{
    auto *owner = reinterpret_cast<EXPLICIT *>(surface); // no other surface's file has a domain
    if (!g_domain_parm_get_data(stream(), owner, surface->name, directory, surface->time))
        return error(mistake("error in domain_parm").c_str());
    owner->compute_arg = nullptr;
    send(surface, "set-compute-arg");
    return true;
}

bool TaskFile::read_formulas()
{
    std::string variables = "x y";
    const int parameters = surface->time_parm->n_double;
    if (parameters > Formulas::most_parameters)
        printf("%s_data: may be too many double parms for variables\n", extension);
    else
        for (int i = 0; i < parameters; i++) variables += {' ', char('a' + i)};
    auto *owner = reinterpret_cast<EXPLICIT *>(surface);
    char coordinate = 'x';
    for (T_FUN **formula : {&owner->x_fun, &owner->y_fun, &owner->z_fun}) {
        refer(*formula, nullptr);
        if (!(*formula = get_t_fun(variables.c_str(), stream()))) {
            printf("%s_read_data: error in reading %c coord.function\n", class_name, coordinate);
            return false;
        }
        coordinate++;
    }
    return true;
}

Formulas::Formulas(const EXPLICIT *surface)
    : x(surface->x_fun), y(surface->y_fun), z(surface->z_fun)
{
    const TIME_PARM *parm = surface->time_parm;
    if (parm && parm->n_double <= most_parameters)
        std::copy_n(parm->double_parm, parm->n_double, values + 2);
}

/// Reads the task, the frames and the parameters from the file with the receiver's name and the
/// extension "sf" in a directory, which ends with a slash or is empty. Returns the receiver, or
/// NULL; what was read before a mistake stays.
extern "C" void *surface_read_data(const char *directory)
{
    ZL_RECEIVER(SURFACE);
    if (!TaskFile(self, directory, "surface", "sf").read_head()) return self.done(nullptr);
    send(self, "update");
    return self.done();
}
ZL_METHOD(Surface, "read-data", surface_read_data, changes);

/// Reads the task, the frames, the parameters, the domain and the formulas of x, y and z from the
/// file with the receiver's name and the extension "ex" in a directory, which ends with a slash or
/// is empty. Then computes all frames; moving a ruler computes them anew. Returns the receiver, or
/// NULL; what was read before a mistake stays.
extern "C" void *explicit_read_data(const char *directory)
{
    ZL_RECEIVER(EXPLICIT);
    SURFACE *surface = as_surface(self);
    TaskFile file(surface, directory, "explicit", "ex");
    if (!file.read_head() || !file.read_domain() || !file.read_formulas())
        return self.done(nullptr);
    animation::connect_rulers(surface::as_animation(surface));
    send(self->domain_parm, "set-instance", surface);
    send(self->domain_parm, "set-action", "parameter-changed");
    if (!send(self, "list-alloc")) return self.done(nullptr);
    send(self, "update");
    send(self, "compute-video-send");
    return self.done();
}
ZL_METHOD(Explicit, "read-data", explicit_read_data, changes);
