#pragma once

#include "SoGlintNodeElement.h"

class SoGlintMask;

/// The current mask for the volumes and surfaces that follow.
class SOGLINT_EXPORT SoGlintMaskElement : public SoGlintNodeElement<SoGlintMaskElement, SoGlintMask>
{
    SO_ELEMENT_HEADER(SoGlintMaskElement);

public:
    static void initClass();

protected:
    ~SoGlintMaskElement() override = default;
};
