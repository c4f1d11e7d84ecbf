#pragma once

#include "gnText2dProp.h"

#include <memory>
#include <vector>

/// A layer of texts that follow the projection of a box on the screen. It owns its items.
class GLINT_EXPORT gnText2d
{
public:
    virtual ~gnText2d() = default;

    /// Ends the process when the pointer is null.
    virtual void noMem(const void* pointer, const char* where) const;
    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }
    virtual short active() const { return _active; }
    /// Leaves the layer dirty exactly if this changes something.
    virtual void active(short on);

    virtual void setAnnotatedBox(float x1, float y1, float z1, float x2, float y2, float z2);
    virtual void getAnnotatedBox(float* x1, float* y1, float* z1, float* x2, float* y2, float* z2) const;

    /// Takes the item over and gives its index.
    virtual int addText(gnText2dProp* item);
    /// Null for an index without an item.
    gnText2dProp* getText(int index) const;
    virtual void removeText(int index);
    virtual void removeAllTexts() { _items.clear(); }

    /// The box lies in the current transformation.
    virtual void draw();

private:
    short _dirty = 0;
    short _active = 1;
    gnPoint3d _corners[2] = {{-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}};
    std::vector<std::unique_ptr<gnText2dProp>> _items;
};
