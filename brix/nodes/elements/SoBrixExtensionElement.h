/*
 * Declares a list element rather than a replaced one, because a volume obeys several extensions
 * together and a later one must not displace an earlier.
 */
#pragma once

#include "SoNodeListElement.h"

class SoBrixExtension;

/// The extension nodes that a volume node obeys.
class SoBrixExtensionElement : public SoNodeListElement
{
    using inherited = SoNodeListElement;
    SO_ELEMENT_HEADER(SoBrixExtensionElement);

public:
    static void initClass();

    static void set(SoState* state, SoNode* node, SoBrixExtension* item);
    static std::vector<SoBrixExtension*> get(SoState* state);

protected:
    ~SoBrixExtensionElement() override;
};
