// Which inputs are left alone for now, and which may go. Nothing else in the program removes an input.

#include "dicomTags.h"
#include "fileSystem.h"
#include "slicefeederMain.h"
#include "tagHelpers.h"

#include <algorithm>
#include <filesystem>
#include <functional>

namespace {

/// A picture that isn't part of a stack, by what its own tags say: a scout, or a projection.
bool isSinglePicture(const slicefeederInfo& record)
{
    static const std::set<std::string> projections = {
        "1.2.840.10008.5.1.4.1.1.1",     // computed radiography
        "1.2.840.10008.5.1.4.1.1.1.1",   // digital X-rays, for presentation and for processing
        "1.2.840.10008.5.1.4.1.1.1.1.1", //
        "1.2.840.10008.5.1.4.1.1.1.2",   // mammography
        "1.2.840.10008.5.1.4.1.1.1.2.1", //
        "1.2.840.10008.5.1.4.1.1.1.3",   // inside the mouth
        "1.2.840.10008.5.1.4.1.1.1.3.1", //
    };
    const auto text = [&](uint32_t tagId) { return textOf(record.tags(), tagId).value_or(""); };
    return numberOf(record.tags(), dicomTags::NumberOfFrames).value_or(1) == 1 &&
           (text(dicomTags::ImageType).find("LOCALIZER") != std::string::npos ||
            projections.count(text(dicomTags::SOPClassUID)) > 0);
}

/// Each name once, however the paths to it are written. A link is a name of its own.
void removeFromDisk(const std::vector<std::string>& paths, bool listsNames, problemCount& problems)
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
    if (!distinct.empty()) {
        detail() << "removing " << distinct.size() << " DICOM file" << plural(distinct.size()) << " from disk!\n";
    }
    size_t failures = 0;
    for (const std::string& path : distinct) {
        if (listsNames) {
            detail() << "removing " << path << " from disk!\n";
        }
        if (!removeFile(path)) {
            detail() << "Error: deletion failed!\n";
            ++failures;
        }
    }
    if (failures > 0) {
        problems.warning() << failures << " DICOM file" << plural(failures) << " could not be removed\n";
    }
}

} // namespace

bool slicefeederMain::isTooNew(const slicefeederInfo& record) const
{
    return _options.newerThanSeconds != 0 &&
           record.file().changeTime() > std::time(nullptr) - _options.newerThanSeconds;
}

/// Files that are new may have others still to come.
bool slicefeederMain::isBlockOldEnough(size_t a, size_t z) const
{
    const std::vector<slicefeederInfo*> records = recordsOf(a, z);
    if (std::none_of(records.begin(), records.end(), [&](const auto* record) { return isTooNew(*record); })) {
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
/// - Of a group with too few files only single pictures go, such as scouts. No volume holds them, so each is named.
///   While an input cannot be read, nobody knows what it belongs to, and they stay.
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
        if (!record->isUnchanged() || !(isConverted || (isSinglePicture(*record) && !_hasUnreadableInput))) {
            continue;
        }
        paths.push_back(record->fileName());
        for (const slicefeederInfo* const copy : record->duplicates()) {
            if (_options.deleteIgnored && !isTooNew(*copy) && haveSameBytes(copy->fileName(), record->fileName())) {
                paths.push_back(copy->fileName());
            }
        }
    }
    removeFromDisk(paths, _options.verbosity > 1 || !isConverted, _problems);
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
