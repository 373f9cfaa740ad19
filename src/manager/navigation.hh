// What an object of the display tree answers to "follow": the objects that the user can reach from
// it, laid out as the buttons of the navigation cross.
#pragma once

#include <cstring>

#include "zolpa/kernel/object.h"

namespace zl
{

struct Neighbours {
    static constexpr int cells = 9, middle = 4;

    INSTANCE *object[cells] = {};
    // How a cell is reached: 'n' next scene, 'd' data, 'c' in place, 'p' back, ' ' not at all.
    char code[cells];

    explicit Neighbours(const INSTANCE *of)
    {
        memset(code, ' ', cells);
        if (of && send(of, "find-method", "follow")) send(of, "follow", object, code);
    }

    bool leads_on(int cell) const { return object[cell] && code[cell] != ' ' && code[cell] != 'p'; }

    INSTANCE *right() const { return object[5]; } // a scene's object
    INSTANCE *below() const { return object[7]; } // the next scene
};

// In "follow": the object's data, if it has any, lie to its right.
inline void lead_to_data(INSTANCE **links, char *marks, void *data)
{
    constexpr int right = 5;
    if (!data) return;
    links[right] = static_cast<INSTANCE *>(data);
    marks[right] = 'd';
}

} // namespace zl
