#pragma once

#include "blockInfo.h"
#include "messages.h"
#include "runOptions.h"
#include "slicefeederInfo.h"
#include "tagFile.h"
#include "tagHelpers.h"
#include "tagRules.h"

#include <deque>
#include <functional>
#include <map>

class dataSetFiles;

/// One run: it reads the records of all inputs, splits them into groups by the tag rules, and writes each regular block
/// of a group as a data set.
///
/// A range [a, z) is a stretch of the list of records. Sorting reorders it in place, and moves its end where duplicates
/// are taken out.
class slicefeederMain
{
public:
    /// Options and rules must outlive it.
    slicefeederMain(const runOptions& options, const tagRules& rules, const toolIdentity& identity);

    /// The directory may be empty.
    void readDicomFiles(const std::string& inputDirectory, const std::vector<std::string>& fileNames);
    /// Creates it where needed, but not its parent.
    void setOutputDirectory(const std::string& path);
    void sortDoAll();

    bool hasFiles() const { return !_files.empty(); }
    bool nothingDone() const { return _nothingDone; }
    const problemCount& problems() const { return _problems; }

private:
    enum class SortMode { partition, sort };
    enum class Outcome { converted, tooFew };

    using RangeFunction = std::function<void(size_t a, size_t& z)>;

    bool isFirst4dEnough() const { return _options.firstLarge4d && _options.minTimePoints == 0; }

    // slicefeederMain.cpp
    void readDicomFile(const std::string& fileName);
    void listFiles(const std::vector<slicefeederInfo*>& records) const;
    std::vector<slicefeederInfo*> recordsOf(size_t a, size_t z) const;
    /// How far apart records like this one may lie and still have one place, in mm.
    double toleranceFor(const slicefeederInfo& record) const
    {
        return _options.geometryTolerance.value_or(record.samePlace());
    }
    /// The same for how far sideways those of one stack may lie.
    double sidewaysToleranceFor(const slicefeederInfo& record) const
    {
        return _options.geometryTolerance.value_or(record.sameStack());
    }

    // slicefeederMainSorting.cpp
    void sortDoAllRecursive(size_t a, size_t& z, const TagList& rules, size_t rule, SortMode mode);
    void separateViews(size_t a, size_t& z, size_t rule);
    void sortSplitByTag(size_t a, size_t& z, uint32_t rule, SortMode mode, const RangeFunction& treatRun);
    void processSeries(size_t a, size_t& z);
    /// Of a group of series, which may hold a slice each.
    std::vector<std::vector<slicefeederInfo*>>
    scansOf(const std::vector<slicefeederInfo*>& group, bool areSlices) const;
    void treatDuplicates(size_t a, size_t& z);
    void processGroup(size_t a, size_t z);

    // slicefeederMainBlocks.cpp
    void processImageBlock(size_t a, size_t z);
    slicePositionList positionsOf(size_t a, size_t z);
    void tellOfTimeSeries(const blockInfo& block) const;
    void writeTimePoints(const blockInfo& block);
    void warnOfContrasts(const blockInfo& block);

    // slicefeederMainOutput.cpp
    void writeDataSet(const blockInfo& block);
    void writeFiles(const blockInfo& block);
    void provideDirectory(const std::string& path);
    int makeOutputBaseName(
        dataSetFiles& files, const std::string& directory, const std::string& uid, const slicefeederInfo& record);

    // slicefeederMainDeletion.cpp
    bool isBlockOldEnough(size_t a, size_t z) const;
    bool isTooNew(const slicefeederInfo& record) const;
    void deleteFiles(size_t a, size_t z, Outcome outcome);
    bool flushOutput();

    const runOptions& _options;
    const tagRules& _rules;
    const toolIdentity _identity;
    const boost::shared_ptr<Tagwood::Reader> _reader = Tagwood::Reader::create(dicomDictionary);
    /// All that were read.
    std::deque<slicefeederInfo> _records;
    /// The list of records that is sorted. Duplicates leave it.
    std::vector<slicefeederInfo*> _files;
    std::string _outputDirectory;
    /// By the path before it, the number that a data set got last.
    std::map<std::string, unsigned int> _lastNumbers;
    /// Files and folders that were written and may not have reached the disk yet.
    std::set<std::string> _unflushed;
    problemCount _problems;
    bool _hasUnreadableInput = false;
    /// Of the files that were read last.
    int _withoutPixels = 0;
    bool _nothingDone = true;
};
