// Asking for the names of foreign mesh files, and writing them.
#include "triang/exchange/foreign_files.hh"

#include <cctype>

#include "kernel/files/replace_file.hh"
#include "kernel/system/text.hh"

std::string zl::triang::ask_for_word(const char *question)
{
    fputs(question, stdout);
    fflush(stdout);
    std::string word;
    int c;
    do c = getchar();
    while (isspace(c));
    for (; c != EOF && !isspace(c); c = getchar()) word += char(c);
    return word;
}

bool zl::triang::write_text_file(const std::string &path, const std::function<void(FILE *)> &write)
{
    return !path.empty() && replace_file(path.c_str(), [&](const char *name) {
        FILE *file = fopen(name, "w");
        if (!file) return false;
        DecimalPoint decimal_point;
        write(file);
        const bool failed = ferror(file);
        return fclose(file) == 0 && !failed;
    });
}
