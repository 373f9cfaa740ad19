// The files and texts that users bring along, each with any content. The first byte tells which
// reader gets the rest: see `readers`. What was accepted is used, and everything is deleted again.
#include <filesystem>
#include <sstream>
#include <string>

#include "fuzz/blind_device.hh"
#include "fuzz/start.hh"
#include "kernel/files/object_file.hh"
#include "manager/macros/recorded_events.hh"
#include "zolpa/colorbar.h"
#include "zolpa/manager/manager.h"
#include "zolpa/menus/appearance.h"
#include "zolpa/mesh.h"
#include "zolpa/projects.h"
#include "zolpa/scene.h"
#include "zolpa/surfaces.h"
#include "zolpa/widgets/file_list.h"

using namespace zl;

namespace
{

// Of the files, which are in memory. It ends with a slash.
std::string folder = "/dev/shm/small-files-XXXXXX";

std::string write(const std::string &name, const std::string &content)
{
    const std::string path = folder + name;
    FILE *file = fopen(path.c_str(), "w");
    if (!file) abort();
    fwrite(content.data(), 1, content.size(), file);
    fclose(file);
    return path;
}

// ---- as chosen in a file list

void read_status(const std::string &content)
{
    static FILELIST *list =
        send(FileList, "new-instance", "read-st", nullptr, "status", "*.st", int(FILELIST_READ));
    list->result = g_strchange(list->result, write("input", content).c_str());
    send(list, "read-st");
}

void read_material(const std::string &content)
{
    static FILELIST *list =
        send(FileList, "new-instance", "load", nullptr, "material", "*.mat", int(FILELIST_READ));
    list->result = g_strchange(list->result, write("input", content).c_str());
    send(FileList, "load-suprop", list);
}

void read_colour_bar(const std::string &content)
{
    const std::string path = write("input", content);
    COLORBAR *bar = send(Colorbar, "new-instance", "bar");
    if (send(bar, "read-file", path.c_str())) {
        VEC3 color;
        for (double value : {-1.0, 0.0, 0.3, 1.0}) g_get_color_for_value(bar, value, color);
        send(bar, "display");
        send(bar, "write-file", path.c_str());
    }
    send(bar, "delete");
}

// ---- the parameters of computed objects. One frame shows as much as all of them.

void *compute_one_frame()
{
    Self<TIME_OBJECT> self(on_instance);
    return self.done(send(self, "compute-send"));
}

// The first line is the name of the object, which some choose their formulas by.
template <CLASS *&isa> void read_task(const std::string &content)
{
    const size_t line_end = std::min(content.find('\n'), content.size());
    const std::string name = content.substr(0, line_end);
    if (name.empty() || name.size() > 40 || name.find_first_of(std::string("/\0", 2)) != name.npos)
        return;
    INSTANCE *object = send(isa, "new-instance", name.c_str());
    const char *pattern = send(object, "get-extension");
    const std::string path = write(name + (pattern + 1), content.substr(line_end));
    if (send(object, "read-data", folder.c_str())) {
        if (isa == Dedevez) send(object, "compute-send"); // the others have done so
        send(object, "display");
    }
    send(object, "delete");
    std::filesystem::remove(path);
}

// ---- meshes

void read_cubes(const char *method, const std::string &content)
{
    const std::string path = write("input", content);
    INSTANCE *mesh = send(Mesh3d, method, "cubes", path.c_str());
    if (!mesh) return;
    send(mesh, "display");
    send(mesh, "write-binary-fdiff", path.c_str());
    send(mesh, "delete");
}

void read_nastran(const std::string &content)
{
    const std::string answers = write("input", content) + "\nsolid\n";
    if (!freopen(write("answers", answers).c_str(), "r", stdin)) abort();
    if (INSTANCE *solid = send(Triang3d, "read-nastran")) {
        send(solid, "display");
        send(solid, "delete");
    }
    if (!freopen("/dev/null", "r", stdin)) abort();
}

INSTANCE *cubes; // with the functions u and v. All later ones must have as many cells.

// The set stands on the second line.
void calculate(const std::string &content)
{
    DAT *dat = dat_generate(cubes);
    const size_t line_end = std::min(content.find('\n'), content.size());
    const std::string set = content.substr(std::min(line_end + 1, content.size()));
    snprintf(dat->function_string, DAT_TEXT_SIZE, "%s", content.substr(0, line_end).c_str());
    snprintf(dat->set_string, DAT_TEXT_SIZE, "%s", set.c_str());
    send(dat, "evaluate-send");
    send(dat, "display");
    send(dat, "evaluate-send"); // names that were defined are known now
    send(dat, "delete");
}

// ---- events. What comes back from a log is the same in the next one.

void replay(const std::string &content)
{
    std::istringstream log(content);
    while (std::optional<EventRecord> record = EventRecord::read(log)) {
        std::istringstream copy(record->text());
        const std::optional<EventRecord> again = EventRecord::read(copy);
        if (!again || again->text() != record->text()) abort();
    }
}

void read_text_cubes(const std::string &content)
{
    read_cubes("read-ascii-fdiff", content);
}

void read_binary_cubes(const std::string &content)
{
    read_cubes("read-binary-fdiff", content);
}

constexpr struct {
    char letter;
    void (*read)(const std::string &content);
} readers[] = {{'s', read_status},
               {'m', read_material},
               {'c', read_colour_bar},
               {'T', read_task<Time_Object>},
               {'E', read_task<Explicit>},
               {'A', read_task<Dedevez>},
               {'C', read_task<Time_Curve>},
               {'B', read_task<Surface_Build>},
               {'a', read_text_cubes},
               {'b', read_binary_cubes},
               {'n', read_nastran},
               {'d', calculate},
               {'l', replay}};

} // namespace

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    if (!mkdtemp(folder.data())) abort();
    folder += '/';
    atexit([] { std::filesystem::remove_all(folder); });
    xdr::spare_room = 1 << 14;
    send(send(Blind, "new-instance", "blind"), "set-stddev");
    for (const char *project : {"time_object", "explicit", "dedevez", "curve", "build"})
        g_project_use(project, 1);
    send(Time_Object, "add-method", "compute-video-send",
         reinterpret_cast<ZL_CODE>(compute_one_frame));
    const std::string path =
        write("cubes", "0 1 3 2 0 u 1 v 2 2 2  0 0 0 1 2 3  0 0 1 0 1 2  0 1 0 3 4 5  0 1 1 6 7 8 "
                       "1 0 0 1 1 1  1 0 1 2 2 2  1 1 0 3 3 3  1 1 1 4 4 4");
    if (!(cubes = send(Mesh3d, "read-ascii-fdiff", "cubes", path.c_str()))) abort();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    for (const auto &[letter, read] : readers)
        if (size && data[0] == letter) read({reinterpret_cast<const char *>(data) + 1, size - 1});
    return 0;
}
