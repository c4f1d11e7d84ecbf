#pragma once

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcfcache.h"
#include "dcmtk/dcmdata/dcpixseq.h"

/// The pieces that compressed pixel data consist of.
namespace DicomFragments {

/// Null for pixels that are not compressed.
DcmPixelSequence* of(DcmElement& pixels);

bool isJpeg(E_TransferSyntax syntax);

/// False for damage that would make DCMTK's decoders crash or run for ever.
bool areSafe(DcmPixelSequence& fragments, E_TransferSyntax syntax, DcmFileCache& cache);
} // namespace DicomFragments
