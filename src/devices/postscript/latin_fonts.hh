// PostScript that writes texts as the X fonts show them.
#pragma once

namespace zl::ps
{

// The procedure `latin` takes a font, and leaves it with the encoding of Latin-1 instead of its
// own: that of texts in the windows. PostScript has a minus there in place of the hyphen.
constexpr char latin_fonts[] =
    R"(/latin {dup length dict begin {1 index /FID eq {pop pop} {def} ifelse} forall
 /Encoding ISOLatin1Encoding 256 array copy dup 45 /hyphen put def
 /Latin currentdict end definefont} bind def
)";

} // namespace zl::ps
