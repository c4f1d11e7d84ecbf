/*
 * Owns selectors in numbered slots, some of which may be empty, and treats them either as separate
 * buttons or as the points of a curve. Removing empties a slot and adding fills one, while _count
 * holds the number of filled slots. Searches and bulk changes run over the filled slots in slot
 * order. The curve methods take that order as the order along x, so sortSelectors has to run after
 * points were added or moved past each other and before getIntensityProfile or connected drawing.
 */
#include "gn2DSelectorList.h"

#include "gnAllocate.h"
#include "gnFailure.h"
#include "gnGLState.h"
#include "gnOutputs.h"

namespace {

// Takes a height from 0 to 1 and may return more than 1: 0.95 scaled up gives 1.069. The power
// modes leave 0 and 1 where they are and bend what lies between, so 0.5 becomes about 0.536 or
// 0.463.
float modifiedHeight(float height, gn2DSelectorList::ListModifiers modifier)
{
    switch (modifier) {
    case gn2DSelectorList::SCALE_UP:
        return height * 1.125f;
    case gn2DSelectorList::SCALE_DOWN:
        return height / 1.125f;
    case gn2DSelectorList::POWER_UP:
        return std::pow(height, 0.9f);
    case gn2DSelectorList::POWER_DOWN:
        return std::pow(height, 1 / 0.9f);
    case gn2DSelectorList::TO_MINIMUM:
        return 0;
    case gn2DSelectorList::INVERT:
        return 1 - height;
    case gn2DSelectorList::TO_MAXIMUM:
        return 1;
    default:
        gnAbort("Error in gn2DSelectorList::manipulateSelectors:No such modification mode(%d).\n", int(modifier));
    }
}

} // namespace

gn2DSelectorList& gn2DSelectorList::operator=(const gn2DSelectorList& other)
{
    // The current selector is carried over as a slot number, since the pointer belongs to the
    // other list. None gives -1, which turns back into null below.
    const int currentSlot = other.getSelector(other._current);
    std::vector<std::unique_ptr<gn2DSelector>> copies;
    gnAllocateOrExit("Fatal error in gn2DSelectorList::operator=: Not enough memory.", [&] {
        for (const auto& slot : other._slots) {
            // Empty slots are copied as well, so that slot numbers mean the same in both lists.
            copies.push_back(slot ? std::make_unique<gn2DSelector>(*slot) : nullptr);
        }
    });
    // On self-assignment the finished copies are dropped and the selectors keep their addresses.
    // Otherwise the old selectors are destroyed here, and pointers to them become invalid.
    if (this != &other) {
        _slots = std::move(copies);
        _count = other._count;
        _current = getSelector(currentSlot);
        _lineColor = other._lineColor;
    }
    return *this;
}

gn2DSelector* gn2DSelectorList::addSelector()
{
    gn2DSelector* added = nullptr;
    gnAllocateOrExit("Fatal error in gn2DSelector::addSelector: Not enough memory.", [&] {
        // Appends a slot only when all are filled. This relies on _count being exact: if it were
        // too low, the search below would find no empty slot and its result could not be
        // dereferenced.
        if (size_t(_count++) == _slots.size()) {
            _slots.emplace_back();
        }
        // Searches from the back, so the last empty slot is used first: with slots 1 and 3 empty
        // out of four, slot 3 is filled, then slot 1.
        auto& slot = *std::find(_slots.rbegin(), _slots.rend(), nullptr);
        slot = std::make_unique<gn2DSelector>();
        added = slot.get();
    });
    return added;
}

gn2DSelector* gn2DSelectorList::addSelector(
    bool active, bool normalized, bool centered, float x, float y, float width, float height, float minX, float maxX,
    float minY, float maxY, gn2DSelector::MTYPE markerType, const gnColor4f& onColor, const gnColor4f& offColor,
    const gnColor4f& markerColor, const gnColor4f& annotationColor, const gnColor4f& outlineColor)
{
    gn2DSelector* selector = addSelector();
    selector->setSize(width, height);
    selector->enable(active);
    selector->center(centered);
    // Must precede the position: a normalized one is computed from these limits, and a plain one
    // is cut to them.
    selector->setLimitArea(minX, maxX, minY, maxY);
    selector->setMarkerType(markerType);
    if (normalized) {
        selector->setNormalizedPos(x, y);
    } else {
        selector->setPos(x, y);
    }
    selector->setOnColor(onColor);
    selector->setOffColor(offColor);
    selector->setMarkerColor(markerColor);
    selector->setAnnotationColor(annotationColor);
    selector->setOutlineColor(outlineColor);
    return selector;
}

void gn2DSelectorList::removeSelector(gn2DSelector* selector)
{
    // Compares addresses only. Null or a selector of another list gives -1 and changes nothing.
    const int slot = getSelector(selector);
    if (slot < 0) {
        return;
    }
    if (_current == selector) {
        _current = nullptr;
    }
    // The slot stays, empty, so that the numbers of the other selectors don't shift.
    _slots[slot].reset();
    --_count;
}

void gn2DSelectorList::removeAll()
{
    // The slots themselves remain for reuse, so after clearing a list of three the next selector
    // lands in slot 2.
    for (auto& slot : _slots) {
        slot.reset();
    }
    _count = 0;
    _current = nullptr;
}

void gn2DSelectorList::sortSelectors()
{
    // Stable, so that the two points of a vertical step keep their order.
    std::stable_sort(_slots.begin(), _slots.end(), [](const auto& a, const auto& b) {
        // Puts filled slots first and empty ones at the end; two empty slots count as equal, which
        // the sort needs for a consistent order. Slot numbers change, but pointers to selectors
        // stay valid.
        return a && (!b || a->getPosX() < b->getPosX());
    });
}

gn2DSelector* gn2DSelectorList::getSelector(int slot) const
{
    // A negative slot becomes a huge unsigned number and so gives null; drawSelectors relies on
    // this for the slot before the first.
    return size_t(slot) < _slots.size() ? _slots[slot].get() : nullptr;
}

int gn2DSelectorList::getSelector(const gn2DSelector* selector) const
{
    const auto found =
        std::find_if(_slots.begin(), _slots.end(), [&](const auto& slot) { return slot.get() == selector; });
    // Null needs its own test because it would match the first empty slot.
    return selector && found != _slots.end() ? int(found - _slots.begin()) : -1;
}

std::vector<gn2DSelector*> gn2DSelectorList::selectors() const
{
    std::vector<gn2DSelector*> present;
    for (const auto& slot : _slots) {
        if (slot) {
            present.push_back(slot.get());
        }
    }
    return present;
}

gn2DSelector* gn2DSelectorList::findSelectorAt(float x, float y, bool includeLocked) const
{
    // Where selectors overlap, the one in the lowest slot wins.
    for (gn2DSelector* selector : selectors()) {
        if ((includeLocked || selector->isEditable()) && selector->isHitBy(x, y)) {
            return selector;
        }
    }
    return nullptr;
}

void gn2DSelectorList::findNextSelectors(float x, gn2DSelector** left, gn2DSelector** right, bool includeLocked) const
{
    gn2DSelector* before = nullptr;
    gn2DSelector* after = nullptr;
    for (gn2DSelector* selector : selectors()) {
        if (!includeLocked && !selector->isEditable()) {
            continue;
        }
        const float position = selector->getPosX();
        // Both sides include x itself, so a selector exactly there is returned as left and right.
        // With selectors at 2, 5 and 9, x = 6 gives 5 and 9, while x = 1 gives null and 2. Among
        // equal positions the lowest slot is kept.
        if (position <= x && (!before || position > before->getPosX())) {
            before = selector;
        }
        if (position >= x && (!after || position < after->getPosX())) {
            after = selector;
        }
    }
    gnStore(left, before);
    gnStore(right, after);
}

void gn2DSelectorList::enable(bool on)
{
    for (gn2DSelector* selector : selectors()) {
        selector->enable(on);
    }
}

void gn2DSelectorList::setSelectorColors(const gnColor4f& color)
{
    for (gn2DSelector* selector : selectors()) {
        selector->setOnColor(color);
        selector->setOffColor(color);
    }
}

void gn2DSelectorList::manipulateSelectors(ListModifiers modifier)
{
    // Has to return here, since modifiedHeight aborts on a mode it doesn't list.
    if (modifier == UNCHANGED) {
        return;
    }
    for (gn2DSelector* selector : selectors()) {
        float u, v, minY, maxY;
        selector->getNormalizedPos(u, v);
        selector->getLimitArea(nullptr, nullptr, &minY, &maxY);
        // setPosY cuts the result to the limit area, so scaling up and then down doesn't restore a
        // point that hit the top. Locked selectors are moved too.
        selector->setPosY(float(minY + (double(maxY) - minY) * modifiedHeight(v, modifier)));
    }
}

void gn2DSelectorList::getIntensityProfile(float* out, int count, float scale, int stride) const
{
    const std::vector<gn2DSelector*> points = selectors();
    if (points.empty()) {
        return;
    }
    constexpr double sameX = 1e-6;
    float minY, maxY;
    // The limits of the first point set the scale for the whole curve.
    points.front()->getLimitArea(nullptr, nullptr, &minY, &maxY);
    const double start = points.front()->getPosX();
    // The first and last samples fall on the end points. A single sample would divide by zero
    // without the maximum, and it lies on the first point.
    const double step = (points.back()->getPosX() - start) / std::max(count - 1, 1);
    size_t segment = 0;
    for (int i = 0; i < count; ++i) {
        const double x = start + i * step;
        // x only grows, so the segment never has to go back. The tolerance keeps a sample at a
        // vertical step on the earlier point: with points at 0, 5, 5 and 10, x = 5 takes the first
        // of the pair and x = 7.5 skips to the last segment.
        while (segment + 2 < points.size() && x > points[segment + 1]->getPosX() + sameX) {
            ++segment;
        }
        const gn2DSelector& a = *points[segment];
        const gn2DSelector& b = *points[std::min(segment + 1, points.size() - 1)];
        const double width = double(b.getPosX()) - a.getPosX();
        // A segment without width gives the mean of its two heights, as when the curve begins with
        // a vertical step. With one point, a and b are the same and its height results.
        const double share = width < sameX ? 0.5 : std::clamp((x - a.getPosX()) / width, 0.0, 1.0);
        const double y = a.getPosY() + (double(b.getPosY()) - a.getPosY()) * share;
        // From (0, 0) to (10, 1) with limits 0 to 1, five samples and scale 255, sample 1 lies at
        // x = 2.5 and gives 63.75. It is written at out[stride].
        out[ptrdiff_t(i) * stride] = float(scale * (y - minY) / (double(maxY) - minY));
    }
}

void gn2DSelectorList::drawSelectors(bool connect, const gn2DSelector* highlighted) const
{
    for (int slot = 0; slot < int(_slots.size()); ++slot) {
        const gn2DSelector* selector = getSelector(slot);
        if (!selector) {
            continue;
        }
        // Only direct neighbours are joined, so an empty slot interrupts the line until sorting
        // moves it to the end.
        if (const gn2DSelector* previous = getSelector(slot - 1); previous && connect) {
            glColor4fv(_lineColor.data());
            gnDrawFlat(
                GL_LINES, {{previous->getPosX(), previous->getPosY()}, {selector->getPosX(), selector->getPosY()}});
        }
        if (selector == highlighted) {
            // Works on a copy, so the stored outline colour survives. The white outline shows only
            // if the selector is outlined.
            gn2DSelector bright = *selector;
            bright.setOutlineColor({1, 1, 1, 1});
            bright.draw();
        } else {
            selector->draw();
        }
    }
}
