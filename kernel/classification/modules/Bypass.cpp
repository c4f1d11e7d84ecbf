/*
 * Copies each page from input to output; neither of the added fields affects the result.
 */
#include "Bypass.h"

namespace kx {

KX_CLASS_SOURCE(Bypass)

Bypass::Bypass() : ClassifierModule(1, 1)
{
    addFields<BoolField>("ignoreNextNotify noBypass");
    handleNotificationOn();
}

void Bypass::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    copyPage(*out, *in);
}

} // namespace kx
