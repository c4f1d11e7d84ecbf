#include "commandLine.h"

#include "dicomTags.h"
#include "tagHelpers.h"
#include "TagwoodUtils.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>

using namespace dicomTags;

namespace {

template <typename Value> struct Setting
{
    const char* keyword;
    Value runOptions::* field;
    Value value;
};

// A keyword may have several rows, in one table or in several.

const Setting<bool> flagSettings[] = {
    {"-l", &runOptions::listOnly, true},
    {"-r", &runOptions::recursive, true},
    {"-anon", &runOptions::anonymize, true},
    {"-t", &runOptions::tiffOnly, true},
    {"-sp", &runOptions::suppressPrivateTags, true},
    {"-dn", &runOptions::uidFileNames, true},
    {"-delete", &runOptions::deleteConverted, true},
    {"-deleteall", &runOptions::deleteConverted, true},
    {"-deleteall", &runOptions::deleteIgnored, true},
    {"-fp", &runOptions::folderPerPatient, true},
    {"-fs", &runOptions::folderPerStudyDate, true},
    {"-fsi", &runOptions::folderPerStudyUid, true},
    {"-fi", &runOptions::folderPerSopUid, true},
    {"-4", &runOptions::firstLarge4d, true},
    {"-s", &runOptions::separateSeries, true},
    {"-iat", &runOptions::useContentTime, true},
    {"-nmip", &runOptions::groupProjectionImages, false},
    {"-m", &runOptions::assessMinMax, false},
    {"-g", &runOptions::geometryCheck, false},
    {"-a", &runOptions::excludeDuplicates, false},
    {"-devset", &runOptions::recursive, true},
};

const Setting<int> numberSettings[] = {
    {"-v0", &runOptions::verbosity, 0},
    {"-v", &runOptions::verbosity, 1},
    {"-v1", &runOptions::verbosity, 1},
    {"-v2", &runOptions::verbosity, 2},
    {"-2", &runOptions::minFiles, 1},
    {"-delay", &runOptions::newerThanSeconds, 120},
    {"-p", &runOptions::tiffCompression, 0},
    {"-plzw", &runOptions::tiffCompression, runOptions::lzwCompression},
    {"-ppcb", &runOptions::tiffCompression, runOptions::packBitsCompression},
    {"-3", &runOptions::minTimePoints, runOptions::splitAlways},
    {"-devset", &runOptions::verbosity, 2},
    {"-devset", &runOptions::tiffCompression, runOptions::lzwCompression},
};

const std::map<std::string, TagList> rulesLeftOutBy = {
    {"-iad", {slicefeederAxialDist}},
    {"-iss", {SliceThickness, SpacingBetweenSlices}},
    {"-iio", {ImageOrientationPatient}},
    {"-iat", {AcquisitionDate, AcquisitionTime}},
    {"-ian", {AcquisitionNumber}},
    {"-ist", {SeriesDate, SeriesTime}},
    {"-isn", {SeriesNumber}},
    {"-ict", {ContentDate, ContentTime}},
    {"-iin", {InstanceNumber}},
    {"-wp", {StudyInstanceUID, FrameOfReferenceUID}},
};

struct WholeValue
{
    int runOptions::* field;
    int least;
    const char* unit;
};

const std::map<std::string, WholeValue> wholeValues = {
    {"-dt", {&runOptions::newerThanSeconds, 0, " sec"}},
    {"-mtp", {&runOptions::minTimePoints, 1, ""}},
    {"-bm", {&runOptions::maxBridgedGap, 0, ""}},
};

bool needsValue(const std::string& keyword)
{
    static const std::set<std::string> others = {"-i", "-id", "-od", "-gt", "-ignore", "-part", "-sort"};
    return wholeValues.count(keyword) || others.count(keyword);
}

template <typename Table> bool applySettings(const Table& table, const std::string& keyword, runOptions& options)
{
    bool isKnown = false;
    for (const auto& setting : table) {
        if (keyword == setting.keyword) {
            options.*setting.field = setting.value;
            isKnown = true;
        }
    }
    return isKnown;
}

std::string normalizedDirectory(const std::string& text)
{
    const size_t last = text.find_last_not_of('/');
    return last == std::string::npos ? text : text.substr(0, last + 1);
}

} // namespace

commandLine::commandLine(std::vector<std::string> arguments)
{
    if (arguments.size() >= 2 && arguments[0] == "+f") {
        readOptionFile(arguments);
    }
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        if (argument[0] != '-') {
            takePositional(argument);
        } else if (takeSwitch(argument)) {
            record(argument + ' ');
        } else if (needsValue(argument)) {
            record(argument == "-i" ? "" : argument + ' ');
            if (i + 1 == arguments.size() || !takeValue(argument, arguments[++i])) {
                reject(arguments[i]);
            }
        } else {
            reject(argument);
        }
    }
    completeFolders();
}

/// Puts the file's words in the place of the first two arguments.
void commandLine::readOptionFile(std::vector<std::string>& arguments)
{
    const std::string name = arguments[1];
    arguments.erase(arguments.begin(), arguments.begin() + 2);
    std::ifstream file(name);
    if (!file || std::filesystem::is_directory(name)) {
        std::cout << "Unable to open file <" << name << ">.\n";
        needsUsage = true;
        return;
    }
    std::cout << "Reading options from file <" << name << ">.\n";
    arguments.insert(arguments.begin(), std::istream_iterator<std::string>(file), {});
}

void commandLine::takePositional(const std::string& argument)
{
    std::string& directory = inputDirectory.empty() || _isInputReplaceable ? inputDirectory : outputDirectory;
    if (&directory == &outputDirectory && !outputDirectory.empty()) {
        reject(argument);
        return;
    }
    directory = normalizedDirectory(argument);
    _isInputReplaceable = false;
    optionsText += directory + ' ';
}

/// False when it is no option without a value.
bool commandLine::takeSwitch(const std::string& keyword)
{
    bool isKnown = applySettings(flagSettings, keyword, options);
    isKnown |= applySettings(numberSettings, keyword, options);
    if (const auto found = rulesLeftOutBy.find(keyword); found != rulesLeftOutBy.end()) {
        rules.leftOut.insert(found->second.begin(), found->second.end());
    } else if (keyword == "-help") {
        needsUsage = true;
    } else if (keyword == "-rules") {
        showsRules = true;
    } else if (keyword == "-devset") {
        inputDirectory = "F:\\";
        _isInputReplaceable = true;
    } else {
        return isKnown;
    }
    return true;
}

/// False when the value is none for this option.
bool commandLine::takeValue(const std::string& keyword, const std::string& value)
{
    if (keyword == "-i") {
        inputFiles.push_back(value);
        return true;
    }
    if (keyword == "-id" || keyword == "-od") {
        std::string& directory = keyword == "-id" ? inputDirectory : outputDirectory;
        directory = normalizedDirectory(value);
        optionsText += '<' + directory + "> ";
        return true;
    }
    if (keyword == "-gt") {
        const double microns = Tagwood_Utils::toDouble(value);
        if (microns < 0) {
            return false;
        }
        options.geometryTolerance = microns / 1000;
        record('<' + toText(microns) + " micron> ");
        return true;
    }
    if (const auto found = wholeValues.find(keyword); found != wholeValues.end()) {
        const long number = std::min<long>(std::strtol(value.c_str(), nullptr, 10), INT_MAX);
        if (number < found->second.least) {
            return false;
        }
        options.*found->second.field = int(number);
        record('<' + toText(int(number)) + found->second.unit + "> ");
        return true;
    }
    const std::optional<uint32_t> rule = parseRule(value);
    if (!rule) {
        return false;
    }
    if (keyword == "-sort") {
        rules.sort.push_back(*rule);
    } else {
        (keyword == "-part" ? rules.partition : rules.ignored).insert(*rule);
    }
    record(tagText(*rule) + ' ');
    return true;
}

void commandLine::record(const std::string& text)
{
    optionsText += text;
    _textWithoutFolders += text;
}

void commandLine::reject(const std::string& argument)
{
    std::cout << "Unknown option: '" << argument << "'\n";
    needsUsage = true;
}

void commandLine::completeFolders()
{
    if (inputDirectory.empty() && inputFiles.empty()) {
        std::cout << "No input directory or files specified.\n";
        needsUsage = true;
    } else if (outputDirectory.empty() && !options.listOnly) {
        outputDirectory = "datasets";
        std::cout << "No output directory specified - using '" << outputDirectory << "' instead.\n";
        optionsText += outputDirectory + ' ';
    }
}
