// Texts of the OpenGL device, drawn with X fonts.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "devices/images/readdisplay.hh"
#include "devices/opengl/ogl.hh"
#include "zolpa/math/matrices.h"

using namespace zl::ogl;

namespace
{

const XCharStruct &size_of(const XFontStruct &font, int character)
{
    return font.per_char ? font.per_char[character - int(font.min_char_or_byte2)] : font.max_bounds;
}

bool has_ink(const XCharStruct &size)
{
    return size.rbearing > size.lbearing && size.ascent + size.descent > 0;
}

// All characters, drawn by the X server into cells of the same size.
struct Sheet {
    Sheet(const OGL_INFO &info, const XFontStruct &font);
    ~Sheet()
    {
        if (image) XDestroyImage(image);
    }
    Sheet(const Sheet &) = delete;
    Sheet &operator=(const Sheet &) = delete;

    int left(int character) const { return character % columns * cell_width; }
    int top(int character) const { return character / columns * cell_height; }

    static constexpr int columns = 16, rows = 16;
    const int cell_width, cell_height;
    XImage *image; // NULL when the server has no room for it
};

Sheet::Sheet(const OGL_INFO &info, const XFontStruct &font)
    : cell_width(std::max(font.max_bounds.rbearing - font.min_bounds.lbearing, 1)),
      cell_height(std::max(font.max_bounds.ascent + font.max_bounds.descent, 1))
{
    Display *display = info.display;
    const unsigned width = columns * cell_width, height = rows * cell_height;
    const Pixmap pixmap = XCreatePixmap(display, info.parent, width, height, 1);
    XGCValues values = {};
    values.font = font.fid;
    const GC context = XCreateGC(display, pixmap, GCForeground | GCFont, &values);
    XFillRectangle(display, pixmap, context, 0, 0, width, height);
    XSetForeground(display, context, 1);
    for (int c = int(font.min_char_or_byte2); c <= int(font.max_char_or_byte2); c++) {
        const XCharStruct &size = size_of(font, c);
        const char character = char(c);
        if (has_ink(size))
            XDrawString(display, pixmap, context, left(c) - size.lbearing, top(c) + size.ascent,
                        &character, 1);
    }
    image = XGetImage(display, pixmap, 0, 0, width, height, 1, XYPixmap);
    XFreeGC(display, context);
    XFreePixmap(display, pixmap);
}

// Letters stand on the row of pixels that the pen is in.
void add_character(OGL_FONT &font, const Sheet &sheet, int character, const XCharStruct &size)
{
    const int width = has_ink(size) ? size.rbearing - size.lbearing : 0;
    const int height = has_ink(size) ? size.ascent + size.descent : 0;
    font.characters.push_back(
        {width, height, size.lbearing, size.descent - 1, size.width, font.bits.size()});
    for (int y = height - 1; y >= 0; y--)
        for (int x = 0; x < width; x++) {
            if (x % 8 == 0) font.bits.push_back(0);
            if (XGetPixel(sheet.image, sheet.left(character) + x, sheet.top(character) + y))
                font.bits.back() |= 0x80 >> x % 8;
        }
}

void create_font(const OGL_INFO &info, OGL_FONT &slot, const char *name)
{
    if (!slot.characters.empty()) return;
    XFontStruct *font = XLoadQueryFont(info.display, name);
    if (!font) font = XLoadQueryFont(info.display, "fixed");
    if (!font) {
        fprintf(stderr, "GraphicOgl: no font found\n");
        return;
    }
    if (const Sheet sheet(info, *font); sheet.image) {
        slot.name = name;
        slot.first = int(font->min_char_or_byte2);
        for (int c = slot.first; c <= int(font->max_char_or_byte2); c++)
            add_character(slot, sheet, c, size_of(*font, c));
    }
    XFreeFont(info.display, font);
}

int slot_for(OGL_INFO &info, const char *name)
{
    for (int i = 0; i < number_of_fonts; i++)
        if (!info.fonts[i].characters.empty() && info.fonts[i].name == name) return i;
    for (int i = 0; i < number_of_fonts; i++)
        if (info.fonts[i].characters.empty()) return i;
    int oldest = info.font_to_recycle;
    info.font_to_recycle = (oldest + 1) % number_of_fonts;
    info.fonts[oldest] = {};
    return oldest;
}

// OpenGL leaves out a text that begins beside the window. This one begins in its middle, and
// is moved from there.
void begin_outside(const OGL_INFO &info, const VEC3 p)
{
    MATRIX44 combined;
    VEC3 place;
    g_ogl_transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
    const double *last = combined[3];
    if (!(last[0] * p[0] + last[1] * p[1] + last[2] * p[2] + last[3] > 0)) return;
    g_matrix44_proj_vec3(place, combined, p);
    if (std::abs(place[0]) <= 1 && std::abs(place[1]) <= 1) return;
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glRasterPos3d(0, 0, -place[2]);
    glBitmap(0, 0, 0, 0, float(place[0] * info.width / 2), float(place[1] * info.height / 2),
             nullptr);
    send_matrices(info);
}

void draw_characters(const OGL_FONT &font, const char *text)
{
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    for (; *text; text++) {
        const size_t index = size_t(static_cast<unsigned char>(*text)) - font.first;
        if (index >= font.characters.size()) continue;
        const OGL_FONT::Character &drawn = font.characters[index];
        glBitmap(drawn.width, drawn.height, float(-drawn.left), float(drawn.below),
                 float(drawn.advance), 0, font.bits.data() + drawn.rows);
    }
}

} // namespace

void zl::ogl::select_font(const char *name)
{
    OGL_INFO &info = *current_info_ogl;
    info.current_font = slot_for(info, name);
    create_font(info, info.fonts[info.current_font], name);
}

int g_ogl_text(const VEC3 p, const char *text)
{
    if (!current_info_ogl || !text) return 0;
    const OGL_FONT &font = current_info_ogl->fonts[current_info_ogl->current_font];
    if (font.characters.empty()) return 0;
    flush_draw();
    glPushAttrib(GL_TEXTURE_BIT | GL_ENABLE_BIT);
    for (GLenum ability : {GL_LIGHTING, GL_FOG, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D})
        glDisable(ability);
    glColor3dv(current_info_ogl->text_color);
    glRasterPos3dv(p);
    if (zl::is_reading_back && !recording.any()) begin_outside(*current_info_ogl, p);
    draw_characters(font, text);
    glPopAttrib();
    return 0;
}

int g_ogl_print_error(const VEC3 p)
{
    return g_ogl_text(p, "Error");
}
