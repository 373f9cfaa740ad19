// Arrays, lists, strings and method names in object files.
#include <cstring>
#include <utility>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/method_table.hh"
#include "kernel/objects/upcast.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/list.h"

using namespace zl;
using namespace zl::xdr;

/// Carries an array through an object file: g_xdr_array makes and uses it. Its name is the type of
/// the elements.
ZL_CLASS(Array, Root, ARRAY);

size_t zl::xdr::spare_room = 1 << 30;

namespace
{

constexpr int longest_string = 1024;

// ---- the elements of an array that is being read

// Numbers are about to be overwritten; pointers must be NULL before they are read.
void *resize(void *block, size_t old_size, size_t new_size, bool clear)
{
    if (old_size == new_size) return block;
    auto *resized = static_cast<char *>(g_mem_realloc(block, old_size, new_size));
    if (resized && clear) memset(resized + old_size, 0, new_size - old_size);
    return resized;
}

bool claim(size_t element_bytes, size_t spare_bytes)
{
    references.element_bytes += element_bytes;
    references.spare_bytes += spare_bytes;
    return references.spare_bytes <= spare_room + references.element_bytes;
}

// A file may claim any length: memory is taken as the elements arrive, but at once for numbers that
// the file is long enough to hold. Arrays of objects may nest: they begin small. Answers false when
// the elements did not all arrive; what did is then in the block.
bool read_elements(XDR *xdrs, const XDR_TYPE *type, char *&block, size_t number, size_t maximum)
{
    const size_t size = type->size;
    const size_t start =
        type->code_numbers ? std::max<size_t>(references.file_bytes, 1 << 20) : 4096;
    const size_t first = start / size + 1;
    for (size_t done = 0; done < number;) {
        size_t next = std::min(number, std::max(2 * done, first));
        void *larger = resize(block, done * size, next * size, !type->code_numbers);
        if (!larger) return error("array_xdr: can't allocate memory for array");
        block = static_cast<char *>(larger);
        if (!code_elements(xdrs, type, block + done * size, next - done)) return false;
        done = next;
    }
    if (number == maximum) return true;
    void *whole = claim(number * size, (maximum - number) * size)
                      ? resize(block, number * size, maximum * size, true)
                      : nullptr;
    if (!whole) return error("array_xdr: can't allocate memory for array");
    block = static_cast<char *>(whole);
    return true;
}

} // namespace

void zl::xdr::drop_elements(void *block, const char *type)
{
    long size = 0;
    if (strcmp(type, "INSTANCE *") == 0) g_get_mem_block_info(block, nullptr, &size);
    auto **objects = static_cast<INSTANCE **>(block);
    for (size_t i = 0; i < size / sizeof *objects; i++)
        if (objects[i]) send(objects[i], "delete");
    g_mem_free(block, MEM_UNKNOWN_SIZE);
}

/// Makes an empty array for elements of this type, one of those of g_xdr_add_type.
extern "C" void *array_new_instance(const char *type)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!find_type(type)) return self.fail("array_new_instance: unknown type");
    return self.done(send(self, "^new-instance", type));
}
ZL_METHOD(Array, "new-instance", array_new_instance, 0);

extern "C" void *array_xdr(XDR *xdrs)
{
    ZL_RECEIVER(ARRAY);
    if (xdrs->x_op == XDR_FREE) return self.done();
    const XDR_TYPE *type = find_type(self->name);
    if (!type) return self.fail("array_xdr: unknown type");
    int version = 1, number = self->number, maximum = self->maximum;
    if (!g_xdr_version(xdrs, &version) || !xdr_int(xdrs, &number) || !xdr_int(xdrs, &maximum))
        return self.done(nullptr);
    if (number < 0 || number > maximum) return self.fail("array_xdr: impossible length");
    if (writes(xdrs) || (self->data && maximum == self->maximum)) {
        self->number = number;
        if (!code_elements(xdrs, type, self->data, number)) return self.done(nullptr);
        return self.done();
    }
    if (self->data) g_mem_free(self->data, MEM_UNKNOWN_SIZE);
    self->data = nullptr;
    self->number = self->maximum = 0;
    char *block = nullptr;
    if (!read_elements(xdrs, type, block, number, maximum)) {
        if (block) drop_elements(block, type->name);
        return self.done(nullptr);
    }
    self->data = block;
    self->number = number;
    self->maximum = maximum;
    return self.done();
}
ZL_METHOD(Array, "xdr", array_xdr, 0);

// ---- arrays that belong to other objects

namespace
{

// The object that an array travels as, so that a second owner finds it. Arrays can lie within each
// other, and each needs one. They are kept while the file is written: to delete an object takes the
// longer the more calls are under way, and in a chain of objects these are many.
class Carrier
{
public:
    explicit Carrier(const char *type)
    {
        // There is room for all that come back.
        const size_t all = spare.size() + in_use + 1;
        if (all > spare.capacity()) spare.reserve(2 * all);
        if (spare.empty()) spare.push_back(send(Array, "new-instance", type));
        array = spare.back();
        spare.pop_back();
        in_use++;
        if (array) send(array, "set-name", type);
    }
    ~Carrier()
    {
        in_use--;
        if (!array) return;
        array->data = nullptr;
        array->number = array->maximum = 0;
        spare.push_back(array);
    }
    Carrier(const Carrier &) = delete;
    Carrier &operator=(const Carrier &) = delete;

    ARRAY *array;
    static inline std::vector<ARRAY *> spare;
    static inline size_t in_use;
};

int write_array(XDR *xdrs, void *data, int number, int maximum, const char *type)
{
    const Carrier carrier(type);
    if (!carrier.array) return error("g_xdr_array: can't create temporary array");
    carrier.array->number = number;
    carrier.array->maximum = maximum;
    carrier.array->data = data;
    return write_object(xdrs, as_instance(carrier.array), Array) ||
           report("error writing array instance", "g_xdr_array");
}

int fits_request(const ARRAY *carrier, int number, int maximum, const char *type)
{
    const char *caller = "g_xdr_array";
    if (strcmp(carrier->name, type) != 0)
        return report(Report("expected array type %s, got %s", type, carrier->name), caller);
    if (carrier->number != number)
        return report(Report("expected %d elements, got %d", number, carrier->number), caller);
    if (carrier->maximum != maximum)
        return report(Report("expected %d max elements, got %d", maximum, carrier->maximum),
                      caller);
    return 1;
}

// The owner's block is kept, since others may point to it. It must have the room.
int copy_into(void *&place, ARRAY *carrier, size_t size)
{
    void *start;
    long room;
    if (g_get_mem_block_info(place, &start, &room) && start == place &&
        static_cast<size_t>(room) < size) {
        void *larger = g_mem_realloc(place, MEM_UNKNOWN_SIZE, size);
        if (!larger) return error("g_xdr_array: can't allocate memory for array");
        place = larger;
    }
    memcpy(place, carrier->data, size);
    g_mem_free(carrier->data, MEM_UNKNOWN_SIZE);
    carrier->data = place;
    return 1;
}

// Whether the data are still there: an owner may have dropped them meanwhile.
bool is_whole(const ARRAY *carrier, size_t size)
{
    void *start;
    long room;
    return g_get_mem_block_info(carrier->data, &start, &room) && start == carrier->data &&
           static_cast<size_t>(room) >= size;
}

int read_array(XDR *xdrs, void *&place, int number, int maximum, const XDR_TYPE *type)
{
    const char *caller = "g_xdr_array";
    Reference *found = read_object(xdrs);
    if (!found) return report("error reading array", caller);
    if (!found->object) return report("array wasn't read", caller);
    if (found->object->isa != Array)
        return report(Report("expected Array, got %s", found->object->isa->name), caller);
    auto *carrier = reinterpret_cast<ARRAY *>(found->object);
    if (!fits_request(carrier, number, maximum, type->name)) return 0;
    size_t size = static_cast<size_t>(maximum) * type->size;
    if (!carrier->data) return maximum == 0 || report("couldn't read array", caller);
    if (found->data_pointers) {
        if (!is_whole(carrier, size)) return report("couldn't read array", caller);
        place = carrier->data;
    } else if (place) {
        if (!copy_into(place, carrier, size)) return 0;
    } else {
        place = carrier->data;
    }
    if (!found->data_pointers++) references.set_address(*found, place);
    return 1;
}

} // namespace

void zl::xdr::drop_spare_carriers()
{
    for (ARRAY *array : std::exchange(Carrier::spare, {})) send(array, "delete");
}

int g_xdr_array(XDR *xdrs, void *holder, int number, int maximum, const char *type_name)
try {
    if (xdrs->x_op == XDR_FREE) return 1;
    const XDR_TYPE *type = find_type(type_name);
    if (!type) return report(Report("unknown type %s", type_name ? type_name : "NULL"));
    if (!holder) return report("NULL array pointer pointer");
    void *&data = *static_cast<void **>(holder);
    int present = data != nullptr;
    if (!xdr_int(xdrs, &present)) return report("error for NULL pointer flag");
    if (writes(xdrs)) return !present || write_array(xdrs, data, number, maximum, type->name);
    if (present) return read_array(xdrs, data, number, maximum, type);
    if (data) g_mem_free(data, MEM_UNKNOWN_SIZE);
    data = nullptr;
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_xdr_is_shared_array(const void *array)
{
    const Reference *reference = array ? references.find(array) : nullptr;
    return reference && reference->data_pointers > 1;
}

void g_xdr_forget_array(const void *array)
{
    Reference *reference = array ? references.find(array) : nullptr;
    if (!reference || reference->isa != Array) return;
    if (auto *carrier = reinterpret_cast<ARRAY *>(reference->object)) {
        carrier->data = nullptr;
        carrier->number = carrier->maximum = 0; // the file may have given it to an owner
    }
    references.remove_address(array);
}

// ---- strings

int g_xdr_string(XDR *xdrs, char **text)
try {
    static char buffer[longest_string + 1];
    if (xdrs->x_op == XDR_FREE) return 1;
    if (!text) return report("string pointer pointer NULL");
    int present = *text != nullptr;
    if (!xdr_int(xdrs, &present)) return report(Report("error %sing string", verb(xdrs)));
    char *part = buffer;
    if (writes(xdrs)) {
        if (!present) return 1;
        if (strlen(*text) > longest_string)
            report(Report("string to long, clipped to maximal stringlength (%d)", longest_string));
        strncpy(buffer, *text, longest_string);
        return xdr_string(xdrs, &part, longest_string) || report("error writing string");
    }
    if (!present) {
        *text = g_strfree(*text);
        return 1;
    }
    if (!xdr_string(xdrs, &part, longest_string)) return report("error reading string");
    char *changed = g_strchange(*text, buffer);
    if (!changed) return error("error allocating string memory");
    *text = changed;
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_xdr_method(XDR *xdrs, char **name)
try {
    if (xdrs->x_op == XDR_FREE) return 0;
    char *plain = nullptr;
    if (writes(xdrs)) {
        plain = const_cast<char *>(g_strip_method(*name));
        return g_xdr_string(xdrs, &plain);
    }
    if (!g_xdr_string(xdrs, &plain)) return 0;
    if (plain && zl::has_code(plain)) { // it could stand for any method, whatever the name says
        g_strfree(plain);
        return zl::error("g_xdr_method: a method name with a code");
    }
    g_strfree(*name);
    *name = g_convert_method(plain);
    bool converted = !plain || *name;
    g_strfree(plain);
    return converted;
} catch (...) {
    return without_memory(__func__);
}

// ---- lists

namespace
{

// A list holds pointers, or what takes no more room.
const XDR_TYPE *entry_type(const char *name)
{
    const XDR_TYPE *type = find_type(name);
    return type && type->size <= static_cast<int>(sizeof(void *)) ? type : nullptr;
}

int write_entries(XDR *xdrs, G_LIST *list, const XDR_TYPE *type)
{
    int count = g_list_count_entries(list);
    if (!xdr_int(xdrs, &count)) return 0;
    for (G_LIST_NODE *node = list->head; node; node = node->next)
        if (!type->filter(xdrs, &node->data)) return 0;
    return 1;
}

// Gives the list the type that the file names. Entries of another type are dropped.
const XDR_TYPE *read_type(XDR *xdrs, G_LIST *list)
{
    char *name = nullptr;
    const XDR_TYPE *type = g_xdr_string(xdrs, &name) ? entry_type(name) : nullptr;
    if (!type) {
        error("g_list_xdr: unknown type");
    } else if (!list->type || strcmp(list->type, name) != 0) {
        if (list->head)
            fprintf(stderr, "g_list_xdr: list not empty and wrong (or no) type, "
                            "objects will be lost\n");
        while (list->head) g_list_rem_head(list);
        list->type = g_strchange(list->type, name);
    }
    g_strfree(name);
    return type;
}

int read_entries(XDR *xdrs, G_LIST *list, const XDR_TYPE *type)
{
    int count;
    if (!xdr_int(xdrs, &count)) return 0;
    int surplus = g_list_count_entries(list) - std::max(count, 0);
    if (surplus > 0)
        fprintf(stderr, "g_list_xdr: old list too long, deleted objects will be lost\n");
    for (; surplus > 0; surplus--) g_list_rem_head(list);
    // An object that nobody here can read comes as NULL, which a list does not hold.
    int missing = 0;
    for (G_LIST_NODE *node = list->head; node; node = node->next, count--) {
        if (!type->filter(xdrs, &node->data)) return 0;
        missing += !node->data;
    }
    for (; missing; missing--) g_list_remove(list, nullptr);
    for (; count > 0; count--) {
        void *data = nullptr;
        if (!type->filter(xdrs, &data)) return 0;
        if (data && !g_list_add_tail(list, data))
            return error("g_list_xdr: can't add object to list");
    }
    return 1;
}

} // namespace

extern "C" void *g_list_xdr(XDR *xdrs)
{
    ZL_RECEIVER(G_LIST);
    if (xdrs->x_op == XDR_FREE) return self.done();
    int version = 1;
    if (writes(xdrs)) {
        if (!self->type) return self.fail("g_list_xdr: list has no type");
        const XDR_TYPE *type = entry_type(self->type);
        if (!type) return self.fail("g_list_xdr: unknown type");
        bool written = g_xdr_version(xdrs, &version) && g_xdr_string(xdrs, &self->type) &&
                       write_entries(xdrs, self, type);
        return self.done_if(written);
    }
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    const XDR_TYPE *type = read_type(xdrs, self);
    return self.done_if(type && read_entries(xdrs, self, type));
}
ZL_METHOD(G_List, "xdr", g_list_xdr, changes);
