/*
 * Turns the description of a pass into OpenGL calls: texture units first, then blending, then the
 * remaining switches. Applying it restores nothing afterwards, so the caller has to guard the
 * state it wants back. The shader is handled apart from that, by bindShader, which remembers the
 * one in use.
 */
#include "bxRenderState.h"

#include "bxGLStateGuard.h"
#include "bxTextureTransform.h"

namespace {

void setGLSwitch(GLenum name, bool on)
{
    on ? glEnable(name) : glDisable(name);
}

} // namespace

void bxRenderState::applyToGL() const
{
    applyUnits();
    applyBlending();
    // Slices face either way, and the scene's look is not theirs.
    for (const GLenum name :
         {GL_LIGHTING, GL_CULL_FACE, GL_FOG, GL_POLYGON_STIPPLE, GL_POLYGON_SMOOTH, GL_POLYGON_OFFSET_FILL}) {
        glDisable(name);
    }
    glShadeModel(GL_FLAT);
    glPolygonMode(GL_FRONT_AND_BACK, wireFrame ? GL_LINE : GL_FILL);
    glColor4f(1, 1, 1, 1);
    setGLSwitch(GL_ALPHA_TEST, alphaTest);
    glAlphaFunc(GL_GREATER, 0);
    setGLSwitch(GL_DEPTH_TEST, depthTest);
    glDepthFunc(GL_LEQUAL);
    // Near slices come first here. If they wrote their depth, the depth test would reject the
    // slices behind them, which still have to contribute.
    if (blendFunction == BlendFunction::FrontToBack) {
        glDepthMask(GL_FALSE);
    }
}

void bxRenderState::applyUnits() const
{
    const int numFixedUnits = bxGetGLInteger(GL_MAX_TEXTURE_UNITS);
    // Coordinate sets can outnumber the fixed-function units, and only the latter have texture
    // targets and an environment to set. Counting down leaves unit 0 for last.
    for (int index = bxGLStateGuard::getNumCoordinateSets() - 1; index >= 0; --index) {
        const Unit& unit = units[index];
        bxTextureTransform(SMLMatrix4f::IDENTITY).apply(index);
        for (int axis = 0; axis < 4; ++axis) {
            // With identity planes s, t and r become the vertex itself: (3, 5, 7) gives s = 3, t =
            // 5, r = 7. Q is not generated and keeps the current coordinate's value.
            setGLSwitch(GL_TEXTURE_GEN_S + axis, unit.generatesCoordinates && axis < 3);
            if (unit.generatesCoordinates) {
                glTexGeni(GL_S + axis, GL_TEXTURE_GEN_MODE, GL_OBJECT_LINEAR);
                glTexGenfv(GL_S + axis, GL_OBJECT_PLANE, SMLMatrix4f::IDENTITY.m + 4 * axis);
            }
        }
        if (index < numFixedUnits) {
            // At most one target is switched on, and a unit with target 0 matches none.
            for (const GLenum target : {GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D}) {
                setGLSwitch(target, texturing && target == unit.target);
            }
            glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, unit.environment);
        }
    }
}

void bxRenderState::applyBlending() const
{
    // By BlendFunction and by blend mode.
    static const std::pair<GLenum, GLenum> factors[] = {
        {GL_ONE, GL_ZERO},
        {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA},
        {GL_ONE, GL_ONE_MINUS_SRC_ALPHA},
        {GL_ONE_MINUS_DST_ALPHA, GL_ONE}};
    static const GLenum equations[] = {GL_FUNC_ADD,     GL_MAX, GL_MIN, GL_FUNC_ADD, GL_FUNC_REVERSE_SUBTRACT,
                                       GL_FUNC_SUBTRACT};

    setGLSwitch(GL_BLEND, blendFunction != BlendFunction::Off);
    glBlendColor(1, 1, 1, 1);
    // The table is used for Blend alone. Its front-to-back row weights a new fragment by what is
    // still uncovered: over an opacity of 0.75 it counts a quarter.
    const auto [source, destination] = blendFunctionOverride.value_or(
        blendMode == bxVolumeRenderSettings::Blend ? factors[int(blendFunction)]
                                                   : std::pair<GLenum, GLenum>(GL_ONE, GL_ONE));
    glBlendFunc(source, destination);
    // The mode is used as an index, so it must be in range; the renderer replaces unknown modes by
    // Blend beforehand.
    glBlendEquation(blendEquationOverride.value_or(equations[blendMode]));
}

bool bxRenderState::bindShader(bxShader* shader)
{
    if (shader == _activeShader.get()) {
        return true;
    }
    if (_activeShader) {
        _activeShader->unbind();
    }
    // A failed bind stores null, so the comparison below gives false and a later call tries again.
    // A null request ends with null on both sides and succeeds.
    _activeShader = shader && shader->bind() ? shader : nullptr;
    return _activeShader.get() == shader;
}
