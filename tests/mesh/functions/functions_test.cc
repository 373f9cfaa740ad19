// The functions of a mesh: their list, the slots that choose among them, the modifiers, and what
// copies and files keep of them.
#include <filesystem>
#include <gtest/gtest.h>
#include <set>

#include "kernel/objects/class.hh"
#include "mesh/core/walk.hh"
#include "mesh/functions/evaluator.hh"
#include "mesh/functions/selector.hh"
#include "mesh/reference_mesh.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa/kernel/rcdev.h"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;
using namespace zl::test;

namespace
{

using Values = std::vector<double>;

std::string names_of(GENMESH *mesh)
{
    std::string names;
    for (FUNCTION_ENTRY *entry : function_list(mesh))
        names += std::string(entry->fdata->name) + " ";
    return names;
}

// Slots as "name=function", with a star for the current one.
std::string slots_of(GENMESH *mesh)
{
    std::string text;
    for (FSEL_SLOT *slot : entries<FSEL_SLOT>(mesh->slots))
        text += std::string(slot == current_slot(mesh) ? "*" : "") + slot->slot_name + "=" +
                (slot->function_name ? slot->function_name : "") + " ";
    return text;
}

char *formula_of(GENMESH *mesh)
{
    return static_cast<FM_T_FUN_DATA *>(current_slot(mesh)->modifier.modifier_data)->formula;
}

class Functions : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        g_batch_mode = 1;
        send(send(ResourceDev, "get-stddev"), "append-string", "test",
             R"(GenMesh = {
                    multi_scalar = { name = "wind"; component = "east"; component = "north"; }
                    multi_scalar = { name = "u"; component = "east"; }
                })");
    }

    GENMESH_FDATA *add(const char *name, Values value, FunctionOptions options = {})
    {
        const auto field = [=](const double *, double, double *out) {
            std::ranges::copy(value, out);
        };
        return square.add_function(name, value.size(), field, options);
    }
    GENMESH_FDATA *shown() { return slot_function(mesh, "default"); }
    void modify(int type) { set_slot_type(mesh, &current_slot(mesh)->modifier, type); }

    // At the vertex (2, 2), and the same at its local coordinates.
    void expect_value(const Values &expected)
    {
        ASSERT_TRUE(shown());
        Evaluator function(shown());
        ASSERT_EQ(function.dimension(), int(expected.size()));
        for (size_t i = 0; i < expected.size(); i++) {
            EXPECT_NEAR(function.at_vertex(element, 2)[i], expected[i], 1e-13);
            EXPECT_NEAR(function.at(element, element->descr->coord[2])[i], expected[i], 1e-13);
        }
    }
    Values bounds()
    {
        const auto [min, max] = Evaluator(shown()).bounds(element);
        return {min, max};
    }

    ReferenceMesh square{{.shape = quadrilaterals, .cells = 1, .low = 1, .high = 2, .hp = true}};
    GENMESH *mesh = square.mesh;
    OwnedElement<HELEMENT2D> element{square.mesh2d()->first_macro(square.mesh2d(), 0)};
};

TEST_F(Functions, TheListHasTheClientsThenTheCoordinates)
{
    EXPECT_STREQ(shown()->name, "zero");
    add("a", {1});
    add("b", {2});
    add("c", {3})->f = nullptr;
    EXPECT_EQ(names_of(mesh), "b a zero x y X ");
    EXPECT_FALSE(send(mesh, "remove-function", "x"));
    EXPECT_TRUE(send(mesh, "remove-function", "b"));
    EXPECT_EQ(names_of(mesh), "a zero x y X ");
    EXPECT_EQ(mesh->f_data->next->last, mesh->f_data);
    EXPECT_EQ(names_of(ReferenceMesh({.shape = prisms}).mesh), "zero x y z X ");

    send(mesh, "select-function", "default", "X");
    EXPECT_EQ(bounds(), (Values{sqrt(2), sqrt(8)}));
    expect_value({2, 2});
    send(mesh, "select-function", "default", "a");
    EXPECT_EQ(bounds(), (Values{-1e37, 1e37}));

    mesh->f_data->next->next = mesh->f_data;
    mesh->function_list_flags = 0;
    EXPECT_NE(printed(2, [&] { names_of(mesh); }).find("circular f_data"), std::string::npos);
    EXPECT_EQ(names_of(mesh), "a zero x y X ");
}

TEST_F(Functions, SlotsAreAskedInOrder)
{
    add("a", {1});
    const auto chosen = [&] { return slot_function(mesh, "scalar", "vector", "default")->name; };
    EXPECT_STREQ(chosen(), "a");
    EXPECT_EQ(slots_of(mesh), "*default=a scalar= ");
    for (auto [selected, expected] :
         {std::pair("y", "y"), {"none", "X"}, {"missing", "X"}, {nullptr, "X"}}) {
        send(mesh, "select-function", "vector", "X");
        send(mesh, "select-function", "scalar", selected);
        EXPECT_STREQ(chosen(), expected);
    }
    EXPECT_EQ(reported([&] { send(mesh, "select-function", nullptr, "a"); }),
              "mesh_select_function: cannot select function for NULL slot");
}

TEST_F(Functions, ResourcesAssembleVectorsFromScalars)
{
    add("u", {0});
    EXPECT_EQ(names_of(mesh), "u zero x y X ");
    add("east", {3}, {.degree = 2})->get_bounds = [](void *, double *min, double *max, void *) {
        *min = -2, *max = 1;
    };
    EXPECT_EQ(names_of(mesh), "east u zero x y X wind ");
    send(mesh, "select-function", "default", "wind");
    expect_value({3, 0});
    add("north", {4}, {.continuous = false})->get_bounds = [](void *, double *min, double *max,
                                                              void *) { *min = 3, *max = 4; };
    send(mesh, "select-function", "default", "wind");
    expect_value({3, 4});
    EXPECT_EQ(bounds(), (Values{3, sqrt(20)}));
    EXPECT_EQ(Evaluator(shown()).degree(element), 2);
    EXPECT_FALSE(shown()->continuous_data);
    send(mesh, "remove-function", "east");
    expect_value({0, 4});
}

TEST_F(Functions, LogScalingKeepsSignAndDirection)
{
    add("s", {-3}, {.degree = 3, .slope = 0, .curvature = 0});
    modify(FSEL_LOG);
    EXPECT_STREQ(shown()->name, "log scaled s");
    expect_value({-log(4)});
    EXPECT_EQ(bounds(), Values(2, -log(4)));
    EXPECT_EQ(Evaluator(shown()).degree(element), 3);
    EXPECT_EQ(shown()->get_element_estimate(element, nullptr), GENMESH_UNBOUNDED)
        << "the estimates are those of the unscaled function";
    add("v", {3, 4});
    expect_value({0.6 * log(6), 0.8 * log(6)});
    add(std::string(300, 'n').c_str(), {0, 0});
    expect_value({0, 0});
}

TEST_F(Functions, FormulasNameTimeComponentsAndOtherFunctions)
{
    add("many", Values(100, 1));
    for (const char *name : {"2", "f", "E", "log", "u2"}) add(name, {double(name[0])});
    add("u1", {3, 4});
    modify(FSEL_FUNCTION);
    EXPECT_STREQ(shown()->name, "F(u1)");
    g_maintime = 0.5;
    const std::pair<const char *, double> lengths[] = {{"log(1.+abs(f))", log(6)},
                                                       {"t*F1", 2},
                                                       {"u+x", 7},
                                                       {"ua", 'u'},
                                                       {"loga", 'l'},
                                                       {"E", 'E'},
                                                       {"fa", 'f'},
                                                       {"a", '2'},
                                                       {"many", 10}};
    for (auto [formula, length] : lengths) {
        SCOPED_TRACE(strcpy(formula_of(mesh), formula));
        expect_value({0.6 * length, 0.8 * length});
    }
    send(mesh, "remove-function", "many");
    expect_value({0, 0});

    add("cellwise", {1}, {.degree = 0, .continuous = false});
    modify(FSEL_FUNCTION); // it knows the new function
    for (auto [formula, degree] : {std::pair("0*f", 0), {"0*f+x", 1}}) {
        strcpy(formula_of(mesh), formula);
        EXPECT_EQ(Evaluator(shown()).degree(element), degree);
        EXPECT_FALSE(shown()->continuous_data);
    }
    send(mesh, "select-function", "default", "x");
    EXPECT_TRUE(shown()->continuous_data);
    strcpy(formula_of(mesh), "f*cellwi");
    EXPECT_FALSE(shown()->continuous_data);

    strcpy(formula_of(mesh), "f+");
    send(mesh, "select-function", "other", "x");
    const auto ask = [&] { EXPECT_FALSE(slot_function(mesh, "default", "other")); };
    EXPECT_NE(printed(2, ask), "");
    EXPECT_EQ(printed(2, ask), "");
}

TEST_F(Functions, HundredsOfLikeNamesGetDifferentSymbols)
{
    for (int i = 0; i < 200; i++) add(("pressure" + std::to_string(i)).c_str(), {1});
    modify(FSEL_FUNCTION);
    expect_value({log(2)});
    const FSEL_MODIFIER &modifier = current_slot(mesh)->modifier;
    std::set<std::string> symbols;
    for (int i = 0; i < modifier.number_of_symbols; i++) symbols.insert(modifier.symbols[i].symbol);
    EXPECT_EQ(symbols.size(), 204u);
}

TEST_F(Functions, TheStateAtATimeKeepsTheChoicesOfItsTarget)
{
    square.add_function("clock", 1, [](const double *, double time, double *out) { *out = time; });
    mesh->access_capability = 3;
    send(mesh, "set-access-mode", MESH_ACCESS_BOUNDARY);
    GENMESH2D *state = send(mesh, "get-object", nullptr, 2.0);
    send(state, "select-function", "probe", "y");
    set_slot_type(as_genmesh(state), &current_slot(as_genmesh(state))->modifier, FSEL_LOG);
    state->threshold = 0.25;
    EXPECT_EQ(send(mesh, "get-object", state, 7.0), state);
    EXPECT_STREQ(slot_function(state, "probe")->name, "log scaled y");
    EXPECT_EQ(slots_of(as_genmesh(state)), "default=clock *probe=y ");
    EXPECT_EQ(std::pair(state->threshold, state->access_mode), std::pair(0.25, 2));
    double min = 9, max = 0;
    send(state, "get-min-max", &min, &max);
    EXPECT_EQ(min + max, 14);
    EXPECT_NE(reported([&] { send(state, "set-access-mode", 4); }), "");
    send(state, "delete");

    ReferenceMesh cube({.shape = prisms});
    EXPECT_NE(reported([&] { EXPECT_FALSE(send(mesh, "softcopy", cube.mesh)); }), "");
}

// At each time a scene copies into the same mesh, and many clients add all functions then.
TEST_F(Functions, ACopyThatIsFilledAgainHasEachFunctionOnce)
{
    static int copies;
    static const auto add_heat = [](void *mesh, double scale) {
        F_HDATA2D heat = {};
        heat.name = const_cast<char *>("heat");
        heat.dimension_of_value = 1;
        heat.function_data = reinterpret_cast<void *>(intptr_t(scale));
        heat.f = [](HELEMENT2D *, int, double *, double *value, void *data) {
            *value = double(reinterpret_cast<intptr_t>(data));
        };
        send(mesh, "add-function", &heat);
    };
    CLASS *Plate = send(HMesh2d, "new-class", "Melting", sizeof(HMESH2D));
    add_method(
        Plate, "init-data", +[] {
            Self<GENMESH> self(on_instance);
            F_HDATA2D fixed = {};
            fixed.name = const_cast<char *>("fixed");
            fixed.f = [](HELEMENT2D *, int, double *, double *, void *) {};
            return self.done(send(self, "add-function", &fixed));
        });
    add_method(
        Plate, "copy-data", +[](GENMESH *copy) {
            Self<GENMESH> self(on_instance);
            add_heat(copy, ++copies);
            return self.done();
        });
    GENMESH2D *plate = send(Plate, "new-instance", "plate");
    GENMESH2D *state = send(plate, "get-object", nullptr, 0.0);
    send(state, "select-function", "default", "heat");
    set_slot_type(as_genmesh(state), &current_slot(as_genmesh(state))->modifier, FSEL_FUNCTION);
    strcpy(formula_of(as_genmesh(state)), "2*heat");
    state->f_data->threshold = 0.5;
    for (double time : {1.0, 2.0}) EXPECT_EQ(send(plate, "get-object", state, time), state);
    EXPECT_EQ(names_of(as_genmesh(state)), "heat fixed zero x y X ");
    EXPECT_EQ(state->f_data->threshold, 0.5);
    ASSERT_TRUE(slot_function(state, "default"));
    EXPECT_EQ(Evaluator(slot_function(state, "default")).scalar_at_vertex(nullptr, 0), 6);
    for (void *object : {(void *)plate, (void *)state, (void *)Plate}) send(object, "delete");
}

// ---- a client's class that keeps its data in a file

std::string notes;
bool client_fails;

void *note(const std::string &text)
{
    Self<GENMESH> self(on_instance);
    notes += text + ";";
    if (text.starts_with("read")) {
        F_HDATA2D heat = {};
        heat.name = const_cast<char *>("heat");
        heat.dimension_of_value = 1;
        heat.f = [](HELEMENT2D *, int, double *, double *value, void *) { *value = 5; };
        send(self, "add-function", &heat);
    }
    return self.done_if(!client_fails);
}

TEST_F(Functions, AUserMeshIsStoredWithItsSlots)
{
    CLASS *Plate = send(Mesh2d, "new-class", "Plate", sizeof(MESH2D));
    add_method(
        Plate, "init-data", +[] { return note("init"); });
    add_method(
        Plate, "copy-data", +[](void *) { return note("copy"); });
    add_method(
        Plate, "read-data", +[](char *file) { return note(std::string("read ") + file); });
    add_method(
        Plate, "write-data", +[](char *file) { return note(std::string("write ") + file); });
    GENMESH2D *plate = send(Plate, "new-instance", "plate"), *read = nullptr;
    const std::string path = testing::TempDir() + "plate" + std::to_string(getpid());
    EXPECT_NE(reported([&] { EXPECT_FALSE(write_object(path, plate)); }), "")
        << "a file that can't be read again";
    add_method(
        Plate, "xdr", +[](XDR *xdrs) {
            Self<GENMESH> self(on_instance);
            return self.done_if(g_xdr_superclass(xdrs, self));
        });
    plate->dimension_of_world = 3;
    plate->max_vindex = 17;
    EXPECT_TRUE(send(plate, "save", nullptr));
    EXPECT_TRUE(send(plate, "load", "plate.dat"));
    send(plate, "select-function", "scalar", "zero");
    set_slot_type(as_genmesh(plate), &current_slot(as_genmesh(plate))->modifier, FSEL_FUNCTION);
    strcpy(formula_of(as_genmesh(plate)), "2*heat+f");
    slot_function(plate, "vector");

    ASSERT_TRUE(write_object(path, plate) && read_object(path, &read));
    EXPECT_EQ(notes, "init;write plate;read plate.dat;write plate.dat;init;read plate.dat;");
    EXPECT_EQ(read->max_vindex, 17);
    EXPECT_EQ(names_of(as_genmesh(read)), "heat zero x y z X ");
    EXPECT_EQ(slots_of(as_genmesh(read)), "default=zero *scalar=zero vector= ");
    ASSERT_TRUE(slot_function(read, "scalar"));
    EXPECT_EQ(Evaluator(slot_function(read, "scalar")).scalar_at_vertex(nullptr, 0), 10);

    add_method(
        Plate, "add-to-list", +[](char *line) { return note(std::string("|") + line); });
    send(read, "get-info", plate);
    for (const char *line : {"|vindex in [0..17];", "|f             : heat;", "|dim of world  : 3;",
                             "|filename: plate.dat;|user methods: copy nofree read write;"})
        EXPECT_NE(notes.find(line), notes.npos) << line;

    client_fails = true;
    EXPECT_FALSE(send(plate, "save", nullptr));
    EXPECT_FALSE(send(plate, "softcopy", nullptr));
    EXPECT_FALSE(send(plate, "softcopy", read));
    printed(1, [&] { EXPECT_FALSE(write_object(path, plate)); });
    EXPECT_EQ(count(Plate), 2);
    std::filesystem::remove(path);
    for (void *object : {(void *)plate, (void *)read, (void *)Plate}) send(object, "delete");
}

} // namespace
