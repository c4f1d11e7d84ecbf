#pragma once

#include "kxGeneralTester.h"

namespace kx {

/// A Tester's settings for the general tests of one module.
struct TestOrder
{
    unsigned tests = GeneralTester::AllTests;
    unsigned imageMode = 0;
    unsigned imgSizeLimit = 0;
    unsigned mSecsPerModule = 0;
    unsigned mSecsPerTest = 0;
    bool reportsLeaks = true;

    /// In this process. Gives the tests that ran to their end.
    unsigned carryOut(
        BaseOp& module, TestInfos& infos, ErrorCollector& errors, void* user, BaseTester::ProgressCB progress) const
    {
        GeneralTester tester(infos);
        tester.setProgressCB(user, progress);
        tester.setMemoryLeakMessages(reportsLeaks);
        return tester.applyTests(module, errors, tests, imageMode, imgSizeLimit, mSecsPerModule, mSecsPerTest);
    }
};

} // namespace kx
