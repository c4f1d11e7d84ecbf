// Prints each speed beside that of something known, measured in the same run.

#include "kxErrorOutput.h"
#include "kxRuntime.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <iconv.h>
#include <QLoggingCategory>
#include <QString>
#include <string>
#include <unordered_map>
#include <vector>

// Volatile, so that the compiler has to keep each write and cannot drop the bodies of the
// functions measured.
static volatile int sink = 0;

template <class Value> static void use(const Value& value)
{
    // Emits no instruction of its own but claims to read the value through its address and to
    // touch memory, so the optimizer must really compute the value.
    asm volatile("" : : "g"(&value) : "memory");
}

/// Nanoseconds per call: the best of several rounds, so that other programs disturb little.
template <class Body> static double measure(int numCalls, Body body)
{
    // Larger than any real time, so the first round replaces it. The body runs 15 times numCalls
    // in all, and i starts at 0 again in each round.
    double best = 1e30;
    for (int round = 0; round < 15; ++round) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < numCalls; ++i)
            body(i);
        const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count() / numCalls);
    }
    return best;
}

// The ratio is own divided by other: with times, less than 1 means that the own code is faster;
// with MB/s, more than 1 does.
static void print(const char* what, double own, const char* reference, double other, const char* unit = "ns")
{
    std::printf(
        "%-34s %10.2f %s   %-34s %10.2f %s   ratio %.2f\n", what, own, unit, reference, other, unit, own / other);
}

// Does the same as traced() except for the trace, and neither is inlined, so the difference of the
// two times is the cost of the trace alone.
__attribute__((noinline)) static void untraced(int i)
{
    sink = i;
}

__attribute__((noinline)) static void traced(int i)
{
    KX_TRACE("traced( )");
    sink = i;
}

static void measureTrace()
{
    const double with = measure(10000000, traced);
    const double without = measure(10000000, untraced);
    print("traced call", with, "untraced call", without);
    // The limit is only printed for the reader; exceeding it does not make the run fail.
    std::printf("%-34s %10.2f ns   (limit 5 ns)\n", "cost of the trace", with - without);
}

static void measureMessages()
{
    // Enables critical messages and above, so the debug message below is dropped by the category
    // before it is formatted.
    const QLoggingCategory silent("silent", QtCriticalMsg);
    const double filtered = measure(1000000, [](int i) {
        KXPrintAndNotify(
            KX_DEBUG, "KX", "Function=", "Benchmark::measureMessages", "a message that nobody wants to see", "",
            __FILE__, i, 0);
    });
    const double filteredByQt =
        measure(1000000, [&](int i) { qCDebug(silent, "%s %d", "a message that nobody wants to see", i); });
    print("message filtered out", filtered, "Qt message filtered out", filteredByQt);
    std::printf("%-34s %10.2f ns   (limit 100 ns)\n", "", filtered);

    // Writing here costs the formatting and a system call for each flush, but no disk, so the disk
    // does not blur the comparison.
    FILE* log = std::fopen("/dev/null", "w");
    kx::KXErrorOutput.sendMessagesToCout(false);
    kx::KXErrorOutput.addErrorOutputCB(log, [](void* file, const char* text, const kx::ErrorOutputInfos&) {
        std::fputs(text, static_cast<FILE*>(file));
        std::fflush(static_cast<FILE*>(file));
    });
    const double logged = measure(100000, [](int i) {
        KXPrintAndNotify(KX_WARNING, "KX", "Function=", "f", "a message for the log", "", __FILE__, i, 0);
    });
    // Qt takes a plain function pointer as handler, so the lambda cannot capture the file and
    // finds it in a static variable.
    static FILE* qtLog = log;
    // Makes Qt put together file, line, type, time and function as well, so that it does
    // comparable work for each message.
    qSetMessagePattern("%{file}(%{line}):%{type}:%{time hh:mm:ss}:%{function} %{message}");
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& message) {
        std::fputs(qFormatLogMessage(type, context, message).toUtf8().constData(), qtLog);
        std::fflush(qtLog);
    });
    const double loggedByQt = measure(100000, [](int i) { qWarning("a message for the log %d", i); });
    qInstallMessageHandler(nullptr);
    print("message to a flushed log", logged, "Qt message to a flushed log", loggedByQt);
    // Has to come before fclose, because the callback still holds the file.
    kx::KXErrorOutput.reset();
    std::fclose(log);
}

static void measureTypes()
{
    std::vector<std::string> names;
    std::unordered_map<std::string, int> map;
    for (int i = 0; i < 1000; ++i) {
        // 7919 shares no factor with 100000, so the 1000 numbers all differ, and they come in
        // scattered order: 0, 7919, 15838 and, for i = 13, 2947.
        names.push_back("ImageModule" + std::to_string(i * 7919 % 100000));
        kx::Runtime::initType(nullptr, "NULL", nullptr, names.back().c_str(), nullptr);
        map[names.back()] = i;
    }
    // Points into the strings of names, which must not grow or change from here on.
    std::vector<const char*> wanted;
    for (int i = 0; i < 1000; ++i)
        wanted.push_back(names[i * 613 % 1000].c_str());
    const double own = measure(1000000, [&](int i) { use(kx::Runtime::fromName(wanted[i % 1000])); });
    // The map needs a std::string as key, so building one from the pointer is part of the time of
    // each lookup.
    const double other = measure(1000000, [&](int i) { use(map.find(wanted[i % 1000])->second); });
    print("type by name, 1000 types", own, "std::unordered_map", other);
}

static void measureTexts()
{
    const struct
    {
        const char* name;
        const char* piece;
    } texts[] = {
        {"ASCII", "The quick brown fox jumps over the lazy dog. "},
        {"German", "Zw\xc3\xb6lf Boxk\xc3\xa4mpfer jagen Viktor \xc3\xbc"
                   "ber den Sylter Deich. "},
        {"Chinese", "\xe5\x8c\xbb\xe5\xad\xa6\xe5\x9b\xbe\xe5\x83\x8f\xe5\xa4\x84\xe7\x90\x86\xe3\x80\x82"},
    };
    for (const auto& text : texts) {
        std::string utf8;
        // Appends whole pieces, so no character is cut in the middle at the end.
        while (utf8.size() < 100000)
            utf8 += text.piece;
        // Bytes per nanosecond times 1000 are megabytes per second: 100000 bytes in 50000 ns give
        // 2000 MB/s. Both directions count the UTF-8 bytes, which keeps their speeds comparable.
        const auto megabytesPerSecond = [&](double nanoseconds) { return utf8.size() / nanoseconds * 1000; };
        // iconv moves the pointers and counts the sizes down, so it works on copies. The target is
        // allocated anew in each call, since the other converters also pay for the memory of their
        // results.
        const auto convertByIconv = [](iconv_t converter, const void* source, size_t size, size_t targetSize) {
            std::vector<char> target(targetSize);
            char* from = static_cast<char*>(const_cast<void*>(source));
            char* to = target.data();
            iconv(converter, &from, &size, &to, &targetSize);
            use(target);
        };
        // Includes the time to free the result. The function gets no length and has to find the
        // end of the text itself.
        const double own = measure(200, [&](int) { KXFree(KXConvertUTF8ToUTF16(utf8.c_str())); });
        // Naming the byte order keeps iconv from writing a byte order mark.
        const iconv_t toUTF16 = iconv_open("UTF-16LE", "UTF-8");
        const double other =
            measure(200, [&](int) { convertByIconv(toUTF16, utf8.data(), utf8.size(), utf8.size() * 2); });
        const double qt = measure(200, [&](int) { use(QString::fromUtf8(utf8.data(), int(utf8.size()))); });
        const std::string name = std::string("UTF-8 to UTF-16, ") + text.name;
        print(name.c_str(), megabytesPerSecond(own), "iconv", megabytesPerSecond(other), "MB/s");
        print("", megabytesPerSecond(own), "QString", megabytesPerSecond(qt), "MB/s");

        const QString utf16 = QString::fromUtf8(utf8.c_str());
        const double ownBack = measure(200, [&](int) { KXFree(KXConvertUTF16ToUTF8(utf16.utf16())); });
        const iconv_t toUTF8 = iconv_open("UTF-8", "UTF-16LE");
        // size() counts units of two bytes, hence the factor. The target fits exactly, because the
        // text turns back into the bytes it came from.
        const double otherBack =
            measure(200, [&](int) { convertByIconv(toUTF8, utf16.utf16(), utf16.size() * 2, utf8.size()); });
        const double qtBack = measure(200, [&](int) { use(utf16.toUtf8()); });
        const std::string backName = std::string("UTF-16 to UTF-8, ") + text.name;
        print(backName.c_str(), megabytesPerSecond(ownBack), "iconv", megabytesPerSecond(otherBack), "MB/s");
        print("", megabytesPerSecond(ownBack), "QString", megabytesPerSecond(qtBack), "MB/s");
        iconv_close(toUTF16);
        iconv_close(toUTF8);
    }
}

int main()
{
    measureTrace();
    measureMessages();
    measureTypes();
    measureTexts();
}
