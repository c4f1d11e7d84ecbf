#pragma once

#include <Inventor/elements/SoReplacedElement.h>

class SoBrixIncrementalUpdater;

/// The updater that is in charge of the volumes from here on.
class SoBrixIncrementalUpdaterElement : public SoReplacedElement
{
    using inherited = SoReplacedElement;
    SO_ELEMENT_HEADER(SoBrixIncrementalUpdaterElement);

public:
    static void initClass();

    static void set(SoState* state, SoNode* node, SoBrixIncrementalUpdater* item);
    /// Null when there is none.
    static SoBrixIncrementalUpdater* get(SoState* state);

    void init(SoState* state) override;

protected:
    ~SoBrixIncrementalUpdaterElement() override;

private:
    SoBrixIncrementalUpdater* _item = nullptr;
};
