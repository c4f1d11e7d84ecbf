#pragma once

#include "gnWireFigure.h"

/// Three lines through the centre of a box, from face to face.
class GLINT_EXPORT gnCross : public gnWireFigure
{
public:
    using gnWireFigure::gnWireFigure;

    /// The widths are half the extents.
    virtual void setCenterWidth(float cx, float cy, float cz, float wx, float wy, float wz);

protected:
    void drawLines(const Extends& extends) const override;
};
