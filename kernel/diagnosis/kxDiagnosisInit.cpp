/*
 * Registers the types of this library with the runtime type system, from where RuntimeView can
 * list them.
 */
#include "kxBadModule.h"
#include "kxCacheView.h"
#include "kxChecksum.h"
#include "kxConsole.h"
#include "kxControl.h"
#include "kxErrorTest.h"
#include "kxFieldContainerBuffer.h"
#include "kxFieldTracer.h"
#include "kxLogFile.h"
#include "kxModuleLibrary.h"
#include "kxModuleView.h"
#include "kxNotInitedField.h"
#include "kxRuntimeDump.h"
#include "kxRuntimeView.h"
#include "kxTester.h"
#include "kxTestInput.h"
#include "kxTraceView.h"

KX_MODULE_LIBRARY(KXDiagnosis)
{
    // One call for each class, and not just for modules that users pick: LoggerBase, for one, is
    // registered as well, ahead of Console. A new class needs its header above and its call in
    // this list.
    kx::NotInitedField::initClass();
    kx::BadModule::initClass();
    kx::CacheView::initClass();
    kx::Checksum::initClass();
    kx::LoggerBase::initClass();
    kx::Console::initClass();
    kx::Control::initClass();
    kx::ErrorTest::initClass();
    kx::FieldContainerBuffer::initClass();
    kx::FieldNotificationRecord::initClass();
    kx::FieldTracer::initClass();
    kx::KXLogFile::initClass();
    kx::ModuleCollector::initClass();
    kx::ModuleView::initClass();
    kx::RuntimeDump::initClass();
    kx::RuntimeView::initClass();
    kx::Tester::initClass();
    kx::TestInput::initClass();
    kx::TraceView::initClass();
}
