// Classes that object files can hold: a swarm of points, a swarm with a parameter, and a node that
// refers to others. Included by one source file of a program.
#pragma once

#include <rpc/xdr.h>

#include "kernel/objects/class.hh"
#include "zolpa/kernel/list.h"
#include "zolpa/kernel/xdr.h"

#define SWARM_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    int number;                                                                                    \
    VEC3 *points;                                                                                  \
    int shares_points;
struct SWARM {
    SWARM_FIELDS
};
struct PARSWARM {
    SWARM_FIELDS
    double parameter;
};
struct NODE {
    INSTANCE_FIELDS
    struct NODE *left;
    INSTANCE *right;
    G_LIST *list;
    char *text;
    char *method;
};

ZL_CLASS(Swarm, Root, SWARM);
ZL_CLASS(Parswarm, Swarm, PARSWARM);
ZL_CLASS(Node, Root, NODE);

extern "C" void *swarm_xdr(XDR *xdrs)
{
    zl::Self<SWARM> self(zl::on_instance);
    int version = 1, number = self->number;
    if (!g_xdr_version(xdrs, &version) || !xdr_int(xdrs, &number)) return self.done(nullptr);
    if (number != self->number) {
        if (self->points && !self->shares_points) g_mem_free(self->points, MEM_UNKNOWN_SIZE);
        self->points = nullptr;
        self->number = number;
    }
    bool fresh = !self->points;
    if (!g_xdr_array(xdrs, &self->points, number, number, "VEC3")) return self.done(nullptr);
    if (xdrs->x_op == XDR_DECODE && fresh)
        self->shares_points = g_xdr_is_shared_array(self->points);
    return self.done();
}
ZL_METHOD(Swarm, "xdr", swarm_xdr, 0);

extern "C" void *swarm_free()
{
    zl::Self<SWARM> self(zl::on_instance);
    if (self->points && !self->shares_points) g_mem_free(self->points, MEM_UNKNOWN_SIZE);
    self->points = nullptr;
    return self.done(zl::send(self, "^free"));
}
ZL_METHOD(Swarm, "free", swarm_free, 0);

extern "C" void *parswarm_xdr(XDR *xdrs)
{
    zl::Self<PARSWARM> self(zl::on_instance);
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                 xdr_double(xdrs, &self->parameter);
    return coded ? self.done() : self.done(nullptr);
}
ZL_METHOD(Parswarm, "xdr", parswarm_xdr, 0);

extern "C" void *node_xdr(XDR *xdrs)
{
    zl::Self<NODE> self(zl::on_instance);
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version) && g_xdr_instance_of(xdrs, &self->left, Node) &&
                 g_xdr_instance(xdrs, &self->right) &&
                 g_xdr_instance_of(xdrs, &self->list, G_List) && g_xdr_string(xdrs, &self->text) &&
                 g_xdr_method(xdrs, &self->method);
    return coded ? self.done() : self.done(nullptr);
}
ZL_METHOD(Node, "xdr", node_xdr, 0);

extern "C" void *node_free()
{
    zl::Self<NODE> self(zl::on_instance);
    g_strfree(self->text);
    g_strfree(self->method);
    return self.done(zl::send(self, "^free"));
}
ZL_METHOD(Node, "free", node_free, 0);
