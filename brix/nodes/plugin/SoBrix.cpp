#include "SoBrix.h"

#include "sceneBridge.h"
#include "SoBrixDebug.h"
#include "SoBrixDepthPeel.h"
#include "SoBrixDepthPeelElement.h"
#include "SoBrixDiagnosis.h"
#include "SoBrixDrawOnPlane.h"
#include "SoBrixDrawPlaneElement.h"
#include "SoBrixExtension.h"
#include "SoBrixExtensionElement.h"
#include "SoBrixFramebufferSettings.h"
#include "SoBrixGradientVolume.h"
#include "SoBrixIlluminationSettings.h"
#include "SoBrixIncrementalUpdater.h"
#include "SoBrixIncrementalUpdaterElement.h"
#include "SoBrixMaskSettings.h"
#include "SoBrixMaskVolume.h"
#include "SoBrixOptimizations.h"
#include "SoBrixQualitySettings.h"
#include "SoBrixSecondaryLUT.h"
#include "SoBrixSecondaryVolume.h"
#include "SoBrixSecondaryVolumeSettings.h"
#include "SoBrixShaderDiagnosis.h"
#include "SoBrixSlabHint.h"
#include "SoBrixSubVolumeSettings.h"
#include "SoBrixTagObjectStyle.h"
#include "SoBrixTagVolume.h"
#include "SoBrixTransform.h"
#include "SoBrixTransformedVolume.h"
#include "SoBrixTransformedVolumeSettings.h"
#include "SoBrixVolRen.h"
#include "SoBrixVolRenBase.h"
#include "SoRenderKit.h"
#include "SoToolbox.h"

void SoBrix::Init()
{
    if (SoBrixExtension::getClassTypeId() != SoType::badType()) {
        return;
    }
    InvInitInventor();
    SoToolbox::init();
    SoRenderKit::init();
    SoBrixIncrementalUpdaterElement::initClass();
    SoBrixExtensionElement::initClass();
    SoBrixDepthPeelElement::initClass();
    SoBrixDrawPlaneElement::initClass();
    SoBrixIncrementalUpdater::initClass();
    SoBrixTransform::initClass();
    SoBrixExtension::initClass();
    SoBrixDebug::initClass();
    SoBrixDiagnosis::initClass();
    SoBrixTagVolume::initClass();
    SoBrixGradientVolume::initClass();
    SoBrixSecondaryVolumeSettings::initClass();
    SoBrixSecondaryVolume::initClass();
    SoBrixMaskSettings::initClass();
    SoBrixMaskVolume::initClass();
    SoBrixIlluminationSettings::initClass();
    SoBrixSubVolumeSettings::initClass();
    SoBrixQualitySettings::initClass();
    SoBrixSlabHint::initClass();
    SoBrixVolRenBase::initClass();
    SoBrixVolRen::initClass();
    SoBrixTagObjectStyle::initClass();
    SoBrixDepthPeel::initClass();
    SoBrixDrawOnPlane::initClass();
    SoBrixSecondaryLUT::initClass();
    SoBrixShaderDiagnosis::initClass();
    SoBrixOptimizations::initClass();
    SoBrixTransformedVolumeSettings::initClass();
    SoBrixTransformedVolume::initClass();
    SoBrixFramebufferSettings::initClass();
}

// After the statics of all nodes, which would clear their types again: this file is compiled last.
static const SoBrix registration;
