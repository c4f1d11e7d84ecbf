#include "ORVAException.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <utility>

namespace {

const char* const listName = "ORVAUncaughtExceptionsList";

void printException(int type, const char* prefix, const QString& text)
{
    if (_globalDebugStream) {
        ORVAMessage(type, prefix, listName, __FILE__, __LINE__).escaped(text);
    } else {
        std::fprintf(stderr, "%s%s\n", prefix, text.toLocal8Bit().constData());
    }
}

/// What the exception that ends the program says of itself.
QString currentExceptionText()
{
    try {
        if (std::current_exception()) {
            throw;
        }
    } catch (const ORVAException& exception) {
        return exception.toString();
    } catch (const std::exception& exception) {
        return QString::fromLocal8Bit(exception.what());
    } catch (...) {
    }
    return QString();
}

// Made when the library is loaded, so that the terminate handler is there from the beginning.
[[maybe_unused]] const ORVAUncaughtExceptionsList& listOfProcess = ORVAUncaughtExceptionsList::self();

} // namespace

std::uint32_t ORVAException::_lastUsedExceptionId = 0;

ORVAException::ORVAException(const QString& message, const QString& location)
    : _location(location), _message(message), _id(_lastUsedExceptionId++)
{
    ORVAUncaughtExceptionsList::self().addException(*this);
}

ORVAException::~ORVAException() = default;

const QString& ORVAException::className() const
{
    static const QString name = QStringLiteral("ORVAException");
    return name;
}

QString ORVAException::toString() const
{
    return className() + QLatin1String(": ") + _message + QLatin1String(" (in ") + _location + QLatin1Char(')');
}

void ORVAException::caught()
{
    ORVAUncaughtExceptionsList::self().removeException(*this);
}

ORVAUncaughtExceptionsList& ORVAUncaughtExceptionsList::self()
{
    static ORVAUncaughtExceptionsList list;
    return list;
}

ORVAUncaughtExceptionsList::ORVAUncaughtExceptionsList()
{
    std::set_terminate(unexpectedExceptionHandler);
}

ORVAUncaughtExceptionsList::~ORVAUncaughtExceptionsList()
{
    printUncaughtExceptions();
}

void ORVAUncaughtExceptionsList::addException(const ORVAException& exception)
{
    _exceptions.append(exception);
}

void ORVAUncaughtExceptionsList::removeException(const ORVAException& exception)
{
    _exceptions.removeOne(exception);
}

void ORVAUncaughtExceptionsList::printUncaughtExceptions()
{
    const QList<ORVAException> exceptions = std::exchange(_exceptions, {});
    for (const ORVAException& exception : exceptions) {
        printException(2, "ORVAError: ", exception.message());
    }
}

void ORVAUncaughtExceptionsList::unexpectedExceptionHandler()
{
    static std::atomic<bool> isRunning{false};
    if (!isRunning.exchange(true)) {
        printException(4, "ORVAFatalError: ", QLatin1String("Unexpected exception occured:") + currentExceptionText());
        self().printUncaughtExceptions();
    }
    std::abort();
}
