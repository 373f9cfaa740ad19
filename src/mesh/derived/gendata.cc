// GenData, a list of values that is reached through routines, and its two subclasses with an array.
#include "zolpa/mesh/gendata.h"

#include <climits>
#include <cmath>
#include <rpc/xdr.h>

#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/info.hh"

using namespace zl;

/// A list of values that is reached through routines.
ZL_CLASS(GenData, TreeObject, GENDATA);
/// A GenData with an array of floats.
ZL_CLASS(FloatData, GenData, FLOATDATA);
/// A GenData with an array of bytes.
ZL_CLASS(CharData, GenData, CHARDATA);

// ---- GenData

namespace
{

int abstract(const GENDATA *data, const char *kind)
{
    fprintf(stderr, "call to an abstract %s of %s \"%s\"\n", kind, data->isa->name, data->name);
    return 0;
}

void *abstract_method()
{
    Self<GENDATA> self(on_instance);
    return self ? self.done_if(abstract(self, "method")) : self.refuse();
}

std::vector<double> entry_of(GENDATA *data, int i)
{
    std::vector<double> entry(data->dimension_of_value);
    data->get_value(data, i, entry.data());
    return entry;
}

void install_general_routines(GENDATA *data)
{
    data->get_dimension_of_value = [](GENDATA *d) { return d->dimension_of_value; };
    data->get_number_of_values = [](GENDATA *d) { return d->number_of_values; };
    data->set_number_of_values = [](GENDATA *d, int n) { return d->number_of_values = n, 1; };
    data->get_value = [](GENDATA *d, int, double *) { return abstract(d, "function"); };
    data->set_value = [](GENDATA *d, int, const double *) { return abstract(d, "function"); };
    data->get_comp = [](GENDATA *d, int i, int c) { return entry_of(d, i)[c]; };
    data->set_comp = [](GENDATA *d, int i, int c, double value) {
        std::vector<double> entry = entry_of(d, i);
        entry[c] = value;
        return d->set_value(d, i, entry.data());
    };
    data->get_nth_val = [](GENDATA *d, int n) {
        return d->get_comp(d, n / d->dimension_of_value, n % d->dimension_of_value);
    };
    data->set_nth_val = [](GENDATA *d, int n, double value) {
        return d->set_comp(d, n / d->dimension_of_value, n % d->dimension_of_value, value);
    };
}

// Gives it room for the entries. The values that it has are lost when the dimension changes.
bool shape(GENDATA *data, int number, int dimension)
{
    const bool fits = data->dimension_of_value == dimension;
    return (fits || !data->dimension_of_value || send(data, "set-dim-of-value", 0)) &&
           send(data, "list-growto", number) && (fits || send(data, "set-dim-of-value", dimension));
}

// The body of an interpolation; blend(result) fills the entries.
template <class Blend> void *interpolate(GENDATA *a, GENDATA *b, const char *mismatch, Blend blend)
{
    ZL_RECEIVER(GENDATA);
    if (!a || !b) return self.done_if((a || b) && send(a ? a : b, "softcopy", self));
    if (!g_has_superclass(a, GenData) || !g_has_superclass(b, GenData) ||
        a->number_of_values != b->number_of_values ||
        a->dimension_of_value != b->dimension_of_value)
        return self.fail(mismatch);
    if (!shape(self, a->number_of_values, a->dimension_of_value)) return self.fail("");
    blend(self);
    self->number_of_values = a->number_of_values;
    return self.done();
}

void blend_entries(GENDATA *result, GENDATA *a, GENDATA *b, double fa, double fb)
{
    std::vector<double> first(a->dimension_of_value), second(first);
    for (int i = 0; i < a->number_of_values; i++) {
        a->get_value(a, i, first.data());
        b->get_value(b, i, second.data());
        for (size_t c = 0; c < first.size(); c++) first[c] = fa * first[c] + fb * second[c];
        result->set_value(result, i, first.data());
    }
}

bool answers_with(const GENDATA *data, const char *name, ZL_CODE function)
{
    const METHOD *method = send(data, "find-method", name);
    return method && method->function == function;
}

// Reading gives the object the stored size.
bool code_counts(XDR *xdrs, GENDATA *data)
{
    int number = data->number_of_values, most = data->max_number_of_values;
    int dimension = data->dimension_of_value;
    if (!xdr_int(xdrs, &number) || !xdr_int(xdrs, &most) || !xdr_int(xdrs, &dimension))
        return false;
    if (xdr::writes(xdrs)) return true;
    if (number < 0 || number > most || dimension < 0 || long(most) * dimension > INT_MAX / 4)
        return error("gendata_xdr: invalid counts");
    if ((most != data->max_number_of_values || dimension != data->dimension_of_value) &&
        !(send(data, "list-free") && send(data, "set-dim-of-value", dimension) &&
          send(data, "list-alloc", most)))
        return false;
    data->number_of_values = number;
    return true;
}

} // namespace

extern "C" void *gendata_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GENDATA *data = send(self, "^new-instance", name);
    if (!data) return self.fail("gendata_new_instance: failed");
    install_general_routines(data);
    return self.done(data);
}
ZL_METHOD(GenData, "new-instance", gendata_new_instance, 0);

extern "C" void *gendata_free()
{
    ZL_RECEIVER(GENDATA);
    if (self->isa != GenData) send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(GenData, "free", gendata_free, 0);

/// Makes room for exactly so many entries, and keeps those that fit.
extern "C" void *gendata_list_alloc(int)
{
    return abstract_method();
}
ZL_METHOD(GenData, "list-alloc", gendata_list_alloc, changes);

/// Changes the number of components. Each entry keeps those that fit.
extern "C" void *gendata_set_dim_of_value(int)
{
    return abstract_method();
}
ZL_METHOD(GenData, "set-dim-of-value", gendata_set_dim_of_value, changes);

/// Frees all entries.
extern "C" void *gendata_list_free()
{
    ZL_RECEIVER(GENDATA);
    self->set_number_of_values(self, 0);
    return self.done(send(self, "list-alloc", 0));
}
ZL_METHOD(GenData, "list-free", gendata_list_free, changes);

/// Frees the room that is not in use.
extern "C" void *gendata_list_shrink()
{
    Self<GENDATA> self(on_instance);
    return self ? self.done(send(self, "list-alloc", self->number_of_values)) : self.refuse();
}
ZL_METHOD(GenData, "list-shrink", gendata_list_shrink, changes);

/// Makes room for at least so many entries.
extern "C" void *gendata_list_growto(int number)
{
    ZL_RECEIVER(GENDATA);
    return self.done_if(number <= self->max_number_of_values || send(self, "list-alloc", number));
}
ZL_METHOD(GenData, "list-growto", gendata_list_growto, changes);

/// Copies the values into the target, or into a new object of the same class.
extern "C" void *gendata_softcopy(GENDATA *target)
{
    ZL_RECEIVER(GENDATA);
    GENDATA *copy = nullptr;
    if (!target || g_has_superclass(target, GenData)) copy = send(self, "^softcopy", target);
    if (!copy) return self.fail("gendata softcopy: superclass failed");
    if (!shape(copy, self->number_of_values, self->dimension_of_value)) {
        if (!target) send(copy, "delete");
        return self.fail("");
    }
    // A subclass with a method of its own knows a faster way, to an object of its kind.
    if (answers_with(self, "softcopy", ZL_ENTRY(gendata_softcopy)) || copy->isa != self->isa) {
        for (int i = 0; i < self->number_of_values; i++)
            copy->set_value(copy, i, entry_of(self, i).data());
        copy->number_of_values = self->number_of_values;
    }
    return self.done(copy);
}
ZL_METHOD(GenData, "softcopy", gendata_softcopy, METHOD_UPDATES);

extern "C" void *gendata_get_info(INSTANCE *list)
{
    ZL_RECEIVER(GENDATA);
    send(self, "^get-info", list);
    InfoLines add(list);
    add(format("dim   : %d", self->dimension_of_value));
    add(format("values: %d", self->number_of_values));
    return self.done();
}
ZL_METHOD(GenData, "get-info", gendata_get_info, METHOD_UPDATES);

extern "C" void *gendata_xdr(XDR *xdrs)
{
    ZL_RECEIVER(GENDATA);
    int version = 1, own_version = 1;
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    return self.done_if(!answers_with(self, "xdr", ZL_ENTRY(gendata_xdr)) ||
                        (g_xdr_version(xdrs, &own_version) && code_counts(xdrs, self)));
}
ZL_METHOD(GenData, "xdr", gendata_xdr, changes);

/// Becomes fa * a + fb * b, or a copy of the one that is not NULL.
extern "C" void *gendata_interpol_fac(GENDATA *a, GENDATA *b, double fa, double fb)
{
    return interpolate(a, b, "gendata_interpol: dims or nops do not match",
                       [&](GENDATA *result) { blend_entries(result, a, b, fa, fb); });
}
ZL_METHOD(GenData, "interpol-fac", gendata_interpol_fac, changes);

/// Becomes (1 - x) * pre + x * post.
extern "C" void *gendata_interpol(GENDATA *pre, GENDATA *post, double x)
{
    Self<GENDATA> self(on_instance);
    return self ? self.done(send(self, "interpol-fac", pre, post, 1 - x, x)) : self.refuse();
}
ZL_METHOD(GenData, "interpol", gendata_interpol, changes);

// ---- the subclasses with an array

namespace
{

template <class Record> struct Stored {
    using Value = std::remove_pointer_t<decltype(Record::values)>;
    static constexpr bool is_float = std::is_same_v<Value, float>;

    static Value *&values(GENDATA *data) { return reinterpret_cast<Record *>(data)->values; }
    static Value *entry(GENDATA *data, int i)
    {
        return values(data) + long(i) * data->dimension_of_value;
    }

    static Value convert(double value)
    {
        if (is_float) return Value(value);
        return std::isfinite(value) ? Value(int(fmod(value, 256))) : 0;
    }

    static int set_number(GENDATA *data, int number)
    {
        if (number > data->max_number_of_values || number < 0)
            return error(is_float ? "float_data_set_nov: max < nov"
                                  : "char_data_set_nov: max < nov");
        data->number_of_values = number;
        return 1;
    }

    static void *new_instance(const char *name)
    {
        ZL_RECEIVER(CLASS, on_class);
        GENDATA *data = send(self, "^new-instance", name);
        if (!data) return self.done(nullptr);
        data->value_size = sizeof(Value);
        data->set_number_of_values = set_number;
        data->get_value = [](GENDATA *d, int i, double *out) {
            return std::copy_n(entry(d, i), d->dimension_of_value, out), 1;
        };
        data->set_value = [](GENDATA *d, int i, const double *in) {
            return std::transform(in, in + d->dimension_of_value, entry(d, i), convert), 1;
        };
        data->get_comp = [](GENDATA *d, int i, int c) { return double(entry(d, i)[c]); };
        data->set_comp = [](GENDATA *d, int i, int c, double v) {
            return entry(d, i)[c] = convert(v), 1;
        };
        data->get_nth_val = [](GENDATA *d, int n) { return double(values(d)[n]); };
        data->set_nth_val = [](GENDATA *d, int n, double v) {
            return values(d)[n] = convert(v), 1;
        };
        return self.done(data);
    }

    // What is new is 0.
    static bool resize(GENDATA *data, int most, int dimension)
    {
        const long size = long(most) * dimension * long(sizeof(Value));
        if (most < 0 || dimension < 0) return false;
        auto *fresh = static_cast<Value *>(size ? g_mem_alloc(size) : nullptr);
        if (size && !fresh) return false;
        std::fill_n(fresh, long(most) * dimension, Value());
        data->number_of_values = std::min(data->number_of_values, most);
        for (int i = 0; i < data->number_of_values; i++)
            std::copy_n(entry(data, i), std::min(dimension, data->dimension_of_value),
                        fresh + long(i) * dimension);
        if (values(data)) g_mem_free(values(data), MEM_UNKNOWN_SIZE);
        values(data) = fresh;
        data->max_number_of_values = most;
        data->dimension_of_value = dimension;
        return true;
    }

    static void *list_alloc(int most, const char *failure)
    {
        ZL_RECEIVER(GENDATA);
        return resize(self, most, self->dimension_of_value) ? self.done() : self.fail(failure);
    }

    static void *set_dimension(int dimension)
    {
        ZL_RECEIVER(GENDATA);
        if (dimension == self->dimension_of_value) return self.done();
        return resize(self, self->max_number_of_values, dimension) ? self.done()
                                                                   : self.fail("out of memory");
    }

    static void *softcopy(GENDATA *target)
    {
        ZL_RECEIVER(GENDATA);
        GENDATA *copy = send(self, "^softcopy", target);
        if (!copy) return self.fail("");
        if (copy->isa == self->isa && copy != self)
            std::copy(values(self), entry(self, self->number_of_values), values(copy));
        copy->number_of_values = self->number_of_values;
        return self.done(copy);
    }

    static void *get_info(INSTANCE *list)
    {
        ZL_RECEIVER(GENDATA);
        send(self, "^get-info", list);
        InfoLines{list}(format("max values: %d", self->max_number_of_values));
        return self.done();
    }

    // From version 2 on, bytes are not padded to a word each.
    static void *code(XDR *xdrs, int version)
    {
        ZL_RECEIVER(GENDATA);
        if (!g_xdr_version(xdrs, &version) || !code_counts(xdrs, self)) return self.done(nullptr);
        const int used = self->number_of_values * self->dimension_of_value;
        const int room = self->max_number_of_values * self->dimension_of_value;
        if (version == 2)
            return self.done_if(xdr_opaque(xdrs, reinterpret_cast<char *>(values(self)), used));
        const bool coded =
            g_xdr_array(xdrs, &values(self), used, room, is_float ? "float" : "unsigned char");
        if (!coded || values(self) || !room || xdr::writes(xdrs)) return self.done_if(coded);
        self->number_of_values = self->max_number_of_values = 0;
        return self.fail("gendata_xdr: the values are missing");
    }
};

using Floats = Stored<FLOATDATA>;
using Bytes = Stored<CHARDATA>;

} // namespace

// clang-format off
extern "C" {
void *floatdata_new_instance(const char *name) { return Floats::new_instance(name); }
void *floatdata_list_alloc(int most) { return Floats::list_alloc(most, "floatdata_list_alloc: out of memory"); }
void *floatdata_set_dim_of_value(int dimension) { return Floats::set_dimension(dimension); }
void *floatdata_softcopy(GENDATA *target) { return Floats::softcopy(target); }
void *floatdata_get_info(INSTANCE *list) { return Floats::get_info(list); }
void *floatdata_xdr(XDR *xdrs) { return Floats::code(xdrs, 1); }

void *chardata_new_instance(const char *name) { return Bytes::new_instance(name); }
void *chardata_list_alloc(int most) { return Bytes::list_alloc(most, "chardata_list_alloc: out of memory"); }
void *chardata_set_dim_of_value(int dimension) { return Bytes::set_dimension(dimension); }
void *chardata_softcopy(GENDATA *target) { return Bytes::softcopy(target); }
void *chardata_get_info(INSTANCE *list) { return Bytes::get_info(list); }
void *chardata_xdr(XDR *xdrs) { return Bytes::code(xdrs, 2); }
}
// clang-format on
ZL_METHOD(FloatData, "new-instance", floatdata_new_instance, 0);
ZL_METHOD(FloatData, "list-alloc", floatdata_list_alloc, changes);
ZL_METHOD(FloatData, "set-dim-of-value", floatdata_set_dim_of_value, changes);
ZL_METHOD(FloatData, "softcopy", floatdata_softcopy, METHOD_UPDATES);
ZL_METHOD(FloatData, "get-info", floatdata_get_info, METHOD_UPDATES);
ZL_METHOD(FloatData, "xdr", floatdata_xdr, changes);
ZL_METHOD(CharData, "new-instance", chardata_new_instance, 0);
ZL_METHOD(CharData, "list-alloc", chardata_list_alloc, changes);
ZL_METHOD(CharData, "set-dim-of-value", chardata_set_dim_of_value, changes);
ZL_METHOD(CharData, "softcopy", chardata_softcopy, METHOD_UPDATES);
ZL_METHOD(CharData, "get-info", chardata_get_info, METHOD_UPDATES);
ZL_METHOD(CharData, "xdr", chardata_xdr, changes);

extern "C" void *floatdata_interpol_fac(GENDATA *a, GENDATA *b, double fa, double fb)
{
    return interpolate(a, b, "floatdata_interpol: dims or nops do not match", [&](GENDATA *result) {
        if (!g_has_superclass(a, FloatData) || !g_has_superclass(b, FloatData))
            return blend_entries(result, a, b, fa, fb);
        std::transform(Floats::values(a), Floats::entry(a, a->number_of_values), Floats::values(b),
                       Floats::values(result),
                       [&](float x, float y) { return float(fa) * x + float(fb) * y; });
    });
}
ZL_METHOD(FloatData, "interpol-fac", floatdata_interpol_fac, changes);
