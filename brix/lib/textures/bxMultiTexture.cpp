#include "bxMultiTexture.h"

#include "bxTextureCache.h"

#include <algorithm>

bool bxMultiTexture::upload()
{
    // First, so that uploading one does not evict another.
    for (const Slot& slot : _slots) {
        if (slot.isInUse()) {
            bxTextureCache::instance()->touch(*slot.texture);
        }
    }
    return std::all_of(_slots.begin(), _slots.end(), [](const Slot& slot) {
        if (!slot.isInUse() || !slot.texture->needsUpload()) {
            return true;
        }
        glActiveTexture(GL_TEXTURE0 + slot.unit);
        return slot.texture->upload();
    });
}

bool bxMultiTexture::bind()
{
    bool areAllBound = true;
    for (const Slot& slot : _slots) {
        if (slot.isInUse()) {
            glActiveTexture(GL_TEXTURE0 + slot.unit);
            areAllBound &= slot.texture->bind();
        }
    }
    return areAllBound;
}

bool bxMultiTexture::needsUpload() const
{
    return std::any_of(
        _slots.begin(), _slots.end(), [](const Slot& slot) { return slot.isInUse() && slot.texture->needsUpload(); });
}

uint64_t bxMultiTexture::getNumBytes() const
{
    uint64_t bytes = 0;
    for (const Slot& slot : _slots) {
        bytes += slot.texture && slot.texture->hasGLTexture() ? slot.texture->getNumBytes() : 0;
    }
    return bytes;
}
