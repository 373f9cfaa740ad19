// The task files of surfaces. All begin alike; those with a domain go on with it, and with three
// formulas or the kind of their Weierstrass data.
#include "surfaces/explicit/explicit.hh"

using namespace zl;
using namespace zl::parametric;

TaskFile::TaskFile(SURFACE *surface, const char *directory, const char *class_name,
                   const char *extension)
    : surface(surface), directory(directory), class_name(class_name), extension(extension),
      file(nullptr, fclose)
{
}

bool TaskFile::refuse(const char *what) const
{
    return error(format("%s_read_data: %s: %s\n", class_name, err_in_inp, what).c_str());
}

bool TaskFile::read_head()
{
    FILE *opened;
    if (!g_open_input_file(&opened, surface->name, directory, extension))
        return error(format("%s-read-data: can't open inputfile\n", class_name).c_str());
    file.reset(opened);
    const int task = g_read_task(stream(), surface->allowed_tasks);
    if (!task) return refuse("unknown task");
    if (task != surface->task) refer(surface->model, nullptr);
    surface->task = task;
    if (!get_frame_number(stream(), surface::as_animation(surface)))
        return refuse("unknown frame no.");
    return g_time_parm_get_data(stream(), surface->time_parm, surface->name, directory,
                                surface->time) ||
           refuse("error in time_parm");
}

bool TaskFile::read_domain()
{
    if (!g_domain_parm_get_data(stream(), as_explicit(surface), surface->name, directory,
                                surface->time))
        return refuse("error in domain_parm");
    as_explicit(surface)->compute_arg = nullptr;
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
    EXPLICIT *owner = as_explicit(surface);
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
    Self<SURFACE> self(on_instance);
    if (!self) return self.refuse();
    if (!TaskFile(self, directory, "surface", "sf").read_head()) return self.done(nullptr);
    send(self, "update");
    return self.done();
}
ZL_METHOD(Surface, "read-data", surface_read_data, changes);
