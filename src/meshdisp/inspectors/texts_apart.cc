// Finds a free line for each text, in pixels. Nobody can ask a device how large its letters are:
// they are taken to be those of the usual font.
#include "meshdisp/inspectors/texts_apart.hh"

#include <algorithm>

#include "devices/common/device_state.hh"
#include "triang/picking/point_choice.hh"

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
    explicit Window(GRAPHICDEVICE *dev) : dev(dev), places(dev)
    {
        get(dev, G_RESOLUTION, size);
        if (size[0] <= 0 || size[1] <= 0) size[0] = size[1] = 500; // paper has no pixels
        MATRIX44 combined;
        dev->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
        can_move = g_matrix44_invert_gauss(combined, inverse);
    }

    Line line_of(const TextAt &text) const
    {
        const std::optional<Vec3> place = places.of(text.position);
        if (!place) return {-1, -1, 0}; // behind the viewer
        return {((*place)[0] + 1) / 2 * size[0], ((*place)[1] + 1) / 2 * size[1],
                letter_width * double(text.text.size())};
    }

    void write(const TextAt &text)
    {
        const Line wanted = line_of(text);
        const bool is_seen =
            wanted.x >= 0 && wanted.x <= size[0] && wanted.y >= 0 && wanted.y <= size[1];
        const Line line = is_seen && can_move ? free_line(wanted) : wanted;
        if (is_seen) taken.push_back(line);
        Vec3 position = text.position;
        if (line.x != wanted.x || line.y != wanted.y) {
            const Vec3 place(2 * line.x / size[0] - 1, 2 * line.y / size[1] - 1,
                             (*places.of(position))[2]);
            g_matrix44_proj_vec3(position, inverse, place);
        }
        dev->text(position, text.text.c_str());
    }

private:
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
    const WindowPlaces places;
    int size[2] = {};
    MATRIX44 inverse = {};
    bool can_move; // not in a scene that is flattened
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
