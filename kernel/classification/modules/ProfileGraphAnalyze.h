#pragma once

#include "ClassifierModule.h"
#include "kxLists.h"

namespace kx {

/// On "updateFld", tells from a patient's image and the network's 24 curves which body regions it shows.
///
/// Sets the nine flags and gives a marker in the middle of each region found, whose type is its BodyRegion. When the
/// scan is invalid or interrupted nothing is found and "errorCode" says why. The rules are those of BodyRules.cpp; the
/// fields that look like their parameters are stored and not read.
class ProfileGraphAnalyze : public ClassifierModule
{
    KX_CLASS(ProfileGraphAnalyze, BaseOp)
public:
    ProfileGraphAnalyze();

protected:
    void handleNotification(Field* changed) override;

private:
    struct Findings;

    /// Gives an error code.
    int analyze(Findings& findings);
    void show(const Findings& findings);

    ListOutput<XMarkerList> _markers;
};

} // namespace kx
