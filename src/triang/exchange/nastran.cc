// Bulk data of NASTRAN, in fields of eight columns: solids are read from GRID and CTETRA cards, and
// surfaces written as GRID and CTRIA3 cards.
#include <array>
#include <charconv>
#include <fstream>
#include <optional>
#include <unordered_map>

#include "kernel/system/text.hh"
#include "triang/exchange/foreign_files.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// ---- reading

using Text = std::string_view;

Text trimmed(Text text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return text.substr(0, text.find_last_not_of(" \t") + 1);
}

// Takes a number from the front of the text.
template <class Number> std::optional<Number> take(Text &text)
{
    text = trimmed(text);
    if (text.starts_with('+')) text.remove_prefix(1);
    Number number;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (problem != std::errc()) return {};
    text.remove_prefix(end - text.data());
    return number;
}

template <class Number> std::optional<Number> whole_field(Text field)
{
    const auto number = take<Number>(field);
    return field.empty() ? number : std::nullopt;
}

// A blank field is 0, and the E of an exponent may be left out: 1.5-3.
std::optional<double> real_field(Text field)
{
    std::string text(trimmed(field));
    if (text.empty()) return 0;
    const size_t sign = text.find_first_of("+-", text.find('.'));
    if (sign != text.npos && toupper(text[sign - 1]) != 'E') text.insert(text.begin() + sign, 'E');
    const auto number = whole_field<double>(text);
    return number && std::isfinite(*number) ? number : std::nullopt;
}

class Reader
{
public:
    // What is wrong is printed.
    bool read(std::istream &file)
    {
        for (std::string card; std::getline(file, card);) {
            line++;
            if (card.ends_with('\r')) { // that ends the card, and an empty line follows
                line++;
                return refuse_character('\n');
            }
            if (!(card[0] == 'G'   ? read_grid(card)
                  : card[0] == 'C' ? read_tetrahedron(card, file.eof())
                                   : refuse_character(card.empty() ? '\n' : card[0])))
                return false;
        }
        return !file.bad();
    }

    TRIANG3D *make_solid(CLASS *isa, const char *name) const
    {
        auto *solid = new_mesh<TRIANG3D>(isa, name, points.size(), tetrahedra.size());
        if (!solid) return nullptr;
        for (size_t i = 0; i < points.size(); i++) {
            solid->x[i] = points[i][0];
            solid->y[i] = points[i][1];
            solid->z[i] = points[i][2];
        }
        for (size_t e = 0; e < tetrahedra.size(); e++)
            std::ranges::copy(tetrahedra[e], solid->vertex[e]);
        send(solid, "identify-nbs-send");
        return solid;
    }

private:
    bool refuse_character(char first) const
    {
        printf("First character(%c) in line %ld is not nastran-format, exit.\n", first, line);
        return false;
    }
    bool refuse(const char *reason) const
    {
        printf("The card in line %ld %s.\n", line, reason);
        return false;
    }

    bool read_grid(Text card)
    {
        if (!card.starts_with("GRID")) {
            printf("This is not nastran-format, 'G' must be followed by 'RID'!\n");
            printf("but in this case: %7s\n", std::string(card.substr(1, 7)).c_str());
            return false;
        }
        if (card.size() < 48) return refuse("is cut off");
        if (!trimmed(card.substr(48)).empty()) return refuse("has too many fields");
        const auto number = whole_field<int>(card.substr(8, 8));
        // x may reach into the field of the coordinate system, which can only be the basic one.
        auto x = real_field(card.substr(16, 16));
        if (const auto system = whole_field<int>(card.substr(16, 8)); system && !x) {
            if (*system) return refuse("has a coordinate system of its own");
            x = real_field(card.substr(24, 8));
        }
        const auto y = real_field(card.substr(32, 8)), z = real_field(card.substr(40, 8));
        if (!number || *number < 0 || !x || !y || !z) return refuse("has a damaged number");
        point_of_grid[*number] = points.size();
        points.emplace_back(*x, *y, *z);
        return true;
    }

    bool read_tetrahedron(Text card, bool lacks_line_end)
    {
        if (!card.starts_with("CTETRA")) {
            printf("This is not nastran-format, 'C' must be followed by 'TETRA'!\n");
            return false;
        }
        // Among cards of one length, a shorter last one has lost digits.
        if (lacks_line_end && card.size() < common_length) return refuse("is cut off");
        common_length = tetrahedra.empty() || card.size() == common_length ? card.size() : 0;

        Text fields = card.substr(std::min<size_t>(8, card.size()));
        std::array<int, 4> corners;
        for (int i = -2; i < 4; i++) { // after the numbers of the element and its property
            const auto number = take<int>(fields);
            if (!number) return refuse(fields.empty() ? "is cut off" : "has a damaged number");
            if (i < 0) continue;
            const auto point = point_of_grid.find(*number);
            if (point == point_of_grid.end()) return refuse("names a grid that is not defined");
            corners[i] = point->second;
        }
        if (!fields.empty()) return refuse("has too many fields");
        tetrahedra.push_back(corners);
        return true;
    }

    long line = 0;
    size_t common_length = 0; // of all CTETRA cards so far, or 0
    std::unordered_map<int, int> point_of_grid;
    std::vector<Vec3> points;
    std::vector<std::array<int, 4>> tetrahedra;
};

// ---- writing

// As many digits as fit, with an exponent: 1.5E+9. One below 0 stands without its letter: 1.5-9.
std::string text_with_exponent(double number, size_t width)
{
    std::string text;
    for (int digits = int(width); digits >= 0; digits--) {
        text = format("%#.*E", digits, number);
        if (const size_t minus = text.find("E-"); minus != text.npos) text.erase(minus, 1);
        const size_t sign = text.find_last_of("+-");
        if (text[sign + 1] == '0') text.erase(sign + 1, 1);
        if (text.size() > width && !digits && text[sign] == '+') text.erase(sign, 1);
        if (text.size() <= width) break;
    }
    return text;
}

// Decimals are cut off, unless an exponent keeps more of the number.
std::string real_text(double number, size_t width)
{
    const std::string decimals = format("%f", number), exponent = text_with_exponent(number, width);
    if (decimals.find('.') > width) return exponent;
    const std::string cut = decimals.substr(0, width);
    auto error_of = [=](const std::string &text) {
        return std::abs(real_field(text).value_or(0) - number);
    };
    return exponent.size() <= width && error_of(exponent) < error_of(cut) ? exponent : cut;
}

void write_cards(FILE *file, const TRIANG2D *mesh)
{
    for (int i = 0; i < mesh->number_of_points; i++) {
        const Vec3 p = point_at(mesh, i);
        fprintf(file, "GRID    %8d        %8s %7s %7s\n", i + 1, real_text(p[0], 8).c_str(),
                real_text(p[1], 7).c_str(), real_text(p[2], 7).c_str());
    }
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const auto [a, b, c] = mesh->vertex[e];
        fprintf(file, "CTRIA3  %8d%8d%8d%8d%8d\n", e + 1, 16, a + 1, b + 1, c + 1);
    }
}

bool fits_the_fields(const TRIANG2D *mesh)
{
    for (const double *axis : {mesh->x, mesh->y, mesh->z})
        for (int i = 0; axis && i < mesh->number_of_points; i++)
            if (!std::isfinite(axis[i])) return false;
    return std::max(mesh->number_of_points, mesh->number_of_elements) <= 99'999'999;
}

} // namespace

/// Asks on the terminal for the name of a NASTRAN file of GRID and CTETRA cards, and for a name for
/// the solid. Returns the solid, which the caller owns, or NULL when the file has any other line,
/// also a comment.
extern "C" void *triang3d_read_nastran()
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("nastran-to-t3: can't manage instances");
    const std::string path = ask_for_word("name of 3D-nastranfile that is to read:\n");
    const std::string name = ask_for_word("name of the TRIANG3D-instance that will be created:\n");
    std::ifstream file(path);
    if (!file) return self.fail("file may not be opened");
    Reader reader;
    if (!reader.read(file)) return self.fail("read-nastran: the file can't be read");
    return self.done(reader.make_solid(self, name.c_str()));
}
ZL_METHOD(Triang3d, "read-nastran", triang3d_read_nastran, 0);

/// Asks on the terminal for a file name, and writes the surface as GRID and CTRIA3 cards of
/// NASTRAN. Returns the receiver, or NULL.
extern "C" void *triang2d_write_nastran_send()
{
    ZL_RECEIVER(TRIANG2D);
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    if (!fits_the_fields(self)) return self.fail("write-nastran: a number does not fit its field");
    const std::string path = ask_for_word(" name of Nastranfile? (max. 20 characters) ");
    if (!write_text_file(path, [&](FILE *file) { write_cards(file, self); }))
        return self.fail("File may not be opened");
    return self.done();
}
ZL_METHOD(Triang2d, "write-nastran-send", triang2d_write_nastran_send, METHOD_UPDATES);
