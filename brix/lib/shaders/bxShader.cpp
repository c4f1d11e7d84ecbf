/*
 * Lists each shader with the texture cache for its whole lifetime.
 */
#include "bxShader.h"

#include "bxTextureCache.h"

bxShader::bxShader()
{
    bxTextureCache::instance()->addShader(this);
}

bxShader::~bxShader()
{
    bxTextureCache::instance()->removeShader(this);
}
