#include "kxMemory.h"
#include "kxNotify.h"
#include "kxReports.h"
#include "kxRuntimeType.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <csignal>
#include <gtest/gtest.h>
#include <iostream>
#include <regex>
#include <sstream>
#include <thread>

using kx::KXErrorOutput;
using kx::KXNotify;
using testing::ExitedWithCode;

static void report(KXMessageType type, const char* message, int errorCode = KX_NO_ERROR_MESSAGE)
{
    KXPrintAndNotify(type, "KX", "Function=", "Foo::bar", message, "", "x.src", 12, errorCode);
}

static void waitFor(std::vector<std::thread>& threads)
{
    for (std::thread& thread : threads) {
        thread.join();
    }
}

TEST(Messages, lineIsComposedFromTheParts)
{
    Reports reports;
    KXErrorOutput.setTraceDumpMessageBits(0);
    const char* longName = "0123456789abcdefghijklmnopqrstuvwxyz_file.cpp";
    struct
    {
        int type;
        const char* functionName;
        const char* message;
        const char* handling;
        const char* fileName;
        int line;
        const char* expected; // TIME stands for the time of day
    } cases[] = {
        {KX_WARNING, "Foo::bar", "value clamped", "", "x.src", 12,
         "x.src(12):KX:Warning:TIMEFunction=Foo::bar, Message='value clamped'."},
        {KX_ERROR, "", "", "Continuing.", longName, 7,
         "...fghijklmnopqrstuvwxyz_file.cpp(7):KX:Error:TIMEHandling='Continuing.'."},
        {KX_INFORMATION, nullptr, "a", nullptr, nullptr, -1, "KX:Information:TIMEMessage='a'."},
        {KX_FATAL, "", "a", "b", "", 0, "Line=0:KX:Fatal Error:TIMEMessage='a'.Handling='b'."},
        {KX_OTHER, "", "a", "", "x.src", -1, "File=x.src:KX:TIMEMessage='a'."},
        {KX_WARNING | KX_COUT, "", "a", "", "", -1, "KX:Warning:Cout:TIMEMessage='a'."},
    };
    for (const auto& c : cases) {
        KXPrintAndNotify(c.type, "KX", "Function=", c.functionName, c.message, c.handling, c.fileName, c.line, 0);
        ASSERT_FALSE(reports.texts.empty());
        EXPECT_EQ(std::regex_replace(reports.texts.front(), std::regex("\\d\\d:\\d\\d:\\d\\d:"), "TIME"), c.expected);
        reports.takeMessages();
    }
}

TEST(Messages, filterAndFullDebuggingDecideWhatIsShown)
{
    Reports reports;
    report(KX_DEBUG, "hidden");
    KXSetMessageFilter(KX_ERROR);
    report(KX_WARNING, "hidden too");
    report(KX_ERROR, "error");
    EXPECT_EQ(KXEnableFullDebugging(2), KX_BAD_PARAMETER);
    EXPECT_EQ(KXEnableFullDebugging(1), 0);
    report(KX_DEBUG, "debug");
    EXPECT_EQ(reports.takeMessages(), (std::vector<std::string>{"error", "debug"}));
}

TEST(Messages, debugNamesSwitchDebugPrints)
{
    Reports reports;
    KXSetMessageFilter(KX_DEBUG);
    setenv("KX_TEST_BY_ENVIRONMENT", "1", 1);
    KXDebugAddEnvName("kx_Test_By_Name");
    KXDebugAddEnvName("KX_TEST_BY_NAME");
    EXPECT_EQ(KXDebugGetNumEnvNames(), 1u);
    EXPECT_STREQ(KXDebugGetEnvName(0), "KX_TEST_BY_NAME");
    for (const char* name : {"kx_test_by_name", "kx_test_by_environment", "kx_test_unknown"}) {
        KXHandleDebugPrint(name, "KX", name, "x.src", 1);
    }
    EXPECT_EQ(reports.takeMessages(), (std::vector<std::string>{"kx_test_by_name", "kx_test_by_environment"}));
}

TEST(Messages, errorCodesAreDescribedInTheMessage)
{
    Reports reports;
    KXErrorOutput.printAndNotify(KX_ERROR, "KX", "Function=", "f", KX_BAD_PARAMETER, "Continuing.", "x.src", 1);
    ASSERT_EQ(reports.infos.size(), 1u);
    EXPECT_EQ(reports.infos[0].message, "KX Error 19:BadParameter");
    EXPECT_EQ(reports.infos[0].errorCode, KX_NO_ERROR_MESSAGE);

    EXPECT_STREQ(KXGetErrorCodeDescription(KX_OBJECT_STILL_REFERENCED), "ObjectStillReferenced");
    EXPECT_STREQ(KXGetErrorCodeDescription(KXGetNumErrorCodes()), "InvalidErrorCode");
    EXPECT_EQ(KXAddNewErrorCodeDescription("Ok"), -1);
    EXPECT_EQ(KXAddNewErrorCodeDescription("SensorMissing"), 70);
    EXPECT_EQ(KXFindErrorCodeDescription("SensorMissing"), 70);
    while (KXAddNewErrorCodeDescription(std::to_string(KXGetNumErrorCodes()).c_str()) >= 0) {
    }
    EXPECT_EQ(KXGetNumErrorCodes(), 1023);
    KXUtilsDestroy();
    EXPECT_EQ(KXGetNumErrorCodes(), 70);
    EXPECT_EQ(KXInitializeUtils(), 1);
}

TEST(Messages, callbacksRunInOrderAndTheFlatOneComesBackAfterReset)
{
    static std::string calls;
    const KXErrorOutputCB note = [](void* name, const char*, const kx::ErrorOutputInfos&) {
        calls += static_cast<const char*>(name);
    };
    const KXMessageCB noteFlat = [](void* name, int, KXMessageType type, const char*, int line, const char** parts) {
        calls += static_cast<const char*>(name) + std::string(parts[3]) + std::to_string(type) + std::to_string(line);
        EXPECT_TRUE(std::regex_match(parts[6], std::regex("\\d{4}-\\d\\d-\\d\\d \\d\\d:\\d\\d:\\d\\d")));
    };
    char first[] = "1", second[] = "2", flat[] = "flat";
    KXErrorOutput.reset();
    KXErrorOutput.sendMessagesToCout(false);
    KXErrorOutput.addErrorOutputCB(first, note);
    KXSetMessageCB(flat, noteFlat);
    KXErrorOutput.addErrorOutputCB(second, note);
    report(KX_WARNING, "!");
    EXPECT_EQ(calls, "1flat!1122");

    KXErrorOutput.reset();
    KXErrorOutput.sendMessagesToCout(false);
    calls.clear();
    KXSetMessageCB(flat, noteFlat);
    report(KX_ERROR, "?");
    EXPECT_EQ(calls, "flat?212");

    KXSetMessageCB(nullptr, nullptr);
    report(KX_ERROR, "?");
    EXPECT_EQ(calls, "flat?212");
    KXErrorOutput.reset();
}

TEST(Messages, consoleIsReachedWhileStandardOutputIsRedirected)
{
    KXErrorOutput.reset();
    std::ostringstream redirected;
    std::streambuf* original = std::cout.rdbuf(redirected.rdbuf());
    testing::internal::CaptureStdout();
    report(KX_COUT, "plain text");
    report(KX_WARNING, "line");
    const std::string console = testing::internal::GetCapturedStdout();
    std::cout.rdbuf(original);
    EXPECT_EQ(redirected.str(), "");
    EXPECT_TRUE(std::regex_match(console, std::regex("plain textx\\.src.*Message='line'\\.\n"))) << console;
}

TEST(Messages, callbackThatThrowsReachesTheReporterOnce)
{
    static int numCalls;
    numCalls = 0;
    KXErrorOutput.reset();
    KXErrorOutput.sendMessagesToCout(false);
    KXErrorOutput.addErrorOutputCB(nullptr, [](void*, const char*, const kx::ErrorOutputInfos&) {
        ++numCalls;
        throw KX_BAD_STATE;
    });
    EXPECT_THROW(report(KX_ERROR, "a"), int);
    EXPECT_EQ(numCalls, 2); // the report and the one about its exception
    KXErrorOutput.reset();
    // The lock is free again.
    std::thread([] { report(KX_DEBUG, "a"); }).join();
}

TEST(Messages, objectIsDumpedIntoTheHandling)
{
    Reports reports;
    KXErrorOutput.setDumpCB([](const void* object, const kx::RuntimeType*) {
        // Describing a module may compute its image, on threads that report.
        std::thread([] { report(KX_DEBUG, "held back"); }).join();
        return kx::Memory::duplicateString(static_cast<const char*>(object), KX_MEMORY_RETURN_NULL);
    });
    const kx::RuntimeType type;
    KXErrorOutput.printAndNotify(KX_ERROR, "KX", "", "", "m", "Continuing.", "", -1, "contents", &type);
    ASSERT_EQ(reports.infos.size(), 1u);
    EXPECT_EQ(
        reports.infos[0].handling,
        "Continuing.\nThe following structure has been dumped for error diagnosis:\ncontents.");
}

TEST(Messages, terminationModeEndsTheProcess)
{
    KXErrorOutput.reset();
    struct
    {
        KXMessageType type;
        KXTerminator terminator;
        int errorCode;
        int expected;
    } cases[] = {
        {KX_FATAL, KX_EXIT_WITH_ERROR_CODE, 19, 19},
        {KX_FATAL, KX_EXIT_WITH_ERROR_CODE, 512, 1}, // 512 would look like success
        {KX_ERROR, KX_EXIT_WITH_ERROR_CODE, 0, 1},
        {KX_WARNING, KX_EXIT_WITH_ERROR_CODE, 0, 0},
        {KX_ERROR, KX_EXIT_WITH_ZERO, 19, 0},
    };
    for (const auto& c : cases) {
        const auto end = [&] {
            KXSetTerminationType(c.type, c.terminator);
            KXSetMessageFilter(0); // also when nothing is shown
            report(c.type, "end", c.errorCode);
        };
        EXPECT_EXIT(end(), ExitedWithCode(c.expected), "");
    }
    const auto abortOnError = [] {
        KXSetTerminationType(KX_ERROR, KX_ABORT);
        report(KX_WARNING, "goes on");
        report(KX_ERROR, "end");
    };
    EXPECT_EXIT(abortOnError(), testing::KilledBySignal(SIGABRT), "");
}

TEST(Messages, everyTypeHasItsOwnFilterTraceAndTermination)
{
    for (unsigned bit = KX_WARNING; bit <= KX_OTHER; bit *= 2) {
        SCOPED_TRACE(bit);
        const auto type = KXMessageType(bit);
        const auto reportAll = [](unsigned types) {
            for (unsigned each = KX_WARNING; each <= KX_OTHER; each *= 2) {
                if (types & each) {
                    report(KXMessageType(each), "m", int(each));
                }
            }
        };
        Reports reports;
        KXSetMessageFilter(type);
        reportAll(255);
        ASSERT_EQ(reports.infos.size(), 1u);
        EXPECT_EQ(reports.infos[0].messageType, type);

        reports.takeMessages();
        KXSetMessageFilter(255);
        KXSetTraceDumpMessageBits(type);
        reportAll(255);
        ASSERT_EQ(reports.infos.size(), 8u);
        for (const kx::ErrorOutputInfos& infos : reports.infos) {
            EXPECT_EQ(infos.handling.find("Call stack") != std::string::npos, infos.messageType == type);
        }

        KXSetTerminationType(type, KX_EXIT_WITH_ERROR_CODE);
        EXPECT_EXIT((reportAll(~bit), reportAll(bit)), ExitedWithCode(int(bit)), "");
    }
}

TEST(Messages, exitWhileOtherThreadsReport)
{
    KXErrorOutput.reset();
    const auto end = [] {
        KXErrorOutput.sendMessagesToCout(false);
        KXErrorOutput.addErrorOutputCB(nullptr, [](void*, const char*, const kx::ErrorOutputInfos&) {});
        KXSetTerminationType(KX_FATAL, KX_EXIT_WITH_ERROR_CODE);
        std::vector<std::thread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([i] {
                for (int k = 0;; ++k) {
                    report(k < 100 * i ? KX_WARNING : KX_FATAL, "end", 19);
                }
            });
        }
        waitFor(threads);
    };
    EXPECT_EXIT(end(), ExitedWithCode(19), "");
}

TEST(Messages, invalidTypesAndModesAreReportedAndIgnored)
{
    Reports reports;
    EXPECT_EQ(KXGetTerminationType(KXMessageType(3)), KX_CONTINUE);
    KXSetTerminationType(KXMessageType(3), KX_ABORT);
    KXSetTerminationType(KX_FATAL, KXTerminator(7));
    EXPECT_EQ(KXGetTerminationType(KX_FATAL), KX_CONTINUE);
    EXPECT_EQ(reports.takeMessages(), std::vector<std::string>(3, "KX Error 19:BadParameter"));
}

TEST(Messages, threadsReportAtOnce)
{
    static std::vector<int> lines;
    lines.clear();
    KXErrorOutput.reset();
    KXErrorOutput.sendMessagesToCout(false);
    KXErrorOutput.addErrorOutputCB(nullptr, [](void*, const char*, const kx::ErrorOutputInfos& infos) {
        lines.push_back(infos.lineNumber);
        if (infos.lineNumber == 0) {
            KXPrintAndNotify(KX_WARNING, "KX", "", "", "nested", "", "", 1000, 0);
        }
    });
    const int numThreads = 8, numReports = 200;
    std::vector<std::thread> threads;
    for (int i = 0; i < numThreads; ++i) {
        threads.emplace_back([] {
            KX_TRACE("threadsReportAtOnce( )");
            for (int line = 0; line < numReports; ++line) {
                KXPrintAndNotify(line % 2 ? KX_FATAL : KX_WARNING, "KX", "", "", "message", "", "", line, 0);
            }
        });
    }
    // Meanwhile the print bridge turns settings off and on again.
    for (int i = 0; i < numReports; ++i) {
        KXSetNotifyEnabled(0);
        KXEnableFullDebugging(i % 2);
        KXSetNotifyEnabled(1);
    }
    waitFor(threads);
    EXPECT_EQ(lines.size(), size_t(numThreads * (numReports + 1)));
    // Threads that record at once lose some of each other's steps, and leave the stack anywhere, with entries below.
    auto& steps = kx::KXGlobalTraceBuffer;
    for (size_t i = steps.Size + steps.getTraceStackIndex(); i > 0; --i) {
        steps.pop();
    }
    KXErrorOutput.reset();
}

TEST(Trace, dumpListsActiveAndRecentFunctions)
{
    Reports reports;
    KXErrorOutput.setMaxNumTraceStackDumps(3);
    KXErrorOutput.setMaxNumTraceListDumps(4);
    const auto fail = [] { KXPrintAndNotify(KX_FATAL, "", "", "", "", "", "", -1, 0); };
    {
        const kx::TraceScope a(kx::KXGlobalTraceBuffer, "a");
        {
            const kx::TraceScope b(kx::KXGlobalTraceBuffer, "b");
        }
        const kx::TraceScope c(kx::KXGlobalTraceBuffer, "c");
        fail();
    }
    ASSERT_EQ(reports.infos.size(), 1u);
    const std::string expected = "\nCall stack of functions which specified trace infos (limited to 3 lines):\n"
                                 "    0 c\n    1 a\n"
                                 "\nMost recently called functions which specified trace infos (limited to 4 lines):\n"
                                 "    0 c\n    1 b\n    2 a\n";
    EXPECT_EQ(reports.infos[0].handling.substr(0, expected.size()), expected);

    KXErrorOutput.setMaxNumTraceStackDumps(0);
    KXErrorOutput.setMaxNumTraceListDumps(0);
    fail();
    EXPECT_EQ(reports.infos[1].handling, "");
}

TEST(Trace, indicesWrapInsideTheTables)
{
    const auto buffer = std::make_unique<kx::TraceBuffer<uint16_t>>();
    for (int i = 0; i < 70000; ++i) {
        buffer->push("a");
    }
    EXPECT_EQ(buffer->getTraceListIndex(), 70000 - 65536);
    const auto empty = std::make_unique<kx::TraceBuffer<uint16_t>>();
    empty->pop();
    empty->push("b");
    EXPECT_STREQ(empty->getTraceStack()[65535], "b");
}

TEST(Notification, changesAreAnnouncedUnlessDisabled)
{
    static std::vector<unsigned> codes;
    codes.clear();
    KXErrorOutput.reset();
    const KXNotifyCB note = [](unsigned code, void*, void*, void*) { codes.push_back(code); };
    KXNotify.addNotifyCB(nullptr, note);
    KXNotify.addNotifyCB(nullptr, note);
    KXSetMessageFilter(KXGetMessageFilter());
    KXSetMessageFilter(KX_ERROR);
    KXSetTerminationType(KX_ERROR, KX_EXIT_WITH_ZERO);
    KXErrorOutput.addErrorOutputCB(nullptr, nullptr);
    EXPECT_EQ(codes, (std::vector<unsigned>{0x10008, 0x10008, 0x10004, 0x10004, 0x10001, 0x10001}));

    codes.clear();
    EXPECT_EQ(KXSetNotifyEnabled(0), 1);
    KXSetMessageFilter(KX_WARNING);
    EXPECT_EQ(KXSetNotifyEnabled(5), 0);
    KXNotify.removeNotifyCB(nullptr, note);
    KXSetMessageFilter(KX_ERROR);
    EXPECT_TRUE(codes.empty());

    // What a callback throws does not leave the flat interface.
    Reports reports;
    KXNotify.addNotifyCB(nullptr, [](unsigned, void*, void*, void*) { throw KX_BAD_STATE; });
    EXPECT_NO_THROW(KXSetMessageFilter(KX_FATAL));
    EXPECT_NO_THROW(KXSetCheckBitMask(0));
    KXNotify.reset();
    EXPECT_EQ(reports.infos.size(), 4u);
    KXErrorOutput.reset();
}
