#include "bxSystemInfo.h"

#include "kxCPUInfo.h"
#include "kxOpenGL.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <sys/utsname.h>

namespace {

bool isSwitchOn(const char* variable)
{
    const char* const value = std::getenv(variable);
    return value && std::strcmp(value, "1") == 0;
}

int getGLInteger(GLenum name)
{
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

} // namespace

bxSystemInfo& bxSystemInfo::instance()
{
    static bxSystemInfo* const info = new bxSystemInfo;
    static std::atomic<bool> knowsOpenGL{false};
    static std::mutex mutex;

    if (!knowsOpenGL) {
        const std::lock_guard lock(mutex);
        if (!knowsOpenGL && kx::OpenGL::isReady()) {
            info->init();
            knowsOpenGL = true;
        }
    }
    return *info;
}

bxSystemInfo::bxSystemInfo()
{
    unsigned physical = 1;
    unsigned cores = 1;
    unsigned logical = 1;
    kxsysinfo::CPUInfo::getInstance().getCPUCount(physical, cores, logical);
    _numPhysicalProcessors = int(physical);
    _numVirtualProcessors = int(logical);
}

bool bxSystemInfo::init()
{
    if (!kx::OpenGL::isReady()) {
        return true;
    }
    initGL();
    init3DTextureInfo();

    const auto getNumUnits = [](GLenum name) {
        const int count = getGLInteger(name);
        return count ? count : getGLInteger(GL_MAX_TEXTURE_UNITS);
    };
    _numTextureImageUnits = getNumUnits(GL_MAX_TEXTURE_IMAGE_UNITS);
    _numTextureCoordsUnits = getNumUnits(GL_MAX_TEXTURE_COORDS);
    _maxPixelMapSize = getGLInteger(GL_MAX_PIXEL_MAP_TABLE);
    _maxClipPlanes = getGLInteger(GL_MAX_CLIP_PLANES);
    _maxTextureSize = getGLInteger(GL_MAX_TEXTURE_SIZE);

    _supportsCompiledVertexArray = GLEW_EXT_compiled_vertex_array;
    _supportsBlendMinMax = GLEW_EXT_blend_minmax;
    _supportsMultiTexturing = GLEW_ARB_multitexture || GLEW_VERSION_1_3;
    _hasGLSL = GLEW_VERSION_2_0 && !isSwitchOn("BRIX_NO_GLSL");
    _hasARBTextureNonPowerOfTwo = GLEW_ARB_texture_non_power_of_two && !isSwitchOn("BRIX_NO_NONPOW2");
    _hasARBFragmentProgram = GLEW_ARB_fragment_program && !isSwitchOn("BRIX_NO_ARB_FRAGMENT_PROGRAM");
    return true;
}

std::string bxSystemInfo::getGLString(unsigned name)
{
    const GLubyte* const text = glGetString(name);
    return text ? reinterpret_cast<const char*>(text) : "";
}

void bxSystemInfo::initGL()
{
    _vendor = getGLString(GL_VENDOR);
    _renderer = getGLString(GL_RENDERER);
    _version = getGLString(GL_VERSION);
    _extensions.clear();
    for (const char character : getGLString(GL_EXTENSIONS)) {
        _extensions += character;
        if (character == ' ') {
            _extensions += '\n';
        }
    }
}

void bxSystemInfo::init3DTextureInfo()
{
    _supports3DTexture = (GLEW_EXT_texture3D || GLEW_VERSION_1_5) && !isSwitchOn("BRIX_NO_3D_TEXTURES");
}

bool bxSystemInfo::hasMMX() const
{
    return kxsysinfo::CPUInfo::getInstance().hasMMX();
}

bool bxSystemInfo::hasSSE() const
{
    return kxsysinfo::CPUInfo::getInstance().hasSSE();
}

bool bxSystemInfo::hasSSE2() const
{
    return kxsysinfo::CPUInfo::getInstance().hasSSE2();
}

std::string bxSystemInfo::processorModel() const
{
    return kxsysinfo::CPUInfo::getInstance().getModel();
}

std::string bxSystemInfo::getOSInfo() const
{
    utsname names{};
    if (uname(&names) != 0) {
        return "UNKNOWN";
    }
    return std::string(names.sysname) + ' ' + names.release + ' ' + names.machine;
}
