// The project "build": surfaces from corners and boundary curves.
#include "projects/project.hh"

ZL_PROJECT("build", project_build_setup, offered)
{
    project.version(3, 4);
}
