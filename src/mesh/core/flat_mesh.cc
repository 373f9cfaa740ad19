// Mesh2d and Mesh3d: a flat list of elements, presented as the macro elements of a hierarchy
// without children, so that everything that walks a hierarchy works on it.
#include "mesh/core/genmesh.hh"

using namespace zl;

/// A flat list of two-dimensional elements, which stay in the memory of the client and are
/// described by call-backs.
ZL_CLASS(Mesh2d, GenMesh2d, MESH2D);
/// A flat list of three-dimensional elements, which stay in the memory of the client and are
/// described by call-backs.
ZL_CLASS(Mesh3d, GenMesh3d, MESH3D);

namespace
{

template <class Flat> ElementOf<Flat> *first_macro(MeshOf<Flat> *mesh, int fill_flags)
{
    const Flat *flat = reinterpret_cast<Flat *>(mesh);
    if (!flat->first_element || !flat->next_element) return nullptr;
    return as_macro_element(flat->first_element(mesh, fill_flags));
}

template <class Flat> ElementOf<Flat> *next_macro(ElementOf<Flat> *element, int fill_flags)
{
    const Flat *flat = reinterpret_cast<Flat *>(element->mesh);
    return as_macro_element(flat->next_element(element, fill_flags));
}

template <class Flat> void *init_mesh()
{
    ZL_RECEIVER(Flat);
    self->max_level = self->level_of_interest = 0;
    self->first_macro = first_macro<Flat>;
    self->next_macro = next_macro<Flat>;
    self->first_child =
        self->next_child = [](ElementOf<Flat> *, int) -> ElementOf<Flat> * { return nullptr; };
    return self.done();
}

template <class Flat> void *copy_mesh(Flat *target, CLASS *isa)
{
    ZL_RECEIVER(Flat);
    if (!target || !can_take_copy(target, isa)) return self.done(nullptr);
    target->first_element = self->first_element;
    target->next_element = self->next_element;
    return self.done(target);
}

} // namespace

// "new-instance" sends this.
extern "C" void *mesh2d_init_mesh()
{
    return init_mesh<MESH2D>();
}
ZL_METHOD(Mesh2d, "init-mesh", mesh2d_init_mesh, 0);

extern "C" void *mesh3d_init_mesh()
{
    return init_mesh<MESH3D>();
}
ZL_METHOD(Mesh3d, "init-mesh", mesh3d_init_mesh, 0);

// "softcopy" sends this.
extern "C" void *mesh2d_copy_mesh(MESH2D *target)
{
    return copy_mesh(target, Mesh2d);
}
ZL_METHOD(Mesh2d, "copy-mesh", mesh2d_copy_mesh, 0);

extern "C" void *mesh3d_copy_mesh(MESH3D *target)
{
    return copy_mesh(target, Mesh3d);
}
ZL_METHOD(Mesh3d, "copy-mesh", mesh3d_copy_mesh, 0);
