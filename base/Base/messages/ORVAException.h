#pragma once

#include "ORVABaseExport.h"

#include <cstdint>
#include <QList>
#include <QString>

/// The environment's exception. It stays in the list of uncaught exceptions until the handler calls caught() on it or
/// on a copy; what is left there at the end of the program is printed as an error.
class ORVABASE_EXPORT ORVAException
{
public:
    /// location: free text, usually class and function.
    ORVAException(const QString& message, const QString& location);
    ORVAException(const ORVAException& other) = default;
    ORVAException& operator=(const ORVAException& other) = default;
    virtual ~ORVAException();

    virtual const QString& className() const;

    /// Copies are equal to their original.
    bool operator==(const ORVAException& other) const { return _id == other._id; }

    const QString& message() const { return _message; }
    const QString& location() const { return _location; }
    QString toString() const;
    void caught();

private:
    static std::uint32_t _lastUsedExceptionId;

    QString _location;
    QString _message;
    std::uint32_t _id;
};

/// Exceptions that nobody marked caught. The process has one list; it also reports exceptions that end the program.
class ORVABASE_EXPORT ORVAUncaughtExceptionsList
{
public:
    /// The list of the process.
    static ORVAUncaughtExceptionsList& self();

    ORVAUncaughtExceptionsList();
    ORVAUncaughtExceptionsList(const ORVAUncaughtExceptionsList& other) = default;
    ORVAUncaughtExceptionsList& operator=(const ORVAUncaughtExceptionsList& other) = default;
    virtual ~ORVAUncaughtExceptionsList();

    void addException(const ORVAException& exception);
    void removeException(const ORVAException& exception);
    /// Prints and forgets them. The application calls this at the end of its cleanup, while messages still reach the
    /// log; after that they go to standard error.
    void printUncaughtExceptions();

    /// The runtime's terminate handler.
    [[noreturn]] static void unexpectedExceptionHandler();

private:
    QList<ORVAException> _exceptions;
};
