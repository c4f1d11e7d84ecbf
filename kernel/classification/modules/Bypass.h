#pragma once

#include "ClassifierModule.h"

namespace kx {

/// Passes its image on.
class Bypass : public ClassifierModule
{
    KX_CLASS(Bypass, BaseOp)
public:
    Bypass();

protected:
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;
};

} // namespace kx
