#include "bxLog.h"

#include <atomic>
#include <charconv>
#include <ctime>
#include <iostream>

namespace {

std::atomic<bool> hasLogInstance{false};

} // namespace

bxLog& bxLog::instance()
{
    // Not on the heap, so that it can report a lack of memory; never destroyed, so that static objects can log.
    alignas(bxLog) static char place[sizeof(bxLog)];
    static bxLog* const log = new (place) bxLog;
    hasLogInstance = true;
    return *log;
}

bool bxLog::hasInstance()
{
    return hasLogInstance;
}

void bxLog::enableTerminalOut(bool on)
{
    const std::lock_guard lock(_mutex);
    _isTerminalOutEnabled = on;
}

bool bxLog::isTerminalOutEnabled() const
{
    const std::lock_guard lock(_mutex);
    return _isTerminalOutEnabled;
}

void bxLog::bindToFile(const std::string& fileName)
{
    const std::lock_guard lock(_mutex);
    _file.reset();
    if (fileName.empty()) {
        return;
    }
    _file = std::make_unique<std::ofstream>(fileName);
    if (!*_file) {
        std::cerr << "Failed to open log file \"" << fileName << '"' << std::endl;
    }
}

void bxLog::log(const char* text)
{
    const std::lock_guard lock(_mutex);
    for (; text && *text; ++text) {
        appendChar(*text);
    }
}

void bxLog::log(const std::string& text)
{
    const std::lock_guard lock(_mutex);
    for (const char character : text) {
        appendChar(character);
    }
}

void bxLog::logLine(const std::string& text)
{
    const std::lock_guard lock(_mutex);
    log(text);
    endl();
}

void bxLog::writeTimeStamp()
{
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    char text[96];
    std::snprintf(
        text, sizeof text, "time: %4d%02d%02d:%02d%02d%02d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
        local.tm_hour, local.tm_min, local.tm_sec);
    log(text);
}

bxLog& bxLog::flush()
{
    const std::lock_guard lock(_mutex);
    flushBuffer();
    return *this;
}

bxLog& bxLog::endl()
{
    const std::lock_guard lock(_mutex);
    appendChar('\n');
    return flush();
}

bxLog& bxLog::operator<<(const char* text)
{
    log(text);
    return *this;
}

bxLog& bxLog::operator<<(const std::string& text)
{
    log(text);
    return *this;
}

template <class... Arguments> bxLog& bxLog::logNumber(Arguments... arguments)
{
    char text[400]; // the largest double has 309 digits
    *std::to_chars(text, text + sizeof text - 1, arguments...).ptr = 0;
    return *this << text;
}

bxLog& bxLog::operator<<(long long value)
{
    return logNumber(value);
}

bxLog& bxLog::operator<<(unsigned long long value)
{
    return logNumber(value);
}

bxLog& bxLog::operator<<(float value)
{
    return logNumber(double(value), std::chars_format::fixed, 8);
}

bxLog& bxLog::operator<<(double value)
{
    return logNumber(value, std::chars_format::fixed, 16);
}

void bxLog::appendChar(char character)
{
    if (_numWaiting >= int(sizeof _buffer) - 1) {
        flushBuffer();
    }
    _buffer[_numWaiting++] = character;
}

void bxLog::flushBuffer()
{
    if (_isTerminalOutEnabled) {
        std::cout.write(_buffer, _numWaiting).flush();
    }
    if (_file) {
        _file->write(_buffer, _numWaiting).flush();
    }
    _numWaiting = 0;
}
