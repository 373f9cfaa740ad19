// File name patterns: '*', '?' and character classes.
#include "zolpa/kernel/memory.h"

// Matches one character with the class that begins at `pattern`, behind its '['. Answers what
// follows the class, or NULL. A '-' without a character before it begins a range that is empty.
static const char *match_class(const char *pattern, unsigned char c)
{
    bool negated = *pattern == '^', found = false;
    if (negated) pattern++;
    int low = -1; // where a range would begin
    while (*pattern && *pattern != ']') {
        bool range = *pattern == '-';
        if (range) pattern++;
        if (range && *pattern == ']') return nullptr;
        if (*pattern == '\\' && pattern[1]) pattern++;
        if (!*pattern) return nullptr;
        int element = static_cast<unsigned char>(*pattern++);
        if (range ? low >= 0 && low <= c && c <= element : c == element) found = true;
        low = range ? -1 : element;
    }
    return *pattern && found != negated ? pattern + 1 : nullptr;
}

static const char *match_character(const char *pattern, char c)
{
    if (*pattern == '[') return match_class(pattern + 1, c);
    return *pattern == '?' || *pattern == c ? pattern + 1 : nullptr;
}

int g_wildcard_match(const char *pattern, const char *text)
{
    if (!pattern) pattern = "";
    if (!text) text = "";
    // Only the last '*' ever needs to take more than it did at first.
    const char *behind_star = nullptr, *taken_to = nullptr;
    while (*text) {
        const char *next;
        if (*pattern == '*') {
            behind_star = ++pattern;
            taken_to = text;
        } else if ((next = match_character(pattern, *text))) {
            pattern = next;
            text++;
        } else if (behind_star) {
            pattern = behind_star;
            text = ++taken_to;
        } else {
            return 0;
        }
    }
    while (*pattern == '*') pattern++;
    return !*pattern;
}
