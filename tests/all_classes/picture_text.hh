// Pictures that are compared.
#pragma once

#include "devices/recording_device.hh"
#include "kernel/system/text.hh"

namespace zl::test
{

// All that was drawn, in its order: the same text for the same picture.
inline std::string text_of(const RecordingDevice &device)
{
    std::string text;
    auto add = [&](const Vec3 &p) { text += format("%.9g %.9g %.9g\n", p[0], p[1], p[2]); };
    for (const Patch &patch : device.patches)
        for (const Vertex &vertex : patch.vertices)
            add(vertex.position), add(vertex.normal), add(vertex.color);
    for (const Line &line : device.lines) add(line.from), add(line.to), add(line.color);
    for (const Point &point : device.points) add(point.position), add(point.color);
    for (const Text &each : device.texts) text += each.text, add(each.position);
    return text;
}

} // namespace zl::test
