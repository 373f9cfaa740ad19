/* The records of the public headers must be the same for clients in C and in C++. Each file of this
 * folder names the fields of one subsystem's records. It is compiled in both languages, and
 * layout_test.cc compares what they say. */
#include <stddef.h>

struct FIELD_LAYOUT {
    const char *record;
    const char *field;
    size_t record_size;
    size_t offset;
    size_t size;
    int is_cxx;
};

#ifdef __cplusplus
#    define IS_CXX 1
#else
#    define IS_CXX 0
#endif

/* One field per line; the last field and those of doubtful type are enough. */
#define FIELD(Record, field)                                                                       \
    static const struct FIELD_LAYOUT layout_##Record##_##field = {                                 \
        #Record, #field, sizeof(Record), offsetof(Record, field), sizeof(((Record *)0)->field),    \
        IS_CXX};                                                                                   \
    __attribute__((section("layouts"),                                                             \
                   used)) static const struct FIELD_LAYOUT *const entry_##Record##_##field =       \
        &layout_##Record##_##field;
