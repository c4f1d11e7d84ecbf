#pragma once

#include "BrixlibExport.h"

#include <cstdint>
#include <list>
#include <map>
#include <set>
#include <string>

class bxBaseTexture;
class bxGLResource;

/// Knows every texture and shader of the process that has OpenGL names, and the context that they belong to.
///
/// When the textures take more than the limit, bricks lose theirs in the order of their last use. Tables, masks and
/// whole volumes count, but stay. For the thread that draws.
class BRIXLIB_EXPORT bxTextureCache
{
public:
    /// While one lives, no texture that is used or made is evicted: a brick needs all of its textures at once.
    class Pin
    {
    public:
        Pin() { instance()->_firstPinnedUse = instance()->_numUses + 1; }
        ~Pin() { instance()->_firstPinnedUse = UINT64_MAX; }
        Pin(const Pin&) = delete;
    };

    /// Never destroyed.
    static bxTextureCache* instance();

    /// In bytes. It acts when the next texture is made.
    void setTextureMemoryLimit(uint64_t bytes) { _limit = bytes; }
    uint64_t getTextureMemoryLimit() const { return _limit; }
    uint64_t getUsedBytes() const { return _usedBytes; }
    /// Five lines.
    void getInfoString(std::string& text) const;
    /// Evicts all bricks. No context needs to be current.
    void clear();

    /// Whether the limit was exceeded since the flag was cleared.
    bool getOverflowFlag() const { return _hasOverflowed; }
    void clearOverflowFlag() { _hasOverflowed = false; }

    /// Begins a frame in the current context. Under another identifier than the last, all names are given up.
    void setContextID(unsigned id);
    unsigned getContextID() const { return _contextID; }
    /// Ends the frame: from now on, names that are given up wait for the next frame of their context.
    void lockContext();
    bool isContextLocked() const { return _isLocked; }

    /// Makes room, and gives the texture a name. False without a context.
    bool createGLTextureID(bxBaseTexture& texture);
    /// This and touch do nothing for a texture without a name.
    void removeGLTextureID(bxBaseTexture& texture);
    void touch(bxBaseTexture& texture);

    void addShader(bxGLResource* shader) { _shaders.insert(shader); }
    void removeShader(bxGLResource* shader) { _shaders.erase(shader); }

private:
    /// The last used first.
    using List = std::list<bxBaseTexture*>;

    bxTextureCache() = default;
    List& getList(const bxBaseTexture& texture);
    void flushTextures();

    unsigned _contextID = 0;
    bool _isLocked = true;
    bool _hasOverflowed = false;
    std::set<bxGLResource*> _shaders;
    List _miscTextures;
    List _imageTextures;
    uint64_t _limit = uint64_t(200) << 20;
    uint64_t _usedBytes = 0;
    std::map<int, uint64_t> _bytesOfKind;
    uint64_t _numUses = 0;
    uint64_t _firstPinnedUse = UINT64_MAX;
};
