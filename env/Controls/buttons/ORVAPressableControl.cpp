#include "ORVAPressableControl.h"

bool ORVAPressableControl::readIndicatorField()
{
    static const QString* const indicatorTag = ORVATree::constString("pressedIndicatorField");

    if (ORVATree* indicator = constFindLocal(indicatorTag)) {
        _indicatorField = static_cast<ORVABoolField*>(lookupField(indicator, "ORVABoolField"));
    }
    return _indicatorField;
}

void ORVAPressableControl::indicatePressed(bool pressed)
{
    if (_indicatorField) {
        _indicatorField->setValue(pressed);
    }
}
