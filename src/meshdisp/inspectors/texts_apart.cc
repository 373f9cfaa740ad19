// Finds a free line for each text, in pixels. Nobody can ask a device how large its letters are:
// they are taken to be those of the usual font.
#include "meshdisp/inspectors/texts_apart.hh"

#include <algorithm>

#include "devices/common/device_state.hh"

namespace zl::display
{

namespace
{

constexpr double letter_width = 8, letter_height = 13, line_height = letter_height + 1;

struct Line {
    double x, y, width; // from the lower left corner of the window

    bool meets(const Line &other) const
    {
        return std::abs(y - other.y) < letter_height && x < other.x + other.width &&
               other.x < x + width;
    }
};

class Window
{
public:
    explicit Window(GRAPHICDEVICE *dev) : dev(dev)
    {
        get(dev, G_RESOLUTION, size);
        if (size[0] <= 0 || size[1] <= 0) size[0] = size[1] = 500; // paper has no pixels
        dev->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
        g_matrix44_inv(combined, inverse);
    }

    Line line_of(const TextAt &text) const
    {
        const double w = divisor(text.position);
        if (!(w > 0)) return {-1, -1, 0}; // behind the viewer
        VEC3 place;
        g_matrix44_proj_vec3(place, combined, text.position);
        return {(place[0] + 1) / 2 * size[0], (place[1] + 1) / 2 * size[1],
                letter_width * double(text.text.size())};
    }

    void write(const TextAt &text)
    {
        const Line wanted = line_of(text);
        const bool is_seen =
            wanted.x >= 0 && wanted.x <= size[0] && wanted.y >= 0 && wanted.y <= size[1];
        const Line line = is_seen ? free_line(wanted) : wanted;
        if (is_seen) taken.push_back(line);
        const Vec3 shift(2 * (line.x - wanted.x) / size[0], 2 * (line.y - wanted.y) / size[1], 0);
        const Vec3 move(dot(inverse[0], shift), dot(inverse[1], shift), dot(inverse[2], shift));
        dev->text(text.position + divisor(text.position) * move, text.text.c_str());
    }

private:
    double divisor(const Vec3 &position) const
    {
        return dot(combined[3], position) + combined[3][3];
    }

    // The next one below, or else above.
    Line free_line(Line wanted) const
    {
        const double top = size[1] - letter_height;
        wanted.x = std::max(std::min(wanted.x, size[0] - wanted.width), 0.0);
        wanted.y = std::min(wanted.y, top);
        for (double step : {-line_height, line_height})
            for (Line line = wanted; line.y >= 0 && line.y <= top; line.y += step)
                if (std::ranges::none_of(taken,
                                         [&](const Line &other) { return line.meets(other); }))
                    return line;
        return wanted;
    }

    GRAPHICDEVICE *const dev;
    int size[2] = {};
    MATRIX44 combined = {}, inverse = {};
    std::vector<Line> taken;
};

} // namespace

void write_apart(GRAPHICDEVICE *dev, std::vector<TextAt> texts)
{
    Window window(dev);
    auto reading_order = [&](const TextAt &text) {
        const Line line = window.line_of(text);
        return std::pair(-std::round(line.y), line.x);
    };
    std::ranges::stable_sort(texts, {}, reading_order);
    for (const TextAt &text : texts) window.write(text);
}

} // namespace zl::display
