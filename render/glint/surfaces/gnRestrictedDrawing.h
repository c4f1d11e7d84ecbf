#pragma once

#include "GlintExport.h"
#include "gnBBox.h"
#include "gnPoint.h"

#include <GL/glew.h>

#include <array>
#include <cstdint>

class gnMask;

/// What keeps parts of a mesh or a contour from being drawn: a sub-volume, a mask, and a wish to stop.
class GLINT_EXPORT gnRestrictedDrawing
{
public:
    /// Not 0 to stop. It is called outside glBegin and glEnd.
    using BreakCallback = short (*)(void* userData);

    virtual ~gnRestrictedDrawing() = default;

    void subVolOn(short on) { _subVolumeOn = on; }
    short subVolOn() const { return _subVolumeOn; }
    /// The voxels with the minima and maxima belong to it.
    void setSubVolume(int x1, int x2, int y1, int y2, int z1, int z2) { _subVolume.setBox(x1, x2, y1, y2, z1, z2); }
    void getSubVolume(int* x1, int* x2, int* y1, int* y2, int* z1, int* z2) const
    {
        _subVolume.getBox(x1, x2, y1, y2, z1, z2);
    }

    /// Hides what lies in voxels that have one of the mask mask's bits; nothing outside the mask. It stays the
    /// caller's.
    void setMask(gnMask* mask) { _mask = mask; }
    gnMask* getMask() const { return _mask; }
    virtual void setMaskMask(uint16_t bits) { _maskMask = bits; }
    virtual uint16_t getMaskMask() const { return _maskMask; }

    void breakCheckingOn(short on) { _breakCheckingOn = on; }
    short breakCheckingOn() const { return _breakCheckingOn; }
    void setBreakCallback(BreakCallback callback, void* userData);
    void getBreakCallback(BreakCallback* callback, void** userData) const;

protected:
    explicit gnRestrictedDrawing(uint16_t maskMask) : _maskMask(maskMask) {}

    // Voxel i lies around the point i, from i - 0.5 on.

    bool isVisible(const gnComponents<3>& point) const;
    /// The next place along an axis where what is hidden may change.
    float nextBorder(int axis, float place) const;
    /// False only if all of the triangle is hidden or none is.
    bool mayBePartlyVisible(const std::array<gnPoint3d, 3>& triangle) const;

    /// Calls drawBatch(start, end) until all items are drawn. Between batches it asks the break callback, and gives
    /// false if that stopped it.
    template <typename Draw> bool forEachBatch(size_t count, size_t batchSize, Draw drawBatch) const
    {
        for (size_t start = 0; start < count; start += batchSize) {
            if (start > 0 && _breakCheckingOn && _breakCallback && _breakCallback(_breakData)) {
                return false;
            }
            drawBatch(start, std::min(count, start + batchSize));
        }
        return true;
    }

    /// The same with emitItem(index) for all items, in one glBegin a batch.
    template <typename Emit> bool drawInBatches(GLenum primitive, size_t count, size_t batchSize, Emit emitItem) const
    {
        return forEachBatch(count, batchSize, [&](size_t start, size_t end) {
            glBegin(primitive);
            for (size_t index = start; index < end; ++index) {
                emitItem(index);
            }
            glEnd();
        });
    }

private:
    short _subVolumeOn = 0;
    gnBBox _subVolume{0, 0, 0, 0, 0, 0};
    gnMask* _mask = nullptr;
    uint16_t _maskMask;
    short _breakCheckingOn = 0;
    BreakCallback _breakCallback = nullptr;
    void* _breakData = nullptr;
};
