#pragma once

#include "SoGlintSupport.h"

#include <Inventor/nodes/SoSeparator.h>

/// A separator that makes its children itself: files and copies get its fields alone. It has no type of its own.
class SOGLINT_EXPORT SoGlintCompound : public SoSeparator
{
public:
    void write(SoWriteAction* action) override { SoNode::write(action); }

protected:
    SbBool readInstance(SoInput* input, unsigned short flags) override;
    void copyContents(const SoFieldContainer* from, SbBool copyConnections) override
    {
        SoNode::copyContents(from, copyConnections);
    }
};
