/*
 * Writes what precedes the node records in a cache file: a readable text block of fixed length,
 * the binary header, the histogram's bins and the table of root offsets. writeHeader drives it:
 * describeVolume turns the volume into a header, makeTextHeader prints part of that header, and
 * the pieces go out in one fixed order. No length depends on isComplete, so for the same volume
 * and number of roots a second call at the same position covers the first one's bytes exactly.
 */
#include "bxVolumeDataCacheWriter.h"

#include <sstream>

namespace {

size_t getHistogramSize(const bxVolumeData& volume)
{
    return volume.getHistogram() ? sizeof(uint32_t) * volume.getHistogram()->getNumBins() : 0;
}

bxCacheFileHeader::Format toFileFormat(const bxImageFormat& format)
{
    return {format.dataType, format.numChannels, format.numBytesPerChannel, format.minValue, format.maxValue};
}

bxCacheFileHeader describeVolume(const bxVolumeData& volume)
{
    bxCacheFileHeader header;
    header.textHeaderSize = bxCacheFileHeader::fileOffset;
    header.size = volume.getSize();
    header.validRegion = volume.getValidRegion();
    header.voxelSize = volume.getVoxelSize();
    header.nodeSize = volume.getNodeSize().x;
    header.padSize = volume.getPadSize();
    header.numLeafNodes = volume.getNumLeafNodes();
    header.numValidLeafNodes = volume.getNumValidLeafNodes();
    std::copy_n(volume.getMatrix().m, 16, header.worldToVoxelMatrix);
    header.image = toFileFormat(volume.getImageFormat());
    volume.getOriginalMinMaxValues(header.originalMinValue, header.originalMaxValue);
    header.gradient = toFileFormat(volume.getGradientImageFormat());
    header.histogramSize = int32_t(getHistogramSize(volume));
    header.histogramBits = volume.getHistogram() ? volume.getHistogram()->getBits() : 0;
    header.numTimePoints = volume.getSize().t;
    header.numUPoints = volume.getSize().u;
    return header;
}

std::string makeTextHeader(const bxCacheFileHeader& header, bool isComplete)
{
    std::ostringstream text;
    // Keeps the program's locale from putting decimal commas or digit grouping into the numbers.
    text.imbue(std::locale::classic());
    // Makes a failure inside the stream throw instead of leaving a shortened text.
    text.exceptions(std::ios::badbit);
    const auto addLine = [&text](const char* name, auto first, auto... more) {
        text << name << first;
        ((text << ' ' << more), ...);
        text << '\n';
    };
    text << "#BRIX cache file\n#V0." << bxCacheFileHeader::currentVersion << "\n#BINARY DATA! DO NOT CHANGE!\n";
    if (!isComplete) {
        text << "#CORRUPTED, CRASHED WHILE WRITING FILE!\n";
    }
    addLine("#textHeaderSize= ", header.textHeaderSize);
    addLine("#size= ", header.size.x, header.size.y, header.size.z, header.numTimePoints, header.numUPoints);
    addLine("#voxelSize= ", header.voxelSize.x, header.voxelSize.y, header.voxelSize.z);
    addLine("#nodeSize= ", header.nodeSize, header.nodeSize, header.nodeSize);
    addLine("#padSize= ", header.padSize);
    if (header.histogramSize > 0) {
        // The text counts bins, while the header's field counts bytes: with 12 bits this prints
        // 4096.
        addLine("#histogramSize= ", 1 << header.histogramBits);
    }
    addLine("#imageNumChannels= ", header.image.numChannels);
    addLine("#imageNumBytesPerChannel= ", header.image.numBytesPerChannel);
    addLine("#imageMinMaxValues= ", header.image.minValue, header.image.maxValue);
    addLine("#imageOriginalMinMaxValues= ", header.originalMinValue, header.originalMaxValue);

    std::string padded = text.str();
    // Fills up with zero bytes, so that the binary header follows after fileOffset bytes however
    // short the text is; a longer text would be cut.
    padded.resize(bxCacheFileHeader::fileOffset);
    return padded;
}

} // namespace

void bxVolumeDataCacheWriter::setTimePoint(int t, int u)
{
    _timePoint = t;
    _uPoint = u;
}

uint64_t bxVolumeDataCacheWriter::getBinaryHeaderSize(const bxVolumeData& volume)
{
    return sizeof(bxCacheFileHeader) + getHistogramSize(volume) +
           sizeof(uint64_t) * volume.getSize().t * volume.getSize().u;
}

bool bxVolumeDataCacheWriter::writeHeader(
    bxLargeFile& file, const bxVolumeData& volume, const bxFileOffsetArray& rootOffsets, bool isComplete)
{
    // Comes before describeVolume, which narrows the histogram's size to int32_t. That size is
    // part of this sum, so both casts fit.
    if (getBinaryHeaderSize(volume) > INT32_MAX) {
        return false;
    }
    bxCacheFileHeader header = describeVolume(volume);
    header.binaryHeaderSize = int32_t(getBinaryHeaderSize(volume));
    // The text names currentVersion in either case; the 0 here and the CORRUPTED line are what
    // mark an unfinished file.
    header.minorVersion = isComplete ? bxCacheFileHeader::currentVersion : 0;
    const std::string text = makeTextHeader(header, isComplete);

    // The first short write ends the chain below. rootOffsets needs one entry for each pair of t
    // and u, since binaryHeaderSize counts that many.
    const auto put = [&file](const void* data, size_t size) { return file.write(data, size) == size; };
    return put(text.data(), text.size()) && put(&header, sizeof header) &&
           (!volume.getHistogram() || put(volume.getHistogram()->getBins(), header.histogramSize)) &&
           put(rootOffsets.data(), rootOffsets.size() * sizeof(uint64_t));
}
