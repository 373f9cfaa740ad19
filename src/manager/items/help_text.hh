// What the help box and the help viewer both say.
#pragma once

#include <algorithm>
#include <string>

namespace zl
{

constexpr const char *no_help_text =
    "Sorry, no help available\nfor this Item.\nTry to read the ZOLPA Manual.";

inline std::string help_caption(const char *label)
{
    std::string caption = std::string("Help for \"") + (label ? label : "") + "\"";
    std::ranges::replace(caption, '\n', ' ');
    return caption;
}

} // namespace zl
