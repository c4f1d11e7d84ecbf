#include "bxPicking.h"

#include "bxApplyColorTable.h"
#include "bxNodeDataCreator.h"
#include "bxVolumeDataCacheManager.h"
#include "SMLBoxBound.h"

#include <cmath>

namespace {

SMLVec3f toPickVector(const bxFloat3& tuple)
{
    return {tuple.x, tuple.y, tuple.z};
}

bxInt3 getVoxelAt(const SMLVec3f& place)
{
    const auto toIndex = [](float x) { return std::abs(x) < 1e9f ? int(std::floor(x)) : -1; };
    return {toIndex(place.x), toIndex(place.y), toIndex(place.z)};
}

bool holdsVoxel(const bxIntBox& box, const bxInt3& voxel)
{
    return !box.intersection({voxel, voxel + 1}).isEmpty();
}

template <class Voxel> Voxel readVoxel(const bxImage& image, const bxInt3& place)
{
    return *static_cast<const Voxel*>(image.getPixel(place.x, place.y, place.z));
}

/// A volume that was built elsewhere may have two bytes. The picture scales those to 256 tags.
uint8_t readTag(const bxImage& tags, const bxInt3& place)
{
    if (tags.getLayout() != bxImage::Layout::TwoBytes) {
        return readVoxel<uint8_t>(tags, place);
    }
    return uint8_t(readVoxel<uint16_t>(tags, place) >> (bxBaseTexture::getValueBits(tags.getMaxValue()) - 8));
}

} // namespace

bxPicking::bxPicking(const bxVastcubeRenderer& renderer)
    : _renderer(renderer), _volume(*renderer.getVolumeData()),
      _maskProperties(renderer.getRenderSettings().maskVolumeProperties), _mask(renderer.getVolumes().mask.image())
{
    if (_mask) {
        _toMask = renderer.getVolumes().mask.getVoxelTransform(_volume, _maskProperties.getOwnMatrix());
    }
    if (const bxRGBAColorTableTextureProvider* provider = renderer.findColorTableProvider()) {
        _table = provider->colorTable();
    }
}

bool bxPicking::truncateRay(const SMLRay& ray, SMLRay& truncated) const
{
    const bxFloatBox voi(_volume.getVOI());
    float entry = 0, exit = 0;
    if (voi.isEmpty() || ray.direction == SMLVec3f::ZERO ||
        !SMLBoxBound(toPickVector(voi.getCenter()), toPickVector(voi.getExtent() / 2)).probe(ray, entry, exit)) {
        return false;
    }
    for (const SMLPlane& plane : _renderer.getCuttingPlanes()) {
        const float distance = plane.Distance(ray.start), slope = plane.normal.Dot(ray.direction);
        if (slope > 0) {
            entry = std::max(entry, -distance / slope);
        } else if (slope < 0) {
            exit = std::min(exit, -distance / slope);
        } else if (distance < 0) {
            return false;
        }
    }
    truncated = SMLRay(ray.start + ray.direction * entry, ray.direction, exit - entry);
    return entry < exit;
}

std::vector<float> bxPicking::getDistances(const SMLRay& ray) const
{
    std::vector<float> distances;
    const std::vector<SMLPlane>& planes = _renderer.getView().drawPlanes;
    for (const SMLPlane& plane : planes) {
        const float distance = -plane.Distance(ray.start) / plane.normal.Dot(ray.direction);
        if (distance >= 0 && distance <= ray.length) {
            distances.push_back(distance);
        }
    }
    for (int step = 0; planes.empty() && step < ray.length; ++step) {
        distances.push_back(float(step));
    }
    std::sort(distances.begin(), distances.end());
    return distances;
}

void bxPicking::pickRayVoxels(const SMLRay& ray, bxPickResult& result)
{
    result.voxels.clear();
    SMLRay inside;
    if (!truncateRay(ray, inside)) {
        return;
    }
    result.start = inside.start;
    result.end = inside.end;
    const bxIntBox voi = _volume.getVOI();
    for (const float distance : getDistances(inside)) {
        bxPickVoxel record;
        record.position = inside.start + inside.direction * distance;
        // The ray begins in a face of the box, and the upper faces belong to the voxels beyond it.
        const bxInt3 voxel = bxInt3::minimum(bxInt3::maximum(getVoxelAt(record.position), voi.min), voi.max - 1);
        if (!enterNode(voxel)) {
            continue;
        }
        const bxInt3 texel = voxel - _nodeBox.min;
        record.tag = _tags ? readTag(*_tags, texel) : 0;
        record.gradient = _gradients ? readVoxel<uint32_t>(*_gradients, texel) : 0;
        readMask(record);
        readValue(record, texel);
        result.voxels.push_back(record);
    }
    bxVolumeDataCacheManager::self()->flush();
}

bool bxPicking::enterNode(const bxInt3& voxel)
{
    if (holdsVoxel(_nodeBox, voxel)) {
        return bool(_image);
    }
    const bxInt3 start = voxel / _volume.getNodeSize() * _volume.getNodeSize();
    _nodeBox = {start, start + _volume.getNodeSize()};
    bxRenderDataOctreeNode* node = _volume.getNode(_volume.getMaxDepth(), _nodeBox);
    _image = node ? _volume.getNodeImage(node) : nullptr;
    _gradients = node ? node->getGradientImage() : nullptr;
    _tags = {};
    if (const bxCompanionVolume& tags = _renderer.getVolumes().tag; node && tags.data) {
        _tags = bxNodeDataCreator::getTagImage(_volume, *tags.data, node, tags.place, false, true);
        node->removeTagInfo();
    }
    return bool(_image);
}

void bxPicking::readMask(bxPickVoxel& record) const
{
    if (!_mask || _mask->getLayout() != bxImage::Layout::OneByte) {
        return;
    }
    SMLVec3f place;
    _toMask.TransformPoint(record.position, place);
    bxInt3 voxel = getVoxelAt(place);
    if (!_maskProperties.getOwnMatrix()) {
        voxel = bxInt3::minimum(bxInt3::maximum(voxel, bxInt3()), _mask->getSize() - 1);
    }
    if (holdsVoxel({{}, _mask->getSize()}, voxel)) {
        record.maskValue = readVoxel<uint8_t>(*_mask, voxel);
        record.insideMask = !_maskProperties.binary || record.maskValue / 255.f >= _maskProperties.binaryThreshold;
    }
}

void bxPicking::readValue(bxPickVoxel& record, const bxInt3& texel) const
{
    const bool hasColors = _image->getLayout() == bxImage::Layout::RGBA;
    const bool hasTwoBytes = _image->getLayout() == bxImage::Layout::TwoBytes;
    const uint32_t voxel = hasColors     ? readVoxel<uint32_t>(*_image, texel)
                           : hasTwoBytes ? readVoxel<uint16_t>(*_image, texel)
                                         : readVoxel<uint8_t>(*_image, texel);
    record.value = hasColors ? voxel >> 24 : voxel;

    double originalMin = 0, originalMax = 0;
    _volume.getOriginalMinMaxValues(originalMin, originalMax);
    const int storedRange = _volume.getMaxValue() - _volume.getMinValue();
    const bool isShifted = storedRange == 0 || originalMax - originalMin == storedRange;
    const double original = originalMin + (int(record.value) - _volume.getMinValue()) *
                                              (isShifted ? 1 : (originalMax - originalMin + 0.99) / storedRange);
    record.originalValue = uint16_t(hasColors ? record.value : int64_t(original));

    if (_table) {
        const int shift = hasTwoBytes ? bxGetColorTableShift(_volume.getValueMask(), *_table) : 0;
        const int column = std::min(int(record.value >> shift), _table->getWidth() - 1);
        const uint32_t entry = _table->getPackedUInt32DataPtr()[getRow(record) * _table->getWidth() + column];
        record.color = hasColors ? (voxel & 0xffffff) | (entry & 0xff000000) : entry;
    }
    modulate(record);
}

float bxPicking::getMaskShare(const bxPickVoxel& record) const
{
    return _maskProperties.binary ? record.insideMask : record.maskValue / 255.f;
}

int bxPicking::getRow(const bxPickVoxel& record) const
{
    int tag = record.tag;
    if (_mask && _maskProperties.mask && _maskProperties.tagMode == _maskProperties.SetAsTagValue) {
        const float share = getMaskShare(record);
        const float added = share * _maskProperties.insideTagValue + (1 - share) * _maskProperties.outsideTagValue;
        tag = std::clamp(int(std::lround(tag + added)), 0, 255);
    }
    return _renderer.getRenderSettings().scaleTagDataToLutHeight ? _table->getNumRows() * tag / 256
                                                                 : std::min(tag, _table->getHeight() - 1);
}

void bxPicking::modulate(bxPickVoxel& record) const
{
    if (!_mask || !_maskProperties.mask || !_maskProperties.modifyRGBA) {
        return;
    }
    const float share = getMaskShare(record);
    const auto blend = [&](float inside, float outside) { return share * inside + (1 - share) * outside; };
    uint32_t color = 0;
    for (int channel = 0; channel < 4; ++channel) {
        const float factor = channel == 3
                                 ? blend(_maskProperties.insideAlpha, _maskProperties.outsideAlpha)
                                 : blend(_maskProperties.insideColor[channel], _maskProperties.outsideColor[channel]);
        const float value = (record.color >> 8 * channel & 255) * factor;
        color |= uint32_t(value > 0 ? std::min(value, 255.f) : 0) << 8 * channel;
        record.isHidden = channel == 3 && factor <= 0;
    }
    record.color = color;
}
