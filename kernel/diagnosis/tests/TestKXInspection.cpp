#include "DiagnosisFixture.h"
#include "kxBaseOp.h"
#include "kxHost.h"

#include <algorithm>
#include <thread>

using namespace kx;

namespace {

class Inspection : public DiagnosisFixture
{
protected:
    void SetUp() override
    {
        DiagnosisFixture::SetUp();
        KXCacheSetMaxSizeKB(3000000);
    }

    static void askForVoxels(const Module& image)
    {
        std::vector<char> voxels(512 * 512 * 8);
        void* buffer = voxels.data();
        ASSERT_EQ(KXImageGetTile3D(image.field("output0"), &buffer, 0, 0, 0, 512, 512, 1, 1), 0);
    }

    const Module::Values _large = {{"extent", "512 512 1 1 1 1"}, {"pageExtent", "32 32 1 1 1 1"}};
};

} // namespace

TEST_F(Inspection, CacheIsShownLimitedAndCleared)
{
    const Module control("Control"), view("CacheView"), image("TestFormula", _large);
    askForVoxels(image);
    const int used = KXCacheGetCurrentSizeKB();
    ASSERT_GE(used, 256);
    view.touch("updateAll");
    EXPECT_EQ(view.value("currentlyUsedCacheSizeInKB"), std::to_string(used));
    EXPECT_EQ(control.value("currUsedCacheSizeInKB"), std::to_string(used));
    EXPECT_EQ(view.value("usedCachePriority5"), "1");

    view.set("cacheSizeInKB", "100");
    EXPECT_EQ(control.value("cacheSizeInKB"), "100");
    EXPECT_LE(KXCacheGetCurrentSizeKB(), 100);
    view.touch("clearTotalCache");
    EXPECT_EQ(view.value("currentlyUsedCacheSizeInKB"), "0");
    EXPECT_EQ(control.value("currUsedCacheSizeInKB"), "0");

    control.set("cacheSizeInKB", "5000");
    control.set("memOptLevel", "4");
    EXPECT_EQ(view.value("cacheSizeInKB"), "5000");
    EXPECT_EQ(view.value("memoryOptimization"), "4");

    for (const Module* module : {&control, &view}) {
        module->set("cacheSizeInKB", "99999999999");
        EXPECT_EQ(module->value("cacheSizeInKB"), "2147483647");
        module->set("cacheSizeInKB", "-5");
        EXPECT_EQ(KXCacheGetMaxSizeKB(), 1);
    }
}

TEST_F(Inspection, LookingChangesNoSetting)
{
    const Module first("Control");
    KXErrorOutput.setFullDebuggingOn(true);
    KXErrorOutput.setMessageFilter(255);
    KXErrorOutput.setTerminationType(KX_OTHER, KX_ABORT);
    const Module second("Control"), view("CacheView");
    EXPECT_TRUE(KXErrorOutput.isFullDebuggingOn());
    EXPECT_EQ(KXErrorOutput.getMessageFilter(), 255u);
    EXPECT_EQ(KXCacheGetMaxSizeKB(), 3000000);
    EXPECT_EQ(first.value("fullDebugging"), "TRUE");
    EXPECT_EQ(first.value("onOthers"), "Abort");
    second.set("fullDebugging", "0");
    EXPECT_EQ(first.value("fullDebugging"), "FALSE");
}

TEST_F(Inspection, AllStoredSettingsTakeEffect)
{
    KXErrorOutput.addDebugEnvName("known");
    {
        const Module control(
            "Control", {{"maxNumThreads", "3"},
                        {"cacheSizeInKB", "5000"},
                        {"onDebugs", "ExitWithZero"},
                        {"traceOnWarnings", "1"},
                        {"traceListDepth", "-3"},
                        {"debugSymbols", "my name\n\nknown"}});
        EXPECT_EQ(Host::getDefaultHost().getMaxNumThreads(), 3);
        EXPECT_EQ(KXCacheGetMaxSizeKB(), 5000);
        EXPECT_EQ(KXErrorOutput.getTerminationType(KX_DEBUG), KX_EXIT_WITH_ZERO);
        EXPECT_EQ(KXErrorOutput.getTraceDumpMessageBits(), KX_FATAL | KX_WARNING);
        EXPECT_EQ(control.value("traceListDepth"), "0");
        EXPECT_EQ(control.value("debugSymbols"), "my_name");
        control.set("debugSymbols", "a b");
        EXPECT_EQ(control.value("globalDebugSymbols"), "KNOWN\nA_B\n");
    }
    EXPECT_EQ(KXErrorOutput.getDebugEnvNames(), std::vector<std::string>{"KNOWN"});
}

TEST_F(Inspection, TypesAreFollowedAndSorted)
{
    const Module view("RuntimeView");
    EXPECT_FALSE(view.has("dlls", "Late"));
    Runtime::setRecentlyLoadedDllName("Late");
    Runtime::initType(nullptr, "BaseOp", nullptr, "Latecomer", nullptr);
    EXPECT_TRUE(view.has("table", "@BaseOp@Yes@Yes@Yes@Late\n"));
    EXPECT_TRUE(view.has("table", "@LoggerBase@Yes@Yes@ No@KXDiagnosis\n"));
    EXPECT_EQ(Tools::separate(view.value("table"), "@KXDiagnosis\n").size() - 1, 19u);

    const std::pair<const char*, size_t> columns[] = {
        {"SortById", 1},         {"SortBySuperClass", 2}, {"SortByIsBase", 3}, {"SortByIsBaseOp", 4},
        {"SortByIsAbstract", 5}, {"SortByDLLName", 6},    {"SortByName", 0}};
    for (const auto& [mode, column] : columns) {
        view.set("sortMode", mode);
        const std::vector<std::string> lines = Tools::separate(view.value("table"), "\n");
        std::vector<std::string> cells;
        for (size_t i = 1; i + 1 < lines.size(); ++i) {
            cells.push_back(Tools::separate(lines[i], "@").at(column));
        }
        if (column == 5) {
            std::reverse(cells.begin(), cells.end()); // abstract types come first
        }
        EXPECT_EQ(std::to_string(cells.size()), view.value("numTypes"));
        EXPECT_TRUE(std::is_sorted(cells.begin(), cells.end())) << mode;
    }
    Runtime::destroyType("Latecomer");
    EXPECT_FALSE(view.has("table", "Latecomer"));
}

TEST_F(Inspection, AModuleIsDescribedReadably)
{
    const Module view("ModuleView"), image("TestFormula", _large);
    image.set("instanceName", "ramp");
    std::string listWhileCreated;
    {
        const KXSensor sensor(view.field("moduleList"), [&](void*) { listWhileCreated = view.value("moduleList"); });
        const Module passing("TestScale");
        EXPECT_NE(listWhileCreated.find("Unknown BaseOp"), std::string::npos);
    }
    EXPECT_TRUE(view.has("moduleList", "TestFormula (ramp)"));
    EXPECT_FALSE(view.has("moduleList", "TestScale"));
    EXPECT_TRUE(view.has("moduleState", "Please select module!"));

    int slot = 0;
    while (BaseOp::getBaseOp(slot) != image.get()) {
        ++slot;
    }
    view.set("moduleName", "TestFormula (another)");
    view.set("moduleIndex", std::to_string(slot));
    EXPECT_EQ(view.value("moduleState"), "<no module>");
    view.touch("updateModuleState");
    for (const char* part : {"TestFormula (ramp)", "PagedImg_000", "ImgExt", "512 512 1", "Field_offset"}) {
        EXPECT_TRUE(view.has("moduleState", part)) << part << view.value("moduleState");
    }
}

TEST_F(Inspection, AnInvalidImageIsReportedOnceAndDumpedOnDemand)
{
    const Module console("Console", {{"maxConsoleSize", "-1"}}), image("TestFormula", _large), faulty("TestFaulty");
    KXFieldConnectFrom(faulty.field("input0"), image.field("output0"));
    const auto describe = [&](const char* fault) {
        console.touch("clear");
        faulty.set("fault", fault);
        BaseOp::updateImageProps(static_cast<BaseOp*>(faulty.get()), 0);
    };
    {
        const Module dump("RuntimeDump"), second("RuntimeDump");
        EXPECT_EQ(second.value("stateInfo"), "Cannot install since other RuntimeDump module is active");
        describe("InvalidPages");
        EXPECT_TRUE(console.has("consoleString", "TestFaulty describes an invalid image: its page extent"));
        EXPECT_TRUE(console.has("consoleString", "0 1 -1 3 2 7")) << console.value("consoleString");
    }
    for (const char* unreported : {"InvalidType", "None", "EmptyImage"}) {
        describe(unreported);
        EXPECT_EQ(console.value("consoleString"), "") << unreported;
    }
    describe("MinimumAboveMaximum");
    EXPECT_TRUE(console.has("consoleString", "its minimum is above its maximum.'.\n"));
}

TEST_F(Inspection, AModuleIsDumpedOnAnyThread)
{
    const Module console("Console", {{"maxConsoleSize", "-1"}}), dump("RuntimeDump"), image("TestFormula", _large);
    const auto report = [module = static_cast<BaseOp*>(image.get())] {
        KXErrorOutput.printAndNotify(KX_WARNING, "KX", "", "", "odd", "", "", 1, module, module->getTypeId());
    };
    std::thread(report).join();
    console.touch("logLine");
    EXPECT_TRUE(console.has("consoleString", "Field_offset"));
    EXPECT_TRUE(console.has("consoleString", "PagedImg_000"));
    EXPECT_FALSE(console.has("consoleString", "Error:")) << console.value("consoleString");
    report();
    EXPECT_TRUE(console.has("consoleString", "512 512 1"));
}

TEST_F(Inspection, TraceNamesTheLastRequest)
{
    const Module view("TraceView"), image("TestFormula", {_large[0], {"pageExtent", "512 512 1 1 1 1"}});
    askForVoxels(image);
    view.touch("update");
    EXPECT_TRUE(view.has("traceList", "@ImageRequest::getTile( )\n"));
    EXPECT_TRUE(view.has("traceList", "@ImageRequest::calculateProperties( )\n"));
    EXPECT_TRUE(view.has("traceStack", "Index@Function\n    0@TraceView::_update( )\n"));
    view.set("traceListDepth", "1");
    EXPECT_EQ(view.value("traceList"), "Index@Function\n    0@TraceView::_update( )\n");
    view.set("clipListPathes", "0");
    EXPECT_TRUE(view.has("traceList", "kxTraceView.cpp:TraceView::_update( )"));
}
