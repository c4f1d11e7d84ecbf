#include "ImageVolume.h"

#include "kxPageDispatch.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <tuple>

namespace kx {

namespace {

const int floatType = 6;

/// The images of a folder that make one volume.
struct Series
{
    std::string key; ///< what they have in common
    std::vector<ImageSlice> slices;
    std::set<std::pair<std::string, std::vector<SliceGrid::Value>>> instances;
};

void addToItsSeries(const ImageFile& file, const std::optional<ImageRange>& range, std::vector<Series>& all)
{
    std::string key = file.text(SeriesInstanceUID);
    for (const int number : {file.width(), file.height(), file.frames(), file.planes(), file.voxelType()}) {
        key += ' ' + std::to_string(number);
    }
    std::vector<ImageSlice> slices = ImageSlice::allOf(file);
    slices.front().range = range;
    auto series = std::find_if(all.begin(), all.end(), [&](const Series& other) {
        // Dose sheets and other pictures without a place may lie among the slices.
        return other.key == key && other.slices.front().hasPosition == slices.front().hasPosition &&
               other.slices.front().isOrientedLike(slices.front());
    });
    if (series == all.end()) {
        series = all.insert(all.end(), Series{key, {}, {}});
    }
    // A copy of a file is no further image. Programs that strip names may give all images one id, so place and time
    // count too.
    const std::string id = file.text(SOPInstanceUID);
    const std::string instance =
        id.empty() ? std::filesystem::path(file.name()).filename().string() : id + ' ' + file.text(ImagePosition);
    if (series->instances.emplace(instance, slices.front().times).second) {
        std::move(slices.begin(), slices.end(), std::back_inserter(series->slices));
    }
}

/// Small files come from the disk as a whole, so that their voxels need no second visit. Larger ones may be of a series
/// that nobody wants.
bool isSmall(const std::string& name)
{
    std::error_code unknown;
    return std::filesystem::file_size(name, unknown) <= 1 << 15 && !unknown;
}

/// Of a file with one frame. Nothing when it cannot be read, which shows again when the volume is.
std::optional<ImageRange> rangeIn(ImageFile& file)
{
    const size_t count = size_t(file.width()) * size_t(file.height()) * size_t(file.planes());
    const size_t size = count * size_t(KXSizeOf(file.voxelType()));
    // A damaged header may promise anything.
    if (size > 1 << 24) {
        return std::nullopt;
    }
    std::vector<char> voxels(size);
    try {
        file.readFrame(0, voxels.data());
    } catch (const ImageFile::Error&) {
        return std::nullopt;
    }
    return ImageRange::of(voxels.data(), count, file.voxelType());
}

/// False when the file is no DICOM image of one frame.
bool addWithRange(const std::string& name, std::vector<Series>& all)
{
    try {
        ImageFile file(name);
        if (file.isDicom() && file.frames() == 1) {
            addToItsSeries(file, rangeIn(file), all);
            return true;
        }
    } catch (const ImageFile::Error&) {
        // Its tags may be readable all the same.
    }
    return false;
}

/// With the entries of which nothing can be learned, which may be files.
std::set<std::string> filesIn(const std::string& folder, std::error_code& error)
{
    std::set<std::string> names;
    for (const std::filesystem::directory_entry& entry : std::filesystem::directory_iterator(folder, error)) {
        if (std::error_code unknown; entry.is_regular_file(unknown) || unknown) {
            names.insert(entry.path());
        }
    }
    return names;
}

/// Such as "; left out: 05.dcm and 2 more (no permission to read it)".
std::string describeLeftOut(const std::map<int, std::vector<std::string>>& namesByError)
{
    std::string text;
    for (const auto& [error, names] : namesByError) {
        text += "; left out: " + std::filesystem::path(names.front()).filename().string();
        if (names.size() > 1) {
            text += " and " + std::to_string(names.size() - 1) + " more";
        }
        text += " (" + ImageFile::Error::reasonOf(error) + ')';
    }
    return text;
}

/// Where no segment has a slice, files leave the place out. Each gets the slice below it, which none of them owns.
std::vector<std::vector<ImageSlice>> withEmptyPlaces(const std::vector<std::vector<ImageSlice>>& places)
{
    double distance = INFINITY;
    for (size_t p = 1; p < places.size(); ++p) {
        distance = std::min(distance, places[p].front().height - places[p - 1].front().height);
    }
    std::vector<std::vector<ImageSlice>> all;
    for (size_t p = 0; p < places.size(); ++p) {
        const ImageSlice* const below = p > 0 ? &places[p - 1].front() : nullptr;
        const double steps = below ? std::round((places[p].front().height - below->height) / distance) : 1;
        // A place that lies far off is no part of the stack.
        for (double step = 1; step < steps && steps < 1000; ++step) {
            ImageSlice& empty = all.emplace_back(1, *below).front();
            for (size_t i = 0; i < 3; ++i) {
                empty.position[i] += (places[p].front().position[i] - below->position[i]) * step / steps;
            }
            empty.height += (places[p].front().height - below->height) * step / steps;
            empty.segment = 0;
        }
        all.push_back(places[p]);
    }
    return all;
}

std::string describeRescale(double slope, double intercept)
{
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text << "; voxels are stored values, which mean value";
    if (slope != 1) {
        text << " * " << slope;
    }
    if (intercept != 0) {
        text << (intercept < 0 ? " - " : " + ") << std::abs(intercept);
    }
    return text.str();
}

std::string decimal(double number)
{
    std::string text = std::to_string(std::lround(number * 100));
    text.insert(0, text.size() < 3 ? 3 - text.size() : 0, '0');
    return text.insert(text.size() - 2, ".");
}

} // namespace

ImageVolume::ImageVolume(const std::string& path, Scope scope, const Progress& progress)
{
    std::error_code ignored;
    const std::filesystem::file_status status = std::filesystem::status(path, ignored);
    if (is_directory(status)) {
        takeSeries(path, nullptr, progress);
    } else if (exists(status) && !is_regular_file(status)) {
        // Reading a pipe or a device may never end.
        throw std::runtime_error(path + ": this is not a file");
    } else if ((_pair = ImagePair::open(path, _notice))) {
        takePair();
    } else {
        ImageFile file(path);
        if (scope == WholeSeries && file.frames() == 1 && !file.text(SeriesInstanceUID).empty()) {
            takeSeries(std::filesystem::path(path).parent_path(), &file, progress);
        } else {
            _slices = ImageSlice::allOf(file);
        }
    }
    const bool isGrid = _pair && _pair->isGrid();
    if (!isGrid) {
        sortSlices();
    }
    if (!_pair) {
        open(_slices.front());
    }

    const ImageTags& tags = _pair ? static_cast<const ImageTags&>(*_pair) : *_open;
    _extent.x = _open->width();
    _extent.y = _open->height();
    _extent.c = _open->planes();
    _storedType = _open->voxelType();
    _isDicom = _pair || _open->isDicom();
    const double slope = slopeIn(tags.numbers(RescaleSlope));
    const double intercept = firstOr(tags.numbers(RescaleIntercept), 0);
    _isRescaled = std::any_of(_slices.begin(), _slices.end(), [&](const ImageSlice& slice) {
        return slice.slope != slope || slice.intercept != intercept;
    });
    if (!_isRescaled && (slope != 1 || intercept != 0)) {
        _notice += describeRescale(slope, intercept);
    }
    findWindow(windowOf(tags.numbers(WindowCenter), tags.numbers(WindowWidth)));
    if (_open->isIncomplete()) {
        _notice += "; not one whole stack: pages of another size or kind are left out, announced ones are missing, or "
                   "there are several stacks";
    }
    placeSlices(tags);
    if (!isGrid) {
        checkDistances();
    }
    if (tags.text(ImageType).find("MOSAIC") != std::string::npos) {
        _notice += "; a mosaic: the slices lie side by side in one picture";
    }
    const auto isNamed = [&](const ImageSlice& slice) { return slice.file == path; };
    if (std::count_if(_slices.begin(), _slices.end(), isNamed) == 1) {
        _namedSlice = int(std::find_if(_slices.begin(), _slices.end(), isNamed) - _slices.begin());
    }
}

void ImageVolume::findWindow(const std::optional<ImageRange>& stated)
{
    std::vector<ImageRange> windows;
    for (const ImageSlice& slice : _slices) {
        if (slice.window) {
            windows.push_back(*slice.window);
        }
    }
    if (windows.empty()) {
        return;
    }
    const auto middle = windows.begin() + std::ptrdiff_t(windows.size() / 2);
    std::nth_element(windows.begin(), middle, windows.end(), [](const ImageRange& one, const ImageRange& other) {
        return one.highest - one.lowest < other.highest - other.lowest;
    });
    if (!stated || stated->lowest != middle->lowest || stated->highest != middle->highest) {
        _window = *middle;
    }
}

int ImageVolume::voxelType() const
{
    return _isRescaled ? floatType : _storedType;
}

/// The images of the folder that belong together with the wanted file, or else the largest set of them.
void ImageVolume::takeSeries(const std::string& folder, ImageFile* wanted, const Progress& progress)
{
    std::vector<Series> all;
    if (wanted) {
        addToItsSeries(*wanted, rangeIn(*wanted), all);
    }
    std::error_code folderError;
    const std::set<std::string> names = filesIn(folder, folderError);
    if (folderError && !wanted) {
        throw std::runtime_error(folder + ": the folder cannot be read: " + folderError.message());
    }
    if (folderError) {
        _notice += "; this file alone, for its folder cannot be read: " + folderError.message();
    }
    std::map<int, std::vector<std::string>> leftOut;
    double done = 0;
    for (const std::string& name : names) {
        progress(done++ / double(names.size()));
        try {
            if (!isSmall(name) || !addWithRange(name, all)) {
                const ImageFile file(name, ImageFile::ForTags);
                if (file.isDicom()) {
                    addToItsSeries(file, std::nullopt, all);
                }
            }
        } catch (const ImageFile::Error& error) {
            // Folders hold other files, too.
            if (error.code != kBasalterrUnknownFormat && error.code != kBasalterrPropertyNotFound) {
                leftOut[error.code].push_back(name);
            }
        }
    }
    if (all.empty()) {
        throw std::runtime_error(
            folder + (leftOut.empty() ? ": there is no DICOM image in this folder"
                                      : ": no DICOM image in this folder can be read" + describeLeftOut(leftOut)));
    }
    const auto largest = std::max_element(all.begin(), all.end(), [](const Series& one, const Series& other) {
        return one.slices.size() < other.slices.size();
    });
    _slices = std::move(wanted ? all.front().slices : largest->slices);
    if (!wanted && all.size() > 1) {
        _notice += "; the largest of " + std::to_string(all.size()) + " series in the folder";
    }
    const std::string text = describeLeftOut(leftOut);
    _notice += text;
    _leftOut = _slices.size() > 1 ? text : std::string(); // a picture by itself lacks no slices
}

void ImageVolume::takePair()
{
    _open = std::make_unique<ImageFile>(_pair->name(), ImageFile::ForStoredVoxels);
    _slices = _pair->slices(*_open);
    _extent = ImageVector(1, 1, _pair->positions(), 1, _pair->timePoints(), 1);
    if (const size_t empty = _pair->emptyFrames()) {
        _notice += "; empty frames in the place of missing slices: " + std::to_string(empty);
    }
}

/// Along the normal of the slices, and at the same place in the order in which they were taken.
void ImageVolume::sortSlices()
{
    const bool havePositions =
        std::all_of(_slices.begin(), _slices.end(), [](const ImageSlice& slice) { return slice.hasPosition; });
    // Frames of one file may lie in several planes, such as those of a survey. These follow one another. Slices along
    // the discs of a spine lean by less than 60 degrees, and are one stack.
    const Tvec3 normal = _slices.front().normal();
    const bool areParallel =
        !havePositions || std::all_of(_slices.begin(), _slices.end(), [&](const ImageSlice& slice) {
            const Tvec3 own = slice.normal();
            return std::abs(normal[0] * own[0] + normal[1] * own[1] + normal[2] * own[2]) > 0.5;
        });
    const double farAway = 1e6;
    for (ImageSlice& slice : _slices) {
        const auto plane = std::find_if(_slices.begin(), _slices.end(), [&](const ImageSlice& other) {
            return areParallel || slice.isOrientedLike(other);
        });
        slice.height = farAway * double(plane - _slices.begin());
        for (size_t i = 0; i < 3 && havePositions; ++i) {
            slice.height += plane->normal()[i] * slice.position[i];
        }
    }
    // Without places the numbers alone tell of the order.
    const auto isEarlier = [&](const ImageSlice& one, const ImageSlice& other) {
        return havePositions && one.times != other.times
                   ? one.times < other.times
                   : std::tie(one.instance, one.file, one.frame) < std::tie(other.instance, other.file, other.frame);
    };
    std::sort(_slices.begin(), _slices.end(), [&](const ImageSlice& one, const ImageSlice& other) {
        return one.height != other.height ? one.height < other.height : isEarlier(one, other);
    });

    const double samePlace = _slices.front().samePlace;
    std::vector<std::vector<ImageSlice>> places;
    for (ImageSlice& slice : _slices) {
        if (places.empty() || !havePositions || slice.height - places.back().front().height > samePlace) {
            places.emplace_back();
        }
        places.back().push_back(std::move(slice));
    }
    for (std::vector<ImageSlice>& place : places) {
        std::sort(place.begin(), place.end(), isEarlier);
        for (ImageSlice& slice : place) {
            // Across planes it means no distance.
            slice.height = areParallel ? slice.height : 0;
        }
    }
    if (havePositions && places.front().front().segment > 0) {
        arrangeSegments(withEmptyPlaces(places));
    } else {
        arrange(std::move(places));
    }
}

/// One time point after another. Those that lack an image are left out.
void ImageVolume::arrange(std::vector<std::vector<ImageSlice>> places)
{
    std::vector<std::vector<SliceGrid::Image>> images;
    size_t times = 0;
    for (const std::vector<ImageSlice>& place : places) {
        times = std::max(times, place.size());
        images.emplace_back();
        for (const ImageSlice& slice : place) {
            images.back().push_back({slice.times, slice.instance});
        }
    }
    const SliceGrid::TimePoints timePoints = SliceGrid::timePointsOf(images);
    std::vector<std::vector<ImageSlice>> stacks(times);
    for (size_t p = 0; p < places.size(); ++p) {
        for (size_t i = 0; i < places[p].size(); ++i) {
            stacks[timePoints.ofPlaces[p][i]].push_back(std::move(places[p][i]));
        }
    }
    const auto largest = std::max_element(
        stacks.begin(), stacks.end(), [](const auto& one, const auto& other) { return one.size() < other.size(); });
    const size_t positions = largest->size();
    std::string leftOut;
    _slices.clear();
    size_t kept = 0;
    for (auto stack = stacks.begin(); stack != stacks.end(); ++stack) {
        // Without any that is whole, only the fullest is shown.
        if (positions == places.size() ? stack->size() == positions : stack == largest) {
            _slices.insert(_slices.end(), stack->begin(), stack->end());
            ++kept;
        } else {
            leftOut += (leftOut.empty() ? "" : ", ") + std::to_string(stack - stacks.begin() + 1);
        }
    }
    if (!leftOut.empty()) {
        _notice +=
            "; images are missing, so of " + std::to_string(times) + " time points these are left out: " + leftOut;
    }
    if (!timePoints.areCertain) {
        _notice += "; no tag tells which images belong to one time point, so these may be mixed";
    }
    _extent = ImageVector(1, 1, KXint64(positions), 1, KXint64(kept), 1);
}

/// Each segment has a time point of its own. Files have no frames for the places where a segment is empty.
void ImageVolume::arrangeSegments(const std::vector<std::vector<ImageSlice>>& places)
{
    std::map<int, std::string> segments;
    for (const std::vector<ImageSlice>& place : places) {
        for (const ImageSlice& slice : place) {
            segments[slice.segment] = slice.segmentLabel;
        }
    }
    segments.erase(0);
    _slices.clear();
    std::string labels;
    for (const auto& [number, label] : segments) {
        labels += (labels.empty() ? "" : ", ") + (label.empty() ? std::to_string(number) : label);
        for (const std::vector<ImageSlice>& place : places) {
            const auto found = std::find_if(
                place.begin(), place.end(), [&](const ImageSlice& slice) { return slice.segment == number; });
            _slices.push_back(found == place.end() ? place.front() : *found);
            _slices.back().isEmpty = found == place.end();
        }
    }
    if (segments.size() > 1) {
        _notice += "; each time point is a segment: " + labels;
    }
    _extent = ImageVector(1, 1, KXint64(places.size()), 1, KXint64(segments.size()), 1);
}

void ImageVolume::placeSlices(const ImageTags& first)
{
    if (!_isDicom) {
        return placeStack();
    }
    const ImageSlice& lowest = _slices.front();
    const ImageSlice& highest = _slices[size_t(_extent.z) - 1];
    const auto measure = [&](DicomTag tag) { return frameNumbers(first, lowest.frame, PixelMeasuresSequence, tag); };

    // Between rows, then between columns.
    std::vector<float> spacing = measure(PixelSpacing);
    if (spacing.size() != 2) {
        spacing = first.numbers(ImagerPixelSpacing);
    }
    if (spacing.size() != 2 || !(spacing[0] > 0 && spacing[1] > 0)) {
        // Video may have flat pixels.
        const std::vector<float> ratio = first.numbers(PixelAspectRatio);
        spacing = {ratio.size() == 2 && ratio[0] > 0 && ratio[1] > 0 ? ratio[0] / ratio[1] : 1, 1};
    }
    double distance = firstOr(measure(SpacingBetweenSlices), 0);
    if (!(distance > 0)) {
        distance = firstOr(measure(SliceThickness), 0);
    }
    if (!(distance > 0)) {
        distance = 1;
    }

    for (size_t i = 0; i < 3; ++i) {
        _toWorld[i][0] = lowest.alongRow[i] * double(spacing[1]);
        _toWorld[i][1] = lowest.alongColumn[i] * double(spacing[0]);
        // From slice to slice, which is not the normal when the gantry was tilted.
        _toWorld[i][2] = highest.height > lowest.height
                             ? (highest.position[i] - lowest.position[i]) / double(_extent.z - 1)
                             : lowest.normal()[i] * distance;
        const double toMiddle = (_toWorld[i][0] + _toWorld[i][1] + _toWorld[i][2]) / 2;
        _toWorld[i][3] = lowest.hasPosition ? lowest.position[i] - toMiddle : 0;
    }
}

void ImageVolume::placeStack()
{
    const auto [slices, times, channels] = _open->axes();
    _extent.z = slices;
    _extent.t = times * channels;
    if (channels > 1) {
        _notice += times > 1 ? "; one channel after another, each with " + std::to_string(times) + " time points"
                             : "; each time point is a channel";
    }
    std::vector<float> size = _open->voxelSize();
    if (size.size() < 3) {
        size.push_back(size[0]);
        _notice += slices > 1 ? "; the distance of its slices is a guess: that of its pixels" : "";
    }
    for (size_t i = 0; i < 3; ++i) {
        _toWorld[i][i] = double(size[i]);
    }
}

/// One matrix places all slices, which is right only where they are evenly spaced, and no stack lies beside another.
void ImageVolume::checkDistances()
{
    double nearest = INFINITY, farthest = 0, error = 0;
    for (size_t z = 1; z < size_t(_extent.z); ++z) {
        const double step = _slices[z].height - _slices[z - 1].height;
        nearest = std::min(nearest, step);
        farthest = std::max(farthest, step);
    }
    for (size_t i = 0; i < _slices.size(); ++i) {
        if (_slices[i].hasPosition) {
            const Tvec3 placed = _toWorld.transformPoint({0.5, 0.5, double(i % size_t(_extent.z)) + 0.5});
            const Tvec3& taken = _slices[i].position;
            error = std::max(error, std::hypot(placed[0] - taken[0], placed[1] - taken[1], placed[2] - taken[2]));
        }
    }
    const bool isUneven = farthest > nearest * 1.01 + _slices.front().samePlace;
    if (isUneven || error > 1) {
        _notice += isUneven ? "; slice distances vary from " + decimal(nearest) + " to " + decimal(farthest) + " mm"
                            : "; slices lie beside one another";
        _notice += ", so positions are up to " + decimal(error) + " mm off";
    }
}

void ImageVolume::checkUnchanged(const ImageSlice& slice)
{
    // A file that is gone can still be read while it is open.
    if (const FileIdentity found(slice.file); found.isFile() && found != slice.identity) {
        throw std::runtime_error(slice.file + ": the file has changed");
    }
}

void ImageVolume::open(const ImageSlice& slice)
{
    if (_open && _open->name() == slice.file) {
        return;
    }
    _open.reset();
    auto file = std::make_unique<ImageFile>(slice.file);
    checkUnchanged(slice);
    _open = std::move(file);
}

std::optional<ImageRange> ImageVolume::knownRange(KXint64 z, KXint64 t) const
{
    return _isRescaled ? std::nullopt : _slices[size_t(t * _extent.z + z)].range;
}

void ImageVolume::readSlice(KXint64 z, KXint64 t, void* voxels)
{
    const ImageSlice& slice = _slices[size_t(t * _extent.z + z)];
    if (slice.isEmpty) {
        std::memset(voxels, 0, size_t(_extent.x * _extent.y * _extent.c) * size_t(KXSizeOf(voxelType())));
        return;
    }
    open(slice);
    if (_isRescaled) {
        readRescaled(slice, static_cast<float*>(voxels));
    } else {
        _open->readFrame(slice.frame, voxels);
    }
    checkUnchanged(slice);
}

void ImageVolume::readRescaled(const ImageSlice& slice, float* voxels)
{
    dispatchType(_storedType, __FILE__, "ImageVolume::readRescaled()", [&](auto voxel) {
        using Voxel = decltype(voxel);
        if constexpr (std::is_arithmetic_v<Voxel>) {
            std::vector<Voxel> stored(size_t(_extent.x * _extent.y * _extent.c));
            _open->readFrame(slice.frame, stored.data());
            std::transform(stored.begin(), stored.end(), voxels, [&](Voxel value) {
                return float(double(value) * slice.slope + slice.intercept);
            });
        }
    });
}

} // namespace kx
