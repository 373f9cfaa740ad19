// The entries of a colour table and the bounds of a partition: arrays in the order of their values,
// which may be repeated beyond their ends.
#pragma once

#include <cmath>

#include "colorbar/core/marks.hh"
#include "colorbar/mappings/mapping.hh"

namespace zl
{

inline double place_of(const ICOLOR &entry)
{
    return entry.value;
}
inline double place_of(const CBM_AREA &area)
{
    return area.bound;
}

// The first entry above a value, or the end.
template <class Entry> Entry *first_above(Entry *first, Entry *end, double value)
{
    return std::upper_bound(first, end, value,
                            [](double v, const Entry &entry) { return v < place_of(entry); });
}

// It goes behind those with the same value. Answers its index.
template <class Entry> int insert_sorted(Entry *&entries, int &count, Entry entry)
{
    const int index = int(first_above(entries, entries + count, place_of(entry)) - entries);
    resize_array(entries, count, count + 1, entry);
    std::rotate(entries + index, entries + count, entries + count + 1);
    count++;
    return index;
}

template <class Entry> Entry take_out(Entry *&entries, int &count, int index)
{
    const Entry entry = entries[index];
    std::move(entries + index + 1, entries + count, entries + index);
    resize_array(entries, count, count - 1, entry);
    count--;
    return entry;
}

inline bool is_known_mode(int mode)
{
    return mode >= CBM_ONCE && mode <= CBM_MIRROR;
}

// Where a value falls between the first and the last entry when they are repeated.
inline double folded(double value, int mode, double first, double last)
{
    if (mode == CBM_ONCE) return value;
    const double beyond = std::fmod(value - first, last - first);
    if (std::isnan(beyond)) return first;
    if (mode == CBM_MIRROR || beyond >= 0) return first + std::fabs(beyond);
    return first + beyond + (last - first);
}

// Between entry `index` and the next, at a fraction of the way.
struct Interval {
    int index;
    double fraction;
};

// For at least two entries, and a value between their ends.
template <class Entry> Interval interval_of(const Entry *entries, int count, double value)
{
    const Entry *upper = first_above(entries + 1, entries + count - 1, value);
    const double from = place_of(upper[-1]), width = place_of(*upper) - from;
    return {int(upper - entries) - 1, width > 0 ? (value - from) / width : 1};
}

inline ITEM *mode_choice(void *mapping, int mode)
{
    const BUTTON_LABEL modes[] = {
        {CBM_ONCE, "once"}, {CBM_MIRROR, "mirror"}, {CBM_REPEAT, "repeat"}, {0, nullptr}};
    return controls::choice(ComboButton, "mode", modes, mode, mapping, "set-mode");
}

// Makes a choice in a row of the panel show what a method has set.
inline void show_in_row(ITEM *panel, const char *row_name, int value)
{
    ITEM *row = panel ? send(panel, "get-entry-by-name", row_name, 0) : nullptr;
    if (row) controls::show_choice(send(row, "get-entry", nullptr, ComboButton), value);
}

} // namespace zl
