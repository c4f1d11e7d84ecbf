#pragma once

#include "BrixlibExport.h"

#include <cstdint>
#include <string>

/// What the machine can do, less what these variables switch off when they are "1": BRIX_NO_3D_TEXTURES,
/// BRIX_NO_ARB_FRAGMENT_PROGRAM, BRIX_NO_GLSL, BRIX_NO_NONPOW2.
///
/// The processor's facts are always there, for any thread. Those of OpenGL are false, 0 and empty until a call of
/// instance() finds a context current, and stay as they are from then on.
class BRIXLIB_EXPORT bxSystemInfo
{
public:
    /// Never destroyed.
    static bxSystemInfo& instance();

    bxSystemInfo(const bxSystemInfo&) = default;
    virtual ~bxSystemInfo() = default;

    /// Asks the current context, if there is one. Always true.
    virtual bool init();

    bool supports3DTexture() const { return _supports3DTexture; }
    bool supports3DTexturesInHardware() const { return _supports3DTexture; }
    bool supportsCompiledVertexArray() const { return _supportsCompiledVertexArray; }
    bool supportsBlendMinMax() const { return _supportsBlendMinMax; }
    bool supportsMultiTexturing() const { return _supportsMultiTexturing; }
    bool supportsFilteredRGBA16FTextures() const { return false; }
    bool canEmulateColorTable() const { return _hasARBFragmentProgram && _supports3DTexture; }
    bool supportsIllumination() const { return canEmulateColorTable() && _supportsMultiTexturing; }
    bool hasARBFragmentProgram() const { return _hasARBFragmentProgram; }
    bool hasARBTextureNonPowerOfTwo() const { return _hasARBTextureNonPowerOfTwo; }
    bool hasGLSL() const { return _hasGLSL; }

    int getNumTextureImageUnits() const { return _numTextureImageUnits; }
    int getNumTextureCoordsUnits() const { return _numTextureCoordsUnits; }
    int getMaxTextureSize() const { return _maxTextureSize; }
    int getMaxPixelMapSize() const { return _maxPixelMapSize; }
    int getMaxClipPlanes() const { return _maxClipPlanes; }

    std::string getGLVendor() const { return _vendor; }
    std::string getGLVersion() const { return _version; }
    std::string getGLRenderer() const { return _renderer; }
    /// One a line.
    std::string getGLExtensions() const { return _extensions; }

    int getNumPhysicalProcessors() const { return _numPhysicalProcessors; }
    int getNumVirtualProcessors() const { return _numVirtualProcessors; }
    bool hasMMX() const;
    bool hasSSE() const;
    bool hasSSE2() const;
    std::string processorModel() const;
    /// System, release and machine, as uname gives them.
    std::string getOSInfo() const;

private:
    bxSystemInfo();

    static std::string getGLString(unsigned name);
    void initGL();
    void init3DTextureInfo();

    bool _supports3DTexture = false;
    bool _supportsCompiledVertexArray = false;
    bool _supportsBlendMinMax = false;
    bool _supportsMultiTexturing = false;
    bool _hasARBFragmentProgram = false;
    bool _hasARBTextureNonPowerOfTwo = false;
    bool _hasGLSL = false;
    int _numTextureImageUnits = 0;
    int _numTextureCoordsUnits = 0;
    int _maxTextureSize = 0;
    int _maxPixelMapSize = 0;
    int _maxClipPlanes = 0;
    int _numPhysicalProcessors = 1;
    int _numVirtualProcessors = 1;
    std::string _vendor;
    std::string _version;
    std::string _renderer;
    std::string _extensions;
};
