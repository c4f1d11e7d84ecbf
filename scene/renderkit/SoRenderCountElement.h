#pragma once

#include "SoRenderKitExport.h"

#include <Inventor/elements/SoInt32Element.h>

/// Tells passes of one frame from new frames: they have the same count. It is 0 where nobody counts.
class SORENDERKIT_EXPORT SoRenderCountElement : public SoInt32Element
{
    using inherited = SoInt32Element;
    SO_ELEMENT_HEADER(SoRenderCountElement);

public:
    static void initClass();

    /// Stores a count that is new in the process.
    static void set(SoState* state, SoNode* node);
    static uint32_t get(SoState* state);

    void init(SoState* state) override;

protected:
    ~SoRenderCountElement() override;
};
