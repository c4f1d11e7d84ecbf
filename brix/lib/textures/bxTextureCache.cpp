#include "bxTextureCache.h"

#include "bxBaseTexture.h"
#include "bxRenderStatistics.h"

bxTextureCache* bxTextureCache::instance()
{
    static bxTextureCache* const cache = new bxTextureCache; // textures may outlive static objects
    return cache;
}

bxTextureCache::List& bxTextureCache::getList(const bxBaseTexture& texture)
{
    return texture.getKind() <= bxBaseTexture::GRADIENT_IMAGE ? _imageTextures : _miscTextures;
}

bool bxTextureCache::createGLTextureID(bxBaseTexture& texture)
{
    texture._texture.create();
    if (!texture.hasGLTexture()) {
        return false;
    }
    _usedBytes += texture.getNumBytes();
    _bytesOfKind[texture.getKind()] += texture.getNumBytes();
    flushTextures();
    List& list = getList(texture);
    texture._cacheEntry = list.insert(list.begin(), &texture);
    texture._lastUse = ++_numUses;
    ++bxRenderStatistics::instance().currentFrame()._numTextureIDsAllocated;
    return true;
}

void bxTextureCache::removeGLTextureID(bxBaseTexture& texture)
{
    if (!texture.hasGLTexture()) {
        return;
    }
    _usedBytes -= texture.getNumBytes();
    _bytesOfKind[texture.getKind()] -= texture.getNumBytes();
    getList(texture).erase(texture._cacheEntry);
    texture._texture.destroy();
    ++bxRenderStatistics::instance().currentFrame()._numTextureIDsDeleted;
}

void bxTextureCache::touch(bxBaseTexture& texture)
{
    if (texture.hasGLTexture()) {
        List& list = getList(texture);
        list.splice(list.begin(), list, texture._cacheEntry);
        texture._lastUse = ++_numUses;
    }
}

void bxTextureCache::flushTextures()
{
    _hasOverflowed |= _usedBytes > _limit;
    while (_usedBytes > _limit && !_imageTextures.empty() && _imageTextures.back()->_lastUse < _firstPinnedUse) {
        _imageTextures.back()->releaseGLTexture();
    }
}

void bxTextureCache::clear()
{
    while (!_imageTextures.empty()) {
        _imageTextures.front()->releaseGLTexture();
    }
}

void bxTextureCache::setContextID(unsigned id)
{
    kx::GLResourceManager::instance().beginFrame(id);
    _isLocked = false;
    if (id == _contextID) {
        return;
    }
    _contextID = id;
    for (bxGLResource* shader : _shaders) {
        shader->contextChanged();
    }
    while (!_miscTextures.empty()) {
        _miscTextures.front()->contextChanged();
    }
    clear();
}

void bxTextureCache::lockContext()
{
    kx::GLResourceManager::instance().endFrame();
    _isLocked = true;
}

void bxTextureCache::getInfoString(std::string& text) const
{
    const auto megabytes = [this](bxBaseTexture::Kind kind) {
        const auto found = _bytesOfKind.find(kind);
        return std::to_string(found == _bytesOfKind.end() ? 0 : found->second >> 20);
    };
    text = "Texture cache: " + std::to_string(_usedBytes >> 20) + "/" + std::to_string(_limit >> 20) + " MB\n";
    text += "Intensity: " + megabytes(bxBaseTexture::INTENSITY_IMAGE);
    text += " MB Gradient: " + megabytes(bxBaseTexture::GRADIENT_IMAGE);
    text += " MB Tag: " + megabytes(bxBaseTexture::TAG_IMAGE);
    text += " MB Secondary: " + megabytes(bxBaseTexture::SECONDARY_IMAGE) + " MB\n";
    text += "Num Image Textures: " + std::to_string(_imageTextures.size()) + "\n";
    text += "Num Misc Textures: " + std::to_string(_miscTextures.size()) + "\n";
    text += "Shaders: " + std::to_string(_shaders.size()) + "\n";
}
