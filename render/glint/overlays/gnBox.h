#pragma once

#include "gnWireFigure.h"

/// The twelve edges of a box.
class GLINT_EXPORT gnBox : public gnWireFigure
{
public:
    using gnWireFigure::gnWireFigure;

protected:
    void drawLines(const Extends& extends) const override;
};
