#pragma once

#include "BrixlibExport.h"

#include <fstream>
#include <memory>
#include <mutex>
#include <string>

/// The library's log: a file, standard output, both or neither. Text leaves the buffer at every line end.
///
/// Any thread may write. Hold getMutex() across the pieces of one message, or use bxLogLine.
class BRIXLIB_EXPORT bxLog
{
public:
    /// Never destroyed.
    static bxLog& instance();
    static bool hasInstance();

    bxLog() = default;
    virtual ~bxLog() = default;

    std::recursive_mutex& getMutex() { return _mutex; }
    void enableTerminalOut(bool on);
    bool isTerminalOutEnabled() const;
    /// Empties the file. An empty name leaves the log without one.
    virtual void bindToFile(const std::string& fileName);

    virtual void log(const char* text);
    virtual void log(const std::string& text);
    virtual void logLine(const std::string& text);
    /// Without a line end.
    void writeTimeStamp();
    bxLog& flush();
    bxLog& endl();

    bxLog& operator<<(const char* text);
    bxLog& operator<<(const std::string& text);
    bxLog& operator<<(int value) { return *this << static_cast<long long>(value); }
    bxLog& operator<<(long value) { return *this << static_cast<long long>(value); }
    bxLog& operator<<(long long value);
    bxLog& operator<<(unsigned value) { return *this << static_cast<unsigned long long>(value); }
    bxLog& operator<<(unsigned long value) { return *this << static_cast<unsigned long long>(value); }
    bxLog& operator<<(unsigned long long value);
    /// 8 decimals for a float and 16 for a double, after a point in every locale.
    bxLog& operator<<(float value);
    bxLog& operator<<(double value);
    bxLog& operator<<(bxLog& (*manipulator)(bxLog&)) { return manipulator(*this); }

private:
    virtual void appendChar(char character);
    virtual void flushBuffer();
    template <class... Arguments> bxLog& logNumber(Arguments... arguments);

    bool _isTerminalOutEnabled = false;
    std::unique_ptr<std::ofstream> _file;
    char _buffer[1024];
    int _numWaiting = 0;
    mutable std::recursive_mutex _mutex;
};

inline bxLog& bxFlush(bxLog& log)
{
    return log.flush();
}

inline bxLog& bxEndl(bxLog& log)
{
    return log.endl();
}

/// One line of the log that no other thread's text gets into.
template <class... Pieces> void bxLogLine(const Pieces&... pieces)
{
    bxLog& log = bxLog::instance();
    const std::lock_guard lock(log.getMutex());
    (log << ... << pieces) << bxEndl;
}
