#pragma once

#include <Inventor/elements/SoReplacedElement.h>

class SoBrixDepthPeel;

/// The node whose layers volumes are drawn between.
class SoBrixDepthPeelElement : public SoReplacedElement
{
    using inherited = SoReplacedElement;
    SO_ELEMENT_HEADER(SoBrixDepthPeelElement);

public:
    static void initClass();

    static void set(SoState* state, SoNode* node, SoBrixDepthPeel* item);
    /// Null when there is none.
    static SoBrixDepthPeel* get(SoState* state);

    void init(SoState* state) override;

protected:
    ~SoBrixDepthPeelElement() override;

private:
    SoBrixDepthPeel* _item = nullptr;
};
