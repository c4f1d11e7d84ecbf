#pragma once

#include "bxShaderCodeStreams.h"
#include "bxShaderGLSL.h"

/// For occlusion queries: lets every fragment pass.
class bxShaderDummyGLSL : public bxShaderGLSL
{
public:
    explicit bxShaderDummyGLSL(bool behindLayer = false)
    {
        bxShaderCodeStreams code;
        code.appendFile("bxShaderOcclusion.glsl", bxShaderTextValues().set("behindLayer", behindLayer));
        rebuild(code["vertexShader"], code["fragmentShader"]);
    }
};

/// The same, but only those behind a depth-peel layer.
class bxShaderDepthPeelDiscardGLSL : public bxShaderDummyGLSL
{
public:
    bxShaderDepthPeelDiscardGLSL() : bxShaderDummyGLSL(true) {}

    /// The scales lead from pixels to the layer's texture coordinates.
    void setLayer(int unit, float scaleX, float scaleY)
    {
        _unit = unit;
        _scaleX = scaleX;
        _scaleY = scaleY;
    }

private:
    void setUniforms() override
    {
        glUniform1i(getUniform("depthTexture"), _unit);
        glUniform4f(getUniform("depthFactor"), _scaleX, _scaleY, 1, 1);
    }

    int _unit = 0;
    float _scaleX = 1;
    float _scaleY = 1;
};
