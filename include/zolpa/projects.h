/* Projects: tools that are added to a running program. */
#ifndef ZOLPA_PROJECTS_H
#define ZOLPA_PROJECTS_H

#include "zolpa/projects/help.h"
#include "zolpa/projects/inode_editor.h"
#include "zolpa/projects/module.h"
#include "zolpa/projects/opengl_tools.h"
#include "zolpa/projects/project.h"
#include "zolpa/projects/video.h"

#endif
