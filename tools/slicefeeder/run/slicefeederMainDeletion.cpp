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

/// The files of one image. Some may be names of the same file.
using Copies = std::vector<const slicefeederInfo*>;

/// Each name once, however the paths to it are written. A link is a name of its own.
void removeFromDisk(std::vector<Copies> images, bool listsNames, problemCount& problems)
{
    std::set<std::filesystem::path> names;
    const auto isKnown = [&](const slicefeederInfo* copy) {
        const std::filesystem::path path = copy->fileName();
        std::error_code error;
        const auto folder = std::filesystem::canonical(path.has_parent_path() ? path.parent_path() : ".", error);
        return !names.insert(error ? path : folder / path.filename()).second;
    };
    for (Copies& copies : images) {
        copies.erase(std::remove_if(copies.begin(), copies.end(), isKnown), copies.end());
    }
    if (!names.empty()) {
        detail() << "removing " << names.size() << " DICOM file" << plural(names.size()) << " from disk!\n";
    }
    size_t failures = 0;
    for (Copies& copies : images) {
        // New files may have taken the old names by now. All are asked before the first goes: that changes the other
        // names of its file.
        const auto last =
            std::stable_partition(copies.begin(), copies.end(), std::mem_fn(&slicefeederInfo::isUnchanged));
        for (auto copy = copies.begin(); copy != last; ++copy) {
            if (listsNames) {
                detail() << "removing " << (*copy)->fileName() << " from disk!\n";
            }
            if (!removeFile((*copy)->fileName())) {
                detail() << "Error: deletion failed!\n";
                ++failures;
            }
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
    std::vector<Copies> images;
    for (const slicefeederInfo* const record : records) {
        if (!record->isUnchanged() || !(isConverted || (isSinglePicture(*record) && !_hasUnreadableInput))) {
            continue;
        }
        Copies& copies = images.emplace_back(Copies{record});
        for (const slicefeederInfo* const copy : record->duplicates()) {
            if (_options.deleteIgnored && !isTooNew(*copy) && haveSameBytes(copy->fileName(), record->fileName())) {
                copies.push_back(copy);
            }
        }
    }
    removeFromDisk(std::move(images), _options.verbosity > 1 || !isConverted, _problems);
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
