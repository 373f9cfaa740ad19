// The state of a graphic device as a binary record, which old status files hold.
#include <algorithm>

#include "devices/common/device_state.hh"
#include "kernel/files/binary_record.hh"
#include "kernel/objects/class.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

struct Writer {
    const TEXTDEVICE *file;
    bool whole(int &number) const { return file->write_int(number); }
    bool reals(void *numbers, long count) const
    {
        return file->write_bytes(count * long(sizeof(double)), numbers);
    }
};

struct Reader {
    const TEXTDEVICE *file;
    int version;
    bool whole(int &number) const { return file->read_int(&number); }
    bool reals(void *numbers, long count) const
    {
        std::vector<double> values;
        if (!read_reals(file, version, values, count)) return false;
        std::ranges::copy(values, static_cast<double *>(numbers));
        return true;
    }
};

// All that follows the name.
template <class Coder> bool code_fields(const Coder &code, StoredStatus &status, int &is_grid)
{
    DEPTHCUE_TYPE &cue = status.depth_cue;
    bool coded = code.reals(status.background, 3) && code.reals(status.line_color, 3) &&
                 code.whole(status.line_width) && code.whole(status.antialias) &&
                 code.whole(cue.type) && code.reals(&cue.near_bound, 1) &&
                 code.reals(&cue.far_bound, 1) && code.reals(&cue.minimum, 1) &&
                 code.reals(&status.surface, 14) && code.reals(status.text_color, 3) &&
                 code.reals(status.model, 16) && code.reals(status.view, 16) &&
                 code.reals(status.projection, 16) && code.whole(is_grid) &&
                 code.whole(status.light_count) && status.light_count >= 0 &&
                 status.light_count <= MAX_NUMBER_OF_LIGHTS;
    for (int i = 0; coded && i < status.light_count; i++) {
        LIGHTSOURCE_DEV &light = status.lights[i];
        coded = code.whole(light.type) && code.whole(light.on) && code.reals(light.color, 3) &&
                code.reals(light.position, 3) && code.reals(light.direction, 3) &&
                code.reals(&light.spot_cutoff, 1);
    }
    return coded && code.whole(status.light_model);
}

// Once the user's view was kept in the model matrix.
void offer_to_convert(StoredStatus &status)
{
    auto same_row = [](const VEC4 &a, const VEC4 &b) { return std::ranges::equal(a, b); };
    if (std::ranges::equal(status.model, ident_matrix44, same_row)) return;
    if (g_msgbox(nullptr, "Matrix handling has changed:\nmodel matrix found - convert to view?",
                 mbfYes | mbfNo) != mbfYes)
        return g_infobox(nullptr, "You should consider converting\nthis file - otherwise the "
                                  "trans-\nformations might behave strange.");
    MATRIX44 product;
    g_matrix44_mult(product, status.view, status.model);
    g_matrix44_assign(product, status.view);
    g_matrix44_set_identity(status.model);
    g_infobox(nullptr, "You should save the status now\nto make the changes permanent.");
}

} // namespace

/// Writes colours, material, matrices and lights to the standard text device.
extern "C" void *graphicdevice_write()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file) return self.done(nullptr);
    const StandardDevice standard(self);
    if (self->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr) > MAX_NUMBER_OF_LIGHTS)
        return self.fail("write_graphicdevice : too many lightsources");
    StoredStatus status(self);
    int position, is_grid = self->grid_patch == G_GRID;
    g_make_header(self, "GraphicDevice", file, &position);
    const bool written = code_fields(Writer{file}, status, is_grid);
    g_make_bottom(file, position);
    return written ? self.done() : self.fail("write : can't write GraphicDevice");
}
ZL_METHOD(GraphicDevice, "write", graphicdevice_write, METHOD_UPDATES);

/// Takes over the next record of "write" on the standard text device; the class makes a new device
/// for it. Returns NULL, and changes nothing, when the record is incomplete.
extern "C" void *graphicdevice_read()
{
    ZL_RECEIVER(GRAPHICDEVICE, on_both);
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    const int version = file ? g_position("GraphicDevice", file) : 0;
    if (!version) return self.fail("read : can't find GraphicDevice instance");
    char name[TEXTDEVICE_STRING_SIZE];
    StoredStatus status;
    int is_grid = 0;
    if (!file->read_string(name) || !code_fields(Reader{file, version}, status, is_grid))
        return self.fail("read : can't read enough data for GraphicDevice");
    offer_to_convert(status);
    GRAPHICDEVICE *device = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    if (!device) return self.done(nullptr);
    status.global_grid_patch = device->global_grid_patch;
    status.grid_patch = is_grid ? G_GRID : G_PATCH;
    const StandardDevice standard(device);
    status.set_on(device);
    return self.done(device);
}
ZL_METHOD(GraphicDevice, "read", graphicdevice_read, changes);
