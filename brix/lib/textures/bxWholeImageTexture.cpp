#include "bxWholeImageTexture.h"

#include "bxBits.h"
#include "bxImageConversions.h"
#include "bxVolumeData.h"

#include <iostream>

namespace {

bool loadColorSlices(bxImageLoader& loader, int numPlanes, bxImage& image)
{
    const auto interleave = numPlanes == 2   ? bxInterleaveLuminanceAlphaPlanes
                            : numPlanes == 3 ? bxInterleaveRGBPlanes
                                             : bxInterleaveRGBAPlanes;
    const bxInt3 size = image.getSize();
    const bxImagePointer planes = bxImage::create(1, bxImage::UInt8, {size.x, size.y, numPlanes}, 0, 255);
    const bxImagePointer slice = bxImage::alloc();
    for (int z = 0; z < size.z; ++z) {
        if (!planes || !loader.loadBox(0, 0, z, size.x, size.y, 1, 0, 0, planes->getDataPtr())) {
            return false;
        }
        slice->setup(image.getPixel(0, 0, z), 4, bxImage::UInt8, size.x, size.y, 1);
        interleave(*slice, *planes);
    }
    return true;
}

SMLMatrix4f scaledBy(const bxFloat3& scale, const SMLMatrix4f& matrix)
{
    SMLMatrix4f result;
    result.ScaleMatrix({scale.x, scale.y, scale.z});
    result.Multiply(result, matrix);
    return result;
}

} // namespace

void bxWholeImageTexture::load(bxImageLoader& loader, const char* failureMessage)
{
    bxImageLoader::ImageAttributes attributes;
    if (!loader.getImageAttributes(attributes)) {
        return;
    }
    clear();
    const bxInt3 size(attributes.size[0], attributes.size[1], attributes.size[2]);
    const int numPlanes = attributes.size[bxImageLoader::ImageAttributes::C];
    const bool hasColors = numPlanes >= 2 && numPlanes <= 4 && bxImage::getDataTypeWidth(attributes.dataType) == 1;
    bxImagePointer image;
    if (numPlanes == 1 || hasColors) {
        image = bxImage::create(
            hasColors ? 4 : 1, attributes.dataType, size, attributes.minValue, bxGetValueMask(attributes.maxValue));
    }
    if (!image) {
        std::cerr << failureMessage << std::endl;
        return;
    }
    if (hasColors ? loadColorSlices(loader, numPlanes, *image)
                  : loader.loadBox(0, 0, 0, size.x, size.y, size.z, 0, 0, image->getDataPtr())) {
        _texture = bxBaseTexture::alloc();
        _texture->setKeepImage(true);
        _texture->setImage(image, bxBaseTexture::MASK_IMAGE);
    } else {
        std::cerr << failureMessage << std::endl;
    }
}

SMLMatrix4f bxWholeImageTexture::getVoxelTransform(const bxVolumeData& volume, const float* worldToVoxel) const
{
    if (!worldToVoxel) {
        return scaledBy(bxFloat3(image()->getSize()) / bxFloat3(volume.getSize()), SMLMatrix4f::IDENTITY);
    }
    SMLMatrix4f transform;
    transform.Invert(volume.getMatrix());
    transform.Multiply(SMLMatrix4f(worldToVoxel), transform);
    return transform;
}

SMLMatrix4f bxWholeImageTexture::getTextureTransform(const bxVolumeData& volume, const float* worldToVoxel) const
{
    return scaledBy(1.f / bxFloat3(_texture->getSize()), getVoxelTransform(volume, worldToVoxel));
}

void bxWholeImageTexture::bind(int unit, bool linear, bool hasOwnPlace) const
{
    glActiveTexture(GL_TEXTURE0 + unit);
    _texture->setFilterTexture(linear);
    _texture->setClampToBorder(hasOwnPlace);
    _texture->makeResident();
    _texture->bind();
}

bool bxWholeImageTexture::fitsIntoTexture() const
{
    return _texture->hasGLTexture() || bxBaseTexture::canHoldVolume(image()->getSize(), image()->getNumBytesPerVoxel());
}
