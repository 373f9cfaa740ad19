// The little language in which the drawings of buttons are written;
// include/zolpa/widgets/icon_button.h explains it.
#include "manager/items/icon_compiler.hh"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

namespace
{

struct Mistake {
    const char *message;
    const char *place;
};

bool is_space(char c)
{
    return isspace(static_cast<unsigned char>(c));
}

const char *skip_space(const char *at)
{
    while (is_space(*at)) at++;
    return at;
}

bool is_sign(char c)
{
    return c == '+' || c == '-';
}

int color_index(char id)
{
    static constexpr char ids[] = "krgybmcwFBULT|O";
    if (id == 'V') return -1;
    const char *found = id ? strchr(ids, id) : nullptr;
    return found ? static_cast<int>(found - ids) : -2;
}

class Compiler
{
public:
    explicit Compiler(const char *text) : at(text) {}

    std::vector<ICON_OP> compile()
    {
        while (read_operator()) {
        }
        code.push_back({ICON_END, 0, 0, 0});
        return std::move(code);
    }

private:
    const char *at;
    const char *arguments = nullptr; // behind the "("
    std::vector<ICON_OP> code;
    double x = 0, y = 0;
    double angle = 0;

    // Answers false at the end.
    bool read_operator()
    {
        const char *start = at;
        std::string word;
        for (at = skip_space(at); isalpha(static_cast<unsigned char>(*at)); at++) word += *at;
        if (word.empty() && !*at) return false;
        if (*skip_space(at) == '(') {
            at = arguments = skip_space(at) + 1;
            word += is_sign(*skip_space(at)) ? "(+" : "(";
        }
        if (word == "X") return false;
        if (word == "M(" || word == "L(" || word == "R(")
            add_point(word[0], read_point());
        else if (word == "M(+" || word == "L(+" || word == "R(+")
            add_point(word[0], read_way());
        else if (word == "T(")
            angle = read_number();
        else if (word == "T(+")
            angle += read_number();
        else if (word == "O(")
            code.push_back({ICON_CIRCLE, 0, read_number(), 0});
        else if (word == "C(")
            add_color();
        else
            throw Mistake{"unknown operator", start};
        if (word != "C(") expect_end();
        return true;
    }

    struct Point {
        double x, y;
    };

    void add_point(char kind, Point point)
    {
        x = point.x;
        y = point.y;
        int op = kind == 'M' ? ICON_MOVE : kind == 'L' ? ICON_LINE : ICON_RECT;
        code.push_back({op, 0, x, y});
    }

    Point read_point()
    {
        Point point = {};
        bool complete = number(point.x) && *at++ == ',' && number(point.y);
        if (!complete) throw Mistake{"vector expected", arguments};
        return point;
    }

    // The end of a way from the last point. Its second number may be missing.
    Point read_way()
    {
        double dx = read_number(), dy = 0;
        if (*at == ',') {
            at++;
            dy = read_number();
        }
        double cosine = std::cos(angle), sine = std::sin(angle);
        return {x + cosine * dx + sine * dy, y + cosine * dy - sine * dx};
    }

    void add_color()
    {
        if (!*at) throw Mistake{"color id expected", arguments};
        int index = color_index(*at++);
        expect_end();
        if (index < -1) throw Mistake{"unknown color", at};
        code.push_back({ICON_COLOR, index, 0, 0});
    }

    double read_number()
    {
        double value;
        if (!number(value)) throw Mistake{"value expected", arguments};
        return value;
    }

    bool number(double &value)
    {
        const char *start = skip_space(at);
        const char *digits = start + is_sign(*start);
        if (*start == '+') start++; // from_chars doesn't read it
        if (!isdigit(static_cast<unsigned char>(*digits)) && *digits != '.') return false;
        auto [end, problem] = std::from_chars(start, start + strlen(start), value);
        if (problem != std::errc()) return false;
        at = end;
        return true;
    }

    void expect_end()
    {
        if (*at != ')') throw Mistake{"')' expected", at};
        at++;
    }
};

} // namespace

ICON_OP *zl::compile_icon(const char *text)
{
    try {
        std::vector<ICON_OP> code = Compiler(text).compile();
        auto *block = static_cast<ICON_OP *>(g_mem_alloc(code.size() * sizeof(ICON_OP)));
        if (block) std::copy(code.begin(), code.end(), block);
        return block;
    } catch (const Mistake &mistake) {
        fprintf(stderr, "Error in compile_icondescr: %s\n\t%s\n\t%*s^\n", mistake.message, text,
                static_cast<int>(mistake.place - text), "");
        return nullptr;
    }
}
