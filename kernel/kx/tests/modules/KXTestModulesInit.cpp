/*
 * Initialises the classes of the test library in one place, the modules as well as TestObject,
 * which is a plain object.
 */
#include "kxModuleLibrary.h"
#include "TestFields.h"
#include "TestImages.h"

KX_MODULE_LIBRARY(KXTestModules)
{
    kx::TestFields::initClass();
    kx::TestObject::initClass();
    kx::TestObjects::initClass();
    kx::TestFailure::initClass();
    kx::TestSlow::initClass();
    kx::TestFormula::initClass();
    kx::TestScale::initClass();
    kx::TestSmooth::initClass();
    kx::TestSum::initClass();
    kx::TestFaulty::initClass();
}
