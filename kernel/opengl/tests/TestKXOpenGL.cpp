/*
 * Exercises contexts and object wrappers against a real driver, with small offscreen surfaces on
 * the X display. The tests cover a context nested in another one's work, two contexts that share
 * nothing but hand out equal names, and two sharing contexts that draw with and give up programs
 * in mixed order. The manager is one for the whole process, so its last identifier and its waiting
 * names carry over from test to test.
 */
#include "kxOpenGL.h"

#include <gtest/gtest.h>

#include <array>
#include <GL/glx.h>
#include <random>

namespace {

/// Shares its objects with the current context, and takes its place. It lives as long as the process.
kx::GLContext activateSharingContext()
{
    Display* const display = glXGetCurrentDisplay();
    const GLXContext shared = glXGetCurrentContext();
    int count = 0;
    const int wanted[] = {GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_RENDER_TYPE, GLX_RGBA_BIT, GLX_X_RENDERABLE, True, 0};
    const int size[] = {GLX_PBUFFER_WIDTH, 16, GLX_PBUFFER_HEIGHT, 16, 0};
    const GLXFBConfig config = *glXChooseFBConfig(display, DefaultScreen(display), wanted, &count);
    const GLXPbuffer surface = glXCreatePbuffer(display, config, size);
    const GLXContext context = glXCreateNewContext(display, config, GLX_RGBA_TYPE, shared, True);
    glXMakeContextCurrent(display, surface, surface, context);
    // Reading the context back is the way to a GLContext for handles made by hand, as its fields
    // are private. The result does not own the display.
    return kx::GLContext::current();
}

// Draws once in a frame of identifier 1, which both sharing contexts use. The program is compiled
// and linked only if the current context has none of its own yet.
void drawWith(kx::GLSLProgram& program, const char* color)
{
    kx::GLResourceManager::instance().beginFrame(1);
    if (!program.getHandle()) {
        // The shader wrapper ends with this block, still inside the frame, so its name is deleted
        // at once. OpenGL keeps the attached shader until the program lets go of it.
        kx::GLSLFragmentShader shader;
        const std::string text = std::string("void main() { gl_FragColor = vec4(") + color + "); }";
        const char* const source = text.c_str();
        shader.create();
        glShaderSource(shader.getHandle(), 1, &source, nullptr);
        glCompileShader(shader.getHandle());
        program.create();
        glAttachShader(program.getHandle(), shader.getHandle());
        glLinkProgram(program.getHandle());
    }
    glUseProgram(program.getHandle());
    glRecti(-1, -1, 1, 1);
    // A program in use would only be marked for deletion, so it is put aside before anyone may
    // destroy it.
    glUseProgram(0);
    glFinish();
    kx::GLResourceManager::instance().endFrame();
}

} // namespace

TEST(KXOpenGL, resourcesLiveInAContextOfTheirOwn)
{
    // Without a context create() makes nothing, and destroy() and the clearing do nothing.
    kx::GLSLProgram early;
    early.create();
    EXPECT_EQ(early.getHandle(), 0u);
    early.destroy();
    kx::OpenGL::clearTextureUnitsAndShaders();

    // This holds only if no earlier test in the process left a context current, as the last one in
    // this file does.
    EXPECT_FALSE(kx::GLContext::current().isValid());
    kx::GLContext outer = kx::GLContext::create();
    ASSERT_TRUE(outer.isValid());
    ASSERT_TRUE(kx::GLContext::activate(outer));
    ASSERT_TRUE(kx::OpenGL::isReady());

    // As a library does that must ask OpenGL something in the middle of somebody else's frame.
    const kx::GLContext saved = kx::GLContext::current();
    kx::GLContext inner = kx::GLContext::create();
    ASSERT_TRUE(kx::GLContext::activate(inner));
    EXPECT_NE(glGetString(GL_VERSION), nullptr);
    ASSERT_TRUE(kx::GLContext::activate(saved));
    kx::GLContext::destroy(inner);
    // The inner context borrowed the outer one's display, so destroying it must leave that
    // connection open and the outer context working.
    EXPECT_NE(glGetString(GL_VERSION), nullptr);

    kx::GLSLVertexShader vertex;
    kx::GLSLFragmentShader fragment;
    kx::GLSLProgram program;
    kx::GLFragmentProgramARB assembler;
    kx::GLTexture texture;
    kx::GLVertexBuffer buffer;
    kx::GLResource* const all[] = {&vertex, &fragment, &program, &assembler, &texture, &buffer};
    for (kx::GLResource* resource : all) {
        // No frame is running, so the objects get no identifier and destroy() deletes them right
        // away.
        resource->create();
        const GLuint handle = resource->getHandle();
        EXPECT_NE(handle, 0u);
        resource->create();
        EXPECT_EQ(resource->getHandle(), handle);
    }
    GLint type = 0;
    glGetShaderiv(fragment.getHandle(), GL_SHADER_TYPE, &type);
    EXPECT_EQ(type, GL_FRAGMENT_SHADER);
    for (kx::GLResource* resource : all) {
        resource->destroy();
        resource->destroy();
        EXPECT_EQ(resource->getHandle(), 0u);
    }

    glEnable(GL_TEXTURE_2D);
    kx::OpenGL::clearTextureUnitsAndShaders();
    // glIsEnabled asks the active unit, which is 0 again after the clearing.
    EXPECT_FALSE(glIsEnabled(GL_TEXTURE_2D));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    kx::GLContext::destroy(outer);
    EXPECT_FALSE(kx::GLContext::current().isValid());
}

// The two contexts share nothing, and the same calls in the same order give the same names in
// both. A name deleted in the wrong context would therefore hit a foreign object, which the checks
// would notice.
TEST(KXOpenGL, objectsAreDeletedOnlyInTheContextThatMadeThem)
{
    kx::GLResourceManager& manager = kx::GLResourceManager::instance();
    kx::GLContext viewer = kx::GLContext::create(), other = kx::GLContext::create();
    kx::GLTexture texture, late, foreign;
    kx::GLSLProgram program, foreignProgram;
    const auto make = [](kx::GLTexture& made) {
        made.create();
        // A generated name becomes a texture only when it is first bound; before that glIsTexture
        // would deny it.
        glBindTexture(GL_TEXTURE_2D, made.getHandle());
        return made.getHandle();
    };

    kx::GLContext::activate(viewer);
    manager.beginFrame(1);
    const GLuint name = make(texture), lateName = make(late);
    program.create();
    const GLuint programName = program.getHandle();
    GLuint plain = 0;
    glGenTextures(1, &plain);
    glBindTexture(GL_TEXTURE_2D, plain);
    manager.endFrame();

    // The same names mean other objects here, outside frames as well as in one.
    kx::GLContext::activate(other);
    ASSERT_EQ(make(foreign), name);
    foreignProgram.create();
    ASSERT_EQ(foreignProgram.getHandle(), programName);
    texture.destroy();
    // This has to come before frame 2 begins: the last identifier is still 1, so the plain texture
    // waits for the viewer.
    manager.destroyTextures(1, &plain);
    manager.beginFrame(2);
    program.destroy();
    manager.endFrame();
    EXPECT_TRUE(glIsTexture(name));
    EXPECT_TRUE(glIsProgram(programName));
    // Made outside frames and given up outside frames, so these go at once.
    foreign.destroy();
    foreignProgram.destroy();
    EXPECT_FALSE(glIsTexture(name));

    kx::GLContext::activate(viewer);
    EXPECT_TRUE(glIsTexture(name) && glIsTexture(plain) && glIsProgram(programName));
    manager.beginFrame(1);
    EXPECT_FALSE(glIsTexture(name) || glIsTexture(plain) || glIsProgram(programName));
    // This one was never given up, so beginFrame() had no reason to delete it.
    EXPECT_TRUE(glIsTexture(lateName));
    late.destroy();
    EXPECT_FALSE(glIsTexture(lateName));
    manager.endFrame();
    kx::GLContext::destroy(viewer);
    kx::GLContext::destroy(other);
}

TEST(KXOpenGL, viewersGiveUpProgramsThatOthersHaveDrawnWith)
{
    kx::GLResourceManager& manager = kx::GLResourceManager::instance();
    const kx::GLContext first = kx::GLContext::create();
    kx::GLContext::activate(first);
    kx::OpenGL::isReady();
    const kx::GLContext second = activateSharingContext();
    // Each wrapper can hold two names here, one for each context.
    std::array<kx::GLSLProgram, 6> programs;
    // The driver goes wrong only after some of all these orders.
    std::minstd_rand random;
    for (int step = 0; step < 600; ++step) {
        kx::GLContext::activate(random() % 2 ? first : second);
        kx::GLSLProgram& program = programs[random() % programs.size()];
        // Program 2 gets the colour text "2.5", which matters only when the program is built anew.
        drawWith(program, (std::to_string(&program - programs.data()) + ".5").c_str());
        if (random() % 3 == 0) {
            manager.beginFrame(1);
            // The name that belongs to the current context is deleted at once, that of the other
            // waits until drawWith() begins a frame there.
            programs[random() % programs.size()].destroy();
            manager.endFrame();
        }
    }

    kx::GLContext::activate(second);
    drawWith(programs[0], "1.0");
    const GLuint name = programs[0].getHandle();
    EXPECT_TRUE(glIsProgram(name));
    manager.closeContext();
    kx::GLContext::activate(first);
    // The contexts share their names, so the first one can tell that the second one's program is
    // gone.
    EXPECT_FALSE(glIsProgram(name));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}
