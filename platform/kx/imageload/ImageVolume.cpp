/*
 * Puts a volume together from the frames of one image file or of a DICOM series, and reads it
 * slice by slice. The constructor collects the frames as a flat list, sorts it by place and time,
 * and then derives the size and the matrix from the first file. The order matters: sorting sets
 * the extents in z and t and drops surplus frames, and both placing and reading index the sorted
 * list. One file stays open between reads and is exchanged when a slice lies in another.
 */
#include "ImageVolume.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <stdexcept>

namespace kx {

namespace {

// The group is in the upper 16 bits and the element in the lower: 0x00280030 is (0028,0030).
enum DicomTag {
    SliceThickness = 0x00180050,
    SpacingBetweenSlices = 0x00180088,
    ImagerPixelSpacing = 0x00181164,
    SeriesInstanceUID = 0x0020000e,
    InstanceNumber = 0x00200013,
    ImagePosition = 0x00200032,
    ImageOrientation = 0x00200037,
    PixelSpacing = 0x00280030,
    PlanePositionSequence = 0x00209113,
    PlaneOrientationSequence = 0x00209116,
    PixelMeasuresSequence = 0x00289110,
    SharedFunctionalGroups = 0x52009229,
    PerFrameFunctionalGroups = 0x52009230,
};

/// Slices that lie no farther apart, in mm, have the same position.
const double samePosition = 0.01;

/// A value of a frame: the file's own, that of all its frames, or that of this one.
std::vector<float> frameNumbers(const ImageFile& file, int frame, int sequence, int tag)
{
    // The first place that has values wins. Files with a single frame are not searched for
    // functional groups, and the result is empty when the value is nowhere.
    std::vector<float> values = file.numbers(tag);
    if (values.empty() && file.frames() > 1)
        values = file.numbers(tag, {SharedFunctionalGroups, 0, sequence, 0});
    if (values.empty() && file.frames() > 1)
        values = file.numbers(tag, {PerFrameFunctionalGroups, frame, sequence, 0});
    return values;
}

// The cross product of row and column direction: 1, 0, 0 and 0, 1, 0 give 0, 0, 1. Without six
// numbers it is the z axis.
std::vector<double> normalOf(const std::vector<float>& o)
{
    if (o.size() != 6)
        return {0, 0, 1};
    return {
        double(o[1]) * o[5] - double(o[2]) * o[4], double(o[2]) * o[3] - double(o[0]) * o[5],
        double(o[0]) * o[4] - double(o[1]) * o[3]};
}

/// What the images of one volume have in common.
std::string seriesOf(const ImageFile& file)
{
    // The sizes and the voxel type are part of the key because all slices must fit one extent and
    // one type. Images of one series that lie in different directions also get different keys.
    std::string key = file.text(SeriesInstanceUID);
    for (const int number : {file.width(), file.height(), file.frames(), file.planes(), file.voxelType()})
        key += ' ' + std::to_string(number);
    // Rounded to thousandths, so that 0.99996 and 1 both give 1000 and noise in the headers splits
    // no series.
    for (const float cosine : file.numbers(ImageOrientation))
        key += ' ' + std::to_string(std::lround(cosine * 1000));
    return key;
}

std::string decimal(double number)
{
    // Counts in hundredths and fills up to three digits, so that one stands before the point: 0.05
    // becomes 5, "005" and "0.05".
    std::string text = std::to_string(std::lround(number * 100));
    text.insert(0, text.size() < 3 ? 3 - text.size() : 0, '0');
    return text.insert(text.size() - 2, ".");
}

} // namespace

ImageVolume::ImageVolume(const std::string& path)
{
    if (std::filesystem::is_directory(path)) {
        takeSeries(path, nullptr);
    } else {
        ImageFile file(path);
        // A file with several frames, or without a series, is a volume of its own. The path is
        // made absolute because a bare file name has no parent folder to search.
        if (file.isDicom() && file.frames() == 1 && !file.text(SeriesInstanceUID).empty())
            takeSeries(std::filesystem::absolute(path).parent_path(), &file);
        else
            takeFile(file);
    }
    sortSlices();
    _open = std::make_unique<ImageFile>(firstFile());
    placeSlices(*_open);
}

void ImageVolume::takeFile(ImageFile& file)
{
    addSlices(file, _slices);
}

/// The images of the folder that belong together with the wanted file, or else the largest set of them.
void ImageVolume::takeSeries(const std::string& folder, const ImageFile* wanted)
{
    std::vector<std::string> names;
    for (const std::filesystem::directory_entry& entry : std::filesystem::directory_iterator(folder))
        if (entry.is_regular_file())
            names.push_back(entry.path());
    // Folders are listed in no particular order. Sorted names make the result the same each time,
    // even where neither position nor instance number decides.
    std::sort(names.begin(), names.end());

    std::map<std::string, std::vector<Slice>> sets;
    for (const std::string& name : names) {
        try {
            const ImageFile file(name, ImageFile::ForTags);
            if (file.isDicom())
                addSlices(file, sets[seriesOf(file)]);
        } catch (const std::runtime_error&) {
            continue; // folders hold other files, too
        }
    }
    if (sets.empty())
        throw std::runtime_error(folder + ": there is no DICOM image in this folder");
    // Size is counted in frames, not files: one file with 60 frames beats 40 files with one each.
    // Among equals the first key wins.
    const auto largest = std::max_element(sets.begin(), sets.end(), [](const auto& one, const auto& other) {
        return one.second.size() < other.second.size();
    });
    _slices = wanted ? sets[seriesOf(*wanted)] : largest->second;
    if (!wanted && sets.size() > 1)
        _notice += "; the largest of " + std::to_string(sets.size()) + " series in the folder";
}

void ImageVolume::addSlices(const ImageFile& file, std::vector<Slice>& slices)
{
    const std::vector<float> instance = file.isDicom() ? file.numbers(InstanceNumber) : std::vector<float>();
    for (int frame = 0; frame < file.frames(); ++frame) {
        Slice slice;
        slice.file = file.name();
        slice.frame = frame;
        slice.instance = instance.empty() ? 0 : instance[0];
        if (file.isDicom()) {
            // For other files both stay empty, which makes sortSlices() keep the frames in their
            // order.
            slice.position = frameNumbers(file, frame, PlanePositionSequence, ImagePosition);
            slice.orientation = frameNumbers(file, frame, PlaneOrientationSequence, ImageOrientation);
        }
        slices.push_back(std::move(slice));
    }
}

/// Along the normal of the slices, and at the same place in the order in which they were taken.
void ImageVolume::sortSlices()
{
    const auto hasPosition = [](const Slice& slice) { return slice.position.size() == 3; };
    // One slice without a position is enough to ignore them all. The heights then stay 0, the
    // instance number alone gives the order, and each image becomes a slice of its own at a single
    // time.
    const bool havePositions = std::all_of(_slices.begin(), _slices.end(), hasPosition);
    const std::vector<double> normal = normalOf(_slices.front().orientation);
    for (size_t i = 0; i < 3 && havePositions; ++i)
        for (Slice& slice : _slices)
            slice.height += normal[i] * double(slice.position[i]);
    // Frames of one file share its instance number; at the same height the stable sort leaves them
    // in frame order.
    std::stable_sort(_slices.begin(), _slices.end(), [](const Slice& one, const Slice& other) {
        return std::abs(one.height - other.height) > samePosition ? one.height < other.height
                                                                  : one.instance < other.instance;
    });

    std::vector<size_t> starts;
    // Each start is the first image at a new place. Heights are compared with that start and not
    // with the neighbour, so that small differences can't add up.
    for (size_t i = 0; i < _slices.size(); ++i)
        if (i == 0 || !havePositions || _slices[i].height - _slices[starts.back()].height > samePosition)
            starts.push_back(i);
    // Heights 0, 0, 5, 5, 10, 10 give the starts 0, 2, 4 and two times. With starts 0, 2, 3 the
    // third should be 4, so the places are uneven and only the first image of each is kept. A
    // seventh image at height 10 still counts as even and is left out.
    const size_t times = _slices.size() / starts.size();
    bool isEven = true;
    for (size_t i = 0; i < starts.size(); ++i)
        isEven &= starts[i] == i * times;

    // Time by time, and within it slice by slice.
    std::vector<Slice> sorted;
    for (size_t t = 0; t < (isEven ? times : 1); ++t)
        for (const size_t start : starts)
            sorted.push_back(_slices[start + t]);
    if (sorted.size() < _slices.size())
        _notice +=
            "; " + std::to_string(_slices.size() - sorted.size()) + " further images at the same positions left out";
    _slices = std::move(sorted);
    // x, y and the channels are filled in by placeSlices().
    _extent = ImageVector(1, 1, KXint64(starts.size()), 1, KXint64(_slices.size() / starts.size()), 1);
}

void ImageVolume::placeSlices(const ImageFile& first)
{
    _extent.x = first.width();
    _extent.y = first.height();
    _extent.c = first.planes();
    _voxelType = first.voxelType();
    _isDicom = first.isDicom();
    const std::vector<float> size = first.voxelSize();
    for (size_t i = 0; i < 3; ++i)
        _toWorld[i][i] = double(size[i]);
    if (!_isDicom)
        return;

    std::vector<float> spacing = frameNumbers(first, _slices[0].frame, PixelMeasuresSequence, PixelSpacing);
    if (spacing.size() != 2)
        spacing = first.numbers(ImagerPixelSpacing);
    if (spacing.size() != 2 || spacing[0] <= 0 || spacing[1] <= 0)
        spacing = {1, 1};
    std::vector<float> thickness = frameNumbers(first, _slices[0].frame, PixelMeasuresSequence, SpacingBetweenSlices);
    if (thickness.empty() || thickness[0] <= 0)
        thickness = frameNumbers(first, _slices[0].frame, PixelMeasuresSequence, SliceThickness);
    // This distance only counts when positions don't give the step from slice to slice.
    const double distance = thickness.empty() || thickness[0] <= 0 ? 1 : double(thickness[0]);

    const std::vector<float>& orientation = _slices[0].orientation;
    const std::vector<double> normal = normalOf(orientation);
    const size_t last = size_t(_extent.z) - 1;
    const bool hasPositions = _slices[0].position.size() == 3 && _slices[last].position.size() == 3;
    for (size_t i = 0; i < 3; ++i) {
        if (orientation.size() == 6) {
            // DICOM gives the distance between rows first. It belongs to the step down a column,
            // and the second number to the step along a row.
            _toWorld[i][0] = double(orientation[i]) * double(spacing[1]);
            _toWorld[i][1] = double(orientation[i + 3]) * double(spacing[0]);
        } else {
            _toWorld[i][i] = i < 2 ? double(spacing[1 - i]) : distance;
        }
        // From slice to slice, which is not the normal when the gantry was tilted.
        if (hasPositions && last > 0)
            _toWorld[i][2] = (double(_slices[last].position[i]) - double(_slices[0].position[i])) / double(last);
        else
            _toWorld[i][2] = normal[i] * distance;
        // DICOM gives where the middle of the first voxel lies.
        const double middle = (_toWorld[i][0] + _toWorld[i][1] + _toWorld[i][2]) / 2;
        // Half a voxel back along all three axes leads from the middle to the corner: a position
        // of 10, 10, 10 with voxels of 1 x 1 x 2 mm along the axes gives 9.5, 9.5, 9. Without
        // positions the corner lies at 0.
        _toWorld[i][3] = (hasPositions ? double(_slices[0].position[i]) : middle) - middle;
    }

    double nearest = INFINITY, farthest = 0;
    for (size_t z = 1; z <= last && hasPositions; ++z) {
        const double step = _slices[z].height - _slices[z - 1].height;
        nearest = std::min(nearest, step);
        farthest = std::max(farthest, step);
    }
    // At a nearest distance of 5 mm, up to 5.06 passes; a missing slice makes it 10 and is
    // reported. With a single slice, 0 is compared with infinity and nothing is said.
    if (farthest > nearest * 1.01 + samePosition)
        _notice += "; slice distances vary from " + decimal(nearest) + " to " + decimal(farthest) + " mm";
}

void ImageVolume::readSlice(KXint64 z, KXint64 t, void* voxels)
{
    // The list holds all slices of time 0, then those of time 1, and so on. Calls share _open, so
    // they must come one at a time.
    const Slice& slice = _slices[size_t(t * _extent.z + z)];
    if (!_open || _open->name() != slice.file) {
        _open.reset();
        _open = std::make_unique<ImageFile>(slice.file);
        // The caller's buffer was sized for the volume, so a file that has other sizes by now must
        // not be read into it.
        const bool isSame = _open->width() == _extent.x && _open->height() == _extent.y &&
                            _open->planes() == _extent.c && _open->voxelType() == _voxelType &&
                            slice.frame < _open->frames();
        if (!isSame) {
            // Otherwise the next call would find this file open under the right name and skip the
            // check.
            _open.reset();
            throw std::runtime_error(slice.file + ": the file has changed");
        }
    }
    _open->readFrame(slice.frame, voxels);
}

} // namespace kx
