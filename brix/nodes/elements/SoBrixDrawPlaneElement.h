/*
 * Declares a state element that holds several planes at once: set adds one to the list, and get
 * returns them as a vector.
 */
#pragma once

#include "SoNodeListElement.h"

class SoBrixDrawOnPlane;

/// The planes on which volumes are shown.
class SoBrixDrawPlaneElement : public SoNodeListElement
{
    using inherited = SoNodeListElement;
    SO_ELEMENT_HEADER(SoBrixDrawPlaneElement);

public:
    static void initClass();

    static void set(SoState* state, SoNode* node, SoBrixDrawOnPlane* item);
    static std::vector<SoBrixDrawOnPlane*> get(SoState* state);

protected:
    ~SoBrixDrawPlaneElement() override;
};
