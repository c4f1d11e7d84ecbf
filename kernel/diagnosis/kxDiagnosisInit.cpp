#include "kxCacheView.h"
#include "kxConsole.h"
#include "kxControl.h"
#include "kxFieldTracer.h"
#include "kxLogFile.h"
#include "kxModuleLibrary.h"
#include "kxModuleView.h"
#include "kxRuntimeDump.h"
#include "kxRuntimeView.h"
#include "kxTraceView.h"

KX_MODULE_LIBRARY(KXDiagnosis)
{
    kx::CacheView::initClass();
    kx::LoggerBase::initClass();
    kx::Console::initClass();
    kx::Control::initClass();
    kx::FieldNotificationRecord::initClass();
    kx::FieldTracer::initClass();
    kx::KXLogFile::initClass();
    kx::ModuleView::initClass();
    kx::RuntimeDump::initClass();
    kx::RuntimeView::initClass();
    kx::TraceView::initClass();
}
