#include "bxDebug.h"
#include "bxLog.h"
#include "bxSystemInfo.h"
#include "kxOpenGL.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

TEST(SystemInfo, LearnsOfOpenGLWhenThereIsAContext)
{
    setenv("BRIX_NO_3D_TEXTURES", "1", true);
    setenv("BRIX_NO_GLSL", "yes", true);
    EXPECT_GE(bxSystemInfo::instance().getNumPhysicalProcessors(), 1);
    EXPECT_EQ(bxSystemInfo::instance().getOSInfo().rfind("Linux ", 0), 0u);
    EXPECT_FALSE(bxSystemInfo::instance().hasGLSL());

    kx::GLContext context = kx::GLContext::create();
    ASSERT_TRUE(kx::GLContext::activate(context));
    const bxSystemInfo& info = bxSystemInfo::instance();
    EXPECT_TRUE(info.hasGLSL() && info.hasARBFragmentProgram() && info.supportsMultiTexturing());
    EXPECT_FALSE(info.supports3DTexture() || info.canEmulateColorTable() || info.supportsIllumination());
    EXPECT_GE(info.getMaxClipPlanes(), 6);
    EXPECT_NE(info.getGLExtensions().find("\nGL_ARB_fragment_program \n"), std::string::npos);

    // Two invalid operations in a row end the checking for good.
    const std::string log = scratchFile("gl.log");
    bxLog::instance().bindToFile(log);
    EXPECT_EQ(bxCheckGLError(), 0u);
    glEnd();
    bxLogGLError(bxCheckGLError(), 7, "f");
    EXPECT_EQ(contentOf(log), "GL error: #1282 / 0x502 in line 7 in file f\n (invalid operation)\n");
    for (int i = 0; i < 2; ++i) {
        glEnd();
        EXPECT_EQ(bxCheckGLError(), 0u);
    }
    EXPECT_NE(contentOf(log).find("GLDEBUG"), std::string::npos);

    kx::GLContext::activate({});
    kx::GLContext::destroy(context);
    EXPECT_TRUE(bxSystemInfo::instance().hasGLSL());
}
