#pragma once

#include "ActiveWindow.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAMain.h"

#include <QtTest>

/// Starts the whole program in this process, with an empty home folder. Returns what the work returns.
template <class Work> int runInEditor(char** argv, Work work)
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
    const int failures = work();
    ORVAMain::commonCleanup();
    return failures;
}

/// The main function of a test that needs the editor's window.
template <class Test> int runTestInEditor(int argc, char** argv)
{
    return runInEditor(argv, [&] {
        Test test;
        return becomesActive(ORVAMain::self()->mainWindow()) ? QTest::qExec(&test, argc, argv) : 1;
    });
}
