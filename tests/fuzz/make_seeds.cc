// Writes the inputs that the fuzzers begin with, into a folder for each: make_seeds FOLDER
#include <arpa/inet.h>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <sstream>
#include <vector>

#include "all_classes/typical_objects.hh"
#include "devices/recording_device.hh"
#include "kernel/files/stored_classes.hh"
#include "kernel/resources/rcdev.hh"
#include "objects.hh"
#include "source_tree.hh"
#include "triang/mesh.hh"
#include "zolpa/colorbar.h"
#include "zolpa/fe.h"
#include "zolpa/kernel/textdev.h"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/manager/manager.h"
#include "zolpa/math/formula.h"
#include "zolpa/math/spline.h"
#include "zolpa/mesh.h"
#include "zolpa/scene.h"
#include "zolpa/widgets/file_list.h"

using namespace zl;
using namespace zl::test;

namespace
{

std::string folder;

std::string next_path(const std::string &fuzzer)
{
    static int number;
    std::filesystem::create_directories(folder + "/" + fuzzer);
    return folder + "/" + fuzzer + "/seed" + std::to_string(++number);
}

void add_text(const std::string &fuzzer, const std::string &text)
{
    std::ofstream(next_path(fuzzer), std::ios::binary) << text;
}

// ---- objects that refer to each other

INSTANCE *make(CLASS *isa)
{
    return send(isa, "new-instance", "a");
}

void *line()
{
    return make_line({{0, 0, 0}, {1, 2, 3}});
}

void *tetrahedra()
{
    return make_mesh<TRIANG3D>(Triang3d, "t",
                               {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 1}},
                               {{0, 1, 2, 3}, {1, 2, 3, 4}});
}

void *scene_of(CLASS *isa, void *object, void *next = nullptr)
{
    SCENE *scene = send(isa, "new-instance", "s");
    send(scene, "set-object", object);
    send(scene, "set-method", "display");
    if (next) send(scene, "set-next", next);
    if (next) scene->suprop = send(Suprop, "new-instance", "p");
    return scene;
}

void *series_of(void *first, void *second)
{
    TIMESTEP *series = send(TimeStep, "put", first, nullptr, 0.0);
    send(series, "put", second, first, 1.0);
    return series;
}

void *ring_of(CLASS *isa)
{
    TIMESTEP *ring = send(TimeStep, "alloc", 3, 0.0, 2.0, "r");
    send(ring, "create-objects", isa, "o");
    return ring;
}

void *list_of(std::initializer_list<void *> entries)
{
    LIST_OF_INST *list = send(List_Of_Inst, "new-instance", "l");
    send(list, "list-alloc", entries.size() + 1, nullptr, nullptr);
    for (void *entry : entries) {
        list->flags[list->number] = LIST_ENTRY_ACTIVE;
        list->entries[list->number++] = static_cast<INSTANCE *>(entry);
    }
    return list;
}

void *node_of(void *object)
{
    NODE *node = send(Node, "new-instance", "n");
    node->left = node;
    node->right = static_cast<INSTANCE *>(object);
    node->list = send(G_List, "new-instance", "g");
    send(node->list, "set-type", "INSTANCE *");
    g_list_add_tail(node->list, object);
    node->text = g_strdup("text");
    return node;
}

std::vector<void *> stored_objects()
{
    void *formula = send(make(T_Fun), "compile", "sin(x)*y + 2.5^x", "x y");
    INSTANCE *curve = make(Spline1d), *point = make(Triang0d);
    send(curve, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 4);
    SWARM *swarm = send(Parswarm, "new-instance", "c");
    swarm->points = static_cast<VEC3 *>(g_mem_alloc(sizeof(VEC3)));
    swarm->number = 1;
    void *moving = scene_of(TimeScene, nullptr), *shared = scene_of(Scene, point);
    send(moving, "set-dynamic", series_of(point, make(Triang0d)));
    std::vector<void *> objects = {node_of(swarm),
                                   list_of({line(), point, point, list_of({point})}),
                                   list_of({formula, curve, make(Suprop), swarm}),
                                   scene_of(Scene, shared, shared),
                                   scene_of(Chain, line(), scene_of(Chain, point)),
                                   series_of(make_square(), make_square()),
                                   series_of(tetrahedra(), tetrahedra()),
                                   series_of(list_of({line()}), list_of({line(), point})),
                                   series_of(scene_of(Scene, point), scene_of(Chain, point)),
                                   list_of({ring_of(Triang1d), moving}),
                                   moving};
    static char zeros[256];
    for (const char *type : {"char", "unsigned char", "short", "unsigned short", "unsigned int",
                             "long", "unsigned long", "float", "INT2", "VEC2", "VEC4", "FVEC3",
                             "MATRIX44", "REFINE2D", "REFINE3D", "char *"}) {
        ARRAY *array = send(Array, "new-instance", type);
        array->number = 1, array->maximum = 2, array->data = zeros;
        objects.push_back(array);
    }
    return objects;
}

// The file, and its records with a line "--" between them. The state of a device follows twice.
void add_object_file(void *object, GRAPHICDEVICE *device = nullptr)
{
    const std::string path = next_path("object_file");
    XDR *stream = g_xdr_open_file(path.c_str(), omWrite);
    if (!stream || !g_xdr_instance(stream, &object)) exit(1);
    for (int i = 0; device && i < 2; i++)
        if (!g_xdr_graphicdevice(stream, device)) exit(1);
    if (!g_xdr_close_file(stream)) exit(1);
    std::ifstream file(path, std::ios::binary);
    std::string records;
    for (uint32_t head; file.read(reinterpret_cast<char *>(&head), sizeof head);) {
        std::string record(ntohl(head) & 0x7FFFFFFF, '\0');
        file.read(record.data(), record.size());
        records += (records.empty() ? "" : "\n--\n") + record;
    }
    add_text("object_file", records);
}

// One of every class. Large files would slow the fuzzer down.
void add_typical_objects()
{
    constexpr size_t largest = 20000;
    for (CLASS *isa : classes_below(Root)) {
        const TypicalRow *row = typical_row(isa);
        if (!row || row->makers.empty() || !send(isa, "find-method", "xdr")) continue;
        const std::string path = folder + "/typical";
        const Typical object = row->makers[0]();
        if (write_object(path, object.get()) && std::filesystem::file_size(path) < largest)
            add_object_file(object.get());
        std::filesystem::remove(path);
    }
}

// The objects, and behind them a record of values, each after the letter of its kind.
void add_records(std::initializer_list<void *> objects)
{
    TEXTDEVICE *device = send(OutputFile, "new-instance", next_path("record").c_str());
    send(device, "set-stddev");
    for (void *object : objects) send(object, "write");
    int position;
    g_make_header(device, "Scene", device, &position);
    device->write_string("i1234s12l1234f1234d12345678ttext");
    g_make_bottom(device, position);
    send(device, "delete");
}

// ---- the files of small_files_fuzz.cc, behind the letter of their reader

template <class Write> void add_small_file(char reader, Write write)
{
    const std::string path = folder + "/small";
    write(path.c_str());
    std::ifstream file(path, std::ios::binary);
    add_text("small_files", reader + std::string(std::istreambuf_iterator<char>(file), {}));
    std::filesystem::remove(path);
}

void add_chosen_files()
{
    RecordingDevice device;
    FILELIST *list = send(FileList, "new-instance", "", nullptr, "list", "*", int(FILELIST_WRITE));
    add_small_file('s', [list](const char *path) {
        list->result = g_strchange(list->result, path);
        send(list, "write-st");
    });
    add_small_file('m', [list](const char *path) {
        list->result = g_strchange(list->result, path);
        send(FileList, "save-suprop", list);
    });
}

// The grids of the examples would keep the fuzzer busy with computing: their numbers of two digits
// become 5.
std::string with_coarse_grids(const std::filesystem::path &task)
{
    std::ostringstream text;
    text << std::ifstream(task).rdbuf();
    return std::regex_replace(text.str(), std::regex("\\b[1-9][0-9]+;"), "5;");
}

void add_task_files()
{
    const std::map<std::string, char> readers = {
        {".to", 'T'}, {".ex", 'E'}, {".am", 'A'}, {".cv", 'C'}, {".bd", 'B'}};
    for (const auto &task : std::filesystem::directory_iterator(source_path("examples/tasks")))
        if (const auto reader = readers.find(task.path().extension()); reader != readers.end())
            add_small_file(reader->second, [&](const char *path) {
                std::ofstream(path) << task.path().stem().string() << "\n"
                                    << with_coarse_grids(task.path());
            });
}

void add_small_files()
{
    add_chosen_files();
    add_task_files();
    const Typical bar = typical_row(Colorbar)->makers[0]();
    add_small_file('c', [&](const char *path) { send(bar.get(), "write-file", path); });
    const char *cubes = "0 1 2 1 0 u 2 2 2  0 0 0 1 2  0 0 1 3 4  0 1 0 5 6  0 1 1 7 8  "
                        "1 0 0 1 2  1 0 1 3 4  1 1 0 5 6  1 1 1 7 8";
    add_small_file('b', [&](const char *path) {
        std::ofstream(path) << cubes;
        send(send(Mesh3d, "read-ascii-fdiff", "cubes", path), "write-binary-fdiff", path);
    });
    for (const std::string text :
         {"a" + std::string(cubes),
          std::string("nGRID        1000              0.      0.      0.\n"
                      "GRID           7       0   1.5+1      0.      0.\n"
                      "GRID    20000000                   2.E-1        \n"
                      "GRID          12        0.000000 0.00000 2.00000\n"
                      "CTETRA         1       1    1000       7 20000000      12\n"),
          std::string("dLINCOMB(u,v,-2,INV(ADD(v,3)))\nOR(EQ(v,0),AND(GEQ(u,v),LEQ(u,0)))"),
          std::string("dDEF(f,SQRT(MAX(u,SQR(v))))\nUDEF(g)"), std::string("dADD(f,f)\nLEQ(x,.5)"),
          std::string("l0 2 0 0 0 0 0 0 0 0 0 0 0 0 0\n"
                      "1 100 0 2.5 3 0 0 1 $\n\t1f 2 2 4 3\n\t/my$20$24$20tools/go\n")})
        add_text("small_files", text);
}

} // namespace

int main(int count, char **arguments)
{
    if (count != 2) return 2;
    folder = arguments[1];
    g_batch_mode = 1;
    link_own_declarations();
    for (void *object : stored_objects()) add_object_file(object);
    add_typical_objects();
    add_object_file(nullptr, RecordingDevice());
    add_object_file(list_of({line()}), RecordingDevice());
    for (const char *plan :
         {"P10771207732177377777", "P30123000230017740777", "P203312144030457407775077730777"})
        add_text("object_file", plan);
    add_records({line(), make(Suprop)});
    add_records({series_of(line(), line())});
    add_records({series_of(make(Suprop), line())});
    add_text("formula", "x y\nsin(x)*y + x^3 - 1/(2.5 + --pi)**-y");
    add_text("formula", "\n1*2^2^.5/99999999999 - abs(E)");
    add_text("formula", "x\n" + std::string(1990, '(') + "x" + std::string(1990, ')'));
    add_text("resource", default_resources);
    add_text("resource", "# top\ni = 1; d = 2.5, 3e4; s = \"a\\x41\\101\\n\" \"b\", \"c\"; add;\n"
                         "a = { INCLUDE = \"/c\"; b = { cut; g = { stop; } } }\n"
                         "c = { b = { i; INCLUDE = \"/a\"; } }");
    add_small_files();
}
