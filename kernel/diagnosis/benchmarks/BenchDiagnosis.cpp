// What logging costs, and what the inspecting modules cost those who don't look at them.

#include "BestTime.h"
#include "kxCAPI.h"
#include "kxControl.h"
#include "kxErrorOutput.h"
#include "kxFieldTracer.h"
#include "kxLogFile.h"
#include "kxModuleView.h"
#include "kxRuntimeView.h"

#include <filesystem>
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>

using namespace kx;

namespace {

void compareLogging()
{
    const std::string ours = std::filesystem::temp_directory_path() / "BenchDiagnosis.log";
    const std::string theirs = ours + ".peer";
    KXLogFile log;
    log.getTrueLogFileFld().setStringValue(ours);
    log.getEnableLogFld().setBoolValue(true);
    const auto peer = spdlog::basic_logger_mt("peer", theirs);
    peer->flush_on(spdlog::level::trace);
    const int count = 5000;
    compareTimes(
        "5,000 messages into a file", "spdlog",
        [] {
            for (int i = 0; i < count; ++i) {
                KXErrorOutput.printAndNotify(KX_WARNING, "KX", "Function=", "Foo::bar", "Bad value", "", "reader", i);
            }
        },
        [&peer] {
            for (int i = 0; i < count; ++i) {
                peer->warn("{}({}): Function={}, Message='{}'.", "reader", i, "Foo::bar", "Bad value");
            }
        });
    std::filesystem::remove(ours);
    std::filesystem::remove(theirs);
}

void compareFieldChanges()
{
    Engine module;
    IntField& field = *module.getFieldContainer().addInt("number");
    long calls = 0;
    std::vector<FieldSensor> sensors(100, {&calls, [](void* counter, void*) { ++*static_cast<long*>(counter); }});
    for (FieldSensor& sensor : sensors) {
        SensorLink::attach(sensor, field);
    }
    const auto change = [&field] {
        for (int i = 0; i < 100000; ++i) {
            field.setIntValue(i);
        }
    };
    const auto changeWhileWatched = [&change] {
        const Control control;
        const RuntimeView types;
        const ModuleView modules;
        const FieldTracer tracer;
        change();
    };
    compareTimes("100,000 changes, 100 sensors, four watchers", "none", changeWhileWatched, change);
    field.isolate();
}

} // namespace

int main()
{
    KXInit(1, 8, 23);
    KXSendMessagesToCout(0);
    compareLogging();
    compareFieldChanges();
}
