// What the files of the field lines share.
#pragma once

#include "zolpa/flow/fieldlines.h"
#include "zolpa/mesh/genmesh.h"
#include "zolpa/scene/scene.h"

namespace zl::flow
{

// Fills the line, as far as it has room, from the position in g_magnet_line_info on. False, with
// the line as it was, when that lies outside the mesh.
bool compute_fieldline_mesh2d(GENMESH2D *mesh, FIELDLINE *line);

} // namespace zl::flow

// The project adds these to more than one class.
extern "C" {
void *mesh2d_magnet_line(SCENE *scene);
void *mesh2d_magnet_draw(SCENE *scene);
void *scene_magnet_line_send();
void *scene_magnet_disp();
}
