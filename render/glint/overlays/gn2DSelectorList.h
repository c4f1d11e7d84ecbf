#pragma once

#include "gn2DSelector.h"

#include <memory>
#include <vector>

/// Owns selectors, and treats them as the points of a curve when they are sorted by x.
///
/// Selectors live in slots. Removing one leaves its slot empty, and the last empty slot is the first to be used again.
class GLINT_EXPORT gn2DSelectorList
{
public:
    /// What becomes of each selector's y, taken as 0 to 1 of its limit area.
    enum ListModifiers : int { UNCHANGED, SCALE_UP, SCALE_DOWN, POWER_UP, POWER_DOWN, TO_MINIMUM, INVERT, TO_MAXIMUM };

    gn2DSelectorList() = default;
    gn2DSelectorList(const gn2DSelectorList& other) { *this = other; }
    gn2DSelectorList& operator=(const gn2DSelectorList& other);
    virtual ~gn2DSelectorList() = default;

    gn2DSelector* addSelector();
    /// With normalized, x and y run from 0 to 1 across the limit area.
    gn2DSelector* addSelector(
        bool active, bool normalized, bool centered, float x, float y, float width, float height, float minX,
        float maxX, float minY, float maxY, gn2DSelector::MTYPE markerType, const gnColor4f& onColor,
        const gnColor4f& offColor, const gnColor4f& markerColor, const gnColor4f& annotationColor,
        const gnColor4f& outlineColor);
    /// Deletes it.
    void removeSelector(gn2DSelector* selector);
    void removeAll();
    /// By rising x, empty slots last.
    void sortSelectors();

    int getNumSelectors() const { return _count; }
    /// Null for an empty slot, and beyond the last.
    gn2DSelector* getSelector(int slot) const;
    /// The slot, or -1.
    int getSelector(const gn2DSelector* selector) const;
    void setCurrentSelector(gn2DSelector* selector) { _current = selector; }
    gn2DSelector* getCurrentSelector() const { return _current; }

    /// The first that is hit. Selectors that are not editable count only with includeLocked.
    gn2DSelector* findSelectorAt(float x, float y, bool includeLocked) const;
    /// The nearest on either side, or null; one exactly at x is both.
    void findNextSelectors(float x, gn2DSelector** left, gn2DSelector** right, bool includeLocked) const;

    void enable(bool on);
    /// Both the on and the off colour.
    void setSelectorColors(const gnColor4f& color);
    void setLineColor(const gnColor4f& color) { _lineColor = color; }
    const gnColor4f& getLineColor() const { return _lineColor; }
    /// An unknown modifier aborts the process.
    void manipulateSelectors(ListModifiers modifier);

    /// Samples the sorted curve evenly from its first to its last point. The y limits of the first selector become
    /// 0 and scale.
    void getIntensityProfile(float* out, int count, float scale, int stride) const;
    /// With connect, lines join neighbouring slots. The highlighted selector gets a white outline.
    void drawSelectors(bool connect, const gn2DSelector* highlighted) const;

private:
    std::vector<gn2DSelector*> selectors() const;

    std::vector<std::unique_ptr<gn2DSelector>> _slots;
    int _count = 0;
    gn2DSelector* _current = nullptr;
    gnColor4f _lineColor{1, 1, 1, 1};
};
