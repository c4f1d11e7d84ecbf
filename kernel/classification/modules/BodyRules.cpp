/*
 * Names the body regions of a scan from the areas measured in its slices. The constructor of
 * RegionSearch averages the areas along the body, and only then can kindOf give a slice its kind
 * without single noisy slices breaking a region apart. Runs of one kind that are long enough
 * become stretches, and run() turns these into regions by their length and by where they lie
 * relative to heads and lungs. Indices count upwards from the lowest slice, so "below" means a
 * smaller index.
 */
#include "BodyRules.h"

#include "CurveModule.h"

#include <functional>

namespace kx {

namespace {

/// Rules of thumb, tried on few scans. Lengths are in mm, areas in cm², shares are of a slice's dense area.
namespace rule {
// The whole window of the average, half of it to each side.
constexpr double averagedLength = 15;
constexpr double regionLength = 20;

constexpr float bodyLeastArea = 30;
constexpr float bodyLeastFat = 0.02f;
constexpr float bodyLeastBone = 0.003f;
constexpr float bodyMostBone = 0.55f;
constexpr float bodyLeastEven = 0.35f;

constexpr float headMostArea = 400;
constexpr float headLeastHardBone = 0.05f;
constexpr float headLeastEnclosed = 0.25f;
constexpr double completeHeadLength = 100;
constexpr float crownMostOfHead = 1.f / 3;

constexpr float lungLeastArea = 100;
constexpr float lungLeastLung = 0.15f;

constexpr float abdomenLeastArea = 300;
constexpr double liverBelowLung = 100;
constexpr float liverLeastTissue = 0.65f;
constexpr float pelvisLeastBone = 0.03f; ///< a liver's slices have less
constexpr double lowerBonesLength = 50;

constexpr float neckMostArea = 200;
constexpr double neckMostGap = 50; ///< to the head above it or the lung below; shoulders lie between
} // namespace rule

// A slice has just one kind, so stretches of different kinds never overlap. Liver, Abdomen and
// LowerBones are all sought among Belly slices and may share some.
enum class SliceKind { Nothing, Skull, Chest, Limbs, Belly, Slender };

// The first kind that fits wins, so the order counts: a slice of 350 cm² with enough hard bone and
// enclosed area is a Skull, although it is also large enough for a Belly.
SliceKind kindOf(const BodySlice& slice)
{
    const SliceAreas& areas = slice.areas;
    const float dense = areas.dense;
    // Shares are compared as products, which needs no division when nothing is dense. With 200 cm²
    // dense, a body needs 4 cm² of fat, 0.6 to 110 cm² of bone and 70 cm² for `even`.
    const bool isBody = dense >= rule::bodyLeastArea && areas.fat >= rule::bodyLeastFat * dense &&
                        areas.bone >= rule::bodyLeastBone * dense && areas.bone <= rule::bodyMostBone * dense &&
                        slice.shape.even >= rule::bodyLeastEven * dense;
    if (!isBody) {
        return SliceKind::Nothing;
    }
    if (dense <= rule::headMostArea && areas.hardBone >= rule::headLeastHardBone * dense &&
        slice.shape.enclosed >= rule::headLeastEnclosed * dense) {
        return SliceKind::Skull;
    }
    if (dense >= rule::lungLeastArea && areas.lung >= rule::lungLeastLung * dense) {
        return SliceKind::Chest;
    }
    if (slice.shape.isPair) {
        return SliceKind::Limbs;
    }
    if (dense >= rule::abdomenLeastArea) {
        return SliceKind::Belly;
    }
    // Between 200 and 300 cm² a slice without other signs stays undecided and ends the stretch it
    // interrupts.
    return dense <= rule::neckMostArea ? SliceKind::Slender : SliceKind::Nothing;
}

// Smooths one member of one part over all slices. The values are copied out first, so that each
// mean is taken from measured values and not from means already written back.
template <class Part>
void average(std::vector<BodySlice>& slices, Part BodySlice::* part, float Part::* area, size_t reach)
{
    std::vector<float> values;
    for (const BodySlice& slice : slices) {
        values.push_back(slice.*part.*area);
    }
    values = movingMean(values, reach);
    for (size_t i = 0; i < slices.size(); ++i) {
        slices[i].*part.*area = values[i];
    }
}

/// Slices in a row, from `bottom` to before `top`.
struct Stretch
{
    size_t size() const { return top - bottom; }
    size_t bottom, top;
};

class RegionSearch
{
public:
    RegionSearch(std::vector<BodySlice> slices, double distance) : _slices(std::move(slices)), _distance(distance)
    {
        // Slices 1 mm apart give a reach of 7, thus a mean over 15 slices; 5 mm apart they give 1,
        // thus 3 slices. The bound by the number of slices keeps the conversion in range when the
        // distance is tiny or zero.
        const auto reach = size_t(std::min(rule::averagedLength / 2 / distance, double(_slices.size())));
        using A = SliceAreas;
        for (const auto area : {&A::dense, &A::lung, &A::fat, &A::tissue, &A::bone, &A::hardBone}) {
            average(_slices, &BodySlice::areas, area, reach);
        }
        for (const auto area : {&SliceShape::enclosed, &SliceShape::even}) {
            average(_slices, &BodySlice::shape, area, reach);
        }
        // These must follow the averaging, as kindOf reads the averaged areas. Several regions are
        // judged by their distance to them.
        _heads = stretchesOf(SliceKind::Skull);
        _lungs = stretchesOf(SliceKind::Chest);
    }

    std::map<BodyRegion, size_t> run()
    {
        const size_t end = _slices.size();
        const auto isPelvis = [this](size_t i) { return areas(i).bone >= rule::pelvisLeastBone * areas(i).dense; };
        const auto isLiver = [&](size_t i) {
            // Close below a lung a Belly slice counts as liver whatever its tissue; farther away
            // it needs 65 % tissue and less than 3 % bone, which keeps the pelvis out.
            return isBelow(i, _lungs, rule::liverBelowLung) ||
                   (areas(i).tissue >= rule::liverLeastTissue * areas(i).dense && !isPelvis(i));
        };
        note(Head, _heads);
        note(CompleteHead, _heads, [this](Stretch head) { return isComplete(head); });
        note(Neck, stretchesOf(SliceKind::Slender), [this](Stretch neck) { return isNeck(neck); });
        // A lung that fills the whole scan counts as both.
        note(UpperLung, _lungs, [=](Stretch lung) { return lung.top < end || lung.bottom == 0; });
        // A lung cut off by the lower end of the scan is no lower lung: of 300 slices, a lung in 0
        // to 119 is noted as UpperLung only, and one in 180 to 299 as LowerLung only.
        note(LowerLung, _lungs, [=](Stretch lung) { return lung.bottom > 0 || lung.top == end; });
        note(Liver, stretchesOf(SliceKind::Belly, rule::regionLength, isLiver));
        note(Abdomen, stretchesOf(SliceKind::Belly));
        note(LowerBones, stretchesOf(SliceKind::Belly, rule::lowerBonesLength, isPelvis));
        note(Legs, stretchesOf(SliceKind::Limbs));
        return _middles;
    }

private:
    const SliceAreas& areas(size_t i) const { return _slices[i].areas; }
    double lengthOf(size_t numSlices) const { return double(numSlices) * _distance; }

    // Finds the unbroken runs of slices of one kind that also pass `fits`, from the lowest up.
    // Without `fits` the kind alone decides.
    std::vector<Stretch> stretchesOf(
        SliceKind kind, double leastLength = rule::regionLength, const std::function<bool(size_t)>& fits = {}) const
    {
        std::vector<Stretch> stretches;
        size_t bottom = 0;
        // The step past the last slice closes a stretch that reaches the top of the scan.
        for (size_t i = 0; i <= _slices.size(); ++i) {
            if (i < _slices.size() && kindOf(_slices[i]) == kind && (!fits || fits(i))) {
                continue;
            }
            // Two misfits in a row give a length of 0, which every least length here rejects, so
            // no stretch is empty. With slices 3 mm apart, 20 mm take 7 slices.
            if (lengthOf(i - bottom) >= leastLength) {
                stretches.push_back({bottom, i});
            }
            bottom = i + 1;
        }
        return stretches;
    }

    /// The longest stretch that fits stands for the region.
    void note(BodyRegion region, const std::vector<Stretch>& stretches, const std::function<bool(Stretch)>& fits = {})
    {
        size_t longest = 0;
        for (const Stretch& stretch : stretches) {
            // Of equally long stretches the lowest stays. A region without a fitting stretch gets
            // no entry at all.
            if (stretch.size() > longest && (!fits || fits(stretch))) {
                longest = stretch.size();
                // A stretch from 10 to before 31 has 21 slices and its middle at 20.
                _middles[region] = stretch.bottom + longest / 2;
            }
        }
    }

    bool isBelow(size_t i, const std::vector<Stretch>& stretches, double mostLength) const
    {
        // The distance runs from slice i to the lowest slice of the stretch above it.
        return std::any_of(stretches.begin(), stretches.end(), [&](Stretch above) {
            return i < above.bottom && lengthOf(above.bottom - i) <= mostLength;
        });
    }

    bool isNeck(Stretch neck) const
    {
        const auto isJustBelow = [&](Stretch lung) {
            // As `top` is one past the last slice, a lung that touches the neck has a gap of 0.
            return lung.top <= neck.bottom && lengthOf(neck.bottom - lung.top) <= rule::neckMostGap;
        };
        // The neck's highest slice is the one nearest to the head.
        return isBelow(neck.top - 1, _heads, rule::neckMostGap) ||
               std::any_of(_lungs.begin(), _lungs.end(), isJustBelow);
    }

    // A head is complete when the scan shows it closing at the crown: going up, the dense area
    // must fall below a third of the largest seen in the head, say from 180 to under 60 cm². The
    // search goes on above the stretch, since the small slices of the crown may no longer count as
    // Skull.
    bool isComplete(Stretch head) const
    {
        float largest = 0;
        for (size_t i = head.bottom; i < _slices.size(); ++i) {
            if (i < head.top) {
                largest = std::max(largest, areas(i).dense);
            }
            if (areas(i).dense < rule::crownMostOfHead * largest) {
                return lengthOf(head.size()) >= rule::completeHeadLength;
            }
        }
        // The scan ends before the head narrows, so its crown is cut off.
        return false;
    }

    std::vector<BodySlice> _slices;
    double _distance;
    std::vector<Stretch> _heads, _lungs;
    std::map<BodyRegion, size_t> _middles;
};

} // namespace

std::map<BodyRegion, size_t> findBodyRegions(std::vector<BodySlice> slices, double distance)
{
    return RegionSearch(std::move(slices), distance).run();
}

} // namespace kx
