#pragma once

#include "DicomFragments.h"

#include <vector>

/// Decodes the frames of pixel data in JPEG 2000, for which DCMTK has no codec.
class DicomJpeg2000
{
public:
    /// What the header of the data set says of a frame.
    struct Shape
    {
        int width;
        int height;
        int planes;
        int sampleSize;
    };

    static bool isSyntax(E_TransferSyntax syntax);

    /// Both must outlive it.
    DicomJpeg2000(DcmPixelSequence& fragments, int frames, DcmFileCache& cache);

    /// Gives whole pixels; a colour transform of the code stream is undone. False for a stream that is damaged or has
    /// another shape.
    bool decode(int frame, const Shape& shape, void* buffer) const;

private:
    bool startsFrame(DcmElement& fragment) const;
    std::string streamOf(size_t frame) const;

    DcmFileCache& _cache;
    /// The fragments of each.
    std::vector<std::vector<DcmElement*>> _frames;
};
