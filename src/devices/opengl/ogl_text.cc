// Texts of the OpenGL device, drawn with X fonts.
#include <cmath>
#include <cstdio>
#include <cstring>

#include "devices/images/readdisplay.hh"
#include "devices/opengl/ogl.hh"
#include "zolpa/math/matrices.h"

using namespace zl::ogl;

namespace
{

void free_font(const OGL_INFO &info, OGL_FONT &font)
{
    // The context of a lost window cannot be made current: the lists would be another device's.
    if (font.lists && !info.lost) glDeleteLists(font.lists, font.count);
    if (font.font) XFreeFont(info.display, font.font);
    font = {};
}

// Some implementations drop characters without ink, and with them the way that they take.
void keep_blanks(const OGL_FONT &slot, int first, int last)
{
    static const GLubyte nothing = 0;
    for (int c = first; c <= last; c++) {
        const XCharStruct &size =
            slot.font->per_char ? slot.font->per_char[c - first] : slot.font->max_bounds;
        bool has_ink = size.rbearing > size.lbearing && size.ascent + size.descent > 0;
        if (has_ink || !size.width) continue;
        glNewList(slot.lists + c, GL_COMPILE);
        glBitmap(1, 1, 0, 0, size.width, 0, &nothing);
        glEndList();
    }
}

void create_font(const OGL_INFO &info, OGL_FONT &slot, const char *name)
{
    if (slot.lists) return;
    slot.font = XLoadQueryFont(info.display, name);
    if (!slot.font) slot.font = XLoadQueryFont(info.display, "fixed");
    if (!slot.font) {
        fprintf(stderr, "GraphicOgl: no font found\n");
        return;
    }
    int first = int(slot.font->min_char_or_byte2), last = int(slot.font->max_char_or_byte2);
    slot.count = last + 1;
    slot.lists = glGenLists(slot.count);
    if (!slot.lists) {
        fprintf(stderr, "GraphicOgl: out of display lists\n");
        free_font(info, slot);
        return;
    }
    glXUseXFont(slot.font->fid, first, last - first + 1, int(slot.lists) + first);
    slot.name = name;
    keep_blanks(slot, first, last);
}

int slot_for(OGL_INFO &info, const char *name)
{
    for (int i = 0; i < number_of_fonts; i++)
        if (info.fonts[i].lists && info.fonts[i].name == name) return i;
    for (int i = 0; i < number_of_fonts; i++)
        if (!info.fonts[i].lists) return i;
    int oldest = info.font_to_recycle;
    info.font_to_recycle = (oldest + 1) % number_of_fonts;
    free_font(info, info.fonts[oldest]);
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

} // namespace

void zl::ogl::select_font(const char *name)
{
    OGL_INFO &info = *current_info_ogl;
    info.current_font = slot_for(info, name);
    create_font(info, info.fonts[info.current_font], name);
}

void zl::ogl::free_fonts(OGL_INFO &info)
{
    for (OGL_FONT &font : info.fonts) free_font(info, font);
}

int g_ogl_text(const VEC3 p, const char *text)
{
    if (!current_info_ogl || !text) return 0;
    const OGL_FONT &font = current_info_ogl->fonts[current_info_ogl->current_font];
    if (!font.lists) return 0;
    flush_draw();
    glPushAttrib(GL_TEXTURE_BIT | GL_LIST_BIT | GL_ENABLE_BIT);
    for (GLenum ability : {GL_LIGHTING, GL_FOG, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D})
        glDisable(ability);
    glListBase(font.lists);
    glColor3dv(current_info_ogl->text_color);
    glRasterPos3dv(p);
    if (zl::is_reading_back && !recording.any()) begin_outside(*current_info_ogl, p);
    glCallLists(GLsizei(strlen(text)), GL_UNSIGNED_BYTE, text);
    glPopAttrib();
    return 0;
}

int g_ogl_print_error(const VEC3 p)
{
    return g_ogl_text(p, "Error");
}
