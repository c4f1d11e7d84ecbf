#pragma once

#include "ORVAIDEMainWindow.h"
#include "ORVAMain.h"

#include <QtTest>

/// The main function of a test that has the whole editor in its process, with an empty home folder.
template <class Test> int runTestInEditor(int argc, char** argv)
{
    const QTemporaryDir home;
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "TMPDIR"}) {
        qputenv(variable, home.path().toLocal8Bit());
    }
    int ownCount = 1;
    bool goOn = true;
    ORVAMain* const orvane = ORVAMain::create(ownCount, argv, goOn);
    if (!orvane->commonStartup(false)) {
        return 1;
    }
    orvane->runIDE();
    Test test;
    const int failures = QTest::qWaitForWindowExposed(orvane->mainWindow()) ? QTest::qExec(&test, argc, argv) : 1;
    ORVAMain::commonCleanup();
    return failures;
}
