#pragma once

#include "ClassifierModule.h"

namespace kx {

/// Shows the marker at "index" in its fields, which are empty and 0 when there is none, and passes the list on.
class XMarkerListContainer : public ClassifierModule
{
    KX_CLASS(XMarkerListContainer, BaseOp)
public:
    XMarkerListContainer();

protected:
    void handleNotification(Field* changed) override;
};

} // namespace kx
