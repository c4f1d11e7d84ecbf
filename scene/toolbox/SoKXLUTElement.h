#pragma once

#include "SoToolboxExport.h"

#include <Inventor/elements/SoReplacedElement.h>

class SoKXLUT;

namespace kx {
class LUTFunction;
}

/// The current lookup table of a traversal. In an action that has not enabled the element there is none.
class SOTOOLBOX_EXPORT SoKXLUTElement : public SoReplacedElement
{
    using inherited = SoReplacedElement;
    SO_ELEMENT_HEADER(SoKXLUTElement);

public:
    static void initClass();

    /// Caches that read the table end when `node` changes.
    static void set(SoState* state, SoNode* node, SoKXLUT* lut);
    /// Null without a node, or when its object is no table.
    static kx::LUTFunction* getLut(SoState* state);

    void init(SoState* state) override;

protected:
    ~SoKXLUTElement() override;

private:
    SoKXLUT* _lut = nullptr;
};
