/* Scenes, which bring objects into the picture, and objects that change with time. */
#ifndef ZOLPA_SCENE_H
#define ZOLPA_SCENE_H

#include "zolpa/scene/camera.h"
#include "zolpa/scene/clock.h"
#include "zolpa/scene/coordsys.h"
#include "zolpa/scene/scene.h"
#include "zolpa/scene/task_files.h"
#include "zolpa/scene/time_object.h"
#include "zolpa/scene/time_series.h"
#include "zolpa/scene/tools.h"
#include "zolpa/scene/tracks.h"

#endif
