/*
 * Starts Glint, Inventor and the toolbox and registers the node and element classes, once per
 * process. The initializer of a constant at namespace scope calls Init() while the library loads;
 * later calls return at the flag.
 */
#include "SoGlint.h"

#include "gn.h"
#include "gnBreakChecker.h"
#include "PendingInput.h"
#include "sceneBridge.h"
#include "SoCrossHair.h"
#include "SoGlintAxis.h"
#include "SoGlintChannelEditor.h"
#include "SoGlintIntensityProfile.h"
#include "SoGlintIsoSurface.h"
#include "SoGlintLookUpTable.h"
#include "SoGlintLookUpTableElement.h"
#include "SoGlintMask.h"
#include "SoGlintMaskElement.h"
#include "SoGlintVolRen.h"
#include "SoSelection2.h"
#include "SoToolbox.h"

int SoGlint::_isInited(int doInit)
{
    static int isInited = 0;
    if (!doInit || isInited) {
        return isInited;
    }
    SOGLINT_TRACE(SoGlint::_isInited);
    gn::Init();
    gnBreakChecker::setInputProbe([] { return hasPendingInput(PendingInput::PressesAndDrags); });
    InvInitInventor();
    SoToolbox::init();

    // A parent class has to be registered before its children, so SoGlint2DArea stays ahead of
    // SoGlint2DActionArea.
    SoCrossHair::initClass();
    SoGlintLookUpTableElement::initClass();
    SoGlint2DArea::initClass();
    SoGlint2DActionArea::initClass();
    SoGlintChannelEditor::initClass();
    SoGlintMaskElement::initClass();
    SoGlintAxis::initClass();
    SoGlintMask::initClass();
    SoGlintIsoSurface::initClass();
    SoGlintLookUpTable::initClass();
    SoSelection2::initClass();
    SoGlintVolRen::initClass();
    SoGlintIntensityProfile::initClass();
    // Raised last, so isInitialized() answers 0 until all classes are registered.
    return isInited = 1;
}

namespace {

void soglintInit()
{
    SoGlint::Init();
}

[[maybe_unused]] const bool isSoGlintLoaded = (soglintInit(), true);

} // namespace
