// The thin layer over the system's dynamic loader.
#include <dlfcn.h>
#include <link.h>
#undef EV_NONE // ELF has a name that our events have, too

#include "projects/loader/modules.hh"

using namespace zl;

namespace
{

// The loader answers a name that it knows with the code that it has, even if the file has been
// built anew. So the path of a module that had to stay in memory is spelt differently from then on.
int &times_kept(const std::string &path)
{
    static auto &counts = *new std::map<std::string, int>;
    return counts[path];
}

std::string spelling(std::string path)
{
    if (size_t slash = path.rfind('/'); slash != std::string::npos)
        path.insert(slash, times_kept(path), '/');
    return path;
}

int answer_zero()
{
    return 0;
}

} // namespace

SharedObject::SharedObject(void *handle) : handle(handle)
{
    link_map *map = nullptr;
    if (!handle || dlinfo(handle, RTLD_DI_LINKMAP, &map) != 0) return;
    begin = map->l_addr;
    auto measure = [](dl_phdr_info *object, size_t, void *data) {
        auto *self = static_cast<SharedObject *>(data);
        if (object->dlpi_addr != self->begin) return 0;
        for (const auto &segment : std::span(object->dlpi_phdr, object->dlpi_phnum))
            if (segment.p_type == PT_LOAD)
                self->size = std::max<uintptr_t>(self->size, segment.p_vaddr + segment.p_memsz);
        return 1;
    };
    dl_iterate_phdr(measure, this);
}

SharedObject SharedObject::open(const char *path, bool quiet)
{
    SharedObject object(dlopen(spelling(path).c_str(), RTLD_LAZY));
    if (!object.handle) {
        const char *reason = dlerror();
        if (!quiet) printf("Error opening DSO: %s\n", reason);
    } else if (!object.symbol("g_DSO")) {
        object.close(path);
        if (!quiet) fprintf(stderr, "ZOLPA: No ZOLPA DSO: %s\n", path);
    }
    return object;
}

void SharedObject::close(const std::string &path, bool is_still_needed)
{
    g_flush_const_method_cache(); // it knows the module's literals by their addresses
    if (is_still_needed)
        times_kept(path)++;
    else if (dlclose(handle) != 0)
        fprintf(stderr, "Error closing DSO: %s\n", dlerror());
    *this = SharedObject();
}

std::optional<std::string> SharedObject::identifier() const
{
    if (auto *ident = value<const char *>("g_DSO_ident")) return ident;
    if (auto *file = symbol<char>("g_DSO_file")) return std::string("Compiled ") + file;
    return {};
}

void *g_dlsym(void *handle, const char *name)
{
    return handle && name ? dlsym(handle, name) : nullptr;
}

ZL_CODE g_get_fp_safe(void *handle, const char *name)
{
    if (void *function = g_dlsym(handle, name)) return reinterpret_cast<ZL_CODE>(function);
    fprintf(stderr, "Symbol not found: %s\n", name ? name : "NULL");
    return reinterpret_cast<ZL_CODE>(answer_zero);
}
