// The names of the constants that items are described with, for editors and for written source.
#pragma once

#include "zolpa/widgets/choices.h"

namespace zl::item_edit
{

// As labels of a ComboButton, they end with a NULL text.
#define ZL_NAMED(constant)                                                                         \
    {                                                                                              \
        constant, #constant                                                                        \
    }

inline constexpr BUTTON_LABEL color_names[] = {
    ZL_NAMED(BLACK_COLOR),         ZL_NAMED(RED_COLOR),
    ZL_NAMED(GREEN_COLOR),         ZL_NAMED(YELLOW_COLOR),
    ZL_NAMED(BLUE_COLOR),          ZL_NAMED(MAGENTA_COLOR),
    ZL_NAMED(CYAN_COLOR),          ZL_NAMED(WHITE_COLOR),
    ZL_NAMED(FOREGROUND_COLOR),    ZL_NAMED(BACKGROUND_COLOR),
    ZL_NAMED(PRESSED_UPPER_COLOR), ZL_NAMED(PRESSED_LOWER_COLOR),
    ZL_NAMED(TEXT_COLOR),          ZL_NAMED(LINE_COLOR),
    ZL_NAMED(LIGHT_ON_COLOR),      {}};
inline constexpr BUTTON_LABEL fill_mode_names[] = {ZL_NAMED(mfMouseRelative),
                                                   ZL_NAMED(mfCreatorRelative),
                                                   ZL_NAMED(mfNorthWest),
                                                   ZL_NAMED(mfNorthEast),
                                                   ZL_NAMED(mfEastNorth),
                                                   ZL_NAMED(mfEastSouth),
                                                   ZL_NAMED(mfSouthEast),
                                                   ZL_NAMED(mfSouthWest),
                                                   ZL_NAMED(mfWestSouth),
                                                   ZL_NAMED(mfWestNorth),
                                                   {}};
inline constexpr BUTTON_LABEL active_names[] = {ZL_NAMED(ACTIVE), ZL_NAMED(INACTIVE), {}};
inline constexpr BUTTON_LABEL redraw_names[] = {
    ZL_NAMED(rfOff), ZL_NAMED(rfOn), ZL_NAMED(rfDisplist), {}};
inline constexpr BUTTON_LABEL border_names[] = {
    ZL_NAMED(bfNoBorder), ZL_NAMED(bfBorder), ZL_NAMED(bfTitle), {3, "bfBorder|bfTitle"}, {}};
inline constexpr BUTTON_LABEL format_names[] = {ZL_NAMED(dfInt),
                                                ZL_NAMED(dfFloat),
                                                ZL_NAMED(dfDouble),
                                                ZL_NAMED(dfString),
                                                ZL_NAMED(dfGroup),
                                                ZL_NAMED(dfRegexp),
                                                {}};

#undef ZL_NAMED

// NULL for a value without a name.
inline const char *name_of(int value, const BUTTON_LABEL *names)
{
    while (names->label && names->value != value) names++;
    return names->label;
}

} // namespace zl::item_edit
