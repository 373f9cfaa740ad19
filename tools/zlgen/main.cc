// zlgen DEFINITION-FILE [MACHINE-TYPE]: writes the makefile that builds the library which the
// definition file describes. examples/zlgen/ has such a file.
#include "library.hh"

#include <cstdarg>
#include <cstdlib>
#include <fstream>
#include <new>

namespace zlgen
{

void fail(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
    throw Failure{255};
}

namespace
{

[[noreturn]] void cannot_create(const Library &library)
{
    printf("\nERROR: Can't create makefile %s for ZOLPA lib.\n", library.makefile_name.c_str());
    throw Failure{1};
}

void create_makefile(Library &library)
{
    constexpr size_t longest_machine_type = 130;
    printf("\nCreate makefile for ZOLPA lib: ");
    if (library.machine.size() > longest_machine_type)
        fail("\nERROR: Filename %sLib too long\n", library.machine.c_str());
    library.makefile_name = library.machine + "Lib";
    remove(library.makefile_name.c_str());
    library.makefile = fopen(library.makefile_name.c_str(), "w");
    if (!library.makefile) cannot_create(library);
    printf("%s\n", library.makefile_name.c_str());
}

void generate(Library &library)
{
    std::ifstream definition(library.definition_file);
    if (!definition) {
        printf("unable to open %s\n", library.definition_file.c_str());
        throw Failure{1};
    }
    create_makefile(library);
    bool is_complete = read_definition(definition, library);
    write_rules(library);
    if (ferror(library.makefile) || fclose(library.makefile)) cannot_create(library);
    if (!is_complete)
        fail("\nERROR: Check your %s for keyword\n\t'version', '%s' or 'machine %s'.\n",
             library.definition_file.c_str(), "$zpp_path", library.machine.c_str());
    printf("To use library makefile type:  make -f %s  [clean].\n", library.makefile_name.c_str());
}

} // namespace
} // namespace zlgen

int main(int argc, char **argv)
{
    if (argc < 2) {
        printf("usage: %s <definitionfile>\n", argv[0]);
        return 1;
    }
    zlgen::Library library;
    library.program = argv[0];
    library.definition_file = argv[1];
    library.machine = argc > 2 ? argv[2] : "gnu";
    if (const char *home = getenv("HOME")) library.home = home;
    try {
        zlgen::generate(library);
    } catch (zlgen::Failure failure) {
        return failure.status;
    } catch (std::bad_alloc &) {
        printf("\nERROR: Not enough memory to store\n%s\n", argv[1]);
        return 255;
    }
}
