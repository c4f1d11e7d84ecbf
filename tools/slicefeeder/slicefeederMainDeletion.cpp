// Which inputs are left alone for now, and which may go. Nothing else in the program removes an input.

#include "basaltImage.h"
#include "dicomTags.h"
#include "slicefeederMain.h"
#include "tagHelpers.h"

#include <algorithm>
#include <filesystem>
#include <functional>

namespace {

/// Each name once, however the paths to it are written. A link is a name of its own.
void removeFromDisk(const std::vector<std::string>& paths, int verbosity)
{
    std::set<std::filesystem::path> names;
    std::vector<std::string> distinct;
    for (const std::filesystem::path path : paths) {
        std::error_code error;
        const auto folder = std::filesystem::canonical(path.has_parent_path() ? path.parent_path() : ".", error);
        if (names.insert(error ? path : folder / path.filename()).second) {
            distinct.push_back(path);
        }
    }
    if (verbosity > 0 && !distinct.empty()) {
        detail() << "removing " << distinct.size() << " DICOM file" << plural(distinct.size()) << " from disk!\n";
    }
    for (const std::string& path : distinct) {
        if (verbosity > 1) {
            detail() << "removing " << path << " from disk!\n";
        }
        if (!removeFile(path)) {
            detail() << "Error: deletion failed!\n";
        }
    }
}

} // namespace

bool slicefeederMain::isTooNew(const scanEntry& file) const
{
    return _options.newerThanSeconds != 0 && file.time() > std::time(nullptr) - _options.newerThanSeconds;
}

/// Files that are new may have others still to come.
bool slicefeederMain::isBlockOldEnough(size_t a, size_t z) const
{
    const std::vector<slicefeederInfo*> records = recordsOf(a, z);
    if (std::none_of(records.begin(), records.end(), [&](const auto* record) { return isTooNew(record->file()); })) {
        return true;
    }
    if (_options.verbosity > 0) {
        information() << "skipping image block (" << z - a << " slices): newer than " << _options.newerThanSeconds
                      << " seconds.\n";
    }
    return false;
}

/// The rule for deleting, as far as the options ask for it:
///
/// - A converted group goes only whole: when each of its images is in a data set that has reached the disk.
/// - Of a group with too few files only single pictures go, such as scouts.
/// - A duplicate goes together with the file that was kept in its place, if it has the same bytes.
/// - A file that has changed since it was found stays.
void slicefeederMain::deleteFiles(size_t a, size_t z, Outcome outcome)
{
    const bool isConverted = outcome == Outcome::converted;
    if (_options.listOnly || !(isConverted ? _options.deleteConverted : _options.deleteIgnored)) {
        return;
    }
    const std::vector<slicefeederInfo*> records = recordsOf(a, z);
    if (isConverted &&
        !(std::all_of(records.begin(), records.end(), std::mem_fn(&slicefeederInfo::isConverted)) && flushOutput())) {
        return;
    }
    // All is decided before the first goes: that changes the other names of its file.
    std::vector<std::string> paths;
    for (const slicefeederInfo* const record : records) {
        if (!record->file().isUnchanged() || !(isConverted || isLoneImage(*record))) {
            continue;
        }
        paths.push_back(record->fileName());
        for (const scanEntry& copy : record->duplicates()) {
            if (_options.deleteIgnored && !isTooNew(copy) && haveSameBytes(copy.path, record->fileName())) {
                paths.push_back(copy.path);
            }
        }
    }
    removeFromDisk(paths, _options.verbosity);
}

/// One frame, and not one of a stack that the rules have torn apart, as they do when the gantry was tilted.
bool slicefeederMain::isLoneImage(const slicefeederInfo& record) const
{
    // The rest of its stack may be among those.
    if (_hasUnreadableInput) {
        return false;
    }
    const auto series = _records.equal_range(textOf(record.tags(), dicomTags::SeriesInstanceUID).value_or(""));
    int alike = 0;
    for (auto other = series.first; other != series.second && alike < _options.minFiles; ++other) {
        alike += other->second.isOrientedLike(record);
    }
    return alike < _options.minFiles && basaltImage::holdsOneFrame(record.fileName());
}

bool slicefeederMain::flushOutput()
{
    bool isFlushed = true;
    for (const std::string& path : _unflushed) {
        if (!flushToDisk(path)) {
            _problems.error() << "unable to flush <" << path << "> to disk\n";
            isFlushed = false;
        }
    }
    _unflushed.clear();
    return isFlushed;
}
