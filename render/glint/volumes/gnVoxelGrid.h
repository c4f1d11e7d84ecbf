#pragma once

#include "GlintExport.h"
#include "gnBBox.h"
#include "gnGLState.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <optional>

class gnMask;

/// The sampled voxels of a volume, drawn slice by slice and back to front as points or as quad strips.
/// Voxel i lies at the point i. What colour it has, the renderer tells by its index x + sx * (y + sy * z).
class GLINT_EXPORT gnVoxelGrid
{
public:
    /// Asked before each slice; true ends the drawing.
    using BreakCheck = std::function<bool()>;

    /// The maxima of `subVolume` are exclusive. Steps below 1 count as 1. An invalid direction draws nothing.
    gnVoxelGrid(
        const std::array<int, 3>& extents, const gnBBox& subVolume, const std::array<int, 3>& steps, short direction);

    /// Hides the voxels that have one of the bits. A mask of other extents, or null, hides nothing.
    void setMask(const gnMask* mask, std::uint16_t bits);

    /// colorAt(index, number) gives a packed colour, or std::nullopt for no point, where `number` counts the drawn
    /// slices. Returns 1 after a break.
    template <class ColorAt> short drawPoints(ColorAt colorAt, const BreakCheck& shouldBreak) const
    {
        return drawSlices(shouldBreak, [&](int slice, unsigned number) {
            glBegin(GL_POINTS);
            for (int row = _rows.low; row < _rows.high; row += _rows.step) {
                for (int column = _columns.low; column < _columns.high; column += _columns.step) {
                    const std::size_t index = indexOf(slice, row, column);
                    const std::optional<std::uint32_t> color = colorAt(index, number);
                    if (color && !isHidden(index)) {
                        emitVertex(*color, slice, row, column);
                    }
                }
            }
            glEnd();
        });
    }

    /// One strip from each row to the next; the last row reaches to the sub-volume's end. colorAt(index, number) gives
    /// a packed colour. Returns 1 after a break.
    template <class ColorAt> short drawStrips(GLenum polygonMode, ColorAt colorAt, const BreakCheck& shouldBreak) const
    {
        const gnAttribGuard guard(GL_POLYGON_BIT);
        glPolygonMode(GL_FRONT_AND_BACK, polygonMode);
        glDisable(GL_CULL_FACE);
        const std::uint32_t hiddenColor = gnNeutralColor();
        return drawSlices(shouldBreak, [&](int slice, unsigned number) {
            const auto shownColorAt = [&](std::size_t index) {
                return isHidden(index) ? hiddenColor : colorAt(index, number);
            };
            for (int row = _rows.low; row < _rows.high; row += _rows.step) {
                drawStrip(shownColorAt, slice, row);
            }
        });
    }

private:
    struct Axis
    {
        int number = 0;
        int low = 0;
        int high = 0;
        int step = 1;
        std::size_t stride = 0;
    };

    short
    drawSlices(const BreakCheck& shouldBreak, const std::function<void(int slice, unsigned number)>& drawSlice) const;

    std::size_t indexOf(int slice, int row, int column) const
    {
        return slice * _slices.stride + row * _rows.stride + column * _columns.stride;
    }

    bool isHidden(std::size_t index) const { return _maskWords && (_maskWords[index] & _maskBits); }

    void emitVertex(std::uint32_t color, int slice, int row, int column) const
    {
        GLint position[3];
        position[_slices.number] = slice;
        position[_rows.number] = row;
        position[_columns.number] = column;
        gnUseColor(color);
        glVertex3iv(position);
    }

    template <class ColorAt> void drawStrip(ColorAt colorAt, int slice, int row) const
    {
        const int nextRow = std::min(row + _rows.step, _rows.high);
        const int nextColorRow = nextRow < _rows.high ? nextRow : row;
        const auto emitPair = [&](int column, int colorColumn) {
            emitVertex(colorAt(indexOf(slice, row, colorColumn)), slice, row, column);
            emitVertex(colorAt(indexOf(slice, nextColorRow, colorColumn)), slice, nextRow, column);
        };
        const int last = _columns.high - 1;
        glBegin(GL_QUAD_STRIP);
        for (int column = _columns.low; column < last; column += _columns.step) {
            emitPair(column, column);
        }
        emitPair(last, last);
        if (last == _columns.low) {
            emitPair(last + 1, last);
        }
        glEnd();
    }

    std::array<int, 3> _extents;
    Axis _slices;
    Axis _rows;
    Axis _columns;
    bool _upwards = true;
    const std::uint16_t* _maskWords = nullptr;
    std::uint16_t _maskBits = 0;
};
