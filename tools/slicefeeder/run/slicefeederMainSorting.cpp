// How the records are split into groups and each group is ordered: one recursion over the rule lists. A level sorts its
// range by one rule and hands each run of equal records to the next.

#include "dicomTags.h"
#include "sliceBlockList.h"
#include "slicefeederMain.h"
#include "sortKey.h"

#include <algorithm>
#include <utility>

using namespace dicomTags;

namespace {

class QuietScope
{
public:
    explicit QuietScope(bool& quiet) : _quiet(quiet), _before(std::exchange(quiet, true)) {}
    ~QuietScope() { _quiet = _before; }

private:
    bool& _quiet;
    const bool _before;
};

/// The sets of records that lie at one place, each in the order given.
std::vector<std::vector<slicefeederInfo*>> byPlace(const std::vector<slicefeederInfo*>& records, double tolerance)
{
    slicePositionList planes(tolerance);
    for (slicefeederInfo* const record : records) {
        planes.add(record);
    }
    std::vector<std::vector<slicefeederInfo*>> places;
    for (const auto& plane : planes) {
        const ptrdiff_t firstInPlane = ptrdiff_t(places.size());
        for (slicefeederInfo* const record : plane->records()) {
            const auto place = std::find_if(places.begin() + firstInPlane, places.end(), [&](const auto& others) {
                return (others.front()->position() - record->position()).length() <= tolerance;
            });
            (place == places.end() ? places.emplace_back() : *place).push_back(record);
        }
    }
    return places;
}

/// Those that lie in a stack of evenly spaced slices. Two places always have an even distance, and don't count.
std::set<slicefeederInfo*>
inStacks(const std::vector<slicefeederInfo*>& records, double tolerance, const runOptions& options)
{
    std::vector<std::vector<slicefeederInfo*>> directions;
    for (slicefeederInfo* const record : records) {
        const auto found = std::find_if(directions.begin(), directions.end(), [&](const auto& others) {
            return others.front()->isOrientedLike(*record) &&
                   std::abs(others.front()->lateralDistance() - record->lateralDistance()) <= tolerance;
        });
        (found == directions.end() ? directions.emplace_back() : *found).push_back(record);
    }
    std::set<slicefeederInfo*> found;
    for (const std::vector<slicefeederInfo*>& direction : directions) {
        slicePositionList positions(tolerance);
        for (slicefeederInfo* const record : direction) {
            positions.add(record);
        }
        const sliceBlockList blocks(positions, tolerance, options);
        for (int i = 0; i < blocks.size(); ++i) {
            for (const slicePosition* const position : blocks[i].positions()) {
                if (blocks[i].positions().size() > 2) {
                    found.insert(position->records().begin(), position->records().end());
                }
            }
        }
    }
    found.erase(nullptr); // missing slices
    return found;
}

bool isOfAcquisition(uint32_t rule)
{
    return rule == AcquisitionDate || rule == AcquisitionTime || rule == AcquisitionNumber;
}

size_t countStacks(const std::vector<slicefeederInfo*>& records, const geoVector& axis, double tolerance)
{
    std::vector<double> distances;
    for (const slicefeederInfo* const record : records) {
        distances.push_back(record->distanceFrom(axis));
    }
    std::sort(distances.begin(), distances.end());
    size_t count = 1;
    for (size_t i = 1; i < distances.size(); ++i) {
        count += distances[i] - distances[i - 1] > tolerance;
    }
    return count;
}

/// The slices of a tilted gantry lie behind one another along the table, not along their normal. A stack may also run
/// askew from its lowest slice to its highest.
void findAxis(const std::vector<slicefeederInfo*>& records, double tolerance)
{
    const auto [lowest, highest] = std::minmax_element(records.begin(), records.end(), [](auto* one, auto* other) {
        return one->axialPosition() < other->axialPosition();
    });
    size_t fewest = countStacks(records, records.front()->normal(), tolerance);
    for (const geoVector& axis : {geoVector{0, 0, 1}, ((*highest)->position() - (*lowest)->position()).normalized()}) {
        if (const size_t count = countStacks(records, axis, tolerance); count < fewest) {
            fewest = count;
            std::for_each(records.begin(), records.end(), [&](slicefeederInfo* record) { record->setAxis(axis); });
        }
    }
}

} // namespace

void slicefeederMain::sortDoAll()
{
    if (_files.empty()) {
        return;
    }
    for (slicefeederInfo* const record : _files) {
        record->setReference({});
    }
    size_t end = _files.size();
    sortDoAllRecursive(0, end, _rules.partitionList, 0, SortMode::partition);
}

/// `rule` is an index into `rules`.
void slicefeederMain::sortDoAllRecursive(size_t a, size_t& z, const TagList& rules, size_t rule, SortMode mode)
{
    if (a >= z) {
        _problems.error() << "slicefeederMain :: sortDoAllRecursive (a >= z)\n";
        return;
    }
    const bool isLast = rule == rules.size() || z - a == 1;
    const bool isByGeometry = isLast || rules[rule] >= ImageOrientationPatient || _rules.isConditional(rules[rule]);
    if (mode == SortMode::partition && isByGeometry && !_files[a]->isView().has_value()) {
        separateViews(a, z, rule);
        return;
    }
    if (mode == SortMode::sort && isLast) {
        treatDuplicates(a, z);
        return;
    }
    if (mode == SortMode::partition && !isLast && isConditional(rules[rule], a)) {
        rule = findSplittingRule(a, z, rule);
    }
    if (mode == SortMode::partition && (isLast || rule == rules.size())) {
        processGroup(a, z);
        return;
    }
    const RangeFunction goOn = [&](size_t first, size_t& last) {
        sortDoAllRecursive(first, last, rules, rule + 1, mode);
    };
    if ((rules[rule] == ImageOrientationPatient || rules[rule] == slicefeederAxialDist) &&
        _files[a]->isView() == true) {
        goOn(a, z);
    } else {
        if (rules[rule] == slicefeederAxialDist && z - a > 2) { // two always lie on a line
            findAxis(recordsOf(a, z), toleranceFor(*_files[a]));
        }
        sortSplitByTag(a, z, rules[rule], mode, goOn);
    }
}

/// Views of one object from several sides are kept together as a time series. Slabs of a stack bear the same type, and
/// go on as any other slices.
void slicefeederMain::separateViews(size_t a, size_t& z, size_t rule)
{
    std::vector<slicefeederInfo*> projections;
    for (slicefeederInfo* const record : recordsOf(a, z)) {
        record->setView(_options.groupProjectionImages && record->isProjectionImage());
        if (record->isView() == true) {
            projections.push_back(record);
        }
    }
    for (slicefeederInfo* const record : inStacks(projections, toleranceFor(*_files[a]), _options)) {
        record->setView(false);
    }
    const auto end = _files.begin() + ptrdiff_t(z);
    const auto views = std::stable_partition(
        _files.begin() + ptrdiff_t(a), end, [](const slicefeederInfo* record) { return record->isView() == false; });
    // The later part comes first, since both shrink by their duplicates.
    const size_t middle = size_t(views - _files.begin());
    size_t slicesEnd = middle;
    if (middle < z) {
        sortDoAllRecursive(middle, z, _rules.partitionList, rule, SortMode::partition);
    }
    if (a < middle) {
        sortDoAllRecursive(a, slicesEnd, _rules.partitionList, rule, SortMode::partition);
    }
    z -= middle - slicesEnd;
}

void slicefeederMain::sortSplitByTag(size_t a, size_t& z, uint32_t rule, SortMode mode, const RangeFunction& treatRun)
{
    const double tolerance = toleranceFor(*_files[a]);
    const auto compare = [&](const sortKey& one, const sortKey& other) {
        return compareByTag(rule, tolerance, one, other);
    };
    std::vector<sortKey> keys;
    keys.reserve(z - a);
    for (size_t i = a; i < z; ++i) {
        keys.emplace_back(rule, *_files[i], keys.empty() ? nullptr : &keys.back());
    }
    std::stable_sort(
        keys.begin(), keys.end(), [&](const sortKey& one, const sortKey& other) { return compare(one, other) < 0; });
    for (size_t i = a; i < z; ++i) {
        _files[i] = keys[i - a].record;
    }

    for (auto first = keys.begin(); first != keys.end();) {
        const auto last = std::find_if(first + 1, keys.end(), [&](const sortKey& key) { return compare(key, *first); });
        if (first == keys.begin() && last != keys.end() && _options.verbosity > 1 && !_quiet) {
            information() << (mode == SortMode::partition ? "partitioning " : "sorting ") << z - a
                          << " DICOM files resp. tag " << ruleName(rule) << '\n';
        }
        // Counted from the end, since runs shrink by their duplicates.
        const size_t rest = size_t(keys.end() - last);
        size_t runEnd = z - rest;
        treatRun(runEnd - size_t(last - first), runEnd);
        z = runEnd + rest;
        first = last;
    }
}

bool slicefeederMain::isConditional(uint32_t rule, size_t a) const
{
    return _rules.isConditional(rule) && (isOfAcquisition(rule) || _files[a]->isView() == false);
}

/// The first conditional rule from this one on that tells volumes apart; the end of the list for none.
///
/// Series number and time often change from one slice or time point to the next, and must tear neither stacks nor time
/// series apart. So a rule is passed over when images would stand in lower stacks than without it, and when it makes
/// more volumes of which none is a time series. What looks like one stack may be two series, each with its slices
/// between those of the other, or two time series. One series may be acquired that way.
size_t slicefeederMain::findSplittingRule(size_t a, size_t& z, size_t rule)
{
    const TagList& rules = _rules.partitionList;
    ProbeResult whole;
    probe(a, z, whole);
    const bool isOne4d = whole.volumes == 1 && whole.hasTimeSeries;
    const bool isOneStack = whole.volumes == 1 && !isOne4d;
    std::string remark;
    if (isOne4d && _options.firstLarge4d && _options.minTimePoints == 0) {
        remark = " without further search for sub-blocks";
        rule = rules.size();
    }
    for (; rule < rules.size(); ++rule) {
        if (isOneStack && isOfAcquisition(rules[rule])) {
            return rules.size();
        }
        const size_t count = z - a;
        ProbeResult parts;
        const QuietScope quiet(_quiet);
        sortSplitByTag(a, z, rules[rule], SortMode::partition, [&](size_t first, size_t& last) {
            if (last - first < count) {
                probe(first, last, parts);
            }
        });
        if (parts.volumes == 0) {
            continue;
        }
        const bool mayBeMore = parts.hasTimeSeries || _options.minTimePoints == runOptions::splitAlways;
        if (parts.stacked > whole.stacked || (isOneStack && parts.length > 1.5 * whole.length) ||
            (isOne4d && parts.hasTimeSeries && !isOfAcquisition(rules[rule])) ||
            (parts.stacked == whole.stacked && (mayBeMore || parts.volumes <= whole.volumes))) {
            return rule;
        }
        if (isOne4d) {
            remark = " with different " + ruleName(rules[rule]);
            break;
        }
    }
    if (!remark.empty() && _options.verbosity > 0) {
        information() << "valid 4d block found (" << whole.positions << " positions, " << whole.timePoints
                      << " timepoints)" << remark << '\n';
    }
    return rules.size();
}

void slicefeederMain::probe(size_t a, size_t& z, ProbeResult& result)
{
    const QuietScope quiet(_quiet);
    sortDoAllRecursive(a, z, _rules.sortList, 0, SortMode::sort);
    processImageBlock(a, z, &result);
}

/// The records agree in all sort rules. Some programs give all slices one UID, or none, so the place counts too.
void slicefeederMain::treatDuplicates(size_t a, size_t& z)
{
    if (z - a == 1) {
        return;
    }
    std::set<const slicefeederInfo*> excluded;
    for (const std::vector<slicefeederInfo*>& copies : byPlace(recordsOf(a, z), toleranceFor(*_files[a]))) {
        const size_t surplus = copies.size() - 1;
        if (surplus && _options.excludeDuplicates) {
            detail() << "excluding " << surplus << " file" << plural(surplus) << " with duplicate DICOM ID.\n";
            listFiles(copies);
            std::for_each(copies.begin() + 1, copies.end(), [&](const slicefeederInfo* copy) {
                copies.front()->addDuplicate(*copy);
                excluded.insert(copy);
            });
        } else if (surplus && !_quiet) {
            _problems.warning() << "slicefeederMain :: sortDoAllRecursive - " << copies.size()
                                << " files with duplicate DICOM ID!\n";
            listFiles(copies);
        }
    }
    const auto end = _files.begin() + ptrdiff_t(z);
    const auto isExcluded = [&](const slicefeederInfo* record) { return excluded.count(record) > 0; };
    _files.erase(std::remove_if(_files.begin() + ptrdiff_t(a), end, isExcluded), end);
    z -= excluded.size();
}

/// No rule splits this range any further.
void slicefeederMain::processGroup(size_t a, size_t& z)
{
    if (!isBlockOldEnough(a, z)) {
        return;
    }
    if (const size_t count = z - a; count < size_t(_options.minFiles)) {
        detail() << "skipping " << count << " DICOM file" << plural(count)
                 << ": no valid 3d/4d (min. frames: " << _options.minFiles << "). use option '-2' to convert. <"
                 << _files[a]->fileName() << ">\n";
        listFiles(recordsOf(a, z));
        deleteFiles(a, z, Outcome::tooFew);
        return;
    }
    sortDoAllRecursive(a, z, _rules.sortList, 0, SortMode::sort);
    processImageBlock(a, z, nullptr);
    deleteFiles(a, z, Outcome::converted);
}
