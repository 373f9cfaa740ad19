// The finished picture of an OpenGL device, saved and drawn back: what stands still behind a moving
// object need not be drawn again.
#include <algorithm>
#include <cstring>
#include <vector>

#include "devices/opengl/ogl.hh"
#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::ogl;

namespace
{

enum { save, restore, discard };

// An entry of the device's list of states.
struct SavedImage {
    int window_width, window_height;
    int width, height; // at most what a texture can hold
    std::vector<unsigned char> pixels;
    int texture = -1;
};

// Textures can be used in texture mode alone: this switches the device there and back.
class TextureMode
{
public:
    explicit TextureMode(GRAPHICDEVICE *dev)
        : dev(dev), mode(dev->grid_patch), limit(dev->global_grid_patch)
    {
        if (limit != G_TEXTURE) send(dev, "set-glbl-gr-ptch", G_TEXTURE);
        send(dev, "set-grid-patch", G_TEXTURE);
    }
    ~TextureMode()
    {
        if (limit != G_TEXTURE) send(dev, "set-glbl-gr-ptch", limit);
        send(dev, "set-grid-patch", mode);
    }
    TextureMode(const TextureMode &) = delete;
    TextureMode &operator=(const TextureMode &) = delete;

private:
    GRAPHICDEVICE *dev;
    int mode, limit;
};

void shrink(SavedImage &image, int max_size)
{
    double x_step = std::max(double(image.width) / max_size, 1.0);
    double y_step = std::max(double(image.height) / max_size, 1.0);
    if (x_step == 1 && y_step == 1) return;
    int width = int(image.width / x_step), height = int(image.height / y_step);
    unsigned char *target = image.pixels.data();
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++, target += 4)
            memcpy(target,
                   &image.pixels[4 * (size_t(y * y_step) * image.width + size_t(x * x_step))], 4);
    image.width = width;
    image.height = height;
}

void save_image(GRAPHICDEVICE *dev, const OGL_INFO &info)
{
    auto *image = new SavedImage{info.width, info.height, info.width, info.height, {}, -1};
    image->pixels.resize(4 * size_t(info.width) * info.height);
    int read_buffer, max_size;
    glGetIntegerv(GL_READ_BUFFER, &read_buffer);
    glReadBuffer(info.buffer_mode & double_buffered ? GL_BACK : GL_FRONT);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, info.width, info.height, GL_RGBA, GL_UNSIGNED_BYTE, image->pixels.data());
    glReadBuffer(read_buffer);
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &max_size);
    shrink(*image, max_size);
    TextureMode texture_mode(dev);
    image->texture =
        dev->add_texture(2, image->width, image->height, 1, 0, 4, G_RGBA, G_TEXTURE_UNSIGNED_CHAR,
                         nullptr, TEXTURE_KEEPS_DATA, image->pixels.data());
    g_list_add_tail(dev->state, image);
}

void discard_image(GRAPHICDEVICE *dev, SavedImage *image)
{
    // OpenGL holds nothing of this texture, and the device need not be the standard one any more.
    g_texture_remove_handle(image->texture, nullptr);
    g_list_rem_tail(dev->state);
    delete image;
}

void draw_image(GRAPHICDEVICE *dev, const SavedImage &image, const double *rect)
{
    static const double whole[] = {-1, -1, 1, 1};
    if (!rect) rect = whole;
    TextureMode texture_mode(dev);
    if (!dev->begin_texture(image.texture))
        dev->set_texture_data(image.texture, image.pixels.data());
    const int corners[4][2] = {{0, 3}, {0, 1}, {2, 1}, {2, 3}};
    dev->begin_patch();
    for (auto &corner : corners) {
        VEC3 p = {rect[corner[0]], rect[corner[1]], 0};
        VEC3 coordinate = {(p[0] + 1) / 2, (p[1] + 1) / 2, 0};
        dev->texture_coord(coordinate);
        dev->patch_vertex(p);
    }
    dev->end_patch();
    dev->end_texture();
}

void restore_image(GRAPHICDEVICE *dev, OGL_INFO &info, const SavedImage &image, const double *rect)
{
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT);
    glDrawBuffer(info.buffer_mode & double_buffered ? GL_BACK : GL_FRONT);
    // What is drawn over the picture is always in front of it.
    for (GLenum ability : {GL_BLEND, GL_DEPTH_TEST, GL_FOG, GL_COLOR_LOGIC_OP}) glDisable(ability);
    for (int i = 0; i < info.number_of_clipplanes; i++) glDisable(GL_CLIP_PLANE0 + i);
    int light_model = light_model_switch;
    light_model_switch = 0;
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();

    draw_image(dev, image, rect);

    send_matrices(info);
    light_model_switch = light_model;
    glPopAttrib();
    forget_sent_state();
}

} // namespace

/// Saves the finished picture (0), draws the one saved last back (1), or discards it (2). `rect` is
/// the part that is drawn: x0, y0, x1, y1 from -1 to 1, or NULL for all. Answers NULL when there is
/// no picture, or when the window has another size since: then it is discarded.
extern "C" void *graphicogl_output_state(int mode, double *rect)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!self->state || !self->dev_info) return self.done(nullptr);
    auto &info = *static_cast<OGL_INFO *>(self->dev_info);
    flush_draw();
    auto *image = static_cast<SavedImage *>(g_list_last(self->state));
    switch (mode) {
    case save:
        if (info.lost) return self.done(nullptr);
        save_image(self, info);
        break;
    case restore:
        if (!image) return self.done(nullptr);
        if (info.lost || image->window_width != info.width || image->window_height != info.height) {
            discard_image(self, image);
            return self.done(nullptr);
        }
        restore_image(self, info, *image, rect);
        break;
    case discard:
        if (!image) return self.done(nullptr);
        discard_image(self, image);
        break;
    }
    return self.done();
}
ZL_METHOD(GraphicOgl, "output-state", graphicogl_output_state, 0);
