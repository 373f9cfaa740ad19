// The text of the makefile, for GNU make and the Bourne shell. Everything is built in the target
// directory $T: files are fetched into it, used, and removed again. Each command names its files,
// so that what the scan has passed over, and what else lies in $T, is neither compiled nor removed.
#include "library.hh"

#include <algorithm>
#include <ctime>
#include <set>
#include <unistd.h>

namespace zlgen
{
namespace
{

using std::string;
using std::to_string;

const string dummy_command = "/bin/echo '\\c' > /dev/null";
// Without the key U, ar stores no times, and make takes every member for outdated.
const string archive_command = "$(AR) $(ARKEYS)U $(notdir $(LIB))";
const string compile_command = "$(CC) -c -I. $(CFLAGS)";

// A list in the makefile that goes on in a new line when its length passes a limit.
struct Wrapped {
    string text;
    size_t length;
    string line_break;
    size_t length_after_break;

    void add(const string &entry, size_t limit)
    {
        length += entry.size();
        if (length > limit) {
            text += line_break;
            length = length_after_break + entry.size();
        }
        text += entry;
    }
};

// The text as one word of a command in the makefile.
string quoted(const string &text)
{
    string word = "'";
    for (char c : text) word += c == '\'' ? "'\\''" : c == '$' ? "$$" : string(1, c);
    return word + "'";
}

// Each file's name, once, between the two texts.
string list(const Files &files, const string &before, const string &after)
{
    string text;
    std::set<string> seen;
    for (const File &file : files)
        if (seen.insert(file.name).second) text += before + file.name + after;
    return text;
}

// Checks the files out or copies them. A plain file replaces a controlled one of the same name.
string fetch(const Files &files)
{
    string controlled, plain;
    for (const File &file : files) (file.is_controlled() ? controlled : plain) += " " + file.path();
    string commands;
    if (!controlled.empty()) commands = "\tcd $T && co $(COFLAGS) $(abspath" + controlled + ")\n";
    if (!plain.empty()) commands += "\tcp -f" + plain + " $T\n";
    return commands;
}

// Counts plain and controlled files, and warns when a directory has both.
struct Mixture {
    int plain = 0, controlled = 0;

    void count(const File &file) { (file.is_controlled() ? controlled : plain)++; }
    void warn(const char *kind, const File &file) const
    {
        if (plain && controlled)
            printf("\nWARNING: %d non-RCS and %d RCS %s(s) on\n\t%s\n", plain, controlled, kind,
                   file.directory.c_str());
    }
};

void warn_if_mixed(const Files &files, const char *kind)
{
    Mixture mixture;
    for (const File &file : files) mixture.count(file);
    if (!files.empty()) mixture.warn(kind, files.front());
}

string command_lines(const Commands &commands)
{
    if (commands.blocks == 0) {
        printf("\nWARNING: no commands specified, using default.\n");
        return "\nCOFLAGS=-q -f\nCC=cc\nAR=ar\nARKEYS=r\n";
    }
    if (commands.blocks > 1) printf("\nWARNING: %d commands specified\n", commands.blocks);
    string text;
    for (const string &line : commands.lines) text += line + "\n";
    return text;
}

string shared_library_rule(const Library &library)
{
    if (!library.commands.has_ldflags) return "";
    return "SHARED_LIB = " + library.name + ".so\n" +
           (library.commands.has_ld_tmp_dir ? "" : "LD_TMP_DIR = tmp_obj\n") +
           "\n$T/$(SHARED_LIB) : $(LIB)\n"
           "\t@echo creating shared lib $@\n"
           "\tif [ \"$(LD_TMP_DIR)\" -ef . ] || [ \"$(LD_TMP_DIR)\" -ef $T ]; then exit 45; fi\n"
           "\trm -f $T/$(SHARED_LIB)\n"
           "\trm -rf $(LD_TMP_DIR)\n"
           "\tmkdir $(LD_TMP_DIR)\n"
           "\tcd $(LD_TMP_DIR) && $(AR) -x \"$(abspath $(LIB))\"\n"
           "\tcd $(LD_TMP_DIR) && $(LD) $(LDFLAGS) -o $(SHARED_LIB) *.o\n"
           "\tcp $(LD_TMP_DIR)/$(SHARED_LIB) $T/$(SHARED_LIB)\n"
           "\t@echo shared lib $@ finished, removing $(LD_TMP_DIR)\n"
           "\trm -rf $(LD_TMP_DIR)\n";
}

// Compiles those members of the library that are missing, which make lists as $?.
string directory_rule(const Directory &directory)
{
    if (directory.sources.empty()) return "";
    const string &key = directory.key;
    Wrapped members{"\n" + key + "_OBJ =", key.size() + 6, "\\\n", 0};
    Mixture mixture;
    for (const File &header : directory.headers) mixture.count(header);
    for (const File &source : directory.sources) {
        members.add(" $(LIB)(" + source.name + ".o)", 78);
        mixture.count(source);
        mixture.warn("file", source);
    }
    string rule = members.text + "\n$(LIB) :: $(" + key + "_OBJ)\n";
    rule += fetch(directory.headers) + fetch(directory.sources);
    rule += "\tcd $T && " + compile_command + " $(?:.o=.c)\n";
    rule += "\t@echo subdir \\'" + key + "\\' in lib $@\n";
    rule += "\tcd $T && rm -f" + list(directory.sources, " ", ".c") +
            list(directory.headers, " ", ".h") + "\n";
    return rule + "\tcd $T && " + archive_command + " $? && rm -f $?\n";
}

string library_rules(const Library &library)
{
    string text = "\n$(LIB) :: $(LIB)(zpp_out.o)\n\t" + dummy_command + "\n";
    for (const Directory &directory : library.directories) text += directory_rule(directory);
    text += "$(LIB) :: " + library.makefile_name + "\n\t@echo \n";
    text += "\n.SILENT :\n.NOTPARALLEL :\n.DELETE_ON_ERROR :\n.PRECIOUS : $(LIB)";
    text += library.commands.has_ldflags ? " $T/$(SHARED_LIB)\n" : "\n";
    text += "\n$(LIB)(zpp_out.o) : $T/zolpa.h\n"
            "\t@echo Compiling \\'zpp_out.c\\' including \\'zolpa.h\\'\n";
    text += "\tcd $T && " + compile_command + " zpp_out.c\n";
    return text + "\tcd $T && " + archive_command + " zpp_out.o && rm -f zpp_out.o\n";
}

// GNU make looks at a member again after its command. A dummy command would leave the member as old
// as it was, and the rule of its directory would never run.
string member_dependencies(const Library &library)
{
    string text = "# Only dependencies: an outdated member is taken out, and compiled above\n";
    std::set<string> seen;
    for (const Directory &directory : library.directories)
        for (const File &source : directory.sources) {
            text += "$(LIB)(" + source.name + ".o) : $T/zolpa.h ";
            if (!directory.headers.empty()) text += "$(" + directory.key + "_HDR)";
            text += " " + source.path() + "\n";
            if (seen.insert(source.name).second) text += "\t$(AR) dU $(LIB) $%\n";
        }
    return text;
}

string class_definition_variables(const Files &files)
{
    Wrapped paths{"\n# Dependencies for Zolpa kernel\nDEFFILES = ", 11, "\\\n\t", 9};
    Wrapped names{"\nDFILES = ", 9, "\\\n\t", 9};
    for (auto file = files.begin(); file != files.end(); ++file) {
        paths.add(file->path() + " ", 76);
        names.add(file->name + file->extension + " ", 76);
        auto twin = std::ranges::find(file + 1, files.end(), file->name, &File::name);
        if (twin != files.end())
            printf("\nWARNING: '%s' will overwrite '%s'\n", (file->name + file->extension).c_str(),
                   (twin->name + twin->extension).c_str());
    }
    return paths.text + names.text;
}

string run_preprocessor(const Library &library)
{
    string text = "# create oop environment files 'zolpa.h' and 'zpp_out.c'\n";
    const Files &files = library.class_definitions;
    for (auto file = files.rbegin(); file != files.rend(); ++file)
        text += (file->is_controlled() ? "\tco $(COFLAGS) " : "\tcp -f ") + file->path() + " $T/" +
                file->working_name() + "\n";
    return text +
           "\tcd $T && rm -f zpp_out.c && ./zpp $(DFILES:,v=) -t zolpa.h -o zpp_out.c && \\\n"
           "\trm -f $(DFILES:,v=)\n";
}

string stamp_header(const Library &library)
{
    const string &version = library.version, &machine = library.machine;
    // The keyword is in two pieces, or revision control would expand it in this very file.
    string text = "# remove comments in  global Zolpa header 'zolpa.h'\n\techo " +
                  quoted("static char *what=\"@(#)$Rev"
                         "ision: " +
                         version + " $\";") +
                  " >> $T/zpp_out.c\n"
                  "\tcd $T && sed 'sx/\\*.*\\*/xx' zolpa.h > zolpa.hmp\n"
                  "\tcd $T && sed '/^\\/\\*/,/\\*\\//d' zolpa.hmp > zolpa.h\n"
                  "\tcd $T && sed '/^ *$$/d' zolpa.h > zolpa.hmp\n";
    text += "\techo " + quoted("/* ZOLPA " + version + " header for " + machine + " created */") +
            " > $T/zolpa.h\n";
    const string defines[] = {"#ifndef G_VERSION_ID",
                              "#define G_VERSION_ID \"" + version + "\"",
                              "#endif",
                              "#define G_DEFNTN_HOSTTYPE \"" + machine + "\"",
                              "#define G_HEADER_TIMESTAMP " + to_string(time(nullptr)),
                              "#define G_HEADER_CODE " + to_string(65536ul * getppid() + getpid())};
    for (const string &line : defines) text += "\techo " + quoted(line) + " >> $T/zolpa.h\n";
    return text + "\tcd $T && sed 's/ *$$//' zolpa.hmp >> zolpa.h\n";
}

string header_rule(const Library &library)
{
    return "\n$T/zolpa.h : $(DEFFILES) $T/zpp " + library.definition_file +
           "\n\tif [ -r $T/zolpa.h ]; then mv -f $T/zolpa.h $T/zolpa.old; fi\n" +
           run_preprocessor(library) + stamp_header(library) +
           "\t@echo Global header file \\'zolpa.h\\' created on $T\n"
           "\tif [ -r $(LIB) ]; then mv -f $(LIB) $(LIB:.a=.old); fi\n"
           "\trm -f $T/zolpa.hmp\n";
}

// The preprocessor's directory may hold the source of this tool as well.
Directory preprocessor_without_tool(const Library &library)
{
    const string tool = library.program.substr(library.program.rfind('/') + 1);
    Directory directory = library.preprocessor;
    std::erase_if(directory.sources, [&](const File &file) { return file.name == tool; });
    for (const File &file : directory.headers)
        if (file.name == tool)
            printf("\nADVICE: do not use file name %s%s on\n\t%s\n", file.name.c_str(),
                   file.extension.c_str(), file.directory.c_str());
    return directory;
}

string preprocessor_rule(const Directory &zpp)
{
    warn_if_mixed(zpp.sources, "C-file");
    warn_if_mixed(zpp.headers, "header file");
    string text = "\n# create Zolpa PreProcessor (zpp)\nZPP_SRC =";
    for (const File &file : zpp.sources)
        text +=
            (file.directory.ends_with("/RCS") ? " $G/RCS/" : " $G/") + file.name + file.extension;
    text += "\n$T/zpp : $(ZPP_SRC)" + (zpp.headers.empty() ? "" : " $(" + zpp.key + "_HDR)") + "\n";
    text += fetch(zpp.headers) + fetch(zpp.sources);
    text += "\tcd $T && rm -f zpp && $(CC) $(CFLAGS) -o zpp\\\n\t" + list(zpp.sources, " ", ".c");
    text += " && \\\n\trm -f" + list(zpp.sources, " ", ".[oc]");
    return text + list(zpp.headers, "\n\trm -f $T/", ".h");
}

string clean_rule(const Library &library, const Directory &zpp)
{
    string text = "\n\nclean : \n\t@echo clean the target directory\n";
    if (library.commands.has_ldflags) text += "\trm -f $T/$(SHARED_LIB)\n";
    text += "\tcd $T && rm -f " + library.name + ".a zpp zpp_out.c zolpa.h zolpa.hmp\n";
    text += "\tcd $T && rm -f $(DFILES:,v=)\n";
    text += "\tcd $T && rm -f" + list(zpp.sources, " ", ".c");
    text += list(zpp.headers, "\n\trm -f $T/", ".h");
    Wrapped copies{"\n\trm -f", 14, "\n\trm -f", 14};
    for (const Directory &directory : library.directories) {
        if (directory.sources.empty()) continue;
        for (const File &file : directory.headers) copies.add(" $T/" + file.working_name(), 76);
        for (const File &file : directory.sources) copies.add(" $T/" + file.working_name(), 79);
    }
    return text + copies.text + "\n\trm -f $T/*.o \n";
}

void write(const Library &library, const string &text)
{
    fwrite(text.data(), 1, text.size(), library.makefile);
}

} // namespace

void head_var(const Library &library, const Directory &directory)
{
    if (directory.headers.empty()) return;
    const string start = directory.key + "_HDR = " + directory.headers.front().path();
    Wrapped headers{start, start.size() - 1, " \\\n\t", 9};
    for (size_t i = 1; i < directory.headers.size(); i++)
        headers.add(" " + directory.headers[i].path(), 78);
    write(library, headers.text + "\n");
}

void write_rules(const Library &library)
{
    write(library, "LIB = $T/" + library.name + ".a\n");
    write(library, command_lines(library.commands));
    write(library, shared_library_rule(library));
    write(library, library_rules(library));
    write(library, member_dependencies(library));
    write(library, class_definition_variables(library.class_definitions));
    write(library, header_rule(library));
    const Directory zpp = preprocessor_without_tool(library);
    write(library, preprocessor_rule(zpp));
    write(library, clean_rule(library, zpp));
}

} // namespace zlgen
