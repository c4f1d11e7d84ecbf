// The Tester module with its stores, its collector and its child process.

#include "DiagnosisFixture.h"
#include "kxBinaryTreeNode.h"
#include "kxErrorCollector.h"
#include "kxHost.h"
#include "kxTester.h"
#include "TestFiles.h"

#include <filesystem>
#include <list>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>

using namespace kx;

namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool isMemoryChecked = false;
#else
constexpr bool isMemoryChecked = true;
#endif

/// No child can load it.
class Resident : public BaseOp
{
    KX_CLASS(Resident, BaseOp)
public:
    Resident() : BaseOp(0, 0)
    {
        getFieldContainer().addInt("Capital");
        ++numCreated;
    }

    static inline int numCreated = 0;
};
KX_CLASS_SOURCE(Resident)

class TesterModule : public DiagnosisFixture
{
protected:
    void SetUp() override
    {
        DiagnosisFixture::SetUp();
        ASSERT_EQ(KXLoadLibrary("KXTesterSubjects"), 0);
        ASSERT_EQ(KXLoadLibrary("KXFaultyModules"), 0);
        if (!Resident::getClassTypeId()) {
            Resident::initClass();
        }
        tester.set("mSecsPerModule", "200000");
        tester.set("mSecsPerTest", "200000");
    }

    static void TearDownTestSuite() { Resident::destroyClass(); }

    void TearDown() override
    {
        KXHostSetBreakCheckCB(nullptr, nullptr);
        EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "a child is left";
    }

    /// In this order, for the test of field touches alone.
    void collect(const std::vector<const char*>& types)
    {
        std::list<Module> modules;
        for (const char* type : types) {
            auto* const name = static_cast<Field*>(modules.emplace_back(type).field("instanceName"));
            name->linkTo(*static_cast<Field*>(tester.field("moduleConnection")));
        }
        tester.touch("getConnectedModules");
        tester.touch("disableAllTests");
        tester.set("testFieldTouches", "TRUE");
    }

    void run(const std::vector<const char*>& types)
    {
        collect(types);
        tester.touch("startTesting");
    }

    testing::AssertionResult shows(const char* view, const std::string& part) const
    {
        return testing::AssertionResult(tester.has(view, part)) << tester.value(view);
    }

    Module tester{"Tester"};
};

TEST(TestInfos, MessagesMakeAReportAndATree)
{
    TestInfos infos;
    infos.add(TestInfos::InplaceChanged, "here", TestInfos::Incompatibility, "%2", "unused");
    infos.add(TestInfos::FreeText, "", TestInfos::Info, "plain");
    infos.add(TestInfos::Messages(75), "", TestInfos::Information);
    infos.add(TestInfos::FieldTouchFailed, "", TestInfos::TestError, "M", "f");
    EXPECT_EQ(
        infos.getResult(),
        "******** INCOMPATIBILITY: ********\nhere\nInPlace paging of the module has\nchanged (at output %2).\n"
        "\nImportance:\nYour code is incompatible now. Other\nmodules, macros or applications could\n"
        "fail if they are not adapted.\n\n"
        "plain\n"
        "******** UNKNOWN MESSAGE TYPE: ********\n\nImportance:\n\n"
        "******** ERROR: ********\nModule 'M': Failure when calling\nnotifyAttachments() of field with name 'f'\n"
        "\nImportance:\nThis is an error which could have fatal\nconsequences. It must be fixed.\n\n");

    BinaryTreeNode tree(TreeNode::WRITE_MODE);
    infos.addToTree(tree);
    char* written = nullptr;
    tree.writeToReadableString(written);
    const std::string text = written;
    tree.deleteString(written);
    EXPECT_LT(text.find("Error"), text.find("Incompatibility"));
    EXPECT_LT(text.find("here"), text.find("plain"));
    EXPECT_NE(text.find("plain"), std::string::npos);

    std::string errors = "so far";
    EXPECT_FALSE(BaseTester::save("/no/such/folder/tree", tree, errors));
    EXPECT_EQ(errors.rfind("so far\nError: Could not save file due to error ", 0), 0u);

    infos.append(infos);
    EXPECT_EQ(infos.getNumberOfMessages(TestInfos::Message), 8u);
    EXPECT_EQ(infos.getNumberOfMessages(TestInfos::TestError), 2u);
}

TEST_F(TesterModule, NoMessageEndsTheProgramWhileItIsCollected)
{
    KXErrorOutput.setTerminationType(KX_FATAL, KX_ABORT);
    {
        ErrorCollector errors;
        errors.setCurrentDescription("Meanwhile");
        std::make_unique<ErrorCollector>(errors).reset();
        for (const KXMessageType type : {KX_FATAL, KX_WARNING, KX_WARNING, KX_OTHER}) {
            KXErrorOutput.printAndNotify(type, "KX", "", "", "Oh", "", "", 1);
        }
        EXPECT_EQ(errors.getNumFatals(), 1u);
        EXPECT_EQ(errors.getNumWarnings(), 2u);
        EXPECT_EQ(errors.getTotalNumMess(), 4u);
        EXPECT_EQ(errors.getMessageStr().rfind("Meanwhile\n", 0), 0u);
    }
    EXPECT_EQ(KXErrorOutput.getTerminationType(KX_FATAL), KX_ABORT);
    EXPECT_EQ(KXErrorOutput.getNumOutputCBs(), 0u);
}

TEST_F(TesterModule, EachCollectionReplacesTheLast)
{
    auto gaps = std::make_unique<std::array<Engine, 4>>();
    const Module tidy("Tidy", {{"instanceName", "mine"}});
    gaps.reset();
    KXFieldConnectFrom(tester.field("moduleConnection"), tidy.field("instanceName"));
    {
        const ErrorCollector errors;
        tester.touch("getRuntimeModules");
        EXPECT_NE(errors.getMessageStr().find("'TestFailure'"), std::string::npos);
    }
    EXPECT_TRUE(shows("moduleView", "Dying"));
    EXPECT_FALSE(shows("moduleView", "LoggerBase"));
    tester.touch("getInstantiatedModules");
    EXPECT_TRUE(tester.value("moduleView") == "Tester\nTidy" || tester.value("moduleView") == "Tidy\nTester");
    tester.touch("getConnectedModules");
    EXPECT_EQ(tester.value("moduleView"), "Tidy");
    EXPECT_EQ(Runtime::fromName("Tidy")->getInstanceCounter(), 2);
    EXPECT_EQ(Runtime::fromName("Dying")->getInstanceCounter(), 0);
}

TEST_F(TesterModule, ButtonsSwitchGroupsOfTests)
{
    const auto switches = [this] {
        const FieldContainer& fields = static_cast<BaseOp*>(tester.get())->getFieldContainer();
        std::string text;
        for (unsigned i = fields.getSize() - 14; i < fields.getSize(); ++i) {
            text += fields.getField(i)->getStringValue()[0];
        }
        return text;
    };
    for (const auto& [button, expected] :
         {std::pair{"enableStabilityTests", "FFFFFTTTTTTTTT"},
          {"enableStandardComplianceTests", "TTTTTFFFFFFFFF"},
          {"enableAllTests", "TTTTTTTTTTTTTT"}}) {
        tester.touch("disableAllTests");
        tester.touch(button);
        EXPECT_EQ(switches(), expected);
    }
}

TEST_F(TesterModule, TheReportTellsWhatBecameOfEachModule)
{
    tester.set("doNotTest", "Tid\nLeaking");
    testing::internal::CaptureStdout();
    run({"Complaining", "Dying", "Leaking", "Tidy"});
    tester.touch("startTesting");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(
        tester.value("reportView"),
        std::string("4 Modules in list to be tested.\n3 modules tested.\n2 module tests fully completed.\n"
                    "1 module tests not completed due to a fatal error.\n"
                    "1 Modules explicitly excluded from testing (see also 'Messages').\nLeaking\n\n"
                    "4 messages from testing the following modules (see also 'Messages').\nComplaining, Dying\n\n"
                    "1 modules tested without messages:\nTidy\n\n") +
            (isMemoryChecked ? ""
                             : "Memory was not checked for leaks and overwrites in:\nComplaining, Dying, Tidy\n\n") +
            "\n********* DETAILS **********\n\n"
            ">>>>>> 'Complaining' tested: Complete (2 messages, see 'Messages').\n"
            ">>>>>> 'Dying' tested: Incomplete test due to a fatal error (2 messages, see 'Messages').\n"
            ">>>>>> 'Leaking' not tested since it's in the list of excluded modules.\n");
    // Also the one just before the crash, and although the last module had none.
    EXPECT_EQ(tester.value("testErrorInfos"), "3");
    EXPECT_EQ(tester.value("fatalInfos"), "1");
    EXPECT_TRUE(shows("infoView", "KX MESSAGES **********\n\n\nWhile performing fieldTouchTests:\n"));
    EXPECT_EQ(tester.value("testedPercentage"), "1");

    tester.touch("resetTests");
    EXPECT_EQ(tester.value("testErrorInfos") + tester.value("infoView") + tester.value("reportView"), "0");
}

TEST_F(TesterModule, EveryWayToAllocateIsCountedAndGuarded)
{
    if (!isMemoryChecked) {
        GTEST_SKIP();
    }
    run({"Leaking"});
    EXPECT_TRUE(shows("infoView", "#Leaked Bytes         =254\n"));
    EXPECT_EQ(tester.value("testWarningInfos"), "1");

    tester.set("tryMemoryLeakDetection", "FALSE");
    run({"Leaking", "Overwriting"});
    EXPECT_TRUE(shows("infoView", "'Overwriting: >= 2 illegal write accesses into 'no mans land' after"));
    EXPECT_EQ(tester.value("testWarningInfos") + tester.value("fatalInfos"), "01");
}

TEST_F(TesterModule, TheProgramOutlivesWhatEndsTheChild)
{
    Module source("TestInput");
    float voxel = 0;
    void* tile = &voxel;
    BaseOp::getTile(static_cast<BaseOp*>(source.get()), 0, SubImgBox(ImageVector(0), ImageVector(0)), 6, &tile);
    Host& host = Host::getDefaultHost();
    const auto state = [&host] {
        return std::tuple(
            host.getCache().getCurrentCacheSizeKB(), host.getMaxNumThreads(),
            KXErrorOutput.getTerminationType(KX_ERROR));
    };
    KXErrorOutput.setTerminationType(KX_ERROR, KX_ABORT);
    const auto before = state();
    ASSERT_GT(std::get<0>(before), 0);

    tester.set("doNotTest", "");
    run({"FaultyNullAccess", "ErrorTest"});
    EXPECT_TRUE(shows("infoView", "*** Module 'FaultyNullAccess' crashed: "));
    if (isMemoryChecked) {
        EXPECT_TRUE(shows("infoView", "signal 11 (Segmentation fault).\nWhile performing fieldTouchTests:"));
    }
    EXPECT_TRUE(shows("infoView", "*** Module 'ErrorTest' crashed: "));
    EXPECT_EQ(state(), before);
}

TEST_F(TesterModule, WhatAModuleSavesReachesNoFolderOfTheUser)
{
    collect({"Saving"});
    const std::filesystem::path formerFolder = std::filesystem::current_path();
    const std::string folder = scratchFile("user");
    std::filesystem::create_directory(folder);
    std::filesystem::current_path(folder);
    setenv("HOME", folder.c_str(), 1);
    setenv("TMPDIR", folder.c_str(), 1);
    tester.touch("startTesting");
    EXPECT_TRUE(shows("reportView", "without messages:\nSaving"));
    EXPECT_TRUE(std::filesystem::is_empty(folder));

    std::filesystem::current_path(formerFolder);
    std::filesystem::remove_all(folder);
    tester.touch("startTesting");
    EXPECT_TRUE(shows("infoView", "'Saving' was not tested: no temporary folder"));
    unsetenv("TMPDIR");
}

TEST_F(TesterModule, WhatAModuleDoesToItsProcessStaysInTheChild)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    run({"Signalling", "Closing", "Forking"});
    EXPECT_TRUE(shows("infoView", "'Signalling' crashed: signal 15"));
    EXPECT_TRUE(shows("infoView", "'Closing' crashed: exit code 1"));
    EXPECT_TRUE(shows("reportView", "without messages:\nForking"));
    int killed = 0;
    for (int status = 0; wait(&status) > 0;) {
        killed += WIFSIGNALED(status);
    }
    EXPECT_GE(killed, 2) << "one for each touch";
}

TEST_F(TesterModule, AFloodOfMessagesIsCountedButNotKept)
{
    run({"Flooding"});
    EXPECT_EQ(tester.value("testErrorInfos"), "20000");
    EXPECT_TRUE(shows("infoView", "10000 times, at first:\n\nWhile performing fieldTouchTests:\n"));
    const std::string messages = tester.value("infoView");
    EXPECT_LT(messages.size(), 600000u);
    EXPECT_EQ(messages.find("Desperate"), messages.rfind("Desperate"));
    EXPECT_TRUE(tester.has("infoView", " times, at first:\nAnother message. There are too many"));
}

TEST_F(TesterModule, ADestructorThatEndedTheChildIsNotCalledHere)
{
    {
        const Module users("Undeletable");
        collect({"Undeletable"});
        setenv("DELETING_ABORTS", "1", 1);
        tester.set("testNewDelete", "TRUE");
        tester.touch("startTesting");
        EXPECT_TRUE(shows("infoView", "crashed: signal 6 (Aborted).\nWhile performing newDeleteTests:"));
    }
    tester.touch("getInstantiatedModules");
    EXPECT_EQ(tester.value("moduleView"), "Tester");
    unsetenv("DELETING_ABORTS");
}

TEST_F(TesterModule, AnEndlessLoopIsKilled)
{
    tester.set("mSecsPerModule", "2000");
    tester.set("mSecsPerTest", "1000");
    run({"FaultyEndlessLoop", "Tidy"});
    EXPECT_TRUE(shows("infoView", "'FaultyEndlessLoop' crashed: it was still running after 14 s"));
    EXPECT_TRUE(shows("reportView", "without messages:\nTidy"));
}

TEST_F(TesterModule, NoChildOutlivesItsParent)
{
    collect({"FaultyEndlessLoop"});
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    const std::string temporary = scratchFile("");
    const pid_t parent = fork();
    if (parent == 0) {
        setenv("TMPDIR", temporary.c_str(), 1); // once killed, it can't remove its child's folder
        const KXSensor end(tester.field("status"), [this](void*) {
            if (tester.has("status", "ouch")) {
                raise(SIGKILL);
            }
        });
        tester.touch("startTesting");
        _exit(0);
    }
    for (int ended = 0; ended < 2; ++ended) {
        int status = 0;
        ASSERT_GT(wait(&status), 0);
        EXPECT_TRUE(WIFSIGNALED(status));
    }
}

TEST_F(TesterModule, StopEndsTheRunAtOnceAndNothingElseIsHeard)
{
    collect({"Complaining", "FaultyEndlessLoop", "Tidy"});
    static void* pressed;
    pressed = nullptr;
    KXHostSetBreakCheckCB(nullptr, [](void*, void** field) {
        *field = std::exchange(pressed, nullptr);
        return 0;
    });
    bool isInLoop = false;
    const KXSensor user(tester.field("status"), [&](void*) {
        isInLoop = isInLoop || tester.has("status", "Testing FaultyEndlessLoop...");
        if (isInLoop && tester.has("status", "ouch")) {
            pressed = tester.field("stopTesting");
            tester.touch("getConnectedModules");
        }
    });
    const KXSensor impatient(tester.field("testErrorInfos"), [this](void*) { tester.touch("resetTests"); });
    tester.touch("startTesting");
    EXPECT_TRUE(shows(
        "reportView", "3 Modules in list to be tested.\n2 modules tested.\n1 module tests fully completed.\n"
                      "1 module tests not completed due to a stop.\n"));
    EXPECT_TRUE(shows("reportView", "0 modules tested without messages"));
    EXPECT_TRUE(shows("reportView", "'FaultyEndlessLoop' stopped.\nWhile performing fieldTouchTests:\n"));
    EXPECT_EQ(tester.value("testErrorInfos") + tester.value("fatalInfos"), "20");
}

TEST_F(TesterModule, ATesterThatIsDeletedInItsRunTestsNoFurtherModule)
{
    auto doomed = std::make_unique<Module>("Tester");
    const Module first("Tidy"), second("Resident");
    for (const Module* subject : {&first, &second}) {
        static_cast<Field*>(subject->field("instanceName"))
            ->linkTo(*static_cast<Field*>(doomed->field("moduleConnection")));
    }
    doomed->touch("getConnectedModules");
    void* const start = doomed->field("startTesting");
    const KXSensor script(doomed->field("status"), [&doomed](void*) {
        if (doomed && doomed->has("status", "Testing Tidy...")) {
            doomed.reset();
        }
    });
    Resident::numCreated = 0;
    KXFieldTouch(start);
    EXPECT_EQ(Resident::numCreated, 0);
    EXPECT_EQ(Runtime::fromName("Tester")->getInstanceCounter(), 1);
}

TEST_F(TesterModule, NoModuleBeginsAfterTheTotalTime)
{
    tester.set("secsTotal", "0");
    const KXSensor slow(
        tester.field("status"), [](void*) { std::this_thread::sleep_for(std::chrono::milliseconds(3)); });
    run({"Dying"});
    EXPECT_TRUE(shows("reportView", ">>>>>> 'Dying': Not tested due to timeout.\n1 Modules in list"));
    EXPECT_EQ(tester.value("fatalInfos"), "0");
}

TEST_F(TesterModule, ATypeOfTheProgramItselfIsTestedInIt)
{
    collect({"Resident"});
    tester.touch("enableAllTests");
    tester.touch("startTesting");
    EXPECT_TRUE(shows("infoView", "untypical format:\nCapital."));
    EXPECT_TRUE(shows("reportView", "Memory was not checked for leaks and overwrites in:\nResident\n"));
}

} // namespace
