#include "ORVASharedTextures.h"

#include "ORVAGLAtlas.h"
#include "ORVAGLTexture.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <memory>

QHash<QString, ORVAGLTexture*> ORVASharedTextures::_textures;

ORVAGLTexture* ORVASharedTextures::loadTexture(const QString& name)
{
    if (ORVAGLTexture* const known = getTexture(name)) {
        return known;
    }
    const QString file = orvaPrefs->getAbsImagePath(name);
    auto texture = std::make_unique<ORVAGLTexture>();
    if (!texture->loadImage(file)) {
        orvaWarning("ORVASharedTextures").escaped(QStringLiteral("could not load file: ") + file);
        return nullptr;
    }
    return _textures[name] = texture.release();
}

ORVAGLTexture* ORVASharedTextures::getTexture(const QString& name)
{
    return _textures.value(name);
}

void ORVASharedTextures::freeTextures()
{
    for (ORVAGLTexture* const texture : qAsConst(_textures)) {
        texture->freeTexture();
    }
    ORVAGLAtlas::self().free();
}

void ORVASharedTextures::cleanup()
{
    for (ORVAGLTexture* const texture : qAsConst(_textures)) {
        texture->killTexture();
        delete texture;
    }
    _textures.clear();
}
