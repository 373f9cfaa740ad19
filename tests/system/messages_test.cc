// Messages are texts, which no compiler checks. Here the sources are read for every message that
// the library and the examples send: with all projects in use, some class must answer it, and take
// such arguments. What items and hot keys send later is found in the items and hot keys themselves.
#include <bit>
#include <filesystem>
#include <map>
#include <set>
#include <span>

#include "kernel/containers/list.hh"
#include "kernel/objects/sending.hh"
#include "manager/desk.hh"
#include "printed.hh"
#include "projects/project.hh"
#include "source_tree.hh"
#include "system/dangling_names.hh"
#include "system/sessions.hh"

using namespace zl;
using namespace zl::test;

namespace
{

// Names that clients may answer, and the library does not.
const std::set<std::string> left_to_clients = {
    "add-shape-to-list",   // of a Layer that is no rectangle,
    "cut-shape-from-list", // like this,
    "is-inside",           // this
    "make-self-list",      // and this
    "build-patch",         // a grid between more than four corners
    "convert-to-hmesh",    // how a client's mesh becomes a hierarchical one,
    "convert-to-hmesh2d",  // also when it was a triangulation
    "free-data",           // of a mesh that carries data of the client
    "isoline",             // of Mesh2d: clients add it together with its displays
    "softimage",           // a format that a module may write
    "no-method",           // of a button from the item editor, until its user names another
    "setup-undo",          // before a module is replaced in the running program
    "shear",               // what examples/messages.c asks in vain
    "unshare",             // objects of a time step that have memory in common
};

// Messages whose texts are names of methods, and tags that are followed by some.
const std::set<std::string> about_methods = {
    "add-cross-depend", "add-display-object", "enumerate-methods", "find-method",
    "send-to-layers",   "set-action",         "set-add-action",    "set-draw-method",
    "set-eval",         "set-method",         "set-nstd-method",   "set-reset-button",
    "set-tab-action",   "set-value-changed",  "universal"};
const std::map<std::string, int> tags = {
    {"I_Action", 1}, {"I_AddAction", 2}, {"I_DrawMethod", 1},  {"I_Eval", 2},
    {"I_Method", 1}, {"I_TabAction", 1}, {"I_ValueChanged", 1}};

// ---- the words of a source file

struct Token {
    char kind; // '"' for a text, 'a' for a word or number, otherwise the character itself
    std::string text;
    int line;
};
using Tokens = std::span<const Token>;

std::vector<Token> tokens_of(const std::string &source)
{
    std::vector<Token> tokens;
    auto is_word = [](char c) { return isalnum(c) || c == '_'; };
    auto behind = [&](const char *mark, size_t from) {
        const size_t at = source.find(mark, from);
        return at == std::string::npos ? source.size() : at + strlen(mark);
    };
    int line = 1;
    for (size_t at = 0, end; at < source.size(); at = end) {
        const char c = source[at];
        end = at + 1;
        if (c == '#' || source.compare(at, 2, "//") == 0) {
            end = behind("\n", at);
        } else if (source.compare(at, 2, "/*") == 0) {
            end = behind("*/", at);
        } else if (source.compare(at, 3, "R\"(") == 0) {
            end = behind(")\"", at);
        } else if (c == '"' || c == '\'') {
            while (end < source.size() && source[end] != c) end += source[end] == '\\' ? 2 : 1;
            tokens.push_back({c, source.substr(at + 1, end - at - 1), line});
            end++;
        } else if (is_word(c)) {
            auto goes_on = [&](char next) { return is_word(next) || (isdigit(c) && next == '.'); };
            while (end < source.size() && goes_on(source[end])) end++;
            tokens.push_back({'a', source.substr(at, end - at), line});
        } else if (!isspace(c)) {
            tokens.push_back({c, {c}, line});
        }
        line += std::count(&source[at], &source[std::min(end, source.size())], '\n');
    }
    return tokens;
}

// What stands between the parenthesis that the tokens begin with and its partner.
std::vector<Tokens> arguments_of(Tokens tokens, size_t *length = nullptr)
{
    std::vector<Tokens> arguments;
    size_t at = 0, begin = 1;
    for (int depth = 0; at < tokens.size(); at++) {
        const char kind = tokens[at].kind;
        depth += strchr("([{", kind) ? 1 : strchr(")]}", kind) ? -1 : 0;
        if (depth > 1 || (depth == 1 && kind != ',')) continue;
        if (at > begin) arguments.push_back(tokens.subspan(begin, at - begin));
        begin = at + 1;
        if (depth == 0) break;
    }
    if (length) *length = at + 1;
    return arguments;
}

// ---- the messages of a source file

struct Sent {
    std::string place, name;
    std::string receiver = {}; // when it is a single word
    std::string function = {}; // that sends it
    // A letter for each argument: d for a real number, i for another constant, ? for the rest.
    std::optional<std::string> arguments = {};
};

using Found = std::function<void(const Sent &)>;

char kind_of(Tokens argument)
{
    if (argument.size() != 1) return '?';
    const Token &token = argument[0];
    if (token.kind == '"' || token.text == "NULL" || token.text == "nullptr") return 'i';
    if (!isdigit(token.text[0])) return '?';
    return token.text.find_first_of(".e") == std::string::npos ? 'i' : 'd';
}

std::string kinds_of(std::span<const Tokens> arguments)
{
    std::string kinds;
    for (Tokens argument : arguments) kinds += kind_of(argument);
    return kinds;
}

// The texts that an argument may be: one, or two behind a condition.
std::vector<std::string> texts_of(Tokens argument)
{
    std::vector<std::string> texts;
    for (size_t at = 0; at < argument.size(); at++) {
        const bool begins = at == 0 || strchr("?:", argument[at - 1].kind);
        const bool ends = at + 1 == argument.size() || argument[at + 1].kind == ':';
        if (argument[at].kind == '"' && begins && ends) texts.push_back(argument[at].text);
    }
    return texts;
}

// Finds send (receiver, "name", ...), also with two names behind a condition, and in C
// ZOLPA (receiver, "name") (...). What writes C sources has a send ("name", text).
void find_sends(Tokens tokens, Sent sent, const Found &found)
{
    const std::string &word = tokens[0].text;
    if (word != "send" && word != "send_stored" && word != "ZOLPA") return;
    size_t length;
    const std::vector<Tokens> all = arguments_of(tokens.subspan(1), &length);
    if (all.size() < 2) return;
    const bool writes = all[0][0].kind == '"';
    const Tokens name = all[writes ? 0 : 1];
    if (!writes && all[0].size() == 1) sent.receiver = all[0][0].text;
    if (word == "ZOLPA" && tokens[length + 1].kind == '(')
        sent.arguments = kinds_of(arguments_of(tokens.subspan(length + 1)));
    else if (word == "send" && !writes)
        sent.arguments = kinds_of(std::span(all).subspan(2));
    for (const std::string &text : texts_of(name)) {
        sent.name = text;
        found(sent);
        if (about_methods.contains(text))
            for (size_t i = 2; i < all.size(); i++)
                for (const std::string &method : texts_of(all[i])) found({sent.place, method});
    }
}

void find_tagged(Tokens tokens, const std::string &place, const Found &found)
{
    const auto tag = tags.find(tokens[0].text);
    for (int i = 0; tag != tags.end() && i < tag->second; i++)
        if (const Token &name = tokens[2 + 2 * i]; name.kind == '"') found({place, name.text});
}

// ---- who answers

class Answers
{
public:
    Answers()
    {
        for (CLASS *isa : class_and_subclasses(Root))
            for (const METHOD *method : own_methods(isa)) {
                methods[method->name].push_back(method);
                functions[c_name(std::string(isa->name) + "_" + method->name)] = isa;
            }
    }

    bool is_method(const std::string &function) const { return functions.contains(function); }

    bool has(const Sent &sent) const
    {
        std::string name = sent.name;
        const bool is_class = class_named(sent.receiver.c_str());
        const CLASS *start = is_class ? class_named(sent.receiver.c_str()) : nullptr;
        if (sent.receiver == "self" && is_method(sent.function))
            start = functions.at(sent.function);
        if (name[0] == '@') {
            start = class_named(name.substr(1, name.find(':') - 1).c_str());
            name.erase(0, name.find(':') + 1);
        }
        const bool is_inherited = name[0] == '^';
        while (start && name[0] == '^') {
            start = start->superclass;
            name.erase(0, 1);
        }
        name.erase(0, name.find_first_not_of("~=^"));
        // An object may belong to a subclass.
        auto answers = [&](const METHOD *method) {
            return !start || g_is_subclass_of(start, method->isa) ||
                   (!is_class && !is_inherited && g_is_subclass_of(method->isa, start));
        };
        return std::ranges::any_of(of_name(name),
                                   [&](const METHOD *method) {
                                       return answers(method) &&
                                              (!sent.arguments || takes(method, *sent.arguments));
                                   }) ||
               (start && std::ranges::any_of(of_name("universal"), answers));
    }

private:
    const std::vector<const METHOD *> &of_name(const std::string &name) const
    {
        static const std::vector<const METHOD *> none;
        const auto found = methods.find(name);
        return found == methods.end() ? none : found->second;
    }

    static std::string c_name(std::string name)
    {
        for (char &c : name) c = c == '-' ? '_' : char(tolower(c));
        return name;
    }

    // The signature has a bit for each argument, set for a double, behind a leading 1.
    static bool takes(const METHOD *method, const std::string &arguments)
    {
        if (!method->signature) return true;
        if (size_t(std::bit_width(method->signature)) != arguments.size() + 1) return false;
        for (size_t i = 0; i < arguments.size(); i++) {
            const bool is_real = method->signature >> (arguments.size() - 1 - i) & 1;
            if (arguments[i] != '?' && (arguments[i] == 'd') != is_real) return false;
        }
        return true;
    }

    std::map<std::string, std::vector<const METHOD *>> methods;
    std::map<std::string, const CLASS *> functions; // of the methods, by their C names
};

// The sends of a file, each with the method in which it stands.
void find_messages(const std::filesystem::path &path, const Answers &answers, const Found &found)
{
    std::ifstream file(path);
    const std::vector<Token> tokens = tokens_of({std::istreambuf_iterator<char>(file), {}});
    std::set<std::string> added; // by an example, for its own objects
    for (size_t at = 3; at < tokens.size(); at++)
        if (tokens[at].kind == '"' && tokens[at - 3].text == "add-method")
            added.insert(tokens[at].text);
    std::string function;
    int depth = 0, outside = 0;
    auto found_one = [&](const Sent &sent) {
        if (!added.contains(sent.name)) found(sent);
    };
    for (size_t at = 0; at + 1 < tokens.size(); at++) {
        const Token &token = tokens[at];
        depth += token.kind == '{' ? 1 : token.kind == '}' ? -1 : 0;
        if (token.kind == '}' && depth == outside) function.clear();
        const std::string place = path.string() + ":" + std::to_string(token.line);
        find_tagged(Tokens(tokens).subspan(at), place, found_one);
        if (token.kind != 'a' || tokens[at + 1].kind != '(') continue;
        if (at && tokens[at - 1].kind == '*' && answers.is_method(token.text)) {
            function = token.text;
            outside = depth;
        }
        find_sends(Tokens(tokens).subspan(at), {place, "", "", function, {}}, found_one);
    }
}

class Messages : public Desk
{
protected:
    Messages()
    {
        for (const PROJECT *project : all_projects()) projects.push_back(project->name);
        printed(1, [&] { // that this device has no clipping planes, and the like
            for (const std::string &name : projects) g_project_use(name.c_str(), 0);
        });
    }
    ~Messages() override
    {
        for (const std::string &name : projects) g_project_unuse(name.c_str());
    }
    std::vector<std::string> projects;
};

} // namespace

TEST_F(Messages, HaveAMethod)
{
    const Answers answers;
    int count = 0;
    for (const char *folder : {"src", "examples"})
        for (const auto &entry : std::filesystem::recursive_directory_iterator(source_path(folder)))
            if (entry.is_regular_file())
                find_messages(entry.path(), answers, [&](const Sent &sent) {
                    count++;
                    EXPECT_TRUE(left_to_clients.contains(sent.name) || answers.has(sent))
                        << sent.place << ": nobody answers \"" << sent.name << "\" ("
                        << sent.arguments.value_or("...") << ")";
                });
    EXPECT_GT(count, 5000);
}

TEST_F(Messages, OfItemsAndHotKeysHaveAMethod)
{
    EXPECT_EQ(dangling_names(), "");
    for (const Hotkey *key : entries<Hotkey>(manager->hotkeys))
        for (const auto &[type, text, value, count] : key->actions) {
            const bool sends = type == G_HOT_SEND_METHOD || type == G_HOT_ITEM_METHOD;
            EXPECT_TRUE(!sends || is_answered(nullptr, (text + "-send").c_str())) << text;
        }
}
