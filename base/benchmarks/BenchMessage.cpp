// Messages into a log file that is complete after each of them.

#include "BestTime.h"

#include "kxErrorOutput.h"
#include "kxUtilsAPI.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAMessage.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    constexpr int count = 100'000;
    const QTemporaryDir directory;
    const std::string theirFile = directory.filePath(QStringLiteral("theirs")).toStdString();

    // Writing to the console would otherwise be part of the measured time.
    kx::KXErrorOutput.sendMessagesToCout(false);
    orvaInitGlobalDebug();
    ORVADiagnosis::init();
    auto logger = spdlog::basic_logger_mt("reference", theirFile);
    // Flushes after every message, so that this file too is complete after each one; without it,
    // buffered writing would be compared with unbuffered.
    logger->flush_on(spdlog::level::trace);
    // Asks for time, level, source file and line; the last two are known only because the SPDLOG
    // macro passes them on.
    logger->set_pattern("%Y-%m-%d %H:%M:%S %l: %s(%#) %v");

    const auto theirs = [&logger] {
        for (int i = 0; i < count; ++i) {
            SPDLOG_LOGGER_WARN(logger, "field {} of module View2D has no value", i);
        }
    };
    for (const bool html : {false, true}) {
        // The log is switched before the timing starts, so opening the file isn't counted.
        ORVADiagnosis::self()->setNewLogfile(directory.filePath(QStringLiteral("ours")), html);
        const auto ours = [] {
            for (int i = 0; i < count; ++i) {
                orvaWarning("Benchmark") << "field " << i << " of module View2D has no value";
            }
        };
        compareTimes(html ? "100,000 warnings, HTML log" : "100,000 warnings, plain log", "spdlog", ours, theirs);
    }
    ORVADiagnosis::self()->setNewLogfile(QString(), false);

    // Both sides now drop warnings, so the last comparison shows what a message costs that is
    // never written. The function for spdlog is the same as before, since it refers to the logger
    // whose level changes here.
    KXSetMessageFilter(KX_FATAL);
    logger->set_level(spdlog::level::critical);
    const auto filtered = [] {
        for (int i = 0; i < count; ++i) {
            KXPrintAndNotify(KX_WARNING, "KX", "Function=", "f", "message", "", __FILE__, __LINE__, 0);
        }
    };
    compareTimes("100,000 kernel warnings, filtered out", "spdlog", filtered, theirs);
}
