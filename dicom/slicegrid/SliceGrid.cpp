#include "SliceGrid.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

namespace SliceGrid {

namespace {

using Labels = std::vector<std::vector<std::vector<Value>>>;

/// Appends what tells time points apart: a value that no image has but those of the fullest place also have. Others,
/// such as a time of each slice, differ within a time point.
template <class Function>
void refine(Labels& labels, const std::vector<std::vector<Image>>& places, size_t fullest, const Function& valueOfImage)
{
    for (size_t p = 0; p < places.size(); ++p) {
        for (size_t i = 0; i < places[p].size(); ++i) {
            labels[p][i].push_back(valueOfImage(places[p][i]));
        }
    }
    const std::set<std::vector<Value>> known(labels[fullest].begin(), labels[fullest].end());
    const bool isOfTime = std::all_of(labels.begin(), labels.end(), [&](const auto& place) {
        return std::all_of(place.begin(), place.end(), [&](const auto& label) { return known.count(label) > 0; });
    });
    for (size_t p = 0; p < labels.size() && !isOfTime; ++p) {
        for (std::vector<Value>& label : labels[p]) {
            label.pop_back();
        }
    }
}

/// Whether the images of each place agree in it, and have it from no other place.
template <class Function> bool isOfPlace(const std::vector<std::vector<Image>>& places, const Function& valueOfImage)
{
    std::set<Value> known;
    return std::all_of(places.begin(), places.end(), [&](const std::vector<Image>& place) {
        return known.insert(valueOfImage(place.front())).second &&
               std::all_of(place.begin(), place.end(), [&](const Image& image) {
                   return valueOfImage(image) == valueOfImage(place.front());
               });
    });
}

/// Whether a tag parts the images of all places alike, so many with the first value, so many with the next. Places that
/// lack images cannot tell.
bool isOrder(const std::vector<std::vector<Image>>& places, size_t times, size_t tag)
{
    std::set<std::vector<size_t>> patterns;
    for (const std::vector<Image>& place : places) {
        std::map<Value, size_t> counts;
        for (const Image& image : place) {
            ++counts[image.values[tag]];
        }
        std::vector<size_t> pattern;
        for (const auto& [value, count] : counts) {
            pattern.push_back(count);
        }
        if (place.size() == times) {
            patterns.insert(pattern);
        }
    }
    return patterns.size() == 1;
}

bool isEarlier(const Image& one, const Image& other)
{
    return one.values < other.values;
}

/// In the order of the other tags.
TimePoints timePointsWithout(const std::vector<size_t>& tags, std::vector<std::vector<Image>> places)
{
    for (std::vector<Image>& place : places) {
        for (size_t i = 0; i < place.size(); ++i) {
            for (const size_t tag : tags) {
                place[i].values[tag] = {};
            }
            place[i].index = i;
        }
        std::stable_sort(place.begin(), place.end(), isEarlier);
    }
    const TimePoints found = timePointsOf(places);
    TimePoints timePoints = found;
    for (size_t p = 0; p < places.size(); ++p) {
        for (size_t i = 0; i < places[p].size(); ++i) {
            timePoints.ofPlaces[p][places[p][i].index] = found.ofPlaces[p][i];
        }
    }
    return timePoints;
}

} // namespace

const std::vector<uint32_t> sizeTags = {
    0x00280030, // PixelSpacing
    0x00180088, // SpacingBetweenSlices
    0x00180050, // SliceThickness
};

double samePlace(const std::vector<double>& sizes)
{
    // Positions are often rounded to 0.01 mm, so that even distances differ by that much, and by the last bits.
    double distance = 0.010001;
    for (const double size : sizes) {
        distance = size > 0 ? std::min(distance, size / 4) : distance;
    }
    return distance;
}

const std::vector<uint32_t> timeTags = {
    0x00200011, // SeriesNumber
    0x00080021, // SeriesDate
    0x00080031, // SeriesTime
    0x00200012, // AcquisitionNumber
    0x00080022, // AcquisitionDate
    0x00080032, // AcquisitionTime
    0x00080023, // ContentDate
    0x00080033, // ContentTime
    0x00200013, // InstanceNumber
};

const std::vector<uint32_t> groupTags = {
    0x0020000e, // SeriesInstanceUID
    0x00200100, // TemporalPositionIdentifier
    0x00181060, // TriggerTime
    0x00180081, // EchoTime
    0x00180060, // KVP
    0x00189087, // DiffusionBValue
    0x00541300, // FrameReferenceTime
};

Value valueOf(const std::string& text)
{
    const size_t start = text.find_first_not_of(' ');
    if (start == std::string::npos) {
        return {-INFINITY, ""};
    }
    const std::string trimmed = text.substr(start, text.find_last_not_of(' ') + 1 - start);
    double number = 0;
    const char* const end = trimmed.data() + trimmed.size();
    const auto [stop, error] = std::from_chars(trimmed.data(), end, number);
    if (stop != end || error != std::errc() || !std::isfinite(number)) {
        return {INFINITY, trimmed};
    }
    // A date with a time has more digits than a number can keep.
    return {number, trimmed.size() > 15 ? trimmed : ""};
}

std::vector<Value> valuesOf(const std::function<std::string(uint32_t tag)>& textOf)
{
    std::vector<Value> values;
    for (const std::vector<uint32_t>& tags : {timeTags, groupTags}) {
        for (const uint32_t tag : tags) {
            // With its time: a date alone would part the time point of midnight.
            const bool isDate = tag >> 4 == 0x0008002;
            values.push_back(valueOf(isDate ? textOf(tag) + ' ' + textOf(tag + 0x10) : textOf(tag)));
        }
    }
    return values;
}

TimePoints timePointsOf(const std::vector<std::vector<Image>>& places)
{
    TimePoints inOrder;
    for (const std::vector<Image>& place : places) {
        std::vector<size_t>& timePoints = inOrder.ofPlaces.emplace_back(place.size());
        std::iota(timePoints.begin(), timePoints.end(), 0);
    }
    const auto [smallest, largest] = std::minmax_element(
        places.begin(), places.end(), [](const auto& one, const auto& other) { return one.size() < other.size(); });
    if (places.empty() || largest->size() == 1) {
        return inOrder;
    }
    const size_t fullest = size_t(largest - places.begin()), times = largest->size();
    Labels labels;
    for (const std::vector<Image>& place : places) {
        labels.emplace_back(place.size());
    }
    for (size_t tag = 0; tag < largest->front().values.size(); ++tag) {
        refine(labels, places, fullest, [&](const Image& image) { return image.values[tag]; });
    }
    // Numbers may run through one time point after another, or through one place after another. The former begin with
    // the lowest where their range shows that neither end is missing. Otherwise they begin with 1.
    double lowest = INFINITY, highest = -INFINITY;
    for (const std::vector<Image>& place : places) {
        for (const Image& image : place) {
            lowest = std::min(lowest, image.instance);
            highest = std::max(highest, image.instance);
        }
    }
    const double first = highest - lowest + 1 == double(places.size() * times) ? lowest : 1;
    const auto round = [](size_t count, double start) {
        return [=](const Image& image) { return Value(std::floor((image.instance - start) / double(count)), ""); };
    };
    const auto numberInRound = [](size_t count, double start) {
        return [=](const Image& image) { return Value(std::fmod(image.instance - start, double(count)), ""); };
    };
    if (isOfPlace(places, numberInRound(places.size(), first))) {
        refine(labels, places, fullest, round(places.size(), first));
    } else if (isOfPlace(places, round(times, 1))) {
        refine(labels, places, fullest, numberInRound(times, 1));
    }

    const bool areToldApart = std::all_of(labels.begin(), labels.end(), [](const auto& place) {
        return std::set<std::vector<Value>>(place.begin(), place.end()).size() == place.size();
    });
    // Who calls may have another order than that of the values.
    const bool areByValues = std::all_of(places.begin(), places.end(), [](const std::vector<Image>& place) {
        return std::is_sorted(place.begin(), place.end(), isEarlier);
    });
    // Some scanners number the acquisitions within a time point at random. Other tags alone, such as rounded times, may
    // part the places in different ways and still be in order.
    static const auto acquisitionNumber = std::find(timeTags.begin(), timeTags.end(), 0x00200012) - timeTags.begin();
    if (!areToldApart && areByValues && !isOrder(places, times, size_t(acquisitionNumber))) {
        std::vector<size_t> disorderly;
        for (size_t tag = 0; tag < largest->front().values.size(); ++tag) {
            if (!isOrder(places, times, tag)) {
                disorderly.push_back(tag);
            }
        }
        return timePointsWithout(disorderly, places);
    }

    // Of images that agree in these, the first of each place belong together, if the places that have any have as many.
    std::map<std::vector<Value>, size_t> counts;
    for (auto& place : labels) {
        std::map<std::vector<Value>, size_t> ranks;
        for (std::vector<Value>& label : place) {
            const size_t rank = ranks[label]++;
            label.emplace_back(double(rank), "");
        }
        for (const auto& [label, count] : ranks) {
            if (counts.emplace(label, count).first->second != count) {
                inOrder.areCertain = smallest->size() == largest->size();
                return inOrder;
            }
        }
    }
    const auto byLabel = [&](const std::vector<std::vector<Value>>& all) {
        std::map<std::vector<Value>, size_t> indices;
        for (const std::vector<Value>& label : all) {
            indices.emplace(label, indices.size());
        }
        TimePoints timePoints;
        for (const auto& place : labels) {
            timePoints.ofPlaces.emplace_back();
            for (const std::vector<Value>& label : place) {
                timePoints.ofPlaces.back().push_back(indices.at(label));
            }
        }
        return timePoints;
    };
    const TimePoints found = byLabel(labels[fullest]);
    const bool isSameOrder = std::all_of(found.ofPlaces.begin(), found.ofPlaces.end(), [](const auto& timePoints) {
        return std::is_sorted(timePoints.begin(), timePoints.end());
    });
    std::vector<std::vector<Value>> sorted = labels[fullest];
    std::sort(sorted.begin(), sorted.end());
    return isSameOrder ? found : byLabel(sorted);
}

} // namespace SliceGrid
