// Texts in the control window: labels that fit into their rectangle, and the breaking of long texts
// into lines.
#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>
#include <string_view>

#include "kernel/objects/exported.hh"
#include "zolpa/manager/item.h"

namespace
{

constexpr size_t longest_line = 255;

// How the rows of a label lie inside their rectangle.
struct Rows {
    int count;
    double pitch;
    double pad; // above the first and below the last row
};

// The rows are as far apart as the height allows: with a margin, without one, or a single row that
// may reach into the margin. No rows when not even that fits.
Rows fit_rows(CONTROLDEVICE *device, const char *text, double height, double d)
{
    const double margin = 2 * d;
    const int lines = 1 + static_cast<int>(std::count(text, text + strlen(text), '\n'));
    const double letters = device->stringheight("Jj");
    auto rows_of = [lines](double room, double pitch) {
        return pitch > 0 ? static_cast<int>(std::clamp<double>(room / pitch, 0, lines)) : lines;
    };
    Rows rows = {rows_of(height - margin, letters + margin), letters + margin, margin};
    if (int tight = rows_of(height, letters); rows.count < lines && tight > rows.count) {
        double pad = (height - letters * tight) / 2;
        rows = {tight, letters, pad > margin ? margin : pad > d ? d : 0};
    }
    if (rows.count > 0) return rows;
    double row = device->stringheight(text);
    if (row > height + 2 * margin) return {};
    return {1, row, row <= height ? 0 : row <= height + margin ? -d : -margin};
}

// Blanks at the end go first. What then fits without the margin is left whole.
std::string cut_to_width(CONTROLDEVICE *device, std::string line, double width, double margin)
{
    auto is_wider = [&](double room) { return device->stringwidth(line.c_str()) > room; };
    while (is_wider(width - margin) && line.ends_with(' ')) line.pop_back();
    if (!is_wider(width)) return line;
    while (!line.empty() && is_wider(width - margin)) line.pop_back();
    return line;
}

} // namespace

void g_print_label(CONTROLDEVICE *device, double d, const char *text, int horizontal, int vertical,
                   double left, double bottom, double right, double top)
try {
    if (!text || !(left < right && top < bottom)) return;
    const double margin = 2 * d, height = bottom - top;
    const Rows rows = fit_rows(device, text, height, d);
    for (int i = 0; i < rows.count; i++) {
        size_t length = strcspn(text, "\n");
        std::string line =
            cut_to_width(device, {text, std::min(length, longest_line)}, right - left, margin);
        text += length;
        if (*text) text++;

        double width = device->stringwidth(line.c_str());
        double half = device->stringheight(line.c_str()) / 2;
        double x = horizontal == 0   ? (left + right - width) / 2 + d
                   : horizontal == 1 ? right - margin - width
                                     : left + margin;
        x = std::max(std::min(x, right - width), left);
        double y = vertical == 0
                       ? top + rows.pad + (i + 0.5) * (height - 2 * rows.pad) / rows.count + half
                   : vertical == 2 ? bottom - margin - (rows.count - i - 1.5) * rows.pitch - half
                                   : top + margin + (i + 0.5) * rows.pitch + half;
        // The height includes what letters such as g have below the line: without room for it
        // a centred text would sit low, and one in a low rectangle would lose it.
        const double below_line = half * 2 / 7;
        if (vertical == 0 || y + below_line > bottom) y -= below_line;
        device->draw_string(x, y, line.c_str());
    }
} catch (...) {
    zl::without_memory(__func__);
}

// ---- long texts

namespace
{

void drop_trailing_blanks(std::string &line)
{
    line.erase(line.find_last_not_of(' ') + 1);
}

// Where a line that is too long is cut: before its last word, behind its last punctuation mark, or
// before its last letter.
size_t cutting_place(const std::string &line)
{
    size_t blank = line.rfind(' ');
    if (blank != std::string::npos) return blank + 1;
    for (size_t end = line.size() - 1; end > 0; end--)
        if (ispunct(static_cast<unsigned char>(line[end - 1]))) return end;
    return line.size() - 1;
}

// Takes the next line, of at most `most` characters, from a text and moves the cursor behind it. A
// line with a carriage return is never broken.
std::string take_line(CONTROLDEVICE *device, double width, const char *&cursor, size_t most)
{
    const char *start = cursor;
    size_t length = strcspn(start, "\n");
    std::string line(start, std::min(length, most));
    cursor += line.size();
    if (length > most) cursor += strspn(cursor, " ");

    auto is_wide = [&](const std::string &part) {
        return device->stringwidth(part.c_str()) > width;
    };
    bool breakable = line.find('\r') == std::string::npos, shortened = false;
    drop_trailing_blanks(line);
    // Measures no more of a very long line than it takes.
    for (size_t part = 128; breakable && part < line.size(); part *= 2)
        if (is_wide(line.substr(0, part))) line.resize(part);
    while (breakable && line.size() > 1 && is_wide(line)) {
        size_t end = cutting_place(line);
        cursor = start + end;
        line.resize(end);
        drop_trailing_blanks(line);
        shortened = true;
    }
    if (shortened || *cursor == '\n') line += '\n';
    if (!shortened && *cursor == '\n') cursor++;
    return line;
}

} // namespace

const char *g_format_string_line(CONTROLDEVICE *device, double, double width, const char **cursor,
                                 char *buffer, unsigned size)
try {
    if (size > 0) buffer[0] = '\0';
    if (size < 3) return *cursor;
    std::string line = take_line(device, width, *cursor, size - 2);
    memcpy(buffer, line.c_str(), line.size() + 1);
    return *cursor;
} catch (...) {
    return zl::without_memory(__func__);
}

char *g_format_string(CONTROLDEVICE *device, double, double width, const char *text)
try {
    std::string formatted;
    while (text && *text) formatted += take_line(device, width, text, std::string::npos - 1);
    return g_strdup(formatted.c_str());
} catch (...) {
    return zl::without_memory(__func__);
}
