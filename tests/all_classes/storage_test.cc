// Every class that can be stored, and every one that a user can look at: its typical object is
// written, read, copied and deleted.
#include <filesystem>

#include "all_classes/picture_text.hh"
#include "all_classes/typical_objects.hh"
#include "kernel/objects/class.hh"
#include "manager/standard.hh"
#include "objects.hh"
#include "scratch_directory.hh"
#include "zolpa.h"

using namespace zl;
using namespace zl::test;

namespace
{

std::vector<CLASS *> stored_classes()
{
    std::vector<CLASS *> classes = classes_below(Root);
    std::erase_if(classes, [](CLASS *isa) {
        return !g_is_subclass_of(isa, TreeObject) && !send(isa, "find-method", "xdr");
    });
    return classes;
}

std::string bytes_of(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator(file), {}};
}

// What a class leaves out on purpose.
bool has_record(const CLASS *isa)
{
    const METHOD *method = send(isa, "find-method", "write");
    return method && method->signature == signature_of<>() && // a curve is written to a text file
           isa != Dedevez; // whose record holds the number of its frames alone
}
bool is_stored_alone(const CLASS *isa)
{
    return isa != Array &&                  // carries the numbers of others
           isa != Plane_Object &&           // belongs to an editor, and to no scene
           isa != Bnd_Curve && isa != Cons; // lie in the file of their surface, which they bring
}

class EveryClass : public testing::TestWithParam<CLASS *>
{
protected:
    EveryClass() { g_batch_mode = 1; }

    std::string picture_of(INSTANCE *object)
    {
        device.forget();
        if (is_displayed(object->isa)) send(object, "display");
        return text_of(device);
    }

    // What was read is written again, and must be the same.
    template <class Write, class Read> void store(INSTANCE *object, Write write, Read read)
    {
        ASSERT_TRUE(write(object, "first"));
        INSTANCE *back = read("first");
        ASSERT_TRUE(back);
        EXPECT_STREQ(back->isa->name, object->isa->name);
        EXPECT_TRUE(write(back, "second"));
        EXPECT_TRUE(bytes_of("first") == bytes_of("second"));
        EXPECT_TRUE(picture_of(back) == picture_of(object));
        send(back, "delete");
    }

    void store_in_object_file(INSTANCE *object)
    {
        store(
            object, [](INSTANCE *each, const char *path) { return write_object(path, each); },
            [](const char *path) {
                INSTANCE *read = nullptr;
                EXPECT_TRUE(read_object(path, &read));
                return read;
            });
    }

    void store_as_record(INSTANCE *object)
    {
        const auto with_file = [](CLASS *isa, const char *path, const void *receiver,
                                  const char *message) {
            TEXTDEVICE *file = send(isa, "new-instance", path);
            send(file, "set-stddev");
            const Reply result = send(receiver, message);
            send(file, "delete");
            return result;
        };
        store(
            object,
            [=](INSTANCE *each, const char *path) {
                return bool(with_file(OutputFile, path, each, "write"));
            },
            [=](const char *path) -> INSTANCE * {
                return with_file(InputFile, path, object->isa, "read");
            });
    }

    void copy(INSTANCE *object)
    {
        for (bool hard : {false, true}) {
            INSTANCE *copy = hard ? send(object, "hardcopy") : send(object, "softcopy", nullptr);
            ASSERT_TRUE(copy);
            EXPECT_TRUE(picture_of(copy) == picture_of(object)) << (hard ? "hardcopy" : "softcopy");
            send(copy, "delete");
        }
    }

    ScratchDirectory directory;
    RecordingDevice device;
};

TEST_P(EveryClass, IsStoredAndCopiedWhole)
{
    CLASS *const isa = GetParam();
    const TypicalRow *row = typical_row(isa);
    ASSERT_TRUE(row) << "Objects of the class " << isa->name
                     << " can be stored: add a row for it to tests/all_classes/typical_objects.cc";
    Census before;
    for (int round = 0; round < 2; round++) { // what the first use makes may stay
        before = count_objects();
        for (const auto &make : row->makers) {
            const Typical object = make();
            if (is_stored_alone(isa)) store_in_object_file(object.get());
            if (has_record(isa)) store_as_record(object.get());
            if (isa != Array) copy(object.get());
        }
        // Layers end when an event has been served.
        if (standard_manager) send(standard_manager, "delete-item-list");
    }
    EXPECT_EQ(count_objects(), before);
}

INSTANTIATE_TEST_SUITE_P(Of, EveryClass, testing::ValuesIn(stored_classes()),
                         [](const auto &test) { return std::string(test.param->name); });

} // namespace
