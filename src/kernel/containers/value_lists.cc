// List_Of_Int, List_Of_Vec3 and List_Of_Vec4: growable arrays of values.
#include "kernel/containers/value_lists.hh"

#include <cstdio>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"

using namespace zl;

/// A growable array of ints.
ZL_CLASS(List_Of_Int, Root, LIST_OF_INT);
/// A growable array of points.
ZL_CLASS(List_Of_Vec3, Root, LIST_OF_VEC3);
/// A growable array of vectors with four components.
ZL_CLASS(List_Of_Vec4, Root, LIST_OF_VEC4);

namespace
{

template <class List> void clear(List *list)
{
    free_array(list->data, list->maximum);
    free_array(list->flags, list->maximum);
    list->number = list->maximum = 0;
}

// The bodies of the methods that the classes share.

template <class List> void *list_alloc(int maximum, const char *function)
{
    ZL_RECEIVER(List);
    if (maximum < self->number)
        return self.fail(Report("%s: new maximum smaller than current size", function));
    if (maximum != self->maximum && !resize<List>(self, self->data, maximum))
        return self.fail(Report("%s: realloc failed", function));
    return self.done();
}

template <class List> void *list_free()
{
    ZL_RECEIVER(List);
    clear<List>(self);
    return self.done();
}

void *free_list()
{
    ZL_RECEIVER(INSTANCE);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}

} // namespace

/// Gives both arrays room for `maximum` entries, and keeps those in use. Refused when there are
/// more.
extern "C" void *list_of_int_list_alloc(int maximum)
{
    return list_alloc<LIST_OF_INT>(maximum, "list_of_int_list_alloc");
}
/// Empties the list and frees its arrays.
extern "C" void *list_of_int_list_free()
{
    return list_free<LIST_OF_INT>();
}
extern "C" void *list_of_int_free()
{
    return free_list();
}
ZL_METHOD(List_Of_Int, "list-alloc", list_of_int_list_alloc, changes);
ZL_METHOD(List_Of_Int, "list-free", list_of_int_list_free, changes);
ZL_METHOD(List_Of_Int, "free", list_of_int_free, changes);

/// Gives both arrays room for `maximum` entries, and keeps those in use. Refused when there are
/// more.
extern "C" void *list_of_vec3_list_alloc(int maximum)
{
    return list_alloc<LIST_OF_VEC3>(maximum, "list_of_vec3_list_alloc");
}
/// Empties the list and frees its arrays.
extern "C" void *list_of_vec3_list_free()
{
    return list_free<LIST_OF_VEC3>();
}
extern "C" void *list_of_vec3_free()
{
    return free_list();
}
ZL_METHOD(List_Of_Vec3, "list-alloc", list_of_vec3_list_alloc, changes);
ZL_METHOD(List_Of_Vec3, "list-free", list_of_vec3_list_free, changes);
ZL_METHOD(List_Of_Vec3, "free", list_of_vec3_free, changes);

/// Empties the list and frees its arrays.
extern "C" void *list_of_vec4_list_free()
{
    return list_free<LIST_OF_VEC4>();
}
extern "C" void *list_of_vec4_free()
{
    return free_list();
}
ZL_METHOD(List_Of_Vec4, "list-free", list_of_vec4_list_free, changes);
ZL_METHOD(List_Of_Vec4, "free", list_of_vec4_free, changes);

/// Gives both arrays room for `maximum` entries, and keeps those in use. Does nothing when there
/// are more. Without enough memory the list is emptied, and the result is NULL.
extern "C" void *list_of_vec4_list_alloc(int maximum)
{
    ZL_RECEIVER(LIST_OF_VEC4);
    if (maximum < self->number || maximum == self->maximum) return self.done();
    if (!resize<LIST_OF_VEC4>(self, self->data, maximum)) {
        fprintf(stderr, "list_of_vec4_list_alloc: can't allocate memory\n");
        clear<LIST_OF_VEC4>(self);
        return self.done(nullptr);
    }
    return self.done();
}
ZL_METHOD(List_Of_Vec4, "list-alloc", list_of_vec4_list_alloc, changes);

/// Prints all entries in the terminal.
extern "C" void *list_of_vec4_show_send()
{
    ZL_RECEIVER(LIST_OF_VEC4);
    fprintf(stderr, "List_Of_Vec4 instance %s:\n(max_)num_of_vec4: %d (%d)\n", self->name,
            self->number, self->maximum);
    for (int i = 0; i < self->number; i++) {
        const VEC4 &v = self->data[i];
        fprintf(stderr, "%3d: %8d, (%.4f, %.4f, %.4f, %.4f)\n", i, self->flags[i], v[0], v[1], v[2],
                v[3]);
    }
    fflush(stderr);
    return self.done();
}
ZL_METHOD(List_Of_Vec4, "show-send", list_of_vec4_show_send, changes);
