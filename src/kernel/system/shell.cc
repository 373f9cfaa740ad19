// Words for shell commands.
#include "kernel/system/shell.hh"

#include <utility>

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

namespace
{

// What stands open around a place in a command. In parentheses and backquotes quotes begin afresh.
class Surroundings
{
public:
    // The character that ends the innermost of them, or 0.
    char end() const { return ends.empty() ? 0 : ends.back(); }
    bool takes_next_literally() const { return previous == '\\'; }

    void pass(char c)
    {
        const char before = std::exchange(previous, c);
        if (before != '\\')
            change(c, before);
        else if (c == '"' && ends.find("\"`") != ends.npos) // there it stands for a quote
            change(c, 0);
        if (before == '\\' || (c == '\\' && end() == '\'')) previous = 0;
    }

private:
    void change(char c, char before)
    {
        const char innermost = end();
        if (c == innermost)
            ends.pop_back();
        else if (innermost == '\'')
            return;
        else if (c == '"' || c == '`' || (c == '\'' && innermost != '"'))
            ends += c;
        else if (c == '(' && (before == '$' || innermost != '"'))
            ends += ')';
    }

    std::string ends;
    char previous = 0; // 0 also behind a character that was taken literally
};

// Places a variable so that the shell puts its whole value there.
std::string unbroken(const std::string &variable, char surrounded_by)
{
    if (surrounded_by == '"') return variable;
    return surrounded_by == '\'' ? "'\"" + variable + "\"'" : '"' + variable + '"';
}

} // namespace

std::string zl::fill_command(const std::string &command, const std::vector<std::string> &words)
{
    std::string variables, filled;
    size_t next = 0;
    Surroundings around;
    for (size_t i = 0; i < command.size(); i++) {
        const char c = command[i], after = i + 1 < command.size() ? command[i + 1] : 0;
        const bool stands_for_other = c == '%' && !around.takes_next_literally();
        if (stands_for_other && after == 's' && next < words.size()) {
            const std::string name = "word" + std::to_string(next);
            variables += name + '=' + quoted(words[next++]) + "; ";
            filled += unbroken("${" + name + '}', around.end());
            i++;
            continue;
        }
        if (stands_for_other && after == '%') i++;
        filled += c;
        around.pass(c);
    }
    return variables + filled;
}
