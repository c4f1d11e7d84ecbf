/*
 * Translates value representations and transfer syntaxes between DCMTK and Tagwood with two
 * tables. Tagwood's enumerator is the index, so one direction is a lookup and the other a search
 * for the position. An enumerator added to Tagwood needs its entry at the same place here.
 */
#include "OffisVr.h"

namespace Tagwood_OFFIS {

using namespace Tagwood;

namespace {

// In the order of Tagwood::Vr.
const DcmEVR evrs[] = {EVR_AE, EVR_AS, EVR_CS, EVR_DA, EVR_DS, EVR_DT, EVR_IS, EVR_LO, EVR_LT, EVR_PN,
                       EVR_SH, EVR_ST, EVR_TM, EVR_UT, EVR_UI, EVR_SS, EVR_US, EVR_AT, EVR_SL, EVR_UL,
                       EVR_FL, EVR_FD, EVR_OB, EVR_OW, EVR_OL, EVR_OF, EVR_SQ, EVR_UN};

// In the order of Tagwood::TransferSyntax.
const E_TransferSyntax xfers[] = {
    EXS_Unknown,
    EXS_LittleEndianImplicit,
    EXS_LittleEndianExplicit,
    EXS_BigEndianExplicit,
    EXS_BigEndianImplicit,
    EXS_DeflatedLittleEndianExplicit,
    EXS_RLELossless,
    EXS_JPEGProcess1,
    EXS_JPEGProcess2_4,
    EXS_JPEGProcess3_5,
    EXS_JPEGProcess6_8,
    EXS_JPEGProcess7_9,
    EXS_JPEGProcess10_12,
    EXS_JPEGProcess11_13,
    EXS_JPEGProcess14,
    EXS_JPEGProcess15,
    EXS_JPEGProcess16_18,
    EXS_JPEGProcess17_19,
    EXS_JPEGProcess20_22,
    EXS_JPEGProcess21_23,
    EXS_JPEGProcess24_26,
    EXS_JPEGProcess25_27,
    EXS_JPEGProcess28,
    EXS_JPEGProcess29,
    EXS_JPEGProcess14SV1,
    EXS_JPEG2000LosslessOnly,
    EXS_JPEG2000,
    EXS_JPEGLSLossless,
    EXS_JPEGLSLossy,
    EXS_MPEG2MainProfileAtMainLevel,
    EXS_JPEG2000MulticomponentLosslessOnly,
    EXS_JPEG2000Multicomponent,
};
} // namespace

Vr vrFrom(DcmEVR vr)
{
    // Replaces types that DCMTK uses only internally, such as EVR_xs, by standard ones, as only
    // those are in the table.
    const DcmEVR valid = DcmVR(vr).getValidEVR();
    for (int i = AE; i <= UN; ++i) {
        if (evrs[i] == valid) {
            return Vr(i);
        }
    }
    // UC and UR are not in the table but are texts, so they become UT; anything else not found is
    // UN.
    return valid == EVR_UC || valid == EVR_UR ? UT : UN;
}

DcmEVR evrFrom(Vr vr)
{
    return evrs[vr];
}

TransferSyntax syntaxFrom(E_TransferSyntax syntax)
{
    // EXS_Unknown is left out of the search and ends as invalid, like a syntax that the table
    // lacks.
    for (int i = IMPLICIT_LITTLE_ENDIAN; i <= JPEG_2000_MC; ++i) {
        if (xfers[i] == syntax) {
            return TransferSyntax(i);
        }
    }
    return INVALID_TRANSFER_SYNTAX;
}

E_TransferSyntax xferFrom(TransferSyntax syntax)
{
    return xfers[syntax];
}
} // namespace Tagwood_OFFIS
