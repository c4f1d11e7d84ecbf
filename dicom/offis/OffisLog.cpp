/*
 * Brings DCMTK's log events and this library's own remarks together in logRemark(). That passes
 * them on at once or, while a HeldRemarks lives on the thread, stores them there until its
 * destructor hands them over.
 */
#include "OffisLog.h"

#include "TagwoodUtils.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dctypes.h"
#include "dcmtk/oflog/appender.h"
#include "dcmtk/oflog/spi/logevent.h"

#include <mutex>

namespace Tagwood_OFFIS {

namespace {

thread_local HeldRemarks* held = nullptr;

class LogForwarder : public dcmtk::log4cplus::Appender
{
public:
    // destructorImpl() calls the virtual close(), so it must run before this class's part of the
    // object is gone.
    ~LogForwarder() override { destructorImpl(); }
    void close() override {}

protected:
    void append(const dcmtk::log4cplus::spi::InternalLoggingEvent& event) override
    {
        const bool isError = event.getLogLevel() >= dcmtk::log4cplus::ERROR_LOG_LEVEL;
        logRemark(event.getMessage().c_str(), isError ? 2 : 1);
    }
};
} // namespace

void takeOverLog()
{
    static std::once_flag isDone;
    std::call_once(isDone, [] {
        DCM_dcmdataLogger.addAppender(dcmtk::log4cplus::SharedAppenderPtr(new LogForwarder));
        // Otherwise the events would also reach the appenders of the parent loggers.
        DCM_dcmdataLogger.setAdditivity(false);
    });
}

void logRemark(const std::string& text, int level)
{
    if (held) {
        held->_remarks.emplace_back(text, level);
    } else {
        Tagwood_Utils::logMessage(text, level);
    }
}

HeldRemarks::HeldRemarks()
{
    // One pointer per thread, not a stack: only one such object may live on a thread at a time.
    held = this;
}

HeldRemarks::~HeldRemarks()
{
    held = nullptr;
    for (const auto& [text, level] : _remarks) {
        Tagwood_Utils::logMessage(text, level);
    }
}
} // namespace Tagwood_OFFIS
