#pragma once

#include "DicomInput.h"

#include <vector>

/// Where an element lies in its file: from its tag to the tag of the next one.
struct DicomSpan
{
    uint32_t id;
    int64_t start;
    int64_t end;
};

/// The elements at the top of a file, with those of its meta header, in ascending order. Compressed pixels reach to the
/// file's end. Finding them takes no time, since no value is looked at.
///
/// There are none unless it is a whole file of the usual kind: with a preamble, explicit representations in little
/// endian, and elements of even length in ascending order.
std::vector<DicomSpan> spansOf(DicomInput& file);

/// Passes for a file that has only some of the elements. DCMTK needs several microseconds for each element that it
/// meets.
class DicomExcerpt : public DicomInput
{
public:
    DicomExcerpt(const std::shared_ptr<DicomInput>& file, const std::vector<DicomSpan>& spans);

    int64_t size() const override { return _size; }

private:
    int64_t readFile(char* buffer, int64_t length, int64_t position) override;

    struct Piece
    {
        int64_t position; ///< here
        int64_t start;    ///< in the file
        int64_t size;
    };

    const std::shared_ptr<DicomInput> _file;
    std::vector<Piece> _pieces;
    int64_t _size = 0;
};
