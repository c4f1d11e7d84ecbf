#pragma once

#include "SoGlintNodeElement.h"

class SoGlintLookUpTable;

/// The current table node for the nodes that follow.
class SOGLINT_EXPORT SoGlintLookUpTableElement
    : public SoGlintNodeElement<SoGlintLookUpTableElement, SoGlintLookUpTable>
{
    SO_ELEMENT_HEADER(SoGlintLookUpTableElement);

public:
    static void initClass();

protected:
    ~SoGlintLookUpTableElement() override = default;
};
