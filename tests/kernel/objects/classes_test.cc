// Classes and methods made and deleted at run time, and what classes tell about themselves.
#include <gtest/gtest.h>

#include "kernel/containers/list.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/method_table.hh"
#include "printed.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl;

namespace
{

template <int number> void *answer()
{
    Self<INSTANCE> self(on_both);
    return self.done(reinterpret_cast<void *>(number));
}

class Classes : public testing::Test
{
protected:
    void SetUp() override
    {
        animal = send(Root, "new-class", "Animal", sizeof(INSTANCE));
        dog = send(animal, "new-class", "Dog", sizeof(INSTANCE) + 8);
        rex = send(dog, "new-instance", "Rex");
    }
    void TearDown() override
    {
        send(rex, "delete");
        send(dog, "delete");
        send(animal, "delete");
        EXPECT_FALSE(send(Root, "find-class", "Animal"));
    }
    CLASS *animal, *dog;
    INSTANCE *rex;
};

TEST_F(Classes, MethodsComeAndGoAtOnceForAllSubclasses)
{
    auto legs = [&] { return send(rex, "legs").number(); };
    char *computed = g_convert_method("legs");
    add_method(animal, "legs", answer<4>);
    EXPECT_EQ(legs(), 4);
    add_method(dog, "legs", answer<3>);
    EXPECT_EQ(legs(), 3);
    EXPECT_EQ(send(rex, computed).number(), 3);
    EXPECT_EQ(send(rex, std::string("legs").c_str()).number(), 3);
    send(dog, "delete-method", "legs");
    EXPECT_EQ(legs(), 4);
    EXPECT_EQ(send(rex, computed).number(), 4);
    EXPECT_EQ(send(rex, std::string("legs").c_str()).number(), 4);
    g_strfree(computed);
}

TEST_F(Classes, MethodTreesStayOrderedAndFound)
{
    // Enough methods to turn the tree in every way, deleted in another order than they came.
    auto name = [](int i) { return "m" + std::string(i % 7, '-') + std::to_string(i * 37 % 200); };
    for (int i = 0; i < 200; i++) add_method(animal, name(i).c_str(), answer<1>);
    for (int i = 0; i < 200; i += 2) send(animal, "delete-method", name(i * 3 % 200).c_str());
    for (int i = 0; i < 200; i++)
        EXPECT_EQ(bool(send(rex, "find-method", name(i).c_str())), i % 2 == 1) << i;
}

TEST_F(Classes, MethodFlagsStandBehindTheName)
{
    struct Case {
        const char *name;
        int flags;
    };
    for (Case added :
         {Case{"run", 6}, Case{"run +o", 6}, Case{"run -o -u", 0}, Case{"run -o+o-u", 2}}) {
        METHOD *method = add_method(animal, added.name, answer<1>);
        ASSERT_TRUE(method) << added.name;
        EXPECT_STREQ(method->name, "run");
        EXPECT_EQ(method->flags, added.flags) << added.name;
        send(animal, "delete-method", "run");
    }
}

TEST_F(Classes, WrongClassesAndMethodsAreRefused)
{
    auto refusal = [&](const char *name) {
        return reported([&] { EXPECT_FALSE(add_method(animal, name, answer<1>)); });
    };
    EXPECT_EQ(refusal(nullptr), "root_add_method: NULL name");
    EXPECT_EQ(refusal(""), "root_add_method: empty name string");
    EXPECT_EQ(refusal("run +x"), "root_add_method: unknown method flag 'x'");
    EXPECT_EQ(refusal("run fast"),
              "root_add_method: illegal space found in method name 'run fast'");
    EXPECT_EQ(refusal("delete -u"),
              "root_add_method: can't add method with reserved name \"delete\"");
    EXPECT_EQ(refusal(std::string(256, 'x').c_str()), "root_add_method: name too long");
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(add_method(animal, "^run", answer<1>)); }),
              "ADD-METHOD: name '^run' for class \"Animal\" starts with reserved character.");
    add_method(animal, "run", answer<1>);
    EXPECT_EQ(printed(1, [&] { EXPECT_FALSE(add_method(animal, "run", answer<2>)); }),
              "ADD-METHOD: Method 'run' already defined for class Animal !\n"
              "Delete old method first !\n\n");

    auto no_class = [&](const char *name, long size) {
        return reported([&] { EXPECT_FALSE(send(dog, "new-class", name, size)); });
    };
    EXPECT_EQ(no_class("", 100), "root_new_class: empty name string");
    EXPECT_EQ(no_class("A:B", 100), "root_new_class: invalid name string");
    EXPECT_EQ(no_class("Puppy", sizeof(INSTANCE)), "root_new_class: size < size of superclass");
    EXPECT_EQ(no_class("Puppy", 1 << 29), "root_new_class: size >= 1 << 29");

    EXPECT_EQ(printed(2, [&] { send(dog, "delete"); }),
              "DELETE: Class 'Dog' has Instances!\nNo deletion performed!\n");
    EXPECT_EQ(printed(2, [&] { send(animal, "delete"); }),
              "DELETE: Class 'Animal' has Subclasses!\nNo deletion performed!\n");
}

// ---- what classes tell

TEST_F(Classes, KindsAreTested)
{
    EXPECT_EQ(g_has_superclass(rex, animal), 1);
    EXPECT_EQ(g_has_superclass(Root, Root), 1);
    EXPECT_EQ(g_has_superclass(nullptr, Root), 0);
    EXPECT_EQ(g_is_subclass_of(animal, dog), 0);
    EXPECT_EQ(g_is_subclass_of(Root, nullptr), 0);
    EXPECT_EQ(g_is_kind_of(rex, Root), 1);
    EXPECT_EQ(reported([&] { g_is_kind_of(rex, rex); }),
              "g_is_kind_of: 2nd Argument neither class nor addon");
    EXPECT_EQ(send(Root, "find-class", "Dog"), dog);
    EXPECT_FALSE(send(dog, "find-class", "Animal"));
}

TEST_F(Classes, InstancesAreListedWithThoseOfSubclasses)
{
    INSTANCE *cat = send(animal, "new-instance", "Tom");
    INSTANCE *ox = send(animal, "new-instance", "Ox");
    G_LIST *list = g_get_all_instances(animal, nullptr);
    std::vector<INSTANCE *> found;
    for (INSTANCE *object : entries<INSTANCE>(list)) found.push_back(object);
    EXPECT_EQ(found, (std::vector{ox, cat, rex}));
    for (INSTANCE *object : {cat, ox}) send(object, "delete");
    send(list, "delete");
}

int take_two(const char *name, void *names)
{
    auto &text = *static_cast<std::string *>(names);
    text += name;
    return text.size() < 6;
}

TEST_F(Classes, MethodsAreEnumeratedAndPrinted)
{
    for (const char *name :
         {"run", "eat", "bark", "a-method-with-a-really-long-name", "sleep", "dig"})
        add_method(animal, name, answer<1>);
    std::string names;
    INSTANCE *cat = send(animal, "new-instance", "Tom");
    EXPECT_EQ(send(cat, "enumerate-methods", take_two, &names), cat);
    EXPECT_EQ(names, "digeat"); // short names first
    G_LIST *sorted = get_method_list(animal);
    EXPECT_STREQ(static_cast<char *>(g_list_first(sorted)), "a-method-with-a-really-long-name");
    EXPECT_STREQ(static_cast<char *>(g_list_last(sorted)), "sleep");
    send(sorted, "delete");

    EXPECT_EQ(printed(1, [&] { send(cat, "print-methods-send"); }),
              "\nMethods on class 'Animal'\n"
              "  dig                       eat                       run                     \n"
              "  bark                      sleep                   \n"
              "  a-method-with-a-really-long-name                  \n");
    EXPECT_EQ(printed(1, [&] { send(cat, "print-instances-send"); }),
              "\nInstances of class 'Animal'\n  Tom\n");
    EXPECT_EQ(printed(1, [&] { send(animal, "print-classes-send"); }),
              "\nSubclasses of class 'Animal'\n  Dog\n");

    add_method(dog, "bark", answer<2>);
    std::string vision = printed(1, [&] { send(cat, "print-vision-send"); });
    std::string expected =
        "================================= Class Dog =================================\n"
        "|               Animal                |                 Dog                 |\n"
        "+-------------------------------------+-------------------------------------+\n"
        "| bark                                | bark                                |\n"
        "=============================================================================\n\n";
    EXPECT_NE(vision.find(expected), std::string::npos) << vision.substr(vision.size() - 1000);
    send(cat, "delete");
}

std::string lines;

void *add_to_list(const char *line)
{
    Self<INSTANCE> self(on_instance);
    lines += line + std::string("\n");
    return self.done();
}

TEST_F(Classes, ObjectsInformAboutThemselves)
{
    add_method(animal, "add-to-list", add_to_list);
    add_method(animal, "eat", answer<1>);
    add_method(animal, "sleep", answer<1>);
    send(rex, "add-dep", "tail");
    send(rex, "add-update", "eat");
    send(rex, "add-update", "sleep");
    INSTANCE *list = send(animal, "new-instance", "list");
    send(rex, "get-info", list);
    EXPECT_EQ(lines, "Information on Instance\n"
                     "class    : Dog\n"
                     "name     : Rex\n"
                     "refcount : 0\n"
                     "inodestat: 1\n"
                     "ingr/dep : 0/1\n"
                     "update   : eat\n"
                     "           sleep\n");
    send(list, "delete");
}

TEST_F(Classes, ClassesAreLeftOutOfTheTraces)
{
    send(animal, "set-trace-mode", 0, 1);
    send(animal, "set-inode-trace-mode", 0, 0);
    EXPECT_EQ(dog->flags, CLASS_UNTRACED);
    EXPECT_EQ(animal->flags, CLASS_UNTRACED | CLASS_INODE_UNTRACED);
    g_trace = 1;
    EXPECT_EQ(printed(2, [&] { send(rex, "no-operation-send"); }), "");
    send(dog, "set-trace-mode", 1, 0);
    std::string trace = printed(2, [&] { send(rex, "no-operation-send"); });
    g_trace = 0;
    EXPECT_EQ(trace,
              "\n*** ZOLPA ***\nMethod \"no-operation-send\" (on for class \"Root\") sent to "
              "\"Rex\"\n");
}

// ---- bounding boxes

std::string drawn;

int move_to(const double *p)
{
    drawn += " m" + std::to_string(int(p[0] + 2 * p[1] + 4 * p[2]));
    return 1;
}

int draw_to(const double *p)
{
    drawn += std::to_string(int(p[0] + 2 * p[1] + 4 * p[2]));
    return 1;
}

void *unit_box(double *xmin, double *xmax, double *ymin, double *ymax, double *zmin, double *zmax)
{
    Self<INSTANCE> self(on_instance);
    *xmin = *ymin = *zmin = 0;
    *xmax = *ymax = *zmax = 1;
    return self.done();
}

TEST_F(Classes, BoundingBoxesAreDrawnAndPrinted)
{
    CLASS *recorders = send(GraphicDevice, "new-class", "Recorder", sizeof(GRAPHICDEVICE));
    add_method(recorders, "set-stddev", answer<1>);
    GRAPHICDEVICE recorder = {};
    recorder.isa = recorders;
    recorder.move = move_to;
    recorder.draw = draw_to;
    graphicdevice_define_stddev(&recorder, nullptr);
    EXPECT_EQ(printed(2, [&] { g_show_bnd_box(rex); }),
              "Warning: Need method \"get-bnd-box\" for class Dog\n");
    EXPECT_EQ(drawn, "");
    add_method(animal, "get-bnd-box", unit_box);
    g_show_bnd_box(rex);
    EXPECT_EQ(drawn, " m0132045764 m51 m37 m62"); // corners by the bits x, y, z
    EXPECT_EQ(printed(2, [&] { send(rex, "print-bnd-box-send"); }),
              "Dog Rex resides in [0,1]x[0,1]x[0,1]\n");
    graphicdevice_define_stddev(nullptr, nullptr);
    send(recorders, "delete");
}

} // namespace
