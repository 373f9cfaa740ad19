// File lists and the buttons that open them.
#include "printed.hh"
#include "widgets/widget_window.hh"

using namespace zl;
using namespace zl::test;
using Names = std::vector<std::string>;

namespace
{

class FileLists : public WidgetWindow
{
protected:
    BUTTON *add_button(const char *label, const char *pattern, int flags)
    {
        BUTTON *button = send(XList_Button, "new-for-filelist", "chosen", client, label,
                              "get-files", pattern, flags);
        return show(button, 3, 1);
    }
    FILELIST *open(BUTTON *button)
    {
        click(spot_in(button));
        return reinterpret_cast<FILELIST *>(button->target);
    }
    FILELIST *open(const char *pattern, int flags)
    {
        return open(add_button("file", pattern, flags));
    }

    void choose(FILELIST *list, const std::string &name)
    {
        strcpy(list->choice, name.c_str());
        send(list, "chose-ready");
    }
    static Names entries(const FILELIST *list)
    {
        Names names;
        for (STRING_LIST *entry = list->list->first; entry; entry = entry->next)
            names.push_back(entry->string);
        return names;
    }

    const std::string home = g_list_homedir_label;
};

TEST_F(FileLists, ListDirectoriesAndTheFilesThatFit)
{
    directory.make({"b.gr.gz", "a.st", "c.txt", ".x.st", "d/"});
    FILELIST *list = open("*.st;*.gr", FILELIST_READ | FILELIST_PACKED);
    EXPECT_EQ(entries(list), (Names{home, "../", "d/", "a.st", "b.gr.gz"}));
    EXPECT_EQ(list->filter_text, directory.path + "*.st;*.gr");
    click("gz");
    EXPECT_EQ(entries(list), (Names{home, "../", "d/", "a.st"}));

    strcpy(list->filter_text, "*.txt");
    send(list, "filter-changed");
    EXPECT_EQ(entries(list), (Names{home, "../", "d/", "c.txt"}));
}

TEST_F(FileLists, AClickedOrTypedFileGoesToTheClient)
{
    directory.make({"d/", "d/a.st", "d/b.st"});
    FILELIST *list = open("st", FILELIST_READ | FILELIST_PACKED);
    enter("d");
    EXPECT_EQ(client->calls, 0);
    click(spot_in(member(list, "name")));
    enter("b.st");
    EXPECT_EQ(client->path, directory.path + "d/b.st");
    EXPECT_EQ(client->open_mode, FILELIST_READ | FILELIST_PACKED);
    EXPECT_EQ(list->open_mode, FILELIST_READ);
    EXPECT_STREQ(list->choice, "b.st");
    click("a.st");
    click("Ok");
    EXPECT_EQ(client->path, directory.path + "d/a.st");
    click("cancel");
    EXPECT_STREQ(client->path, "");
}

TEST_F(FileLists, FollowTypedDirectories)
{
    directory.make({"a/b/", "a/~old/", "user/"});
    setenv("HOME", (directory.path + "user").c_str(), 1);
    FILELIST *list = open("st", FILELIST_READ);
    const std::pair<std::string, std::string> steps[] = {
        {"a//b/", "a/b/"}, {"../", "a/"},  {"~old/", "a/~old/"}, {"..", "a/"},
        {"./", "a/"},      {"~", "user/"}, {home, ""},           {directory.path + "a", "a/"}};
    for (const auto &[typed, reached] : steps) {
        choose(list, typed);
        EXPECT_EQ(*list->path_ref, directory.path + reached) << typed;
    }
    EXPECT_EQ(printed(2, [&] { choose(list, std::string(250, 'x') + "/"); }),
              "Path is too long.\n");
    EXPECT_EQ(printed(2, [&] { choose(list, std::string(250, 'x')); }),
              "Length of Path + Filename was too long.\n");
    choose(list, "missing/");
    EXPECT_EQ(entries(list), (Names{home, "../"}));
    EXPECT_EQ(client->calls, 0);
}

TEST_F(FileLists, AskBeforeAFileIsOverwritten)
{
    directory.make({"old.st", "packed.st.gz"});
    FILELIST *list = open("st", FILELIST_WRITE | FILELIST_PACKED);
    list->gz = 1;
    choose(list, "new.st");
    EXPECT_EQ(client->calls, 1);
    for (const char *name : {"old.st", "packed.st"}) {
        control.later([&] { control.click("No"); });
        choose(list, name);
        EXPECT_TRUE(control.steps.empty());
        EXPECT_EQ(client->calls, 1);
    }
    control.later([&] { control.click("Yes"); });
    choose(list, "old.st");
    EXPECT_EQ(client->path, directory.path + "old.st");
}

TEST_F(FileLists, AMissingFileIsNotHandedOverForReading)
{
    FILELIST *list = open("st", FILELIST_READ);
    choose(list, "missing.st");
    play();
    EXPECT_TRUE(control.shows("File cannot be opened"));
    EXPECT_EQ(client->calls, 0);
}

TEST_F(FileLists, CompletePathsInOtherDirectories)
{
    directory.make({"sub/", "sub/abc.st", "sub/abd.st", "sub/abe.txt"});
    FILELIST *list = open("st", FILELIST_READ);
    char text[20] = "sub/a";
    EXPECT_EQ(printed(2, [&] { send(list, "complete-input", text, 20); }), "\a");
    EXPECT_STREQ(text, "sub/ab");
    strcpy(text, "sub/abd");
    send(list, "complete-input", text, 10);
    EXPECT_STREQ(text, "sub/abd.s");
    EXPECT_EQ(*list->path_ref, directory.path);
}

TEST_F(FileLists, ASharedDirectoryOutlivesItsOwner)
{
    directory.make({"sub/", "sub/a.st"});
    BUTTON *read = add_button("read", "st", FILELIST_READ);
    BUTTON *write = add_button("write", "st", FILELIST_WRITE);
    send(write, "share-path", read);
    FILELIST *follower = open(write);
    choose(open(read), "sub/");
    EXPECT_EQ(entries(follower), (Names{home, "../", "a.st"}));

    send(menu, "remove-inter", read);
    send(manager, "delete-item-list");
    choose(follower, "b.st");
    EXPECT_EQ(client->path, directory.path + "sub/b.st");
}

TEST_F(FileLists, ButtonListAndLayerKeepOneTitle)
{
    BUTTON *button = add_button("read", "st", FILELIST_READ);
    auto *list = reinterpret_cast<FILELIST *>(button->target);
    send(button, "set-label", "load");
    EXPECT_STREQ(list->label, "load");
    EXPECT_STREQ(list->group->label, "load");
    send(list, "set-label", "mine");
    send(button, "set-label", "open");
    EXPECT_STREQ(list->label, "mine");
}

} // namespace
