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

    // Textures given up without a context go when there is one again.
    GLuint names[2];
    glGenTextures(2, names);
    for (GLuint name : names) {
        glBindTexture(GL_TEXTURE_2D, name);
    }
    glEnable(GL_TEXTURE_2D);
    kx::GLContext::activate(kx::GLContext());
    kx::GLResourceManager::instance().destroyTextures(2, names);
    kx::GLContext::activate(outer);
    EXPECT_TRUE(glIsTexture(names[0]));
    kx::OpenGL::clearTextureUnitsAndShaders();
    EXPECT_FALSE(glIsTexture(names[0]));
    EXPECT_FALSE(glIsEnabled(GL_TEXTURE_2D));
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    kx::GLContext::destroy(outer);
    EXPECT_FALSE(kx::GLContext::current().isValid());
}
