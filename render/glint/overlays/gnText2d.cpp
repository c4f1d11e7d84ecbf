/*
 * Draws a layer of text items around the projection of a box. Drawing transforms the eight corners
 * with the current matrices, takes their bounds in device coordinates and hands centre and half
 * extents to each item in the order of the list. A later item therefore paints after an earlier
 * one.
 */
#include "gnText2d.h"

#include "gnGLState.h"
#include "gnMatrices.h"

#include <cfloat>
#include <cstdio>
#include <cstdlib>

void gnText2d::noMem(const void* pointer, const char* where) const
{
    if (!pointer) {
        std::fprintf(stderr, "gnText2d::%s: Not enough memory.\n", where);
        std::exit(1);
    }
}

void gnText2d::active(short on)
{
    // Must compare before the assignment, or the two would always be equal.
    markDirty(on != _active);
    _active = on;
}

void gnText2d::setAnnotatedBox(float x1, float y1, float z1, float x2, float y2, float z2)
{
    _corners[0] = {x1, y1, z1};
    _corners[1] = {x2, y2, z2};
}

void gnText2d::getAnnotatedBox(float* x1, float* y1, float* z1, float* x2, float* y2, float* z2) const
{
    gnStoreEach({x1, y1, z1}, _corners[0]);
    gnStoreEach({x2, y2, z2}, _corners[1]);
}

int gnText2d::addText(gnText2dProp* item)
{
    noMem(item, "addText");
    _items.emplace_back(item);
    return int(_items.size()) - 1;
}

gnText2dProp* gnText2d::getText(int index) const
{
    // A negative index becomes a huge size_t and fails the same comparison.
    return size_t(index) < _items.size() ? _items[index].get() : nullptr;
}

void gnText2d::removeText(int index)
{
    if (getText(index)) {
        // The items behind it move down by one, so the indices that addText gave for them no
        // longer fit.
        _items.erase(_items.begin() + index);
    }
}

void gnText2d::draw()
{
    if (!_active) {
        return;
    }
    float modelView[4][4], projection[4][4], toClip[4][4];
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView[0]);
    glGetFloatv(GL_PROJECTION_MATRIX, projection[0]);
    gnMatrices::matrixMult4d(modelView, projection, toClip);

    gnPoint3d low(FLT_MAX, FLT_MAX, FLT_MAX), high(-FLT_MAX, -FLT_MAX, -FLT_MAX);
    for (int k = 0; k < 8; ++k) {
        float corner[4];
        // The bits of k choose the corner per axis: k = 5 takes x and z from the second corner and
        // y from the first.
        gnMatrices::pMultMat4d(_corners[k & 1].x(), _corners[k >> 1 & 1].y(), _corners[k >> 2].z(), 1, toClip, corner);
        gnMatrices::unscale4dPointTested(corner);
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], corner[axis]);
            high[axis] = std::max(high[axis], corner[axis]);
        }
    }
    const auto center = [&](int axis) { return (low[axis] + high[axis]) / 2; };
    const auto half = [&](int axis) { return (high[axis] - low[axis]) / 2; };

    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard savedProjection(GL_PROJECTION);
    // The bounds are device coordinates already, so both matrices have to be the identity while
    // the items draw.
    glLoadIdentity();
    const gnMatrixGuard savedModelView(GL_MODELVIEW);
    glLoadIdentity();
    for (const auto& item : _items) {
        item->draw(center(0), center(1), center(2), half(0), half(1), half(2));
    }
    // An inactive layer returns earlier and keeps its mark.
    _dirty = 0;
}
