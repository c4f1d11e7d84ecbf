/*
 * Registers the classifier's module classes, one initClass call for each, in the function that
 * KX_MODULE_LIBRARY defines.
 */
#include "Bypass.h"
#include "CombineCurves.h"
#include "ConcatCurves.h"
#include "CurveArithmetic.h"
#include "CurveFilter.h"
#include "FindContour2.h"
#include "kxModuleLibrary.h"
#include "ProfileGraph.h"
#include "ProfileGraphAnalyze.h"
#include "SelectCurves.h"
#include "SubImage.h"
#include "VolSlicesToKX.h"
#include "WorldVoxelConvert.h"
#include "XMarkerListContainer.h"

KX_MODULE_LIBRARY(KXClassifierModules)
{
    // ClassifierModule and CurveModule are not in the list: they serve only as bases, with
    // protected constructors, and the modules name BaseOp as their parent in KX_CLASS.
    kx::Bypass::initClass();
    kx::CombineCurves::initClass();
    kx::ConcatCurves::initClass();
    kx::CurveArithmetic::initClass();
    kx::CurveFilter::initClass();
    kx::FindContour2::initClass();
    kx::ProfileGraph::initClass();
    kx::ProfileGraphAnalyze::initClass();
    kx::SelectCurves::initClass();
    kx::SubImage::initClass();
    kx::VolSlicesToKX::initClass();
    kx::WorldVoxelConvert::initClass();
    kx::XMarkerListContainer::initClass();
}
