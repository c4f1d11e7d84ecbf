#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

/// How the slices of a series fall into places and time points. Those at one place are ordered by the tags that tell
/// when an image was taken, and the first of each place make the first time point.
namespace SliceGrid {

/// They tell how large voxels are, in mm.
extern const std::vector<uint32_t> sizeTags;
/// Slices that lie no farther apart have one place: a small share of the least size, in mm. Values that are not
/// positive say nothing.
double samePlace(const std::vector<double>& sizes);

/// The first of these tags that differs decides which image is the earlier one. The last is the instance number.
extern const std::vector<uint32_t> timeTags;
/// Those that decide between images which agree in all of these, such as two echoes or tube voltages, or series
/// whose times were removed with the names.
extern const std::vector<uint32_t> groupTags;

/// The value of a tag, ordered as a number where it is one. An absent tag comes first.
using Value = std::pair<double, std::string>;
Value valueOf(const std::string& text);
/// Those of all these tags, the most telling first.
std::vector<Value> valuesOf(const std::function<std::string(uint32_t tag)>& textOf);

struct Image
{
    std::vector<Value> values; ///< of the same tags for all images, beginning with those above
    double instance = 0;       ///< its number in the series
    size_t index = 0;          ///< for the sorting in here
};

/// To which time point each image of each place belongs, from 0.
struct TimePoints
{
    std::vector<std::vector<size_t>> ofPlaces;
    /// False when places lack images and nothing tells to which time points the others belong.
    bool areCertain = true;
};
/// `places` has the images of each place in the order of time.
TimePoints timePointsOf(const std::vector<std::vector<Image>>& places);

} // namespace SliceGrid
