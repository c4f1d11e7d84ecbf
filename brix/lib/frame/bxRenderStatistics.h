#pragma once

#include "BrixlibExport.h"

#include <cstdint>
#include <string>
#include <vector>

/// What one frame did and how many seconds that took.
struct BRIXLIB_EXPORT bxFrameRecord
{
    bxFrameRecord& operator+=(const bxFrameRecord& other);
    /// A line for each member.
    std::string getText() const;

    int64_t _frameNumber = 0;
    int64_t _numNodesRendered = 0;
    int64_t _numTriangles = 0;
    int64_t _numTexturesUsed = 0;
    /// Uploads into new textures, and into ones that were there.
    int64_t _numTexturesLoaded = 0;
    int64_t _numTexturesReused = 0;
    int64_t _numTextureBytes = 0;
    int64_t _numGeometriesGenerated = 0;
    int64_t _numTextureIDsAllocated = 0;
    int64_t _numTextureIDsDeleted = 0;
    double _framesPerSecond = 0;
    double _cullTime = 0;
    double _qualifyTime = 0;
    double _preSetupTime = 0;
    double _setupTime = 0;
    double _renderTime = 0;
    double _textureBindTime = 0;
    double _shaderSetupTime = 0;
    double _updateColorTableTime = 0;
    double _renderModeSetupFrameTime = 0;
};

/// The records of a renderer's last frames. For the thread that draws.
class BRIXLIB_EXPORT bxRenderStatistics
{
public:
    /// Those of the renderer whose frame began last, or else ones that belong to nobody.
    static bxRenderStatistics& instance();

    explicit bxRenderStatistics(int numFrames = 100) : _frames(numFrames) {}
    bxRenderStatistics(const bxRenderStatistics&) = delete;
    ~bxRenderStatistics();

    void makeCurrent();
    bxFrameRecord& currentFrame() { return _frames[_index]; }
    /// Finishes the current record and begins an empty one.
    void nextFrame();
    /// 1 is the last finished frame.
    const bxFrameRecord& getFrame(int framesBack) const;
    /// Of the last finished frames, as far as they are kept; it has the number of the last.
    bxFrameRecord getAverage(int numFrames) const;
    const bxFrameRecord& getTotals() const { return _totals; }

private:
    std::vector<bxFrameRecord> _frames;
    int _index = 0;
    int _numFinished = 0;
    bxFrameRecord _totals;
};
