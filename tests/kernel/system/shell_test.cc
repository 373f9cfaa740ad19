// Commands with the names of files in them.
#include <gtest/gtest.h>

#include "kernel/system/shell.hh"
#include "scratch_directory.hh"

using namespace zl;

namespace
{

std::string output_of(const std::string &command)
{
    FILE *pipe = popen(command.c_str(), "r");
    std::string output;
    for (int c; (c = getc(pipe)) != EOF;) output += char(c);
    pclose(pipe);
    return output;
}

TEST(Shell, TakesNothingInANameForAPartOfTheCommand)
{
    const test::ScratchDirectory directory;
    const std::string name = "a  $(touch made) `touch made` '; touch made; \" %s *";
    // The name stands at %s, or anywhere within nested commands.
    const char *const places[] = {"%s",
                                  "'%s'",
                                  "\"%s\"",
                                  "\"$(printf %%s %s)\"",
                                  "\"$(printf %%s \"%s\")\"",
                                  "\"$(printf '%%s' '%s')\"",
                                  "\"$( (printf %%s \"$(printf %%s %s)\") )\"",
                                  "\"`printf %%s %s`\"",
                                  "\"`printf %%s \\\"%s\\\"`\""};
    for (const std::string place : places)
        EXPECT_EQ(output_of(fill_command("printf '<%%s>' " + place + " \\' %s", {name, name})),
                  "<" + name + "><'><" + name + ">")
            << place;
    // Here the first ")" closes nothing. The name falls to pieces, but that is all.
    output_of(fill_command("echo \"$(case a in a) echo \"%s\";; esac)\"", {name}));
    EXPECT_TRUE(std::filesystem::is_empty("."));
}

} // namespace
