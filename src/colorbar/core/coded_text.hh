// Texts in the files of colour bars, where a text may be missing.
#pragma once

#include <optional>
#include <string>

#include "kernel/memory/new_record.hh"
#include "zolpa/kernel/xdr.h"

namespace zl
{

struct OptionalText {
    std::optional<std::string> text;

    OptionalText(const char *given = nullptr)
    {
        if (given) text = given;
    }
    const char *get() const { return text ? text->c_str() : nullptr; }

    bool code(XDR *xdrs)
    {
        char *coded = text ? new_text(get()) : nullptr;
        const bool whole = g_xdr_string(xdrs, &coded);
        *this = coded;
        g_strfree(coded);
        return whole;
    }
};

} // namespace zl
