#include "slicefeederMain.h"

#include "dicomTags.h"
#include "fileSystem.h"
#include "tagHelpers.h"

#include <algorithm>
#include <fstream>

namespace {

/// Of a file that cannot be opened nobody knows. One without a preamble begins with a tag of group 2 or 8. Of one that
/// a full disk has cut short nothing may be left, or zeros.
bool mayBeDicom(const std::string& fileName)
{
    std::ifstream file(fileName, std::ios::binary);
    if (!file) {
        return true;
    }
    std::string start(132, ' ');
    file.read(start.data(), std::streamsize(start.size()));
    const bool isBlank = start.find_first_not_of('\0') >= size_t(file.gcount());
    return isBlank || start.substr(128) == "DICM" || ((start[0] == 2 || start[0] == 8) && start[1] == 0);
}

} // namespace

slicefeederMain::slicefeederMain(const runOptions& options, const tagRules& rules, const toolIdentity& identity)
    : _options(options), _rules(rules), _identity(identity)
{
}

void slicefeederMain::readDicomFiles(const std::string& inputDirectory, const std::vector<std::string>& fileNames)
{
    std::vector<std::string> files;
    if (!inputDirectory.empty()) {
        for (const std::string& folder : scanInput(files, inputDirectory, _options.recursive)) {
            _problems.warning() << "unable to read directory <" << folder << ">\n";
            _hasUnreadableInput = true;
        }
    }
    for (const std::string& name : fileNames) {
        if (FileIdentity(name).isFile()) {
            files.push_back(name);
        } else {
            _problems.warning() << "there is no file <" << name << ">\n";
        }
    }

    const size_t before = _files.size();
    _withoutPixels = 0;
    for (const std::string& file : files) {
        readDicomFile(file);
    }
    if (const size_t count = _files.size() - before; count > 0 && _options.verbosity > 0) {
        std::cout << (_options.verbosity == 1 ? "\n" : "");
        information() << count << " DICOM file" << plural(count) << " found.\n";
    }
    if (_withoutPixels > 0 && _options.verbosity > 0) {
        detail() << "passing over " << _withoutPixels << " DICOM file" << plural(_withoutPixels)
                 << " without pixels.\n";
    }
}

void slicefeederMain::readDicomFile(const std::string& fileName)
{
    std::optional<slicefeederInfo> record;
    try {
        record.emplace(fileName, *_reader, _files.empty() ? nullptr : _files.back());
    } catch (const Tagwood::Exception& exception) {
        // A scanner's disc also holds viewers and texts.
        if (mayBeDicom(fileName)) {
            report(exception, ", in ");
        }
    }
    const bool hasTags = record && record->tags().tagsSize() > 0;
    if (hasTags && !record->hasPixels() && !record->needsPixels()) {
        ++_withoutPixels;
        if (_options.verbosity > 1) {
            detail() << " without pixels: " << fileName << '\n';
        }
        return;
    }
    if (!hasTags || !record->hasPixels()) {
        if (hasTags || mayBeDicom(fileName)) {
            _problems.warning() << "unable to read <" << fileName << ">" << (hasTags ? ": its pixels are missing" : "")
                                << '\n';
            _hasUnreadableInput = true;
        }
        return;
    }
    _files.push_back(&_records.emplace_back(std::move(*record)));
    if (_options.verbosity > 1) {
        detail() << " dcm import no." << _files.size() << ": " << fileName << '\n';
    } else if (_options.verbosity == 1) {
        std::cout << '.' << std::flush;
    }
}

void slicefeederMain::listFiles(const std::vector<slicefeederInfo*>& records) const
{
    for (size_t i = 0; i < records.size() && _options.verbosity > 1; ++i) {
        detail() << "  file " << i + 1 << ": <" << records[i]->fileName() << ">\n";
    }
}

std::vector<slicefeederInfo*> slicefeederMain::recordsOf(size_t a, size_t z) const
{
    return {_files.begin() + ptrdiff_t(a), _files.begin() + ptrdiff_t(z)};
}
