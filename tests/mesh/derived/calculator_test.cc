// The calculator: the values and bounds of terms, its messages, and its place in the scenes.
#include "mesh/core/walk.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/reference_mesh.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Calculator : public testing::Test
{
protected:
    Calculator()
    {
        g_batch_mode = 1;
        square.add_function("w", 2,
                            [](const double *p, double, double *w) { std::copy_n(p, 2, w); });
        square.add_function("t", 1, [](const double *, double time, double *t) { *t = time; });
        square.add_scalar("u", [](const double *p) { return p[0] - 0.3; }, {.slope = 1});
        square.add_scalar("v", [](const double *p) { return 2 * p[1] - 1; }, {.slope = 2});
    }
    ~Calculator() override
    {
        if (dat) send(dat, "delete");
        EXPECT_EQ(count(Dat), 0);
    }

    // Answers what the user is told.
    std::string enter(const char *function, const char *set = "")
    {
        if (!dat) dat = dat_generate(square.mesh);
        strcpy(dat->function_string, function);
        strcpy(dat->set_string, set);
        std::string errors;
        return printed(1, [&] { errors = printed(2, [&] { send(dat, "evaluate-send"); }); }) +
               errors;
    }
    static GENMESH_FDATA *shown(const void *calculator, const char *slot = "default")
    {
        return slot_function(static_cast<const DAT *>(calculator)->object, slot);
    }
    template <class Action> static void for_each_element(const void *calculator, Action action)
    {
        for_each_leaf(reinterpret_cast<GENMESH2D *>(static_cast<const DAT *>(calculator)->object),
                      FILL_COORD, action);
    }

    ReferenceMesh square{{.cells = 4, .levels = 1}};
    DAT *dat = nullptr;
};

TEST_F(Calculator, TermsHaveTheirValuesAndLieWithinTheirBounds)
{
    const std::pair<const char *, double (*)(double, double)> cases[] = {
        {"1.5", [](double, double) { return 1.5; }},
        {"MULT(ADD(u,,1),SUB(v,x))", [](double u, double v) { return (u + 1) * (v - u - 0.3); }},
        {"DIV(u,v)", [](double u, double v) { return v ? u / v : 0; }},
        {"SQRT(MAX(u,SQR(v)))", [](double u, double v) { return sqrt(std::max(u, v * v)); }},
        {"LN(u)", [](double u, double) { return u > 0 ? log(u) : 0; }},
        {"LOG(EXP(ABS(v)))", [](double, double v) { return std::abs(v) * M_LOG10E; }},
        {"LINCOMB(u,v,-2,INV(ADD(v,3)))", [](double u, double v) { return u * v - 2 / (v + 3); }},
        {"OR(EQ(v,0),AND(GEQ(u,v),LEQ(u,0)))",
         [](double u, double v) { return std::max(v ? -1.0 : 1.0, std::min(u - v, -u)); }}};
    for (const auto &[term, exact] : cases) {
        EXPECT_EQ(enter(term), "");
        Evaluator function(shown(dat));
        for_each_element(dat, [&](HELEMENT2D *element) {
            const double *p = element->vertex[1], value = function.scalar_at_vertex(element, 1);
            EXPECT_NEAR(value, exact(p[0] - 0.3, 2 * p[1] - 1), 1e-12) << term;
            EXPECT_LE(function.bounds(element).min, value) << term;
            EXPECT_GE(function.bounds(element).max, value) << term;
        });
    }
}

TEST_F(Calculator, WrongTermsGetTheirMessageAndTheFirstFunctionIsShown)
{
    const std::pair<const char *, const char *> cases[] = {
        {"ADD(u,1e-3)", "1e-3\ndata function unknown"},
        {"ADD(u,v", "missing '(' or ')'"},
        {"ADD(u,v)w", "mismatch of '(' and ')'"},
        {"(u)", "empty argument"},
        {"ADD()", "empty argument"},
        {"()", "empty argument"},
        {"ABCDEFGHIJKLM(u)", "(max. 12 characters)"},
        {"ADD(1,2,3,4,5,6,7,8,9)", "(max. 8)"},
        {"MULT(w,2)", "\n2\ncommand argument with wrong\ndimension"},
        {"FOO(u)", "FOO\nunknown command"},
        {"SQR(u,v)", "wrong number of arguments"},
        {"UDEF(g)", "undefine g\nno user defined functions"},
        {"DEF(f,SQR(f))", "substitute f"}};
    for (const auto &[term, message] : cases) {
        const std::string said = enter(term);
        EXPECT_NE(said.find(message), std::string::npos) << said;
        EXPECT_STREQ(shown(dat)->name, "v");
    }
}

TEST_F(Calculator, NamesAreReplacedAndSetsChooseElements)
{
    enter("DEF(f,SQR(u))");
    enter("ADD(f,f)", "GEQ(y,0.99)");
    EXPECT_STREQ(shown(dat)->name, "ADD(SQR(u),SQR(u))");
    EXPECT_STREQ(square.mesh->f_data->name, "v") << "the client's mesh stays as it is";
    for_each_element(dat, [&](HELEMENT2D *element) {
        EXPECT_EQ(g_dat_check_draw_element2d(shown(dat, "DAT set"), element),
                  element->vertex[0][1] == 1 ? DRAW_ALL : DRAW_NONE);
    });
    enter("u", "u");
    send(dat, "clear-send");
    EXPECT_STREQ(shown(dat)->name, "v");
    EXPECT_EQ(shown(dat, "DAT set"), nullptr);
}

TEST_F(Calculator, FollowsTheTimeOfItsSceneAndLeavesItAsItWas)
{
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");
    send(scene, "set-dynamic", square.mesh);
    scene->object = send(square.mesh, "get-object", nullptr, 0.0);
    ASSERT_TRUE(send(scene, "expand-to-dat-send"));
    strcpy(reinterpret_cast<DAT *>(scene->object)->function_string, "SQR(t)");
    send(scene->object, "evaluate-send");

    scene->object = send(scene->dynamic, "get-object", scene->object, 3.0);
    Evaluator function(shown(scene->object));
    for_each_element(scene->object, [&](HELEMENT2D *element) {
        EXPECT_EQ(function.scalar_at_vertex(element, 0), 9);
    });

    send(scene, "remove-dat-send");
    EXPECT_EQ(static_cast<void *>(scene->dynamic), square.mesh);
    EXPECT_EQ(scene->object->isa, square.mesh->isa);
    send(scene, "delete");
}

} // namespace
