// Object files with any content: read into a new object, and then once more into what came out. The
// input is a file, or, so that the fuzzer gets further, its records with a line "--" between them.
#include <algorithm>
#include <arpa/inet.h>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "kernel/object_file.hh"
#include "kernel/stored_classes.hh"
#include "zolpa/packed_file.h"
#include "zolpa/spline.h"
#include "zolpa/triang.h"
#include "zolpa/value_lists.h"

using namespace zl;

namespace
{

template <class Work> void for_all_objects(CLASS *isa, Work work)
{
    if (send(isa, "find-method", "xdr"))
        for (INSTANCE *object = isa->first_instance, *next; object; object = next) {
            next = object->next;
            work(object);
        }
    for (CLASS *below = isa->first_subclass; below; below = below->next_sibling)
        for_all_objects(below, work);
}

// Objects refer to each other in circles, and lists delete what they hold: the lists let go first,
// and then every object goes exactly one time.
void delete_all()
{
    for_all_objects(Root, [](INSTANCE *object) { object->refcount = 1 << 30; });
    for_all_objects(List_Of_Inst, [](INSTANCE *list) { send(list, "list-free"); });
    for_all_objects(Root, [](INSTANCE *object) {
        object->refcount = 0;
        send(object, "delete");
    });
}

// Meshes that were accepted can be worked with.
void use_meshes()
{
    double box[6] = {1e37, -1e37, 1e37, -1e37, 1e37, -1e37};
    for (CLASS *isa : {Triang1d, Triang2d, Triang3d})
        for (INSTANCE *mesh = isa->first_instance; mesh; mesh = mesh->next) {
            send(mesh, "get-bnd-box", box, box + 1, box + 2, box + 3, box + 4, box + 5);
            if (isa == Triang2d) send(mesh, "orient-send");
            if (isa != Triang1d) send(mesh, "identify-nbs-send");
        }
}

void use_curves()
{
    for (INSTANCE *curve = Spline1d->first_instance; curve; curve = curve->next)
        for (double x : {-1.0, 0.0, 0.5, 2.0}) {
            send(curve, "eval", x);
            send(curve, "inv-eval", x);
        }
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

int read_graph(const char *path, void *holder)
{
    XDR *file = g_xdr_open_file(path, omRead);
    if (!file) return 0;
    int result = g_xdr_instance(file, holder);
    g_xdr_close_file(file);
    return result;
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    link_own_declarations();
    g_kill_pipe_server(); // what looks packed is read as it is
    xdr::spare_room = 1 << 20;
    int nothing = open("/dev/null", O_RDWR);
    dup2(nothing, STDIN_FILENO);
    if (!getenv("SHOW_REPORTS")) {
        dup2(nothing, STDOUT_FILENO);
        stderr = fopen("/dev/null", "w");
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static int memory = memfd_create("object file", 0);
    static const std::string path = "/proc/self/fd/" + std::to_string(memory);
    std::string file = file_of({reinterpret_cast<const char *>(data), size});
    if (ftruncate(memory, 0) != 0 || pwrite(memory, file.data(), file.size(), 0) < 0) return 0;
    INSTANCE *object = nullptr;
    read_graph(path.c_str(), &object);
    use_meshes();
    use_curves();
    read_graph(path.c_str(), &object);
    delete_all();
    return 0;
}
