#include "DiagnosisFixture.h"
#include "kxField.h"

#include <filesystem>
#include <fstream>
#include <regex>
#include <thread>
#include <unistd.h>

using namespace kx;

namespace {

void report(KXMessageType type, const std::string& message, const char* handling = "")
{
    KXErrorOutput.printAndNotify(type, "KX", "Function=", "Foo::bar", message, handling, "reader", 12);
}

std::string withoutTime(const std::string& text)
{
    return std::regex_replace(text, std::regex(R"(\d\d:\d\d:\d\d:)"), "TIME");
}

class Logging : public DiagnosisFixture
{
protected:
    void TearDown() override { std::filesystem::remove(_file); }

    std::string fileText() const
    {
        std::ostringstream text;
        text << std::ifstream(_file).rdbuf();
        return text.str();
    }

    const std::string _file = testing::TempDir() + "logging" + std::to_string(getpid()) + ".log";
};

} // namespace

TEST_F(Logging, EachSwitchRemovesItsPiece)
{
    const std::pair<const char*, const char*> cases[] = {
        {"logErrors", "reader(12):KXWarning:TIME, Function=Foo::bar, Message='Bad'.Handling='On'.\n"},
        {"logLine", "File=reader:KXWarning:TIME, Function=Foo::bar, Message='Bad'.Handling='On'.\n"},
        {"logFileName", "Line=12:KXWarning:TIME, Function=Foo::bar, Message='Bad'.Handling='On'.\n"},
        {"logLibraryPrefix", "reader(12):Warning:TIME, Function=Foo::bar, Message='Bad'.Handling='On'.\n"},
        {"logMessageType", "reader(12):KXTIME, Function=Foo::bar, Message='Bad'.Handling='On'.\n"},
        {"logTime", "reader(12):KXWarning:Function=Foo::bar, Message='Bad'.Handling='On'.\n"},
        {"logFunc", "reader(12):KXWarning:TIME, Message='Bad'.Handling='On'.\n"},
        {"logReason", "reader(12):KXWarning:TIME, Function=Foo::bar, Handling='On'.\n"},
        {"logHandling", "reader(12):KXWarning:TIME, Function=Foo::bar, Message='Bad'.\n"},
        {"logWarnings", ""},
    };
    for (const auto& [off, expected] : cases) {
        const Module console("Console", {{off, "0"}});
        const Module log("KXLogFile", {{off, "0"}, {"trueLogFile", _file}, {"enableLog", "1"}});
        log.touch("clear");
        report(KX_WARNING, "Bad", "On");
        EXPECT_EQ(withoutTime(console.value("consoleString")), expected) << off;
        EXPECT_EQ(withoutTime(fileText()), expected) << off;
    }
}

TEST_F(Logging, StreamsFormBlocksThatAnyOtherMessageEnds)
{
    const Module console("Console", {{"logWarnings", "0"}});
    report(KX_COUT, "a");
    report(KX_COUT, "b");
    report(KX_WARNING, "filtered");
    report(KX_COUT, "c\n");
    report(KX_CERR, "d");
    EXPECT_EQ(
        console.value("consoleString"),
        "****KX Output to cout:\nab\n****KX Output to cout:\nc\n****KX Output to cerr:\nd");
}

TEST_F(Logging, ConsoleKeepsTheEndAndIsAlwaysHeard)
{
    const Module console("Console", {{"maxConsoleSize", "1"}});
    int heard = 0;
    const KXSensor sensor(console.field("consoleString"), [&](void*) {
        ++heard;
        report(KX_WARNING, "from a sensor");
    });
    Field::disableNotifications();
    report(KX_COUT, std::string(2000, 'x') + "end");
    EXPECT_FALSE(Field::isEnabledNotifications());
    Field::enableNotifications();
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(console.value("consoleString"), "..." + std::string(1022, 'x') + "end");
    console.touch("clear");
    EXPECT_EQ(console.value("consoleString"), "");
}

TEST_F(Logging, StatusTellsOfTheFile)
{
    const Module log("KXLogFile");
    log.touch("clear");
    EXPECT_EQ(log.value("logStatus"), "Invalid file name");
    log.set("trueLogFile", _file);
    report(KX_ERROR, "unwanted");
    EXPECT_EQ(fileText(), "");
    log.set("enableLog", "1");
    report(KX_ERROR, "wanted");
    EXPECT_EQ(log.value("logStatus"), "Message appended to log file.");
    log.set("trueLogFile", _file + "/in no folder");
    report(KX_ERROR, "lost");
    EXPECT_EQ(log.value("logStatus"), "Error on log file writing.");
    log.touch("clear");
    EXPECT_EQ(log.value("logStatus"), "Error on log file clearing.");
}

TEST_F(Logging, ThreadsLoseNoLineAndSetNoField)
{
    const Module console("Console");
    const Module log("KXLogFile", {{"trueLogFile", _file}, {"enableLog", "1"}, {"logTime", "0"}});
    const auto checkThread = [own = std::this_thread::get_id()](void*) { EXPECT_EQ(std::this_thread::get_id(), own); };
    const KXSensor textSensor(console.field("consoleString"), checkThread);
    const KXSensor statusSensor(log.field("logStatus"), checkThread);
    const int numMessages = 10000;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 4; ++thread) {
        threads.emplace_back([thread] {
            for (int i = 0; i < numMessages; ++i) {
                report(KX_WARNING, std::to_string(thread) + " " + std::to_string(i));
            }
        });
    }
    for (int i = 0; i < 1000; ++i) {
        console.set("logLine", std::to_string(i % 2));
        log.set("trueLogFile", _file);
        const Module passing(i % 2 ? "Console" : "KXLogFile");
    }
    for (std::thread& thread : threads) {
        thread.join();
    }
    log.touch("logFile");
    EXPECT_TRUE(console.has("consoleString", " 9999'.\n"));
    EXPECT_EQ(log.value("logStatus"), "Message appended to log file.");

    const std::string start = "reader(12):KXWarning:Function=Foo::bar, Message='";
    std::vector<int> next(4);
    std::ifstream file(_file);
    for (std::string line; std::getline(file, line);) {
        const size_t thread = size_t(line.at(start.size()) - '0');
        ASSERT_EQ(line, start + std::to_string(thread) + " " + std::to_string(next.at(thread)++) + "'.");
    }
    EXPECT_EQ(next, std::vector<int>(4, numMessages));
}

TEST_F(Logging, ASensorMayWaitForThreadsThatReport)
{
    const Module console("Console");
    const Module log("KXLogFile", {{"trueLogFile", _file}, {"enableLog", "1"}});
    const auto waitForThread = [](void*) { std::thread([] { report(KX_WARNING, "helper"); }).join(); };
    const KXSensor textSensor(console.field("consoleString"), waitForThread);
    const KXSensor statusSensor(log.field("logStatus"), waitForThread);
    report(KX_WARNING, "own");
    EXPECT_TRUE(console.has("consoleString", "own"));
    EXPECT_EQ(log.value("logStatus"), "Message appended to log file.");
    const std::string text = fileText();
    EXPECT_LT(text.find("own"), text.find("helper"));
    EXPECT_NE(text.find("helper"), std::string::npos);
}

TEST_F(Logging, TracerShowsAChangeInItsOrder)
{
    const Module tracer("FieldTracer", {{"isTracingActive", "1"}});
    EXPECT_EQ(tracer.value("isTracingActive"), "FALSE");
    const Module c("TestFormula", {{"instanceName", "c"}}), a("TestFormula", {{"instanceName", "a"}});
    const Module b("TestFormula", {{"instanceName", "b"}});
    KXFieldConnectFrom(b.field("offset"), a.field("offset"));
    KXFieldConnectFrom(c.field("offset"), b.field("offset"));
    tracer.touch("startStopTracing");
    a.set("offset", "7");
    tracer.touch("startStopTracing");

    const std::string list = tracer.value("notificationList");
    const std::regex record(R"(:BaseOp Name:TestFormula \((.)\):\w+\n:Field Name:offset:\w+\n:Field Value:7:\n)"
                            R"(:Type Name:DoubleField:\n:Value Valid:Yes:\n:::\n)");
    std::string order;
    for (std::sregex_iterator at(list.begin(), list.end(), record), end; at != end; ++at) {
        order += at->str(1);
    }
    EXPECT_EQ(order, "abc") << list;
    EXPECT_TRUE(tracer.has("notificationList", ":Type Name:NotifyField:\n:Value Valid:No :"));
}
