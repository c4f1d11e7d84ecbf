#pragma once

#include "kxErrorOutput.h"
#include "ORVAGlobalResources.h"
#include "PreferencesEnvironment.h"
#include "TestFolders.h"

/// What the widgets need of the program: preferences, diagnosis and the images of the build.
class WidgetEnvironment : public PreferencesEnvironment
{
public:
    WidgetEnvironment()
    {
        kx::KXErrorOutput.sendMessagesToCout(false);
        ORVAGlobalResources::init();
        orvaPrefs->setVariable("ModulePath", QString::fromLocal8Bit(buildFolder()) + "/OrvaModules");
    }
    ~WidgetEnvironment() { ORVAGlobalResources::cleanup(); }
};
