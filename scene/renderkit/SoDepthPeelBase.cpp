/*
 * Renders the children several times, each pass keeping the nearest surface behind the one that
 * the previous pass stored. GLRenderBelowPath starts peel, which calls beginLayer and drawChildren
 * in turn until a pass draws nothing or maxLayers is reached. _numLayers is both the index of the
 * pass under way and, at the end, the number of layers that hold something. Textures and program
 * are kept between frames as long as the context, and for the textures the size, stays the same.
 */
#include "SoDepthPeelBase.h"

#include "SoGLGuards.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoDepthBufferElement.h>
#include <Inventor/elements/SoLazyElement.h>
#include <Inventor/elements/SoOverrideElement.h>
#include <Inventor/elements/SoShapeHintsElement.h>
#include <Inventor/elements/SoShapeStyleElement.h>
#include <map>
#include <string>
#include <string_view>
#include <utility>

const std::map<std::string_view, std::string_view>& SoRenderKitShaders();

namespace {

/// Children that have textures use the first units.
constexpr int previousDepthUnit = 7;

// Reserves storage without filling it. The texture has no mipmaps, so GL's default minifying
// filter would leave it incomplete; nearest filtering also keeps depths of neighbouring pixels
// from being mixed. It stays bound to the active unit.
void makeLayerTexture(kx::GLTexture& texture, GLint stored, GLenum format, const SbVec2s& size)
{
    texture.create();
    glBindTexture(GL_TEXTURE_2D, texture.getHandle());
    glTexImage2D(GL_TEXTURE_2D, 0, stored, size[0], size[1], 0, format, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
}

} // namespace

SO_NODE_SOURCE(SoDepthPeelBase)

void SoDepthPeelBase::initClass()
{
    SO_NODE_INIT_CLASS(SoDepthPeelBase, SoSeparator, "Separator");
}

SoDepthPeelBase::SoDepthPeelBase()
{
    SO_NODE_CONSTRUCTOR(SoDepthPeelBase);
    SO_NODE_ADD_FIELD(maxLayers, (8));
}

SoDepthPeelBase::~SoDepthPeelBase() = default;

void SoDepthPeelBase::GLRenderBelowPath(SoGLRenderAction* action)
{
    // A render cache around this node would replay the drawing without running this method, and
    // the layers would go stale.
    SoCacheElement::invalidate(action->getState());
    // Stays 0 when OpenGL lacks what peeling needs, so derived classes then find no layers.
    _numLayers = 0;
    if (kx::OpenGL::isReady() && GLEW_VERSION_2_0 && GLEW_ARB_framebuffer_object) {
        peel(action);
    }
    if (!_isOffscreenOnly) {
        inherited::GLRenderBelowPath(action);
    }
}

void SoDepthPeelBase::peel(SoGLRenderAction* action)
{
    const unsigned cacheContext = action->getCacheContext();
    const SbVec2s size = action->getViewportRegion().getWindowSize();
    // Textures depend on context and size, the program on the context alone, so a resize doesn't
    // compile it again.
    if (_cacheContext != cacheContext || _size != size) {
        _layers.clear();
    }
    if (_cacheContext != cacheContext) {
        _program.destroy();
    }
    _cacheContext = cacheContext;
    _size = size;

    // The caller may itself be drawing into a framebuffer, so its bindings are restored at the end
    // instead of assuming the window's.
    GLint drawTarget = 0, readTarget = 0, program = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &drawTarget);
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &readTarget);
    glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    // Contexts don't share these two, so they last for one frame.
    GLuint frameBuffer = 0, query = 0;
    glGenFramebuffers(1, &frameBuffer);
    glGenQueries(1, &query);
    glBindFramebuffer(GL_FRAMEBUFFER, frameBuffer);

    // With three surfaces in depth, passes 0 to 2 draw samples and pass 3 draws none, so the loop
    // breaks before the increment and _numLayers is 3. The fourth pair of textures exists but
    // isn't counted.
    for (; _numLayers < maxLayers.getValue(); ++_numLayers) {
        beginLayer(cacheContext);
        glBeginQuery(GL_SAMPLES_PASSED, query);
        drawChildren(action);
        glEndQuery(GL_SAMPLES_PASSED);
        GLuint numSamples = 0;
        // Waits for the graphics card to finish the pass, because the result decides whether
        // another one is needed.
        glGetQueryObjectuiv(query, GL_QUERY_RESULT, &numSamples);
        if (numSamples == 0) {
            break;
        }
    }

    glUseProgram(program);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, drawTarget);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, readTarget);
    glDeleteQueries(1, &query);
    glDeleteFramebuffers(1, &frameBuffer);
}

// Has only a fragment shader, so the fixed vertex stage still transforms and lights the children.
// Must run inside the frame guard that beginLayer holds.
void SoDepthPeelBase::makeProgram()
{
    // Copied into a string because glShaderSource gets no length and needs a terminating zero,
    // which a string_view doesn't promise.
    const std::string text(SoRenderKitShaders().at("SoDepthPeel.glsl"));
    const char* const source = text.c_str();
    kx::GLSLFragmentShader shader;
    shader.create();
    glShaderSource(shader.getHandle(), 1, &source, nullptr);
    glCompileShader(shader.getHandle());
    _program.create();
    glAttachShader(_program.getHandle(), shader.getHandle());
    glLinkProgram(_program.getHandle());
}

void SoDepthPeelBase::beginLayer(unsigned cacheContext)
{
    const SoGLFrameGuard frame(cacheContext);
    if (!_program.getHandle()) {
        makeProgram();
    }
    GLint activeUnit = GL_TEXTURE0;
    glGetIntegerv(GL_ACTIVE_TEXTURE, &activeUnit);
    glActiveTexture(GL_TEXTURE0 + previousDepthUnit);
    // Makes a pair only when a pass first gets this deep; later frames reuse it.
    if (int(_layers.size()) == _numLayers) {
        Layer& layer = _layers.emplace_back();
        makeLayerTexture(layer.color, GL_RGBA8, GL_RGBA, _size);
        makeLayerTexture(layer.depth, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, _size);
    }
    // The first pass has no previous depth; texture 0 is bound and isFirst is set instead.
    glBindTexture(GL_TEXTURE_2D, _numLayers ? getDepthTexture(_numLayers - 1) : 0);
    // Readers of the last frame may have made it compare.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_NONE);
    glActiveTexture(activeUnit);

    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, getColorTexture(_numLayers), 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, getDepthTexture(_numLayers), 0);
    // Saves the clear values and the depth mask, which the scene graph believes unchanged. The
    // mask must be on, or the depth would not be cleared.
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glClearColor(0, 0, 0, 0);
    glClearDepth(1);
    glDepthMask(GL_TRUE);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glPopAttrib();

    const GLuint program = _program.getHandle();
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "previousDepth"), previousDepthUnit);
    glUniform1i(glGetUniformLocation(program, "isFirst"), _numLayers == 0);
    // Turns pixel positions into texture coordinates: at a width of 800, x is scaled by 0.00125.
    glUniform2f(glGetUniformLocation(program, "pixelScale"), 1.f / _size[0], 1.f / _size[1]);
}

void SoDepthPeelBase::drawChildren(SoGLRenderAction* action)
{
    SoState* state = action->getState();
    state->push();
    // Translucent shapes are drawn at once and unblended, and no face is culled.
    SoShapeStyleElement::setTransparencyType(state, SoGLRenderAction::NONE);
    SoLazyElement::setTransparencyType(state, SoGLRenderAction::NONE);
    SoOverrideElement::setTransparencyTypeOverride(state, this, TRUE);
    SoShapeHintsElement::set(
        state, this, SoShapeHintsElement::UNKNOWN_ORDERING, SoShapeHintsElement::UNKNOWN_SHAPE_TYPE,
        SoShapeHintsElement::UNKNOWN_FACE_TYPE);
    SoOverrideElement::setShapeHintsOverride(state, this, TRUE);
    // Within a pass the nearest fragment has to win, whatever depth settings the scene made
    // before.
    SoDepthBufferElement::set(state, TRUE, TRUE, SoDepthBufferElement::LESS, SbVec2f(0, 1));
    // SoSeparator's GLRender would come back to GLRenderBelowPath and recurse without end, so the
    // group's traversal is called directly.
    SoGroup::GLRender(action);
    state->pop();
}
