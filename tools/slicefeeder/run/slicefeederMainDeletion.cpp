// Which inputs are left alone for now, and which may go. Nothing else in the program removes an input.

#include "basaltImage.h"
#include "dicomTags.h"
#include "slicefeederMain.h"
#include "tagHelpers.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>

namespace {

/// What the pictures of one stack have in common, each text being enough. UIDs may differ from slice to slice after a
/// careless anonymisation, and any text may be damaged. Only the first holds whatever the orientation.
std::array<std::string, 3> kinshipOf(const slicefeederInfo& record)
{
    const auto text = [&](uint32_t tagId) { return textOf(record.tags(), tagId).value_or("") + '\\'; };
    const std::string size = text(dicomTags::Rows) + text(dicomTags::Columns);
    return {
        "series " + text(dicomTags::SeriesInstanceUID), "name " + size + text(dicomTags::PatientName),
        "ID " + size + text(dicomTags::PatientID)};
}

/// As in kinshipOf(). Series may differ from frame to frame, so the whole tag file is searched for them.
std::set<std::string> seriesIn(const std::string& tagFile)
{
    std::ifstream file(tagFile, std::ios::binary);
    const std::string content{std::istreambuf_iterator<char>(file), {}};
    const std::string header("\x20\0\x0e\0UI", 6);
    std::set<std::string> keys;
    for (size_t at = 0; (at = content.find(header, at)) != std::string::npos && at + 8 < content.size();) {
        at += header.size() + 2;
        const std::string uid = content.substr(at, uint8_t(content[at - 2]));
        keys.insert("series " + uid.substr(0, uid.find('\0')) + '\\');
    }
    return keys;
}

/// Each name once, however the paths to it are written. A link is a name of its own.
void removeFromDisk(const std::vector<std::string>& paths, bool listsNames)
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
    for (const std::string& path : distinct) {
        if (listsNames) {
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
/// - Of a group with too few files only single pictures go, such as scouts. No volume holds them, so each is named.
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
    removeFromDisk(paths, _options.verbosity > 1 || !isConverted);
}

/// One frame, and not one of a stack that the rules have torn apart, as they do when the gantry was tilted or when each
/// slice has UIDs of its own.
bool slicefeederMain::isLoneImage(const slicefeederInfo& record)
{
    // The rest of its stack may be among those. A mosaic is a whole volume in one frame.
    if (_hasUnreadableInput ||
        textOf(record.tags(), dicomTags::ImageType).value_or("").find("MOSAIC") != std::string::npos) {
        return false;
    }
    if (_recordsByKinship.empty()) {
        for (const slicefeederInfo& one : _records) {
            for (const std::string& key : kinshipOf(one)) {
                _recordsByKinship.emplace(key, &one);
            }
        }
    }
    const std::array<std::string, 3> keys = kinshipOf(record);
    std::set<const slicefeederInfo*> kin;
    for (const std::string& key : keys) {
        const auto range = _recordsByKinship.equal_range(key);
        for (auto other = range.first; other != range.second; ++other) {
            if (key == keys[0] || other->second->isOrientedLike(record)) {
                kin.insert(other->second);
            }
            if (kin.size() >= size_t(_options.minFiles)) {
                return false;
            }
        }
    }
    return basaltImage::holdsOneFrame(record.fileName()) && !hasOlderKin(record);
}

/// What stays today as a slice of a torn stack is alone in the next run: the others have become a data set.
bool slicefeederMain::hasOlderKin(const slicefeederInfo& record)
{
    if (!_unreadOutput) {
        scanInput(_unreadOutput.emplace(), _outputDirectory, true);
    }
    const std::string start = _options.uidFileNames ? "" : record.patientIdName(10, _options.anonymize);
    const auto others = std::partition(_unreadOutput->begin(), _unreadOutput->end(), [&](const scanEntry& file) {
        const std::filesystem::path path = file.path;
        return path.extension() != ".dcm" || path.filename().string().rfind(start, 0) != 0;
    });
    std::for_each(others, _unreadOutput->end(), [&](const scanEntry& file) { addOlderKin(file); });
    _unreadOutput->erase(others, _unreadOutput->end());

    const std::array<std::string, 3> keys = kinshipOf(record);
    return std::any_of(keys.begin(), keys.end(), [&](const std::string& key) {
        const auto [first, last] = _olderKin.equal_range(key);
        return std::any_of(
            first, last, [&](const auto& entry) { return key == keys[0] || record.isOrientedLike(entry.second); });
    });
}

void slicefeederMain::addOlderKin(const scanEntry& tagFile)
{
    try {
        slicefeederInfo dataSet(tagFile, *_reader, nullptr);
        if (!dataSet.tags().findPrivateSlot(dicomTags::toolGroup, dicomTags::toolCreator, false)) {
            return;
        }
        dataSet.setReference({});
        const std::array<std::string, 3> keys = kinshipOf(dataSet);
        _olderKin.insert({{keys[1], dataSet.orientation()}, {keys[2], dataSet.orientation()}});
        for (const std::string& key : seriesIn(tagFile.path)) {
            _olderKin.emplace(key, dataSet.orientation());
        }
    } catch (const Tagwood::Exception&) {
        // It is none of this program's.
    }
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
