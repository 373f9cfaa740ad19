// Distinguished values, the entries of a colour table and the bounds of a partition are all edited
// as marks on a MultiEditor, which also keeps their names. This is how their owners change these
// marks without being told of it themselves.
#pragma once

#include <algorithm>
#include <vector>

#include "zolpa/widgets/multi_ruler.h"

namespace zl
{

constexpr int no_mark = -1;

class Marks
{
public:
    // Without an editor there are no marks, and changes do nothing.
    explicit Marks(MULTIEDITOR *editor) : editor(editor) {}

    // An editor that sends its owner the method when the user changes something.
    static MULTIEDITOR *new_editor(const char *name, void *owner, const char *method);

    bool has(int id) const;
    std::vector<int> all() const;
    int active() const; // or no_mark
    double value(int id) const;
    const char *name(int id) const; // or NULL

    int add(double value, const char *name) const; // answers the identifier
    void move(int id, double value) const;
    void rename(int id, const char *name) const;
    void remove(int id) const;

private:
    MULTIEDITOR *editor;
};

// Where the entry with this mark stands, or -1.
template <class Entry> int index_of_mark(const Entry *entries, int count, int id)
{
    for (int i = 0; i < count && id != no_mark; i++)
        if (entries[i].id == id) return i;
    return -1;
}

// Resizes a kernel array; new entries are copies of `filler`.
template <class Entry> void resize_array(Entry *&array, int old, int count, const Entry &filler)
{
    const long size = sizeof(Entry);
    if (count == 0 && array) g_mem_free(array, old * size);
    array = count ? static_cast<Entry *>(g_mem_realloc(array, old * size, count * size)) : nullptr;
    if (count > old) std::fill(array + old, array + count, filler);
}

} // namespace zl
