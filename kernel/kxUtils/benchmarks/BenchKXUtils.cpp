// Prints each speed beside that of something known, measured in the same run.

#include "kxErrorOutput.h"
#include "kxRuntime.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <iconv.h>
#include <QLoggingCategory>
#include <QString>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

static volatile int sink = 0;

template <class Value> static void use(const Value& value)
{
    asm volatile("" : : "g"(&value) : "memory");
}

struct Times
{
    double own = 1e30;
    double reference = 1e30;
};

/// Nanoseconds per call of both. The rounds alternate and the best counts, so that other programs disturb little.
template <class Own, class Reference> static Times compare(int numCalls, Own own, Reference reference)
{
    const auto measure = [numCalls](double& best, auto& body) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < numCalls; ++i) {
            body(i);
        }
        const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count() / numCalls);
    };
    Times times;
    for (int round = 0; round < 25; ++round) {
        measure(times.own, own);
        measure(times.reference, reference);
    }
    return times;
}

static void print(const char* what, const char* reference, const Times& times)
{
    std::printf(
        "%-34s %8.2f ns   %-28s %8.2f ns   ratio %.2f\n", what, times.own, reference, times.reference,
        times.own / times.reference);
}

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
    const Times times = compare(5000000, traced, untraced);
    print("traced call (5 ns more allowed)", "untraced call", times);
}

static void measureMessages()
{
    const QLoggingCategory silent("silent", QtCriticalMsg);
    const auto reportHidden = [](int i) {
        KXPrintAndNotify(
            KX_DEBUG, "KX", "Function=", "Benchmark::measureMessages", "a message that nobody wants to see", "",
            __FILE__, i, 0);
    };
    const auto reportHiddenByQt = [&](int i) { qCDebug(silent, "a message that nobody wants to see %d", i); };
    print("hidden message (100 ns allowed)", "of Qt", compare(1000000, reportHidden, reportHiddenByQt));

    static FILE* log = std::fopen("/dev/null", "w");
    kx::KXErrorOutput.sendMessagesToCout(false);
    kx::KXErrorOutput.addErrorOutputCB(nullptr, [](void*, const char* text, const kx::ErrorOutputInfos&) {
        std::fputs(text, log);
        std::fflush(log);
    });
    qSetMessagePattern("%{file}(%{line}):%{type}:%{time hh:mm:ss}:%{function} %{message}");
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& message) {
        std::fputs(qFormatLogMessage(type, context, message).toUtf8().constData(), log);
        std::fflush(log);
    });
    const auto report = [](int i) {
        KXPrintAndNotify(KX_WARNING, "KX", "Function=", "f", "a message for the log", "", __FILE__, i, 0);
    };
    print("message to a flushed log", "of Qt", compare(20000, report, [](int i) { qWarning("for the log %d", i); }));
    qInstallMessageHandler(nullptr);
    kx::KXErrorOutput.reset();
}

static void measureTypes()
{
    std::vector<std::string> names;
    for (int i = 0; i < 1000; ++i) {
        names.push_back("ImageModule" + std::to_string(i * 7919 % 100000));
    }
    std::unordered_map<std::string_view, const kx::RuntimeType*> map;
    for (const std::string& name : names) {
        map[name] = kx::Runtime::initType(nullptr, "NULL", nullptr, name.c_str(), nullptr);
    }
    std::vector<const char*> wanted;
    for (int i = 0; i < 1000; ++i) {
        wanted.push_back(names[i * 613 % 1000].c_str());
    }
    const auto lookUp = [&](int i) { use(kx::Runtime::fromName(wanted[i % 1000])); };
    const auto lookUpInMap = [&](int i) { use(map.find(wanted[i % 1000])->second); };
    print("type by name, 1000 types", "std::unordered_map", compare(200000, lookUp, lookUpInMap));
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
    const iconv_t toUTF16 = iconv_open("UTF-16LE", "UTF-8");
    const iconv_t toUTF8 = iconv_open("UTF-8", "UTF-16LE");
    const auto convertByIconv = [](iconv_t converter, const void* source, size_t size, size_t targetSize) {
        char* target = static_cast<char*>(std::malloc(targetSize));
        char* from = static_cast<char*>(const_cast<void*>(source));
        char* to = target;
        iconv(converter, &from, &size, &to, &targetSize);
        std::free(target);
    };
    for (const auto& text : texts) {
        std::string utf8;
        while (utf8.size() < 10000) {
            utf8 += text.piece;
        }
        const QString utf16 = QString::fromUtf8(utf8.c_str());

        const auto read = [&](int) { KXFree(KXConvertUTF8ToUTF16(utf8.c_str())); };
        const std::string readName = std::string("10 kB UTF-8 to UTF-16, ") + text.name;
        print(readName.c_str(), "iconv", compare(2000, read, [&](int) {
                  convertByIconv(toUTF16, utf8.data(), utf8.size(), utf8.size() * 2);
              }));
        print("", "QString", compare(2000, read, [&](int) { use(QString::fromUtf8(utf8.c_str())); }));

        const auto write = [&](int) { KXFree(KXConvertUTF16ToUTF8(utf16.utf16())); };
        const std::string writeName = std::string("10 kB UTF-16 to UTF-8, ") + text.name;
        print(writeName.c_str(), "iconv", compare(2000, write, [&](int) {
                  convertByIconv(toUTF8, utf16.utf16(), size_t(utf16.size()) * 2, utf8.size());
              }));
        print("", "QString", compare(2000, write, [&](int) { use(utf16.toUtf8()); }));
    }
    iconv_close(toUTF16);
    iconv_close(toUTF8);
}

int main()
{
    measureTrace();
    measureMessages();
    measureTypes();
    measureTexts();
}
