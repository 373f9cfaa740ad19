// Graphs of objects in object files: every object is stored once and referred to by its number. Of
// an object whose class the reading program does not know, the part of its nearest known superclass
// is read.
#include <cstring>
#include <utility>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/stack.hh"
#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::xdr;

ReferenceTable &zl::xdr::references = *new ReferenceTable;

namespace
{

enum { end_mark, start_mark };
constexpr int longest_name = 256;

bool put(XDR *xdrs, int number)
{
    return xdr_int(xdrs, &number);
}

METHOD *xdr_method(CLASS *isa)
{
    return _find_method(isa, isa, "xdr");
}

void release(INSTANCE *&place)
{
    INSTANCE *object = place;
    place = nullptr;
    if (object) send(object, "delete");
}

// What the caller asks for: the pointer to the object, and the class to code it as, or NULL.
struct Request {
    INSTANCE **place;
    CLASS *isa;
};

int refuse_cast(const CLASS *isa, const INSTANCE *object, const char *function)
{
    return report(Report("illegal cast, %s is no superclass of %s", isa->name, object->isa->name),
                  function);
}

int understand(void *place, Request &request, const char *function)
{
    if (place == &g_class_cast_descriptor) {
        request = {reinterpret_cast<INSTANCE **>(g_class_cast_descriptor.object),
                   g_class_cast_descriptor.isa};
        if (!request.place) return report("NULL instance pointer pointer in cast", function);
        if (!request.isa) return report("NULL class pointer in cast", function);
    } else {
        request = {static_cast<INSTANCE **>(place), nullptr};
        if (!request.place) return report(" NULL instance pointer pointer", function);
    }
    INSTANCE *object = *request.place;
    if (!object) return 1;
    if (is_class(object)) return report("this function can't be called on a class", function);
    if (request.isa && !g_has_superclass(object, request.isa))
        return refuse_cast(request.isa, object, function);
    return 1;
}

// Runs the class's "xdr" on the object, which may belong to a subclass.
int run_xdr(XDR *xdrs, CLASS *isa, INSTANCE *object, const char *function)
{
    if (send_as(isa, object, "xdr", xdrs)) return 1;
    return report(
        Report("%s-xdr failed for \"%s\" (%s)", isa->name, object->name, object->isa->name),
        function);
}

// ---- writing

int write_class_name(XDR *xdrs, const CLASS *isa)
{
    char *name = const_cast<char *>(isa->name);
    if (strlen(name) > longest_name)
        return report(Report("class name %s to long", name), "write_object");
    return xdr_string(xdrs, &name, longest_name);
}

int write_instance_name(XDR *xdrs, const INSTANCE *object)
{
    if (strlen(object->name) <= longest_name) {
        char *name = object->name;
        return xdr_string(xdrs, &name, longest_name);
    }
    report(Report("name \"%s\" to long, clipped to maximalstringlength (%d)", object->name,
                  longest_name),
           "write_object");
    std::string clipped(object->name, longest_name);
    char *name = clipped.data();
    return xdr_string(xdrs, &name, longest_name);
}

// An object, or with its number the part of it that a superclass stores, in records of its own.
int write_block(XDR *xdrs, CLASS *isa, INSTANCE *object, int number)
{
    if (stack_is_low()) return report("objects are nested too deeply", "write_object");
    return end_record(xdrs) && put(xdrs, start_mark) && put(xdrs, number) &&
           write_class_name(xdrs, isa) && (number || write_instance_name(xdrs, object)) &&
           run_xdr(xdrs, isa, object, "write_object") && end_record(xdrs) && put(xdrs, end_mark);
}

// An array is known by its data, as long as it is the same part of them.
Reference *find_written(const INSTANCE *object, const ARRAY *array)
{
    if (!array) return references.find_object(object);
    Reference *known = references.find(array->data);
    bool same = known && known->isa == Array && known->name == array->name &&
                known->length == array->number && known->room == array->maximum;
    return same ? known : nullptr;
}

// ---- the superclass parts of an object

// Moves the reference up to the class whose part comes next.
int climb(Reference &reference, CLASS *cast, const char *function)
{
    CLASS *above = reference.isa->superclass;
    if (!above) return report(Report("class %s has no superclass", reference.isa->name), function);
    if (cast && !g_is_subclass_of(above, cast))
        return report(
            Report("illegal cast, %s is no superclass of %s", cast->name, reference.isa->name),
            function);
    reference.isa = cast ? cast : above;
    return 1;
}

int write_superclass(XDR *xdrs, Reference &reference)
{
    METHOD *method = xdr_method(reference.isa);
    if (!method) return report(Report("no xdr method found for class %s", reference.isa->name));
    reference.isa = method->isa;
    references.record++;
    return write_block(xdrs, reference.isa, reference.object, reference.number) ||
           report("error writing superclass object");
}

// ---- reading

// Goes on to the next record and reads its mark.
int read_mark(XDR *xdrs, int &mark)
{
    if (!next_record(xdrs)) return report("error skipping to next record");
    return xdr_int(xdrs, &mark) || report("error reading start/end instance marker");
}

int read_end(XDR *xdrs, const char *function)
{
    int mark;
    if (!read_mark(xdrs, mark)) return report("error reading end mark", function);
    return mark == end_mark || report("this is not the end of an instance", function);
}

// Reads the head of a record up to the number of the object.
int read_start(XDR *xdrs, int &number, const char *function)
{
    int mark;
    if (!read_mark(xdrs, mark)) return report("error reading start marker", function);
    if (mark != start_mark) return report("this is not the start of an instance", function);
    references.record++;
    return xdr_int(xdrs, &number) || report("error reading reference number", function);
}

// The names just read. They are used up before anything else is read.
char class_name[longest_name + 1], instance_name[longest_name + 1];

int read_name(XDR *xdrs, char *name)
{
    return xdr_string(xdrs, &name, longest_name);
}

CLASS *find_class(const char *function)
{
    CLASS *isa = send(Root, "find-class", class_name);
    if (!isa) report(Report("class %s unknown", class_name), function);
    return isa;
}

// Whether the class, or at least one above it, can be stored.
bool is_stored(CLASS *isa, const char *function)
{
    return xdr_method(isa) ||
           report(Report("no xdr method for class %s (and superclasses)", isa->name), function);
}

// Whether the class reads its part of the object itself.
bool reads_itself(CLASS *isa, const char *function)
{
    return xdr_method(isa)->isa == isa ||
           report(Report("no xdr method for class %s", isa->name), function);
}

// Reads the data of one class. The object outlives this, whatever the file makes of the pointers to
// it: answers 0 when the last of them gave it up.
int read_data(XDR *xdrs, CLASS *isa, INSTANCE *&place)
{
    INSTANCE *object = place;
    object->refcount++;
    int result = run_xdr(xdrs, isa, object, "read_object") && read_end(xdrs, "read_object");
    if (object->refcount > 0) {
        object->refcount--;
        return result;
    }
    release(place);
    return report("object deleted while it was read", "read_object");
}

// Puts an object of the class into the place: the one that is there, if it will do, or a new one.
// An object that the file has already filled will not do.
int provide(INSTANCE *&place, CLASS *isa, const char *name, const char *failure)
{
    if (place && (!g_has_superclass(place, isa) || references.find_object(place))) release(place);
    if (place) return static_cast<bool>(send(place, "set-name", name));
    INSTANCE *object = send(isa, "new-instance", name);
    if (!g_has_superclass(object, isa)) return error(failure);
    place = object;
    return 1;
}

int read_superclass(XDR *xdrs, Reference &reference);
// `counted` says whether the place is one of the reference's `pointers`.
int read_instance(XDR *xdrs, INSTANCE *&place, bool counted);

// Reads an object that nobody points to. It stays without until somebody refers to it.
Reference *read_stray(XDR *xdrs)
{
    INSTANCE *object = nullptr;
    int number = references.record;
    int result = read_instance(xdrs, object, false);
    Reference *reference = references.find(number);
    if (reference) reference->place = nullptr;
    return result ? reference : nullptr;
}

// Skips data that no class here can read, and reads the objects and superclass parts among them.
int read_unknown(XDR *xdrs, Reference &reference)
{
    int mark;
    if (!read_mark(xdrs, mark)) return report("error reading start/end marker");
    while (mark != end_mark) {
        int number;
        references.record++;
        if (!xdr_int(xdrs, &number)) return report("error reading reference number");
        if (number == 0) {
            if (!read_stray(xdrs)) return report("error reading instance");
        } else {
            if (number != reference.number) return report("unknown reference for superclass");
            if (reference.isa && !climb(reference, nullptr, "read_unknown")) return 0;
            if (!read_superclass(xdrs, reference)) return report("error reading superclass");
        }
        if (!read_mark(xdrs, mark)) return report("error reading start/end marker");
    }
    return 1;
}

// The first superclass that is known here makes the object.
int resolve(Reference &reference, CLASS *isa)
{
    INSTANCE *&place = *reference.place;
    if (!provide(place, isa, reference.name.c_str(), "read_superclass: can't create new instance"))
        return 0;
    reference.object = place;
    reference.place = nullptr;
    reference.isa = isa;
    references.set_address(reference, place);
    return 1;
}

int read_superclass(XDR *xdrs, Reference &reference)
{
    if (stack_is_low()) return report("objects are nested too deeply");
    if (!read_name(xdrs, class_name)) return report("error reading class name");
    CLASS *isa = find_class("read_superclass");
    if (!isa) return read_unknown(xdrs, reference);
    if (!is_stored(isa, "read_superclass")) return read_unknown(xdrs, reference);
    if (!reference.isa && !resolve(reference, isa)) return 0;
    if (!g_is_subclass_of(reference.isa, isa))
        return report(Report("class %s is no superclass of %s", isa->name, reference.isa->name));
    reference.isa = isa;
    if (!reference.object) return report("the object is gone");
    if (!reads_itself(isa, "read_superclass")) return read_unknown(xdrs, reference);
    return read_data(xdrs, isa, reference.object) || report("error reading object");
}

Reference &enter(int number, CLASS *isa, INSTANCE *object, bool counted)
{
    Reference &reference = references.insert(number);
    reference.isa = isa;
    reference.object = object;
    reference.pointers = counted;
    if (object) references.set_address(reference, object);
    return reference;
}

// An array of elements that are not known here comes back empty.
int read_unknown_array(XDR *xdrs, INSTANCE *&place, CLASS *isa, int number, bool counted)
{
    report(Report("array type %s unknown", instance_name), "read_unknown");
    place = send(Array, "new-instance", "int");
    if (!place) return 0;
    enter(number, isa, place, counted);
    int mark;
    if (!read_mark(xdrs, mark)) return error("read_unknown: error reading end mark");
    return mark == end_mark || error("read_unknown: this is not the end of an instance");
}

int read_pending(XDR *xdrs, INSTANCE *&place, int number, bool counted)
{
    Reference &reference = references.insert(number);
    reference.pointers = counted;
    reference.place = &place;
    reference.name = instance_name;
    return read_unknown(xdrs, reference) || report("error reading unknown object", "read_instance");
}

// Reads the object that began with the last start record.
int read_instance(XDR *xdrs, INSTANCE *&place, bool counted)
{
    int number = references.record;
    if (stack_is_low()) return report("objects are nested too deeply");
    if (!read_name(xdrs, class_name)) return report("error reading class name");
    if (!read_name(xdrs, instance_name)) return report("error reading instance name");
    CLASS *isa = find_class("read_instance");
    // Only what can be stored is made: other classes do as they please with the name.
    if (!isa || !is_stored(isa, "read_instance")) return read_pending(xdrs, place, number, counted);
    if (g_is_subclass_of(isa, Array)) {
        if (place) report("instance for array not expected", "read_unknown");
        // Its data have the size of its own elements.
        if (place && strcmp(place->name, instance_name) != 0) release(place);
        if (!find_type(instance_name)) return read_unknown_array(xdrs, place, isa, number, counted);
    }
    if (!provide(place, isa, instance_name, "read_instance: can't create new instance")) return 0;

    // Known before its data are read, so that they can refer to it. Arrays move while they grow.
    Reference &reference = enter(number, isa, isa == Array ? nullptr : place, counted);
    int result = reads_itself(isa, "read_instance") ? read_data(xdrs, isa, place)
                                                    : read_unknown(xdrs, reference);
    if (isa == Array && place) enter(number, isa, place, counted);
    if (!reference.object) place = nullptr;
    return result;
}

Reference *read_number(XDR *xdrs)
{
    int number;
    if (!xdr_int(xdrs, &number)) {
        report("error reading reference number", "read_reference");
        return nullptr;
    }
    Reference *reference = references.find(number);
    if (!reference) report("unknown reference", "read_reference");
    if (!reference || !reference->place) return reference;
    report(Report("unresolved reference to object \"%s\" (class unknown)", reference->name.c_str()),
           "read_reference");
    return nullptr;
}

int read_reference(XDR *xdrs, INSTANCE *&place)
{
    release(place);
    Reference *reference = read_number(xdrs);
    if (!reference) return 0;
    place = reference->object;
    if (place && reference->pointers++) place->refcount++;
    return 1;
}

int read_new_instance(XDR *xdrs, INSTANCE *&place)
{
    int number;
    if (!read_start(xdrs, number, "read_instance")) return 0;
    if (number) return report("expected instance, found superclass", "read_instance");
    number = references.record;
    int result = read_instance(xdrs, place, true);
    if (Reference *reference = references.find(number))
        reference->place = nullptr;
    else if (!place)
        report("can't find instance for record", "read_instance");
    return result;
}

} // namespace

int zl::xdr::write_object(XDR *xdrs, INSTANCE *object, CLASS *isa)
{
    auto *array = isa == Array ? reinterpret_cast<ARRAY *>(object) : nullptr;
    if (array && !array->data) array = nullptr;
    Reference *known = find_written(object, array);
    if (!put(xdrs, !known)) return 0;
    if (known) return put(xdrs, known->number);

    METHOD *method = xdr_method(isa);
    if (!method)
        return report(Report("no xdr method found for class %s", isa->name), "write_instance");
    Reference &reference = references.insert(++references.record);
    reference.isa = method->isa;
    reference.object = object;
    reference.pointers = 1;
    references.set_address(reference, array ? array->data : object);
    if (array) {
        reference.object = nullptr;
        reference.name = array->name;
        reference.length = array->number;
        reference.room = array->maximum;
    }
    return write_block(xdrs, method->isa, object, 0);
}

Reference *zl::xdr::read_object(XDR *xdrs)
{
    int is_new, number;
    if (!xdr_int(xdrs, &is_new)) return nullptr;
    if (!is_new) return read_number(xdrs);
    if (!read_start(xdrs, number, "g_xdr_array")) return nullptr;
    if (number == 0) return read_stray(xdrs);
    report("expected instance, found superclass", "g_xdr_array");
    return nullptr;
}

int g_xdr_instance(XDR *xdrs, void *holder)
try {
    if (xdrs->x_op == XDR_FREE) return 1;
    Request request;
    if (!understand(holder, request, "g_xdr_instance")) return 0;
    INSTANCE *&object = *request.place;
    int present = object != nullptr;
    if (!xdr_int(xdrs, &present)) return report(Report("error %sing NULL flag", verb(xdrs)));
    if (writes(xdrs))
        return !present || write_object(xdrs, object, request.isa ? request.isa : object->isa);
    if (!present) {
        release(object);
        return 1;
    }
    int is_new;
    if (!xdr_int(xdrs, &is_new)) return report("error reading new flag");
    return is_new ? read_new_instance(xdrs, object) : read_reference(xdrs, object);
} catch (...) {
    return without_memory(__func__);
}

int g_xdr_instance_of(XDR *xdrs, void *holder, CLASS *isa)
try {
    int result = g_xdr_instance(xdrs, holder);
    if (xdrs->x_op != XDR_DECODE || !holder) return result;
    INSTANCE *&object = *static_cast<INSTANCE **>(holder);
    if (!object || g_has_superclass(object, isa)) return result;
    refuse_cast(isa, object, "g_xdr_instance_of");
    release(object);
    return 0;
} catch (...) {
    return without_memory(__func__);
}

int g_xdr_superclass(XDR *xdrs, const void *part)
try {
    if (xdrs->x_op == XDR_FREE) return 1;
    auto *object = static_cast<const INSTANCE *>(part);
    CLASS *cast = nullptr;
    if (!object) return report("NULL instance pointer");
    if (part == &g_class_cast_descriptor) {
        object = g_class_cast_descriptor.object;
        cast = g_class_cast_descriptor.isa;
        if (!object) return report("NULL instance pointer in cast");
        if (!cast) return report("NULL class pointer in cast");
    }
    if (is_class(object)) return report("this function can't be called on a class");
    if (!writes(xdrs) && object->isa == Array)
        return report("Array has no superclass", "find_entry");
    Reference *reference = references.find_object(object);
    if (!reference || !reference->isa)
        return report(Report("instance %s not found in reference list", object->name));
    if (!climb(*reference, cast, "g_xdr_superclass")) return 0;
    if (writes(xdrs))
        return write_superclass(xdrs, *reference) || report("error writing superclass");
    int number;
    if (!read_start(xdrs, number, "g_xdr_superclass")) return 0;
    if (number != reference->number) return report("superclass reference number wrong");
    return read_superclass(xdrs, *reference) || report("error reading superclass");
} catch (...) {
    return without_memory(__func__);
}

// ---- the table

Reference &ReferenceTable::insert(int number)
{
    Reference &reference = references[number];
    reference.number = number;
    return reference;
}

Reference *ReferenceTable::find(int number)
{
    auto found = references.find(number);
    return found == references.end() ? nullptr : &found->second;
}

Reference *ReferenceTable::find(const void *address)
{
    auto found = numbers.find(address);
    return found == numbers.end() ? nullptr : find(found->second);
}

Reference *ReferenceTable::find_object(const INSTANCE *object)
{
    Reference *reference = find(object);
    return reference && reference->object == object ? reference : nullptr;
}

void ReferenceTable::set_address(const Reference &reference, const void *address)
{
    numbers[address] = reference.number;
}

void ReferenceTable::remove_address(const void *address)
{
    numbers.erase(address);
}

void ReferenceTable::forget(const INSTANCE *object)
{
    Reference *reference = find_object(object);
    if (!reference) return;
    reference->object = nullptr;
    numbers.erase(object);
}

// Whether the object was only found in the data of an unknown class, so that nobody holds it.
static bool is_unclaimed(const Reference &reference)
{
    return reference.object && reference.isa != Array && !reference.pointers &&
           !reference.object->refcount;
}

// What nobody holds goes with the table. Arrays only carried their data.
void ReferenceTable::clear()
{
    for (auto &[number, reference] : references) // which forgets what goes with others
        if (is_unclaimed(reference)) send(reference.object, "delete");
    auto ended = std::exchange(references, {});
    numbers.clear();
    record = reports = 0;
    spare_bytes = element_bytes = file_bytes = 0;
    drop_spare_carriers();
    for (auto &[number, reference] : ended) {
        if (!reference.object || reference.isa != Array || reference.pointers) continue;
        auto *array = reinterpret_cast<ARRAY *>(reference.object);
        if (array->data && !reference.data_pointers) drop_elements(array->data, array->name);
        send(array, "delete");
    }
}
