#include "SoGlintCompound.h"

#include <Inventor/SoInput.h>

SbBool SoGlintCompound::readInstance(SoInput* input, unsigned short flags)
{
    if (input->isBinary() && !(flags & IS_GROUP)) {
        return SoNode::readInstance(input, flags);
    }
    const int ownChildren = getNumChildren();
    const SbBool isRead = SoSeparator::readInstance(input, flags);
    while (getNumChildren() > ownChildren) {
        removeChild(ownChildren);
    }
    return isRead;
}
