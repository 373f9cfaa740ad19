// Finite-element functions in object files. The data block is stored when it can be an array of
// doubles; the evaluation function never is. The library's own functions are known by their data.
#include <rpc/xdr.h>

#include "fe/functions/copied_values.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::fe;
using namespace zl::triang;

namespace
{

template <class Fe> bool has_foreign_data(const Fe *function)
{
    return function->size_of_data % sizeof(double) != 0;
}

bool write_doubles(XDR *xdrs, void *data, int size)
{
    int count = size / sizeof(double);
    return xdr_int(xdrs, &size) && xdr_int(xdrs, &count) &&
           g_xdr_array(xdrs, &data, count, count, "double");
}

template <class Fe> bool write_data(XDR *xdrs, Fe *function)
{
    if (!asks_known_functions(function)) {
        int size = has_foreign_data(function) ? 0 : std::max(function->size_of_data, 0);
        if (const VertexValues known{function}; known) // behind them is room for further points
            size = function->number_of_points * known.components() * int(sizeof(double));
        return write_doubles(xdrs, function->data, size);
    }
    std::vector<double> values = values_at_points(function);
    if (values.size() > INT_MAX / sizeof(double)) return error("too many values for a file");
    const bool written = write_doubles(xdrs, values.data(), int(values.size() * sizeof(double)));
    g_xdr_forget_array(values.data());
    return written;
}

template <class Fe> bool read_data(XDR *xdrs, Fe *function)
{
    int size, count;
    if (!xdr_int(xdrs, &size) || !xdr_int(xdrs, &count)) return false;
    if (count < 0 || std::max(size, 0) != count * long(sizeof(double)))
        return error("impossible size of function data");
    double *data = nullptr;
    if (!code_array(xdrs, data, count, count, "double")) return false;
    free_data(function);
    function->data = data;
    function->size_of_data = data ? size : 0;
    if (!function->f && has_values_at_points(function)) read_own_data(function);
    return true;
}

// Once for each dimension. Other subclasses bring their own function.
template <class Fe> void tell_what_is_lost(const XDR *xdrs, const Fe *function)
{
    constexpr bool plane = corner_count<Fe> == 3;
    static bool first_message = true;
    const bool loses_function = xdrs->x_op == XDR_ENCODE ? function->f && !is_known(function)
                                                         : !function->f && function->data;
    if (!first_message || !(loses_function || has_foreign_data(function)) ||
        (function->isa != (plane ? Fe2d : Fe3d) &&
         strcmp(function->isa->name, plane ? "Adapt2d" : "Adapt3d") != 0))
        return;
    first_message = false;
    std::string text = "In general:\ndata array (not double) and function\nare not read/written";
    if (!has_foreign_data(function))
        text = std::string("In general:\ndata array is assumed to be double\n") +
               "function is not read/written" + (plane ? "\n" : "");
    g_infobox(plane ? "Fe2d read/write" : "Fe3d read/write", text.c_str());
}

template <class Fe> void *code_receiver(XDR *xdrs)
{
    ZL_RECEIVER(Fe);
    if (xdrs->x_op == XDR_FREE) return self.done();
    int version = 1;
    const bool coded =
        g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
        xdr_int(xdrs, &self->dimension_of_value) && xdr_int(xdrs, &self->polynomial_order) &&
        (xdrs->x_op == XDR_ENCODE ? write_data<Fe>(xdrs, self) : read_data<Fe>(xdrs, self));
    if (coded) tell_what_is_lost<Fe>(xdrs, self);
    return self.done_if(coded);
}

} // namespace

/// Writes or reads the mesh and the data block. Values at the points come back with fe2d_function;
/// for other data the client sets `f` after reading.
extern "C" void *fe2d_xdr(XDR *xdrs)
{
    return code_receiver<FE2D>(xdrs);
}
ZL_METHOD(Fe2d, "xdr", fe2d_xdr, changes);

/// Writes or reads the mesh and the data block. Values at the points come back with fe3d_function;
/// for other data the client sets `f` after reading.
extern "C" void *fe3d_xdr(XDR *xdrs)
{
    return code_receiver<FE3D>(xdrs);
}
ZL_METHOD(Fe3d, "xdr", fe3d_xdr, changes);
