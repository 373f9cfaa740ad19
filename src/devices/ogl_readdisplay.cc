// Preparing the window of the OpenGL device for pictures larger than itself, and reading it back.
#include "devices/ogl.hh"

int g_ogl_readdisplay(GRAPHICDEVICE *, OGL_INFO *, void *)
{
    return 0; // no request is known
}
