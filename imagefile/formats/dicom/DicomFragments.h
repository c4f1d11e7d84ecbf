#pragma once

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcfcache.h"
#include "dcmtk/dcmdata/dcpixseq.h"

#include <cstdint>
#include <vector>

/// The pieces that compressed pixel data consist of.
namespace DicomFragments {

/// Null for pixels that are not compressed.
DcmPixelSequence* of(DcmElement& pixels);

bool isJpeg(E_TransferSyntax syntax);

/// False for damage that would make DCMTK's decoders crash or run for ever.
bool areSafe(DcmPixelSequence& fragments, E_TransferSyntax syntax, DcmFileCache& cache);

/// The first fragment of each frame, found by how JPEG streams begin; empty when there are more or fewer of these. The
/// table of offsets gets them, too: when a file leaves it empty, DCMTK finds no later frame.
std::vector<Uint32> findJpegFrames(DcmPixelSequence& fragments, int frames, DcmFileCache& cache);

/// The most that run lengths of this size can stand for.
uint64_t limitOfRuns(DcmPixelSequence& fragments);
/// Whether the segments of a run-length-coded frame have so many bytes each. DCMTK makes up those that are missing.
bool areRunsWhole(DcmPixelSequence& fragments, int frame, uint64_t size, DcmFileCache& cache);
} // namespace DicomFragments
