// All projects are in use when their manager is freed, and with the next one. A manager takes its
// panels with it: nobody may remember them.
#include "all_classes/typical_objects.hh"
#include "menus/menu_desk.hh"
#include "printed.hh"
#include "system/sessions.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Session : public MenuDesk
{
public:
    void TestBody() override {}

    void use_projects()
    {
        for (PROJECT *project : all_projects()) send(project, "use", 0);
    }
    void show(const Typical &object)
    {
        g_batch_mode = 0;
        send(manager, "push-instance", object.get(), ' ');
        send(manager, "recalc-cross");
        send(manager, "pop-instance");
    }
};

} // namespace

TEST(NextManager, IsServedByTheSameProjects)
{
    const Typical mesh = typical_row(Mesh2d)->makers[0]();
    for (int round = 0; round < 2; round++) {
        Session session;
        printed(2, [&] { printed(1, [&] { session.use_projects(); }); });
        for (CLASS *isa : {Time_Curve, Adapt2d, Mesh3d, Surface})
            session.show(typical_row(isa)->makers[0]());
        session.show(mesh);
        send(mesh.get(), "set-fsel-modifier", FSEL_FUNCTION);
    }
}
