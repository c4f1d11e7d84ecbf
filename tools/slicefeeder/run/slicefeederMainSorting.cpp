// How the records are split into groups and each group is ordered: one recursion over the rule lists. A level sorts its
// range by one rule and hands each run of equal records to the next.

#include "dicomTags.h"
#include "sliceBlockList.h"
#include "slicefeederMain.h"
#include "sortKey.h"
#include "tagHelpers.h"

#include <algorithm>
#include <utility>

using namespace dicomTags;

namespace {

slicePositionList placesOf(const std::vector<slicefeederInfo*>& records, double tolerance)
{
    slicePositionList places(tolerance);
    for (slicefeederInfo* const record : records) {
        places.add(record);
    }
    return places;
}

/// The sets of records that lie at one place, each in the order given.
std::vector<std::vector<slicefeederInfo*>> byPlace(const std::vector<slicefeederInfo*>& records, double tolerance)
{
    const slicePositionList planes = placesOf(records, tolerance);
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
inStacks(const std::vector<slicefeederInfo*>& records, double tolerance, double sideways, const runOptions& options)
{
    std::vector<std::vector<slicefeederInfo*>> directions;
    for (slicefeederInfo* const record : records) {
        const auto found = std::find_if(directions.begin(), directions.end(), [&](const auto& others) {
            return others.front()->isOrientedLike(*record) &&
                   std::abs(others.front()->lateralDistance() - record->lateralDistance()) <= sideways;
        });
        (found == directions.end() ? directions.emplace_back() : *found).push_back(record);
    }
    std::set<slicefeederInfo*> found;
    for (const std::vector<slicefeederInfo*>& direction : directions) {
        const slicePositionList positions = placesOf(direction, tolerance);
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

/// The parts that go through their places in one direction each, as scanners do.
std::vector<std::vector<slicefeederInfo*>> runsOf(const std::vector<slicefeederInfo*>& records, double tolerance)
{
    std::vector<std::vector<slicefeederInfo*>> runs = {{records.front()}};
    double direction = 0;
    for (size_t i = 1; i < records.size(); ++i) {
        const double step = records[i]->axialPosition() - records[i - 1]->axialPosition();
        if (std::abs(step) > tolerance) {
            const bool turns = step * direction < 0;
            direction = turns ? 0 : step;
            if (turns) {
                runs.emplace_back();
            }
        }
        runs.back().push_back(records[i]);
    }
    return runs;
}

/// Those that were taken together as their tags have it, in the order given.
std::vector<std::vector<slicefeederInfo*>> acquisitionsOf(const std::vector<slicefeederInfo*>& records)
{
    std::vector<std::vector<slicefeederInfo*>> acquisitions;
    std::map<std::pair<std::optional<std::string>, std::optional<std::string>>, size_t> known;
    for (slicefeederInfo* const record : records) {
        const std::pair name(textOf(record->tags(), SeriesTime), textOf(record->tags(), AcquisitionNumber));
        const size_t index = known.emplace(name, known.size()).first->second;
        acquisitions.resize(known.size());
        acquisitions[index].push_back(record);
    }
    return acquisitions;
}

/// X-rays have no place, and views of an object no common direction.
bool isStack(const slicePositionList& series)
{
    const slicefeederInfo& record = *(*series.begin())->records().front();
    return record.isPlaced() && record.isView() == false;
}

/// Series with one place each are slices of one stack, and those with the same places are time points. Two time series
/// are joined only on request.
bool belongTogether(const slicePositionList& one, const slicePositionList& other, bool joinsTimeSeries)
{
    if (!isStack(one) || !isStack(other)) {
        return false;
    }
    const auto isSame = [&](const auto& place, const auto& otherPlace) {
        return place->isAt(otherPlace->mean()) &&
               (joinsTimeSeries || (place->timePoints() == 1 && otherPlace->timePoints() == 1));
    };
    return (one.end() - one.begin() == 1 && other.end() - other.begin() == 1) ||
           std::equal(one.begin(), one.end(), other.begin(), other.end(), isSame);
}

/// Whether their places lie between one another, as those of two scans of one region that were planned apart. A scan in
/// a gap of another goes on with it, and one that shares places repeats it.
bool alternate(const slicePositionList& one, const slicePositionList& other)
{
    int changes = 0;
    const slicePositionList* last = nullptr;
    for (auto a = one.begin(), b = other.begin(); a != one.end() || b != other.end();) {
        if (a != one.end() && b != other.end() && (*a)->isAt((*b)->mean())) {
            return false;
        }
        const bool isOne = b == other.end() || (a != one.end() && (*a)->mean() < (*b)->mean());
        const slicePositionList* const next = isOne ? &one : &other;
        changes += last && next != last;
        last = next;
        ++(isOne ? a : b);
    }
    return changes > 2;
}

bool areBehindEachOther(const slicePositionList& one, const slicePositionList& other)
{
    return one.end()[-1]->mean() < (*other.begin())->mean() || other.end()[-1]->mean() < (*one.begin())->mean();
}

/// Whether the scan goes through the whole stack, as each turn does of one that was scanned in turns.
bool isTurnOf(const slicePositionList& stack, const slicePositionList& scan)
{
    const double first = (*scan.begin())->mean(), last = scan.end()[-1]->mean();
    const double spacing = (last - first) / double(scan.end() - scan.begin() - 1);
    return first - (*stack.begin())->mean() < spacing && stack.end()[-1]->mean() - last < spacing;
}

/// Whether some places of a part were taken more often than others, as where scans overlap that were planned apart.
bool overlapPartly(const std::vector<std::vector<slicefeederInfo*>>& parts, const slicePositionList& places)
{
    std::map<const slicefeederInfo*, int> times;
    for (const auto& place : places) {
        for (const slicefeederInfo* const record : place->records()) {
            times[record] = place->timePoints();
        }
    }
    return std::any_of(parts.begin(), parts.end(), [&](const std::vector<slicefeederInfo*>& part) {
        return std::any_of(
            part.begin(), part.end(), [&](const auto* record) { return times[record] != times[part.front()]; });
    });
}

/// Acquisitions that make one regular block together, if all do that lack no slice. Else none.
std::vector<std::vector<slicefeederInfo*>> wholeScansOf(
    const std::vector<std::vector<slicefeederInfo*>>& parts, double tolerance, runOptions rounded, bool mayTakeTurns)
{
    rounded.maxBridgedGap = 0;
    runOptions strict = rounded;
    strict.geometryTolerance = tolerance;
    std::vector<std::vector<slicefeederInfo*>> scans;
    // More and more at once while they fit, since each look is at the whole scan.
    for (size_t next = 0, count = 1; next < parts.size();) {
        std::vector<slicefeederInfo*> added;
        for (size_t i = next; i < next + count; ++i) {
            added.insert(added.end(), parts[i].begin(), parts[i].end());
        }
        const slicePositionList places = placesOf(added, tolerance);
        // Any two have an even distance.
        if (count == 1 && (places.end() - places.begin() < 3 || sliceBlockList(places, tolerance, strict).size() > 1)) {
            return {};
        }
        auto scan = std::find_if(scans.begin(), scans.end(), [&](std::vector<slicefeederInfo*> together) {
            const slicePositionList others = placesOf(together, tolerance);
            const auto isBetween = [&](const auto& part) { return alternate(others, placesOf(part, tolerance)); };
            const auto first = parts.begin() + ptrdiff_t(next);
            if (!mayTakeTurns && std::any_of(first, first + ptrdiff_t(count), isBetween)) {
                return false;
            }
            // Positions may be rounded, but slices nearly in the middle between others are of another scan.
            const bool isBehind = areBehindEachOther(others, places);
            together.insert(together.end(), added.begin(), added.end());
            return sliceBlockList(placesOf(together, tolerance), tolerance, isBehind ? rounded : strict).size() == 1;
        });
        const bool isFound = scan != scans.end();
        if (!isFound && count > 1) {
            count = 1;
            continue;
        }
        scan = isFound ? scan : scans.emplace(scan);
        scan->insert(scan->end(), added.begin(), added.end());
        next += count;
        count = std::min(isFound ? 2 * count : 1, parts.size() - next);
    }
    return scans;
}

size_t countStacks(const std::vector<slicefeederInfo*>& records, const geoVector& axis, double tolerance)
{
    std::vector<double> distances;
    for (const slicefeederInfo* const record : records) {
        distances.push_back(record->distanceFrom(axis));
    }
    std::sort(distances.begin(), distances.end());
    // As they are split later: small steps may lead far away.
    size_t count = 1;
    double start = distances.front();
    for (const double distance : distances) {
        if (distance - start > tolerance) {
            ++count;
            start = distance;
        }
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
    const geoVector normal = records.front()->normal();
    size_t fewest = countStacks(records, normal, tolerance);
    for (const geoVector& axis : {geoVector{0, 0, 1}, ((*highest)->position() - (*lowest)->position()).normalized()}) {
        // Slices in one plane, such as scouts of several table positions, lie beside one another.
        if (!normal.isZero() && std::abs(axis.dot(normal)) < 0.3) {
            continue;
        }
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
    if (mode == SortMode::partition && (isLast || _rules.isConditional(rules[rule]))) {
        processSeries(a, z);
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
            findAxis(recordsOf(a, z), sidewaysToleranceFor(*_files[a]));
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
    for (slicefeederInfo* const record :
         inStacks(projections, toleranceFor(*_files[a]), sidewaysToleranceFor(*_files[a]), _options)) {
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
    const double tolerance = sidewaysToleranceFor(*_files[a]);
    // Without a tolerance, which would leave the order to that of the files.
    const auto isBefore = [&](const sortKey& one, const sortKey& other) {
        return compareByTag(rule, 0, one, other) < 0;
    };
    const auto differ = [&](const sortKey& one, const sortKey& other) {
        return compareByTag(rule, tolerance, one, other) != 0;
    };
    std::vector<sortKey> keys;
    keys.reserve(z - a);
    for (size_t i = a; i < z; ++i) {
        keys.emplace_back(rule, *_files[i], keys.empty() ? nullptr : &keys.back());
    }
    std::stable_sort(keys.begin(), keys.end(), isBefore);
    for (size_t i = a; i < z; ++i) {
        _files[i] = keys[i - a].record;
    }

    for (auto first = keys.begin(); first != keys.end();) {
        const auto last = std::find_if(first + 1, keys.end(), [&](const sortKey& key) { return differ(key, *first); });
        if (first == keys.begin() && last != keys.end() && _options.verbosity > 1) {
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

/// No other rule splits this range. Each of its series becomes a group, but for those that belong together. Thus no
/// time point holds slices of two series, unless these have one place each.
void slicefeederMain::processSeries(size_t a, size_t& z)
{
    sortDoAllRecursive(a, z, _rules.sortList, 0, SortMode::sort);
    const std::vector<slicefeederInfo*> sorted = recordsOf(a, z);
    std::vector<std::pair<size_t, size_t>> series = {{a, z}};
    for (const uint32_t rule : _rules.seriesList) {
        for (auto [first, last] : std::exchange(series, {})) {
            sortSplitByTag(first, last, rule, SortMode::partition, [&](size_t from, size_t& to) {
                series.emplace_back(from, to);
            });
        }
    }
    std::vector<slicePositionList> placesOfGroups; // those of the first series of each
    std::map<const slicefeederInfo*, size_t> groupOf;
    for (const auto& [first, last] : series) {
        const std::vector<slicefeederInfo*> records = recordsOf(first, last);
        slicePositionList places = placesOf(records, toleranceFor(*records.front()));
        const auto group = std::find_if(placesOfGroups.begin(), placesOfGroups.end(), [&](const auto& others) {
            return _options.geometryCheck && belongTogether(others, places, isFirst4dEnough());
        });
        for (slicefeederInfo* const record : records) {
            groupOf[record] = size_t(group - placesOfGroups.begin());
        }
        if (group == placesOfGroups.end()) {
            placesOfGroups.push_back(std::move(places));
        }
    }
    std::vector<std::vector<slicefeederInfo*>> groups(placesOfGroups.size());
    for (slicefeederInfo* const record : sorted) {
        groups[groupOf[record]].push_back(record);
    }
    for (size_t i = 0; i < groups.size(); ++i) {
        const bool areSlices = placesOfGroups[i].end() - placesOfGroups[i].begin() == 1;
        for (const std::vector<slicefeederInfo*>& scan : scansOf(groups[i], areSlices)) {
            z = size_t(std::copy(scan.begin(), scan.end(), _files.begin() + ptrdiff_t(a)) - _files.begin());
            processGroup(a, z);
            a = z;
        }
    }
}

/// Scans of one region that were planned apart are no stack, though they may be one series: their slices lie between
/// one another. So do those of one stack that was scanned in turns, but then all are evenly spaced. Short scans between
/// which the table was moved may lie anywhere, and are known by being whole.
std::vector<std::vector<slicefeederInfo*>>
slicefeederMain::scansOf(const std::vector<slicefeederInfo*>& group, bool areSlices) const
{
    const double tolerance = toleranceFor(*group.front());
    const auto parts = areSlices ? runsOf(group, tolerance) : acquisitionsOf(group);
    if (parts.size() == 1 || !_options.geometryCheck) {
        return {group};
    }
    const slicePositionList places = placesOf(group, tolerance);
    runOptions strict = _options;
    strict.geometryTolerance = tolerance;
    // One image of each place will do: a stopped time series lacks the last of some.
    slicePositionList firsts(tolerance);
    for (const auto& place : places) {
        firsts.add(place->records().front());
    }
    const sliceBlockList whole(firsts, tolerance, strict);
    const auto size = firsts.end() - firsts.begin();
    const bool isEven = whole.size() == 1 && 3 * whole.missingSlices() < size;
    // Between parts of one scan the table may have had some play. Where much was repeated, scans are better kept whole.
    const auto once =
        std::count_if(places.begin(), places.end(), [](const auto& place) { return place->timePoints() == 1; });
    const bool mayHavePlay = (once == 0 || 2 * once > size) && !overlapPartly(parts, places);
    const runOptions& options = mayHavePlay ? _options : strict;
    // A stack may also have a wide gap, which is told of later.
    runOptions bridged = options;
    bridged.maxBridgedGap = int(size);
    const sliceBlockList grid(firsts, tolerance, bridged);
    const bool isOnGrid = grid.size() == 1 && 2 * grid.missingSlices() < size;
    if (!isStack(places) || (isEven && places.timePoints().areCertain)) {
        return {group};
    }
    // A CT never scans every other slice first.
    const bool mayTakeTurns = textOf(group.front()->tags(), Modality) == "MR";
    std::vector<std::vector<slicefeederInfo*>> wholeScans;
    const auto isRule = std::count(_rules.partitionList.begin(), _rules.partitionList.end(), AcquisitionNumber);
    if (isRule && (!isOnGrid || !places.timePoints().areCertain)) {
        wholeScans = wholeScansOf(parts, tolerance, _options, mayTakeTurns);
    }
    const auto turns = std::count_if(wholeScans.begin(), wholeScans.end(), [&](const auto& scan) {
        return mayTakeTurns && isEven && isTurnOf(places, placesOf(scan, tolerance));
    });
    runOptions unbridged = options;
    unbridged.maxBridgedGap = 0;
    // Places on one grid speak for one scan that lacks some slices, also if the table had some play.
    const int least = int(wholeScans.size()) + 2 * (mayHavePlay ? isOnGrid : isEven);
    if (!wholeScans.empty() && turns < 2 && least <= sliceBlockList(places, tolerance, unbridged).size()) {
        return wholeScans;
    }
    if (isEven) {
        return {group};
    }
    std::vector<std::vector<slicefeederInfo*>> scans;
    std::vector<slicePositionList> placesOfScans;
    for (const std::vector<slicefeederInfo*>& part : parts) {
        const slicePositionList placesOfPart = placesOf(part, tolerance);
        const auto found = std::find_if(placesOfScans.begin(), placesOfScans.end(), [&](const auto& others) {
            return !alternate(others, placesOfPart);
        });
        const size_t scan = size_t(found - placesOfScans.begin());
        if (scan == scans.size()) {
            scans.emplace_back();
            placesOfScans.emplace_back(tolerance);
        }
        for (slicefeederInfo* const record : part) {
            scans[scan].push_back(record);
            placesOfScans[scan].add(record);
        }
    }
    int blocks = 0;
    bool areStacks = true;
    for (const slicePositionList& scan : placesOfScans) {
        blocks += sliceBlockList(scan, tolerance, _options).size();
        areStacks &= scan.end() - scan.begin() > 2 && sliceBlockList(scan, tolerance, strict).size() == 1;
    }
    if (!areStacks && blocks >= sliceBlockList(places, tolerance, _options).size()) {
        return {group};
    }
    return scans;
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
        } else if (surplus) {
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
void slicefeederMain::processGroup(size_t a, size_t z)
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
    processImageBlock(a, z);
    deleteFiles(a, z, Outcome::converted);
}
