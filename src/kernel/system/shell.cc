// Words for shell commands.
#include "kernel/system/shell.hh"

std::string zl::quoted(const std::string &text)
{
    std::string word = "'";
    for (char c : text)
        if (c == '\'')
            word += "'\\''";
        else
            word += c;
    return word + "'";
}

std::string zl::fill_command(const std::string &command, const std::vector<std::string> &words)
{
    std::string filled;
    size_t next = 0;
    char quote = 0; // the kind of quotes that surround the place
    for (size_t i = 0; i < command.size(); i++) {
        char c = command[i], after = i + 1 < command.size() ? command[i + 1] : 0;
        if (c == '%' && after == 's' && next < words.size()) {
            std::string around = quote ? std::string(1, quote) : "";
            filled += around + quoted(words[next++]) + around;
            i++;
            continue;
        }
        filled += c;
        if (c == '%' && after == '%') {
            i++;
        } else if (c == '\\' && after && quote != '\'') {
            filled += after;
            i++;
        } else if (c == quote) {
            quote = 0;
        } else if (!quote && (c == '\'' || c == '"')) {
            quote = c;
        }
    }
    return filled;
}
