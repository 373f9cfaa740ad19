// How the user puts a Dat between a scene and its mesh, and takes it out again. A time scene gets a
// second one in front of its source, which gives the first its mesh at every time.
#include "kernel/objects/class.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/upcast.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "mesh/derived/dat.hh"
#include "zolpa/scene.h"

using namespace zl;

namespace
{

std::nullptr_t complain(const char *message, const char *expression, Place at = Place::here())
{
    g_errorbox(message, at.file, at.line, expression);
    return nullptr;
}

void show_change()
{
    if (!standard_manager) return;
    send(standard_manager, "recalc-cross");
    send(standard_manager, "set-graphic-redraw", 1);
}

// The place holds the only reference to the Dat.
DAT *wrap(INSTANCE *&place)
{
    DAT *dat = dat_generate(place);
    if (!dat) return complain("DAT setup successless", "0");
    refer(place, as_instance(dat));
    send(dat, "delete");
    return dat;
}

void unwrap(INSTANCE *&place)
{
    refer(place, reinterpret_cast<INSTANCE *>(reinterpret_cast<DAT *>(place)->basis_object));
}

void open(DAT *dat)
{
    show_change();
    send(dat, "use-send");
    send(dat, "evaluate-send");
}

} // namespace

/// Puts a calculator in front of the scene's call-back mesh, and opens its panel.
extern "C" void *scene_expand_to_dat_send()
{
    ZL_RECEIVER(SCENE);
    if (!self->object)
        return self.done(complain("scene without object, can't expand to dat", "self->object"));
    DAT *dat = wrap(self->object);
    if (dat) open(dat);
    return self.done_if(dat);
}
ZL_METHOD(Scene, "expand-to-dat-send", scene_expand_to_dat_send, changes);

/// Takes the calculator away; the scene shows its mesh again.
extern "C" void *scene_remove_dat_send()
{
    ZL_RECEIVER(SCENE);
    if (!self->object) {
        complain("scene without object, nothing removed", "self->object");
    } else if (!g_has_superclass(self->object, Dat)) {
        complain("scene without DAT, nothing removed",
                 "g_has_superclass((INSTANCE *)self->object, Dat)");
    } else {
        unwrap(self->object);
        show_change();
    }
    return self.done();
}
ZL_METHOD(Scene, "remove-dat-send", scene_remove_dat_send, changes);

/// Puts a calculator in front of the scene's time-dependent mesh, and opens its panel. The terms
/// are evaluated anew at every time.
extern "C" void *timescene_expand_to_dat_send()
{
    ZL_RECEIVER(TIMESCENE);
    if (!self->object)
        return self.done(complain("timescene without object, can't expand to dat", "self->object"));
    if (!self->dynamic)
        return self.done(
            complain("timescene without dynamic, can't expand to dat", "self->dynamic"));
    DAT *dat = wrap(self->object);
    if (!dat) return self.done(nullptr);
    DAT *source = send(Dat, "new-instance", format("C:%.10s", dat->name).c_str());
    source->type = source->basis_type = dat->type;
    source->basis_object = reinterpret_cast<GENMESH *>(self->dynamic);
    self->dynamic = as_instance(source);
    open(dat);
    return self.done();
}
ZL_METHOD(TimeScene, "expand-to-dat-send", timescene_expand_to_dat_send, changes);

/// Takes the calculator away; the scene shows its mesh again.
extern "C" void *timescene_remove_dat_send()
{
    ZL_RECEIVER(TIMESCENE);
    if (!self->object) {
        complain("timescene without object, nothing removed", "self->object");
    } else if (!self->dynamic) {
        complain("timescene without dynamic, nothing removed", "self->dynamic");
    } else if (!g_has_superclass(self->object, Dat)) {
        complain("timescene without DAT, nothing removed",
                 "g_has_superclass((INSTANCE *)self->object, Dat)");
    } else if (!g_has_superclass(self->dynamic, Dat)) {
        complain("timescene without dynamic DAT, nothing removed",
                 "g_has_superclass((INSTANCE *)self->dynamic, Dat)");
    } else {
        unwrap(self->object);
        unwrap(self->dynamic);
        show_change();
    }
    return self.done();
}
ZL_METHOD(TimeScene, "remove-dat-send", timescene_remove_dat_send, changes);
