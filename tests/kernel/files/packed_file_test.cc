// Packed files: what the filters write and read, and every way in which they fail.
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "zolpa/kernel/packed_file.h"

namespace
{

class PackedFile : public testing::Test
{
protected:
    // A name that means something to a shell.
    std::filesystem::path folder =
        testing::TempDir() + "packed $(touch x) '" + std::to_string(getpid());
    std::string path = folder / "a file";
    PackedFile() { std::filesystem::create_directories(folder); }
    ~PackedFile() override { std::filesystem::remove_all(folder); }

    std::string text = std::string(300000, 'a') + "the end";

    int write(const char *mode, const std::string &where)
    {
        FILE *file = g_fopen(where.c_str(), mode);
        if (!file) return -2;
        fwrite(text.data(), 1, text.size(), file);
        return g_fclose(file);
    }
    std::string read(int *result = nullptr)
    {
        std::string all(400000, 0);
        FILE *file = g_fopen(path.c_str(), "rb");
        if (!file) return "not opened";
        all.resize(fread(all.data(), 1, all.size(), file));
        int closed = g_fclose(file);
        if (result) *result = closed;
        return all;
    }
    int run(const std::string &command)
    {
        return system(("cd \"" + std::string("$FOLDER") + "\" && " + command).c_str());
    }
    void SetUp() override { setenv("FOLDER", folder.c_str(), 1); }
};

} // namespace

TEST_F(PackedFile, IsWrittenAndReadAsIfItWerePlain)
{
    for (const char *filter : {"bzip2", "gzip"}) {
        g_select_pack_filter(filter);
        ASSERT_EQ(write("wbz", path), 0);
        EXPECT_EQ(run(std::string(filter) + " -t < 'a file'"), 0);
        EXPECT_LT(std::filesystem::file_size(path), 2000u);
        int closed = -1;
        EXPECT_EQ(read(&closed), text);
        EXPECT_EQ(closed, 0);
    }
    int descriptor = g_open(path.c_str(), O_RDONLY, 0);
    char start[4] = "";
    EXPECT_EQ(::read(descriptor, start, 3), 3);
    EXPECT_STREQ(start, "aaa");
    EXPECT_EQ(g_close(descriptor), 0); // long before the end
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

TEST_F(PackedFile, FailuresShowWhenTheFileIsClosed)
{
    EXPECT_EQ(write("wbz", "/dev/full"), EOF);
    EXPECT_EQ(write("wbz", folder / "missing" / "file"), -2);
    EXPECT_EQ(write("wbz", folder), -2);

    ASSERT_EQ(write("wbz", path), 0);
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 6);
    int closed = 0;
    read(&closed);
    EXPECT_EQ(closed, EOF);

    g_set_filter_commands("lost", "no-such-program > %s < %s", "cat %s > %s", "", 0);
    EXPECT_EQ(write("wbz", path), EOF);
    g_delete_pack_filter("lost");
    EXPECT_EQ(write("wb", path), 0);
    EXPECT_EQ(std::filesystem::file_size(path), text.size());
    g_select_pack_filter("gzip");
}

TEST_F(PackedFile, ClientsAddFiltersOfTheirOwn)
{
    // The plain bytes first, the packed file second, and places within quotes.
    g_set_filter_commands("turn", "tr a b < %s > '%s'", "exec tr b a < %s > \"%s\"",
                          "test \"$(head -c 1 %s)\" = b", 2);
    char name[10];
    g_query_pack_filter(name, sizeof name);
    EXPECT_STREQ(name, "turn");
    ASSERT_EQ(write("wz", path), 0);
    EXPECT_EQ(run("head -c 3 'a file' | grep -q bbb"), 0);
    EXPECT_EQ(read(), text);
    g_delete_pack_filter("turn");
    g_select_pack_filter("gzip");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

TEST_F(PackedFile, ANameIsNoOptionOfAFiltersTest)
{
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    for (const char *name : {"victim", "-ovictim"}) std::ofstream(name) << "mine";
    g_set_filter_commands("sorted", "cat > %s < %s", "cat %s > %s", "sort %s | grep -q X", 0);
    if (FILE *file = g_fopen("-ovictim", "rb")) g_fclose(file);
    EXPECT_EQ(std::filesystem::file_size("victim"), 4u);
    for (const char *name : {"victim", "-ovictim"}) std::filesystem::remove(name);
    g_delete_pack_filter("sorted");
    g_select_pack_filter("gzip");
    std::filesystem::current_path(before);
}

TEST_F(PackedFile, LeavesTheClientsSignalsAndChildrenAlone)
{
    signal(SIGCHLD, SIG_IGN);
    EXPECT_EQ(write("wbz", path), 0);
    EXPECT_EQ(write("wbz", "/dev/full"), EOF);
    EXPECT_EQ(signal(SIGCHLD, SIG_DFL), SIG_IGN);
    EXPECT_EQ(signal(SIGPIPE, SIG_DFL), SIG_DFL);
}

// wait() answers the client's own child only, and a reader at the end of the client's pipe sees it
// closed, though a filter is running.
TEST_F(PackedFile, FiltersAreNoChildrenOfTheClientAndHoldNoneOfItsFiles)
{
    FILE *packed = g_fopen(path.c_str(), "wbz");
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1);
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    FILE *second = g_fopen((path + "2").c_str(), "wbz");
    close(ends[1]);
    char nothing;
    EXPECT_EQ(::read(ends[0], &nothing, 1), 0);
    close(ends[0]);
    EXPECT_EQ(g_fclose(second), 0);
    EXPECT_EQ(g_fclose(packed), 0);
}

TEST_F(PackedFile, AForkedProcessClosesOnlyItsOwnCopy)
{
    text += std::string(3000000, 'b');
    ASSERT_EQ(write("wbz", path), 0);
    FILE *file = g_fopen(path.c_str(), "rb");
    ASSERT_EQ(getc(file), 'a');
    pid_t child = fork();
    if (!child) _exit(g_fclose(file));
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_EQ(status, 0);
    size_t count = 1;
    while (getc(file) != EOF) count++;
    EXPECT_EQ(count, text.size());
    EXPECT_EQ(g_fclose(file), 0);
}
