#include "DicomFragments.h"

#include "dcmtk/dcmdata/dcpixel.h"
#include "dcmtk/dcmdata/dcpxitem.h"

#include <algorithm>
#include <cstring>

namespace DicomFragments {

namespace {

/// A run-length fragment begins with the number of its segments and where each starts. DCMTK believes all of that.
bool areSegmentsInside(DcmElement& fragment, DcmFileCache& cache)
{
    Uint32 header[16];
    if (fragment.getLengthField() < sizeof header || fragment.getPartialValue(header, 0, sizeof header, &cache).bad()) {
        return false;
    }
    const Uint32 count = header[0];
    return count >= 1 && count <= 15 && std::is_sorted(header + 1, header + 1 + count) &&
           header[count] <= fragment.getLengthField();
}

uint64_t decodedSize(const Uint8* at, const Uint8* end)
{
    uint64_t size = 0;
    while (at + 1 < end) {
        const int code = *at++;
        if (code < 128) { // so many bytes and one more, as they are
            const ptrdiff_t count = std::min<ptrdiff_t>(code + 1, end - at);
            size += uint64_t(count);
            at += count;
        } else if (code > 128) { // the next byte over and over
            size += uint64_t(257 - code);
            ++at;
        }
    }
    return size;
}

/// On its way through the markers to the frame header, DCMTK never gets past the one for temporary use.
bool hasTemporaryMarker(DcmElement& fragment, DcmFileCache& cache)
{
    for (uint64_t at = 0; at + 4 < fragment.getLengthField();) {
        Uint8 bytes[4];
        if (fragment.getPartialValue(bytes, Uint32(at), sizeof bytes, &cache).bad() || bytes[0] != 0xff) {
            return false;
        }
        const int marker = bytes[1];
        const bool isFrameHeader = marker >> 4 == 0xc && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
        if (marker <= 0x01 || isFrameHeader) {
            return marker == 0x01;
        }
        const bool hasLength = marker >= 0xc0 && (marker < 0xd0 || marker > 0xd9);
        at += marker == 0xff ? 1 : hasLength ? 2 + (bytes[2] << 8 | bytes[3]) : 2;
    }
    return false;
}
} // namespace

DcmPixelSequence* of(DcmElement& pixels)
{
    DcmPixelData* const data = dynamic_cast<DcmPixelData*>(&pixels);
    if (!data) {
        return nullptr;
    }
    E_TransferSyntax syntax = EXS_Unknown;
    const DcmRepresentationParameter* parameter = nullptr;
    DcmPixelSequence* fragments = nullptr;
    data->getOriginalRepresentationKey(syntax, parameter);
    return data->getEncapsulatedRepresentation(syntax, parameter, fragments).good() ? fragments : nullptr;
}

bool isJpeg(E_TransferSyntax syntax)
{
    return DcmXfer(syntax).getJPEGProcess8Bit() != 0;
}

bool areSafe(DcmPixelSequence& fragments, E_TransferSyntax syntax, DcmFileCache& cache)
{
    const bool hasMarkers = isJpeg(syntax);
    DcmObject* item = fragments.nextInContainer(nullptr); // the table of offsets
    while ((item = fragments.nextInContainer(item))) {
        DcmElement& fragment = static_cast<DcmElement&>(*item);
        if (syntax == EXS_RLELossless && !areSegmentsInside(fragment, cache)) {
            return false;
        }
        if (hasMarkers && hasTemporaryMarker(fragment, cache)) {
            return false;
        }
    }
    return true;
}

std::vector<Uint32> findJpegFrames(DcmPixelSequence& fragments, int frames, DcmFileCache& cache)
{
    std::vector<Uint32> first;
    DcmOffsetList sizes;
    DcmObject* item = fragments.nextInContainer(nullptr);
    DcmPixelItem* const table = static_cast<DcmPixelItem*>(item);
    for (Uint32 index = 1; (item = fragments.nextInContainer(item)); ++index) {
        DcmElement& fragment = static_cast<DcmElement&>(*item);
        Uint8 start[2] = {};
        fragment.getPartialValue(start, 0, sizeof start, &cache);
        if (start[0] == 0xff && start[1] == 0xd8) {
            first.push_back(index);
            sizes.push_back(0);
        }
        if (!first.empty()) {
            sizes.back() += fragment.getLengthField() + 8;
        }
    }
    if (first.size() != size_t(frames)) {
        return {};
    }
    table->createOffsetTable(sizes);
    return first;
}

uint64_t limitOfRuns(DcmPixelSequence& fragments)
{
    uint64_t size = 0;
    for (DcmObject* item = fragments.nextInContainer(nullptr); item; item = fragments.nextInContainer(item)) {
        size += static_cast<DcmElement&>(*item).getLengthField();
    }
    return size * 64; // two bytes for 128
}

bool areRunsWhole(DcmPixelSequence& fragments, int frame, uint64_t size, DcmFileCache& cache)
{
    DcmPixelItem* fragment = nullptr;
    if (fragments.getItem(fragment, static_cast<unsigned long>(frame) + 1).bad() ||
        !areSegmentsInside(*fragment, cache)) {
        return false;
    }
    std::vector<Uint8> bytes(fragment->getLengthField());
    if (fragment->getPartialValue(bytes.data(), 0, Uint32(bytes.size()), &cache).bad()) {
        return false;
    }
    Uint32 header[16];
    std::memcpy(header, bytes.data(), sizeof header);
    for (Uint32 segment = 1; segment <= header[0]; ++segment) {
        const size_t end = segment < header[0] ? header[segment + 1] : bytes.size();
        if (decodedSize(bytes.data() + header[segment], bytes.data() + end) < size) {
            return false;
        }
    }
    return true;
}
} // namespace DicomFragments
