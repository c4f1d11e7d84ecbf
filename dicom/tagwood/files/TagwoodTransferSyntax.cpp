/*
 * Gives the name of a transfer syntax by using its value as the index into a table.
 */
#include "TagwoodTransferSyntax.h"

#include <iterator>

namespace Tagwood {

std::string toString(TransferSyntax syntax)
{
    // In the order of the enumeration.
    static const char* const names[] = {
        "INVALID_TRANSFER_SYNTAX",
        "IMPLICIT_LITTLE_ENDIAN",
        "EXPLICIT_LITTLE_ENDIAN",
        "EXPLICIT_BIG_ENDIAN",
        "IMPLICIT_BIG_ENDIAN",
        "DEFLATED_EXPLICIT_LITTLE_ENDIAN",
        "RLE",
        "JPEG_BASELINE",
        "JPEG_EXTENDED_2_4",
        "JPEG_EXTENDED_3_5",
        "JPEG_SPEC_NON_HIER_6_8",
        "JPEG_SPEC_NON_HIER_7_9",
        "JPEG_FULL_PROG_NON_HIER_10_12",
        "JPEG_FULL_PROG_NON_HIER_11_13",
        "JPEG_LOSSLESS_NON_HIER_14",
        "JPEG_LOSSLESS_NON_HIER_15",
        "JPEG_EXTENDED_HIER_16_18",
        "JPEG_EXTENDED_HIER_17_19",
        "JPEG_SPEC_HIER_20_22",
        "JPEG_SPEC_HIER_21_23",
        "JPEG_FULL_PROG_HIER_24_26",
        "JPEG_FULL_PROG_HIER_25_27",
        "JPEG_LOSSLESS_HIER_28",
        "JPEG_LOSSLESS_HIER_29",
        "JPEG_LOSSLESS_HIER_14",
        "JPEG_2000_LOSSLESS_ONLY",
        "JPEG_2000",
        "JPEG_LS_LOSSLESS",
        "JPEG_LS_LOSSY",
        "MPEG2_MPML",
        "JPEG_2000_MC_LOSSLESS_ONLY",
        "JPEG_2000_MC",
    };
    // Catches a name too many or too few, but not two in the wrong order. The table has 32 names,
    // so JPEG_2000_MC has to be 31.
    static_assert(std::size(names) == JPEG_2000_MC + 1);
    // The cast turns a negative value into a very large one, so a single comparison covers both
    // ends: -1 and 32 both give the name of INVALID_TRANSFER_SYNTAX.
    return names[unsigned(syntax) < std::size(names) ? syntax : INVALID_TRANSFER_SYNTAX];
}
} // namespace Tagwood
