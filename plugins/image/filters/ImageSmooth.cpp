#include "ImageFilters.h"

#include "kxPageDispatch.h"
#include "kxValueCast.h"

#include <algorithm>
#include <cmath>

namespace kx {

KX_CLASS_SOURCE(ImageSmooth)

namespace {

/// Calls add(position, weight) for an element of a line and its neighbours that exist. Gives the sum of the weights.
template <class Add>
float forNeighbours(const std::vector<float>& weights, KXint64 middle, KXint64 length, const Add& add)
{
    const KXint64 radius = KXint64(weights.size()) - 1;
    const KXint64 end = std::min(length, middle + radius + 1);
    float sum = 0;
    for (KXint64 at = std::max<KXint64>(0, middle - radius); at < end; ++at) {
        const float weight = weights[size_t(std::abs(at - middle))];
        add(at, weight);
        sum += weight;
    }
    return sum;
}

template <class Voxel> Voxel toVoxel(double value)
{
    if constexpr (std::is_integral_v<Voxel>) {
        return valueCast<Voxel>(std::floor(value + 0.5));
    } else {
        return Voxel(value);
    }
}

} // namespace

ImageSmooth::ImageSmooth()
{
    handleNotificationOff();
    _sigma = getFieldContainer().addDouble("sigma");
    _sigma->setDoubleValue(1);
    handleNotificationOn();
}

void ImageSmooth::calcOutImageProps(int output)
{
    ImageFilter::calcOutImageProps(output);
    _extent = getOutImg(output)->getImgExt();
    const double sigma = std::clamp(_sigma->getDoubleValue(), 0.0, 50.0);
    const int radius = sigma > 0 ? int(std::ceil(2.5 * sigma)) : 0;
    _weights.clear();
    for (int i = 0; i <= radius; ++i) {
        _weights.push_back(i ? float(std::exp(-0.5 * i * i / (sigma * sigma))) : 1.0f);
    }
}

SubImgBox ImageSmooth::calcInSubImageBox(int /*input*/, const SubImgBox& outBox, int /*output*/)
{
    const KXint64 radius = KXint64(_weights.size()) - 1;
    SubImgBox box = outBox;
    box.first.x = std::max<KXint64>(0, outBox.first.x - radius);
    box.first.y = std::max<KXint64>(0, outBox.first.y - radius);
    box.last.x = std::min(_extent.x - 1, outBox.last.x + radius);
    box.last.y = std::min(_extent.y - 1, outBox.last.y + radius);
    return box;
}

void ImageSmooth::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    const SubImgBox from = in->getBox();
    const SubImgBox to = out->getBox();
    const ImageVector inExtent = from.getExtent();
    const ImageVector outExtent = to.getExtent();
    // Pages may reach beyond the image.
    const KXint64 width = std::min(outExtent.x, _extent.x - to.first.x);
    const KXint64 height = std::min(outExtent.y, _extent.y - to.first.y);
    const KXint64 planes = KXint64(out->getNumVoxels()) / (outExtent.x * outExtent.y);
    std::vector<float> row(static_cast<size_t>(inExtent.x));

    dispatchType(out->getDataType(), "ImageFilters", "ImageSmooth::calcOutSubImage()", [&](auto voxel) {
        using Voxel = decltype(voxel);
        for (KXint64 i = 0; i < planes * height; ++i) {
            const KXint64 plane = i / height;
            const KXint64 y = i % height;
            const Voxel* const source = static_cast<const Voxel*>(in->getData()) + plane * inExtent.x * inExtent.y;
            Voxel* const target = static_cast<Voxel*>(out->getData()) + (plane * outExtent.y + y) * outExtent.x;
            std::fill(row.begin(), row.end(), 0.0f);
            const float rowWeight =
                forNeighbours(_weights, y + to.first.y - from.first.y, inExtent.y, [&](KXint64 at, float weight) {
                    const Voxel* const line = source + at * inExtent.x;
                    for (size_t x = 0; x < row.size(); ++x) {
                        row[x] += weight * static_cast<float>(static_cast<double>(line[x]));
                    }
                });
            for (KXint64 x = 0; x < width; ++x) {
                float sum = 0;
                const float weight =
                    forNeighbours(_weights, x + to.first.x - from.first.x, inExtent.x, [&](KXint64 at, float share) {
                        sum += share * row[size_t(at)];
                    });
                target[x] = toVoxel<Voxel>(double(sum / (weight * rowWeight)));
            }
        }
    });
}

} // namespace kx
