// The project "dual": minimal surfaces and their conjugates.
#include "projects/project.hh"

ZL_PROJECT("dual", project_dual_setup, offered)
{
    project.version(2, 1, "Mar 8, 1996");
}
