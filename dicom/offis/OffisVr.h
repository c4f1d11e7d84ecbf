#pragma once

#include "TagwoodTransferSyntax.h"
#include "TagwoodVr.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcvr.h"
#include "dcmtk/dcmdata/dcxfer.h"

namespace Tagwood_OFFIS {

/// Representations that Tagwood lacks become UT when they are text and UN otherwise.
Tagwood::Vr vrFrom(DcmEVR vr);
DcmEVR evrFrom(Tagwood::Vr vr);

Tagwood::TransferSyntax syntaxFrom(E_TransferSyntax syntax);
/// EXS_Unknown for an invalid one.
E_TransferSyntax xferFrom(Tagwood::TransferSyntax syntax);
} // namespace Tagwood_OFFIS
