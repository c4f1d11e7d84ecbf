#include "bxSlicedTexture.h"

#include "bxApplyColorTable.h"
#include "bxBits.h"
#include "bxException.h"
#include "bxImageConversions.h"
#include "bxSystemInfo.h"

#include <cstring>

void bxSlicedTexture::setVolumeImage(const bxImage& image)
{
    setImage({}, INTENSITY_IMAGE);
    const int limit = bxSystemInfo::instance().getMaxTextureSize();
    _tileSize = image.getSize();
    if (int64_t(limit / _tileSize.x) * (limit / _tileSize.y) < _tileSize.z) {
        return;
    }
    _numColumns = std::min(limit / _tileSize.x, _tileSize.z);
    const int numRows = (_tileSize.z + _numColumns - 1) / _numColumns;
    const bxImagePointer mosaic =
        image.clone(1 << bxCeilLog2(_numColumns * _tileSize.x), 1 << bxCeilLog2(numRows * _tileSize.y), 1);
    if (!mosaic) {
        throw bxOutOfMemoryException();
    }
    mosaic->fillImage(0);
    for (int z = 0; z < _tileSize.z; ++z) {
        for (int y = 0; y < _tileSize.y; ++y) {
            void* row = mosaic->getPixel(z % _numColumns * _tileSize.x, z / _numColumns * _tileSize.y + y, 0);
            std::memcpy(row, image.getPixel(0, y, z), size_t(_tileSize.x) * image.getNumBytesPerVoxel());
        }
    }
    setImage(mosaic, INTENSITY_IMAGE);
}

float bxSlicedTexture::getTileTexCoord(int tile, int axis, float place) const
{
    const int tilesBefore = axis == 0 ? tile % _numColumns : tile / _numColumns;
    // Beyond the centres of the outer texels the next tile would shine through.
    return (tilesBefore * _tileSize[axis] + std::clamp(place, 0.5f, _tileSize[axis] - 0.5f)) / getSize()[axis];
}

bxPointer<bxSlicedTexture> bxCreateSlicedTexture(const bxImage& image, int axisMode, bxRGBAColorTable& table)
{
    bxImagePointer colors = bxApplyColorTable(image, table);
    if (colors && axisMode != 0) {
        colors = bxPermuteImageAxes(*colors, axisMode);
    }
    if (!colors) {
        return {};
    }
    bxPointer<bxSlicedTexture> texture = new bxSlicedTexture;
    texture->setVolumeImage(*colors);
    return texture;
}
