// How a block becomes a data set: its folder, its name and its two files.

#include "dataSetFiles.h"
#include "dicomTags.h"
#include "fileSystem.h"
#include "imageData.h"
#include "keyInformation.h"
#include "newUID.h"
#include "slicefeederMain.h"
#include "tagHelpers.h"

#include <algorithm>
#include <cstring>

using namespace dicomTags;

namespace {

/// Whatever a tag holds, this names a folder directly below its parent.
std::string folderName(std::string text)
{
    text.resize(std::min<size_t>(text.size(), 128));
    std::replace_if(
        text.begin(), text.end(), [](unsigned char c) { return !std::isalnum(c) && c != '.' && c != '-'; }, '_');
    return text.find_first_not_of('.') == std::string::npos ? "_" : text;
}

std::string trimTrailingBlanks(const std::string& text)
{
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::vector<std::string> subFolders(const runOptions& options, const std::string& uid, const slicefeederInfo& record)
{
    std::vector<std::string> names;
    if (options.folderPerPatient) {
        names.push_back(record.patientIdName(0, options.anonymize));
    }
    if (options.folderPerStudyDate) {
        const std::optional<std::string> date = textOf(record.tags(), StudyDate);
        const std::optional<std::string> time = textOf(record.tags(), StudyTime);
        if (date || time) {
            names.push_back(
                trimTrailingBlanks(date.value_or("")) + (date && time ? "." : "") +
                trimTrailingBlanks(time.value_or("")));
        }
    }
    if (const auto study = options.folderPerStudyUid ? textOf(record.tags(), StudyInstanceUID) : std::nullopt) {
        names.push_back(*study);
    }
    if (options.folderPerSopUid) {
        names.push_back(uid);
    }
    return names;
}

/// Old overlays lie in bits of the pixels that hold no sample. They are not in the volume.
bool hasOverlayInPixels(const slicefeederInfo* record)
{
    for (uint32_t group = 0; group <= 0x001e0000; group += 0x00020000) {
        if (findTag(record->tags(), OverlayRows + group) && !findTag(record->tags(), OverlayData + group)) {
            return true;
        }
    }
    return false;
}

std::string numberSuffix(unsigned int number)
{
    char suffix[16];
    std::snprintf(suffix, sizeof suffix, "_%04u", number);
    return suffix;
}

} // namespace

void slicefeederMain::setOutputDirectory(const std::string& path)
{
    _outputDirectory = path;
    provideDirectory(path);
}

void slicefeederMain::provideDirectory(const std::string& path)
{
    if (isDirectory(path)) {
        return;
    }
    if (_options.verbosity > 0) {
        information() << "creating directory <" << path << ">\n";
    }
    if (makeDirectory(path)) {
        _unflushed.insert(path + "/..");
    } else {
        _problems.error() << "unable to create directory <" << path << ">\n";
    }
}

/// A failure costs this block alone.
void slicefeederMain::writeDataSet(const blockInfo& block)
{
    if (!_options.listOnly && _outputDirectory.empty()) {
        _problems.error() << "no output directory specified!\n";
        return;
    }
    const auto fail = [&] {
        _problems.error() << "unable to write the data set of <" << block.firstInfo()->fileName() << ">\n";
    };
    try {
        if (!_options.listOnly) {
            writeFiles(block);
        }
    } catch (const Tagwood::Exception& exception) {
        report(exception, ", in ");
        fail();
    } catch (const std::exception& exception) {
        report(exception);
        fail();
    }
    printKeyInformation(block, _options.anonymize);
    std::cout << '\n';
}

void slicefeederMain::writeFiles(const blockInfo& block)
{
    const slicefeederInfo& first = *block.firstInfo();
    const int errorsBefore = _problems.errorCount;
    const std::string uid = newUID();
    if (_options.verbosity > 1) {
        information() << "new DICOM UID: " << uid << '\n';
    }
    std::string directory = _outputDirectory;
    for (const std::string& name : subFolders(_options, uid, first)) {
        directory += '/' + folderName(name);
        provideDirectory(directory);
    }
    dataSetFiles files;
    if (const int error = makeOutputBaseName(files, directory, uid, first)) {
        _problems.error() << "unable to create a file in <" << directory << ">: " << std::strerror(error) << '\n';
        return;
    }

    imageData image(block, _options.verbosity, _problems);
    std::optional<tagFile> tags;
    const bool isPrepared = image.prepare(_options.assessMinMax);
    if (isPrepared && !_options.tiffOnly) {
        tags.emplace(block, image, _options);
    }
    // Without its tags a volume has no patient and no size: whoever finds the TIFF file must find both.
    const auto writeTags = [&] {
        if (tags) {
            tags->write(files.baseName(), uid, _identity);
        }
    };
    const bool isComposed = isPrepared && image.composeTiff(files.baseName(), _options.tiffCompression, writeTags);
    _nothingDone = false;
    if (_options.verbosity > 1) {
        printKeyList(_rules.keyList, first);
    }
    if (!isComposed) {
        return;
    }
    _unflushed.insert({files.baseName() + ".tif", directory});
    if (tags) {
        _unflushed.insert(files.baseName() + ".dcm");
    }
    files.keep();
    const bool isMeaningful = !_options.tiffOnly || !image.hasOwnRescales();
    if (!isMeaningful) {
        _problems.warning() << "without a DICOM file nothing tells what the values of each slice mean.\n";
    }
    const std::vector<slicefeederInfo*> records = block.records();
    if (_options.deleteConverted && std::any_of(records.begin(), records.end(), hasOverlayInPixels)) {
        _problems.warning() << "overlays lie among the pixels and are in no data set, so the files stay.\n";
    } else if (isMeaningful && _problems.errorCount == errorsBefore) {
        for (slicefeederInfo* const record : records) {
            record->setConverted();
        }
    }
}

/// Claims the first free name. Gives 0 or an error number.
int slicefeederMain::makeOutputBaseName(
    dataSetFiles& files, const std::string& directory, const std::string& uid, const slicefeederInfo& record)
{
    if (_options.uidFileNames) {
        return files.claim(directory + '/' + uid);
    }
    const std::string patient = record.patientIdName(10, _options.anonymize);
    if (_options.verbosity > 1) {
        information() << "new PatientIdName: " << patient << '\n';
    }
    const std::string stem = directory + '/' + patient;
    for (unsigned int& number = _lastNumbers.try_emplace(stem, 1).first->second;; ++number) {
        if (const int error = files.claim(stem + numberSuffix(number)); error != EEXIST) {
            return error;
        }
    }
}
