#include "kxOpenGL.h"

#include <gtest/gtest.h>

TEST(KXOpenGL, resourcesLiveInAContextOfTheirOwn)
{
    kx::GLSLProgram early;
    early.create();
    EXPECT_EQ(early.getHandle(), 0u);
    early.destroy();
    kx::OpenGL::clearTextureUnitsAndShaders();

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
    EXPECT_NE(glGetString(GL_VERSION), nullptr);

    kx::GLSLVertexShader vertex;
    kx::GLSLFragmentShader fragment;
    kx::GLSLProgram program;
    kx::GLFragmentProgramARB assembler;
    kx::GLTexture texture;
    kx::GLVertexBuffer buffer;
    kx::GLResource* const all[] = {&vertex, &fragment, &program, &assembler, &texture, &buffer};
    for (kx::GLResource* resource : all) {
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
    EXPECT_FALSE(glIsEnabled(GL_TEXTURE_2D));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    kx::GLContext::destroy(outer);
    EXPECT_FALSE(kx::GLContext::current().isValid());
}

TEST(KXOpenGL, objectsAreDeletedOnlyInTheContextThatMadeThem)
{
    kx::GLResourceManager& manager = kx::GLResourceManager::instance();
    kx::GLContext viewer = kx::GLContext::create(), other = kx::GLContext::create();
    kx::GLTexture texture, late, foreign;
    kx::GLSLProgram program, foreignProgram;
    const auto make = [](kx::GLTexture& made) {
        made.create();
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
    manager.destroyTextures(1, &plain);
    manager.beginFrame(2);
    program.destroy();
    manager.endFrame();
    EXPECT_TRUE(glIsTexture(name));
    EXPECT_TRUE(glIsProgram(programName));
    foreign.destroy();
    foreignProgram.destroy();
    EXPECT_FALSE(glIsTexture(name));

    kx::GLContext::activate(viewer);
    EXPECT_TRUE(glIsTexture(name) && glIsTexture(plain) && glIsProgram(programName));
    manager.beginFrame(1);
    EXPECT_FALSE(glIsTexture(name) || glIsTexture(plain) || glIsProgram(programName));
    EXPECT_TRUE(glIsTexture(lateName));
    late.destroy();
    EXPECT_FALSE(glIsTexture(lateName));
    manager.endFrame();
    kx::GLContext::destroy(viewer);
    kx::GLContext::destroy(other);
}
