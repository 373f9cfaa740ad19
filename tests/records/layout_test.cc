// The public records have the same layout in C and in C++.
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <tuple>

#include "records/record.h"

extern "C" const FIELD_LAYOUT *const __start_layouts[], *const __stop_layouts[];

TEST(Records, AreTheSameInBothLanguages)
{
    using Layout = std::tuple<size_t, size_t, size_t>;
    std::map<std::string, Layout> seen[2];
    for (auto entry = __start_layouts; entry != __stop_layouts; entry++) {
        const FIELD_LAYOUT &field = **entry;
        seen[field.is_cxx][std::string(field.record) + "." + field.field] =
            Layout(field.record_size, field.offset, field.size);
    }
    EXPECT_FALSE(seen[0].empty());
    EXPECT_EQ(seen[0], seen[1]);
}
