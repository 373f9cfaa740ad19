// What the sources of the object files share: reports, records, the table of the objects that the
// open file has named so far, and the element types.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include <rpc/xdr.h>

#include "zolpa/kernel/xdr.h"

namespace zl::xdr
{

// Prints "function: message" on the standard error stream. Answers 0.
int report(const char *message, const char *function = __builtin_FUNCTION());

inline bool writes(const XDR *xdrs)
{
    return xdrs->x_op == XDR_ENCODE;
}
inline const char *verb(const XDR *xdrs)
{
    return writes(xdrs) ? "writ" : "read";
}

// ---- records: the parts of a file that a reader can skip without knowing what is in them

bool end_record(XDR *xdrs);
bool next_record(XDR *xdrs);

// ---- references

// What is known of an object of the open file. Its number is the count of start records up to its
// own.
struct Reference {
    int number = 0;
    CLASS *isa = nullptr;       // whose part of the object was coded last; NULL while pending
    INSTANCE *object = nullptr; // NULL while pending, and when the object is gone
    INSTANCE **place = nullptr; // the pointer that waits for a pending object
    std::string name;           // of a pending object; of an array's element type
    int length = 0, room = 0;   // of an array: elements in use and allocated
    int pointers = 0;           // to the object, which the file has set
    int data_pointers = 0;      // to the data of an Array
};

class ReferenceTable
{
public:
    int record = 0;  // start records so far
    int reports = 0; // failures so far
    // Arrays may have more room than elements. No data vouch for it, so that it is limited.
    size_t spare_bytes = 0, element_bytes = 0;
    size_t file_bytes = 0; // the length of the file, where it is known

    Reference &insert(int number);
    Reference *find(int number);
    // By the address of the object, or of an array's data.
    Reference *find(const void *address);
    Reference *find_object(const INSTANCE *object);
    void set_address(const Reference &reference, const void *address);
    void remove_address(const void *address);
    void forget(const INSTANCE *object); // which is gone
    void clear();

private:
    std::unordered_map<int, Reference> references;
    std::unordered_map<const void *, int> numbers;
};
extern ReferenceTable &references;

// What all arrays of a file may have in spare room, besides as much as their elements take.
extern size_t spare_room;

// The kernel's "free" tells that an object is gone.
inline void forget_object(const INSTANCE *object)
{
    if (references.record) references.forget(object);
}

// Writes the object, or its number when the file has it already, as an instance of the class.
int write_object(XDR *xdrs, INSTANCE *object, CLASS *isa);
// Reads what write_object wrote, and counts no pointer to it. Answers NULL after a report.
Reference *read_object(XDR *xdrs);
// Frees an array that was read for nobody, and lets go of the objects in it.
void drop_elements(void *block, const char *type);

// Frees what the writer of arrays keeps for the next one.
void drop_spare_carriers();

// ---- element types

struct XDR_TYPE {
    XDR_TYPE *next;
    const char *name;
    int size; // in memory
    XDR_FILTER filter;
    // Codes many numbers at once. NULL when the elements are not plain numbers.
    int (*code_numbers)(XDR *xdrs, void *numbers, size_t bytes);
};
const XDR_TYPE *find_type(const char *name);
int code_elements(XDR *xdrs, const XDR_TYPE *type, void *elements, size_t count);

// The number of entries, and what code(entry) codes of each. A wrong number ends with the file,
// before it has taken much memory.
template <class Entry, class Code>
bool code_entries(XDR *xdrs, std::vector<Entry> &entries, Code code)
{
    int number = int(entries.size());
    if (!xdr_int(xdrs, &number) || number < 0) return false;
    if (!writes(xdrs)) entries.clear();
    for (int i = 0; i < number; i++)
        if (!code(writes(xdrs) ? entries[i] : entries.emplace_back())) return false;
    return true;
}

} // namespace zl::xdr
