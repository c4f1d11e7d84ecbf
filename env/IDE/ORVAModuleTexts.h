#pragma once

#include "ORVATree.h"

/// What a tag of a module's definition says, on one line; empty without the tag or the definition.
inline QString orvaModuleText(const ORVATree* definition, const char* tag)
{
    const ORVATree* const found = definition ? definition->findLocalNoCase(QString::fromLatin1(tag)) : nullptr;
    return found ? found->getValue().simplified() : QString();
}
