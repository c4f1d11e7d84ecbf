/*
 * Keeps a ring of frame records and sums, averages and prints them. Drawing code adds to the
 * current record, which nextFrame closes and adds to the totals before it moves on. Two tables of
 * member pointers drive the sum, the text and the average, so a member entered there is handled in
 * all three. The frame rate is in neither table and is treated by hand each time.
 */
#include "bxRenderStatistics.h"

#include "bxTextStream.h"

#include <algorithm>
#include <cmath>

namespace {

// Not owned. It is set by makeCurrent and cleared when that object dies.
bxRenderStatistics* currentStatistics = nullptr;

// The frame number is listed for the text, but sums add it up as well, which makes it meaningless
// there.
const std::pair<const char*, int64_t bxFrameRecord::*> frameCounters[] = {
    {"_numNodesRendered=          ", &bxFrameRecord::_numNodesRendered},
    {"_numTriangles=              ", &bxFrameRecord::_numTriangles},
    {"_numTexturesUsed=           ", &bxFrameRecord::_numTexturesUsed},
    {"_numTexturesLoaded=         ", &bxFrameRecord::_numTexturesLoaded},
    {"_numTexturesReused=         ", &bxFrameRecord::_numTexturesReused},
    {"_numTextureBytes=           ", &bxFrameRecord::_numTextureBytes},
    {"_numGeometriesGenerated=    ", &bxFrameRecord::_numGeometriesGenerated},
    {"_numTextureIDsAllocated=    ", &bxFrameRecord::_numTextureIDsAllocated},
    {"_numTextureIDsDeleted=      ", &bxFrameRecord::_numTextureIDsDeleted},
    {"_frameNumber=               ", &bxFrameRecord::_frameNumber}};

const std::pair<const char*, double bxFrameRecord::*> frameTimes[] = {
    {"_cullTime=                  ", &bxFrameRecord::_cullTime},
    {"_qualifyTime=               ", &bxFrameRecord::_qualifyTime},
    {"_preSetupTime=              ", &bxFrameRecord::_preSetupTime},
    {"_setupTime=                 ", &bxFrameRecord::_setupTime},
    {"_renderTime=                ", &bxFrameRecord::_renderTime},
    {"_textureBindTime=           ", &bxFrameRecord::_textureBindTime},
    {"_shaderSetupTime=           ", &bxFrameRecord::_shaderSetupTime},
    {"_updateColorTableTime=      ", &bxFrameRecord::_updateColorTableTime},
    {"_renderModeSetupFrameTime=  ", &bxFrameRecord::_renderModeSetupFrameTime}};

} // namespace

bxFrameRecord& bxFrameRecord::operator+=(const bxFrameRecord& other)
{
    for (const auto& [label, counter] : frameCounters) {
        this->*counter += other.*counter;
    }
    for (const auto& [label, time] : frameTimes) {
        this->*time += other.*time;
    }
    _framesPerSecond += other._framesPerSecond;
    return *this;
}

std::string bxFrameRecord::getText() const
{
    bxTextStream text(6);
    text << "_framesPerSecond=           " << _framesPerSecond << '\n';
    for (const auto& [label, counter] : frameCounters) {
        text << label << this->*counter;
        // The shift gives whole units of 1048576 bytes, rounded down: 5000000 bytes appear as 4M.
        if (counter == &bxFrameRecord::_numTextureBytes) {
            text << " (" << (_numTextureBytes >> 20) << "M)";
        }
        text << '\n';
    }
    for (const auto& [label, time] : frameTimes) {
        text << label << this->*time << '\n';
    }
    return text.str();
}

bxRenderStatistics& bxRenderStatistics::instance()
{
    static bxRenderStatistics* const unowned = new bxRenderStatistics; // textures may outlive static objects
    return currentStatistics ? *currentStatistics : *unowned;
}

bxRenderStatistics::~bxRenderStatistics()
{
    // Another renderer's statistics may be current by now, and those must stay.
    if (currentStatistics == this) {
        currentStatistics = nullptr;
    }
}

void bxRenderStatistics::makeCurrent()
{
    currentStatistics = this;
}

void bxRenderStatistics::nextFrame()
{
    const int size = int(_frames.size());
    // The totals must take the record before the index moves.
    _totals += currentFrame();
    _index = (_index + 1) % size;
    // One slot belongs to the running frame, so a ring of 100 keeps at most 99 finished ones.
    _numFinished = std::min(_numFinished + 1, size - 1);
    // The slot still holds the oldest frame of the ring, and counters are only added to, so it has
    // to be emptied.
    currentFrame() = {};
}

const bxFrameRecord& bxRenderStatistics::getFrame(int framesBack) const
{
    const int size = int(_frames.size());
    // The size is added to keep the index from going negative: at index 2 of 100, five frames back
    // is slot 97. Zero, or a multiple of the size, gives the running frame.
    return _frames[(_index + size - framesBack % size) % size];
}

bxFrameRecord bxRenderStatistics::getAverage(int numFrames) const
{
    bxFrameRecord average;
    const int count = std::min(numFrames, _numFinished);
    // Before the first finished frame, or for a request below 1, the result is an empty record,
    // and nothing is divided by zero.
    if (count < 1) {
        return average;
    }
    for (int back = 1; back <= count; ++back) {
        average += getFrame(back);
    }
    for (const auto& [label, counter] : frameCounters) {
        // Rounded to the nearest whole number, so counts of 2 and 3 average to 3.
        average.*counter = std::llround(double(average.*counter) / count);
    }
    for (const auto& [label, time] : frameTimes) {
        average.*time /= count;
    }
    // This is the mean of the rates, not frames over total time: 10 and 30 give 20.
    average._framesPerSecond /= count;
    average._frameNumber = getFrame(1)._frameNumber;
    return average;
}
