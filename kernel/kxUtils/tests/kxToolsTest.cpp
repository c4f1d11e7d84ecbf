/*
 * Exercises dates, number conversion, version checks, threads and host hooks through their public
 * calls, mostly with tables of inputs and expected results. Tests that provoke messages keep a
 * Reports object alive, which collects them until the end of its scope. Several tests change state
 * that belongs to the whole process, such as the numeric locale, the multithreading switch, the
 * default thread attributes and the hooks. They set it back before they end, because other tests
 * in the same process depend on it.
 */
#include "kxApplicationProperties.h"
#include "kxDateTime.h"
#include "kxMutex.h"
#include "kxReports.h"
#include "kxSystemInfo.h"
#include "kxThread.h"
#include "kxTimeCounter.h"
#include "kxUtilsAPI.h"
#include "kxWorkers.h"

#include <atomic>
#include <clocale>
#include <condition_variable>
#include <gtest/gtest.h>
#include <pthread.h>
#include <thread>

using kx::DateTime;

static std::string textOf(const DateTime& time, const char* format = nullptr)
{
    // Must hold the longest text a test expects, since get() cuts its result to the given size.
    char text[100];
    time.get(text, sizeof text, format);
    return text;
}

TEST(DateTime, carriesPartsOutOfRange)
{
    // set() returns false for parts out of range but still carries them into a real date. Day 0 is
    // the exception that counts as valid: it means the last day of the month before. Day 800 of
    // January 1999 loses 365 days for 1999 and 366 for 2000, which leaves day 69 of 2001, the 10th
    // of March. With -1e-13 seconds, a borrowed day gives 86400 - 1e-13, which a double rounds to
    // 86400, so the result must be midnight of the same day and not a time of 24:00:00.
    struct
    {
        int year, month, day, hour, minute;
        double second;
        bool isValid;
        const char* expected;
    } cases[] = {
        {2008, 2, 29, 23, 59, 59.999, true, "2008-02-29 23:59:59"},
        {2007, 2, 29, 0, 0, 0, false, "2007-03-01 00:00:00"},
        {2007, 2, 30, 0, 0, 0, false, "2007-03-02 00:00:00"},
        {2008, 3, 0, 0, 0, 0, true, "2008-02-29 00:00:00"},
        {2008, 3, -1, 0, 0, 0, false, "2008-02-28 00:00:00"},
        {2008, 13, 1, 0, 0, 0, false, "2009-01-01 00:00:00"},
        {2008, 0, 1, 0, 0, 0, false, "2007-12-01 00:00:00"},
        {2008, 1, 1, 25, 0, 0, false, "2008-01-02 01:00:00"},
        {2008, 1, 1, 0, 0, -1, false, "2007-12-31 23:59:59"},
        {2008, 1, 1, 0, 0, -1e-13, false, "2008-01-01 00:00:00"},
        {2008, 1, 1, 0, 0, 60, false, "2008-01-01 00:01:00"},
        {1999, 1, 800, 0, 0, 0, false, "2001-03-10 00:00:00"},
    };
    for (const auto& c : cases) {
        DateTime time;
        EXPECT_EQ(time.set(c.year, c.month, c.day, c.hour, c.minute, c.second), c.isValid) << c.expected;
        EXPECT_EQ(textOf(time), c.expected);
    }
}

TEST(DateTime, everyDayReadsBack)
{
    // Day 0 is the 1st of January of year 0. That year is a leap year, so year 1 starts at 366,
    // while year -1 has 365 days and starts at -365.
    EXPECT_EQ(DateTime(0, 1, 1, 0, 0, 0).linDays(), 0);
    EXPECT_EQ(DateTime(1, 1, 1, 0, 0, 0).linDays(), 366);
    EXPECT_EQ(DateTime(-1, 1, 1, 0, 0, 0).linDays(), -365);
    // Counts on by one for each calendar day, independently of the class, so that a gap or a
    // repeated day number shows at once. The range starts before year 0 to cover the rounding of
    // negative years.
    int day = DateTime(-401, 1, 1, 0, 0, 0).linDays();
    for (int year = -401; year <= 2500; ++year) {
        int dayInYear = 0;
        for (int month = 1; month <= 12; ++month) {
            for (int d = 1; d <= DateTime::daysOfMonth(month, year); ++d, ++day, ++dayInYear) {
                const DateTime time(day, 0);
                int y, m, dd;
                time.getYMD(&y, &m, &dd);
                // dayInYear() counts from 0. ASSERT ends the test at the first wrong day, as one
                // slip would otherwise fail for about a million days.
                ASSERT_TRUE(y == year && m == month && dd == d && time.dayInYear() == dayInYear)
                    << year << ' ' << month << ' ' << d;
                ASSERT_EQ(DateTime(year, month, d, 0, 0, 0).linDays(), day);
            }
        }
        ASSERT_EQ(dayInYear, DateTime::daysOfYear(year));
    }
}

TEST(DateTime, calculatesAndCompares)
{
    DateTime time(2000, 1, 1, 0, 0, 0);
    const DateTime start = time;
    time.addDays(1.5);
    EXPECT_EQ(textOf(time), "2000-01-02 12:00:00");
    EXPECT_EQ(time.daysSince(start), 1.5);
    EXPECT_EQ(time.secondsSince(start), 129600);
    // One second more than the 129600 that 1.5 days have, so the time ends one second before the
    // start and crosses a year.
    time.addSeconds(-129601);
    EXPECT_EQ(textOf(time), "1999-12-31 23:59:59");
    EXPECT_TRUE(time < start && start > time && time <= start && time != start);
    // 90000 seconds are a day and 3600 seconds: reported as out of range, yet carried to one
    // o'clock of the next day.
    EXPECT_FALSE(time.set(start.linDays(), 90000));
    EXPECT_EQ(textOf(time), "2000-01-02 01:00:00");
    EXPECT_TRUE(!DateTime());
    EXPECT_FALSE(!start);
    // A whole day of tolerance leaves room for the distance between local time and UTC.
    EXPECT_LT(
        std::abs(double(std::time(nullptr)) - DateTime().now().secondsSince(DateTime(1970, 1, 1, 0, 0, 0))), 86400);
}

TEST(DateTime, readsAndWritesFormats)
{
    const DateTime time(2008, 9, 20, 22, 11, 44.75);
    // An unknown %Q and a lone % at the end are copied as they are, %% gives one percent sign, and
    // 44.75 seconds are cut to 44, not rounded.
    EXPECT_EQ(textOf(time, "%y %m%% %Q %D.%h:%s%"), "08 09% %Q 20.22:44");
    // Room for four characters and the terminating null, so the text is cut after the year.
    char shortText[5];
    time.get(shortText, sizeof shortText, nullptr);
    EXPECT_STREQ(shortText, "2008");

    // Text that ends too early fails but keeps what was read: "2008-09" gives the first day of
    // that month. A format that is itself unusable leaves the first day of year 0, even if a year
    // stood before the bad part. Without separators the fields have fixed widths, so "20080920"
    // splits into 2008, 09 and 20. %T reads thousandths of a second, so 250 becomes 0.25.
    struct
    {
        const char* text;
        const char* format;
        bool isValid;
        DateTime expected;
    } cases[] = {
        {"2008-09-20 22:11:44", nullptr, true, {2008, 9, 20, 22, 11, 44}},
        {"2008-09", nullptr, false, {2008, 9, 1, 0, 0, 0}},
        {"250", "%T", true, {0, 1, 1, 0, 0, 0.25}},
        {"20080920", "%Y%m%d", true, {2008, 9, 20, 0, 0, 0}},
        {"100%7", "%y%%%m", true, {100, 7, 1, 0, 0, 0}},
        {"2008", "%Y%Q", false, {0, 1, 1, 0, 0, 0}},
        {"2008", "%Y%", false, {0, 1, 1, 0, 0, 0}},
        {"2008", "2008", false, {0, 1, 1, 0, 0, 0}},
        {"1", "%d%d%d%d%d%d%d%d", false, {0, 1, 1, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        DateTime parsed;
        EXPECT_EQ(parsed.set(c.text, c.format), c.isValid) << c.text;
        EXPECT_EQ(parsed, c.expected) << c.text << ": " << textOf(parsed);
    }

    // Takes the messages that come with the exceptions, which are thrown as plain int.
    Reports reports;
    EXPECT_THROW(DateTime().set(nullptr, "%Y"), int);
    EXPECT_THROW(time.get(nullptr), int);
}

TEST(Numbers, areScannedWithTheirEnd)
{
    // The length is the distance from the start of the text to the returned end. A value of 0 does
    // not tell whether a number was there; an end that stayed at the start does, and then even
    // skipped blanks are not counted, as " \tabc" shows.
    struct
    {
        const char* text;
        KXint64 value;
        size_t length;
    } cases[] = {
        {"   -42abc", -42, 6}, {"abc", 0, 0}, {" \tabc", 0, 0}, {"", 0, 0},  {"+42", 42, 3},
        {"0x1F", 0, 3},        {"0x", 0, 2},  {"7x1", 7, 1},    {"-", 0, 0}, {"9223372036854775807", INT64_MAX, 19},
    };
    for (const auto& c : cases) {
        const char* end = nullptr;
        EXPECT_EQ(KXint64Scan(c.text, &end), c.value) << c.text;
        EXPECT_EQ(size_t(end - c.text), c.length) << c.text;
    }
    const char* end = nullptr;
    EXPECT_EQ(KXuint64Scan("18446744073709551615", &end), UINT64_MAX);
    EXPECT_STREQ(end, "");
    // Both the text and the place for the end may be null.
    EXPECT_EQ(KXuint64Scan(nullptr, nullptr), 0u);
}

TEST(Numbers, becomeTextsWithAPointInEveryLocale)
{
    // The returned texts belong to the caller and must go back through KXFree, so they are copied
    // first.
    const auto take = [](char* text) {
        const std::string copy = text;
        KXFree(text);
        return copy;
    };
    // This locale writes a decimal comma, which must not reach the text. The check only tells
    // something where the locale is installed, since setlocale otherwise changes nothing.
    std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    EXPECT_EQ(take(KXDoubleToStringCopy(0.5)), "0.500000");
    std::setlocale(LC_NUMERIC, "C");
    // A sign, 309 digits, the point and six decimals make 317 characters, close to the longest
    // text a double can need.
    EXPECT_EQ(take(KXDoubleToStringCopy(-1.7e308)).size(), 317u);
    EXPECT_EQ(take(KXIntToStringCopy(-5)), "-5");
    EXPECT_EQ(take(KXInt64ToStringCopy(INT64_MIN)), "-9223372036854775808");
    // A float keeps 24 significant bits, so the lowest of these 33 bits is rounded away.
    EXPECT_EQ(KXfloatFromKXuint64((1ull << 32) + 1), 4294967296.0f);
}

TEST(Numbers, pointersAreReadInTheirWholeWidth)
{
    Reports reports;
    int object;
    const std::string address = std::to_string(reinterpret_cast<uintptr_t>(&object));
    // The second argument decides whether a text without a number is reported; the result is null
    // either way.
    EXPECT_EQ(KXStringToPtr(address.c_str(), 1, "test"), &object);
    EXPECT_EQ(KXStringToPtr("none", 0, "test"), nullptr);
    EXPECT_TRUE(reports.infos.empty());
    EXPECT_EQ(KXStringToPtr("none", 1, "test"), nullptr);
    EXPECT_EQ(reports.takeMessages().size(), 1u);
    // This is 2 to the power of 64, one more than 64 bits can hold, and it is reported with two
    // messages. takeMessages() empties the list, so each count starts at zero.
    EXPECT_EQ(KXStringToPtr("18446744073709551616", 1, "test"), nullptr);
    EXPECT_EQ(reports.takeMessages().size(), 2u);
    // A null text is reported even with 0 as the second argument, and the message starts with the
    // caller's name.
    EXPECT_EQ(KXStringToPtr(nullptr, 0, "test"), nullptr);
    ASSERT_EQ(reports.infos.size(), 1u);
    EXPECT_EQ(reports.infos[0].handling.find("test:A NULL pointer"), 0u);
}

TEST(Numbers, bytesAreSwappedInWholeElements)
{
    std::string bytes = "0123456789";
    // Ten bytes hold two elements of four: 0123 and 4567 are reversed, and the remaining 89 stays.
    KXSwapBytes(&bytes[0], 10, 4);
    EXPECT_EQ(bytes, "3210765489");
    // None of these three calls may change anything: elements of one byte have no order, three
    // bytes hold no whole element of four, and the machine is expected to be little-endian
    // already.
    KXSwapBytes(&bytes[0], 10, 1);
    KXSwapBytes(&bytes[0], 3, 4);
    KXMakeLittleEndian(&bytes[0], 10, 2);
    EXPECT_EQ(bytes, "3210765489");
}

TEST(Version, incompatibleLibrariesAreReported)
{
    Reports reports;
    EXPECT_EQ(KXCheckCPPAPILinkCompatibility(1, 8, 68, 22, "1.8.68.22.1", "Init"), 1);
    EXPECT_TRUE(reports.infos.empty());
    // A lower last number, as in 22 above, is accepted without a message, but a higher one is
    // refused, and so is a different third number. Null names must be replaced by a placeholder in
    // the message.
    EXPECT_EQ(KXCheckCPPAPILinkCompatibility(1, 8, 68, 24, nullptr, nullptr), 0);
    EXPECT_EQ(KXCheckCPPAPILinkCompatibility(1, 8, 69, 23, "1.8.69.23.1", "Init"), 0);
    ASSERT_EQ(reports.infos.size(), 2u);
    EXPECT_EQ(reports.infos[0].message, "KX Error 40:LibraryInitFailed");
    EXPECT_NE(reports.infos[0].handling.find("<unknown init function>"), std::string::npos);
    EXPECT_NE(reports.infos[1].handling.find("1.8.69.23.1"), std::string::npos);
    EXPECT_EQ(KXIsCAPILinkCompatible(1, 8, 0), 1);
    EXPECT_EQ(KXIsCAPILinkCompatible(2, 8, 23), 0);
    // Each result may be left out.
    KXGetVersion(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);

    // Of the two bits in 3 only the lowest is kept, and the refused one costs the third message.
    KXSetCheckBitMask(3);
    EXPECT_EQ(KXGetCheckBitMask(), 1u);
    EXPECT_EQ(reports.infos.size(), 3u);
    KXSetCheckBitMask(0);
}

TEST(Threads, runDetachedAndCount)
{
    // The threads are detached and could outlive the test if the wait below ran out, so everything
    // they touch is static.
    static std::mutex mutex;
    static std::condition_variable ended;
    static int numEnded = 0;
    static int counter = 0;
    static int amounts[] = {1, 2, 3};
    const kx::ThreadFunction run = [](void* amount) {
        for (int i = 0; i < 1000; ++i) {
            kx::ThreadSafeAdd(counter, *static_cast<int*>(amount));
        }
        const std::lock_guard<std::mutex> lock(mutex);
        ++numEnded;
        ended.notify_one();
        // One thread ends this way with the lock still held. Were the lock not released, the
        // others could not count themselves and the wait would run out.
        if (amount == &amounts[0]) {
            kx::EndThread(); // gives the lock back like a return
        }
    };
    EXPECT_TRUE(kx::StartThread(run, 0, &amounts[0]).isStarted());
    EXPECT_TRUE(kx::StartThread(run, 1, &amounts[1]).isStarted());
    EXPECT_TRUE(kx::StartThread(run, 1000001, &amounts[2]).isStarted());
    std::unique_lock<std::mutex> lock(mutex);
    // The condition also covers threads that ended before the wait began. The time limit turns a
    // lost thread into a failure instead of a hang. Then 1000 times 1 + 2 + 3 makes 6000, and a
    // smaller sum means that additions were lost.
    EXPECT_TRUE(ended.wait_for(lock, std::chrono::seconds(60), [] { return numEnded == 3; }));
    EXPECT_EQ(counter, 6000);
}

TEST(Threads, mutexFollowsTheMultithreadingSwitch)
{
    kx::Mutex mutex;
    // Tries from a new thread, because the thread that holds the mutex may lock it again and would
    // learn nothing.
    const auto otherThreadGets = [&] {
        bool isTaken = false;
        std::thread([&] {
            isTaken = mutex.tryLockWhileMultithreading();
            if (isTaken) {
                mutex.unlockWhileMultithreading();
            }
        }).join();
        return isTaken;
    };
    EXPECT_EQ(KXIsMultithreadingActive(), 0);
    mutex.lock();
    // With the switch off, the conditional calls succeed without touching the mutex, although it
    // is held.
    EXPECT_TRUE(otherThreadGets());
    EXPECT_EQ(_KXSetMultithreadingActive(1), 1);
    // The second lock of the same thread, so two unlocks are needed before another thread gets the
    // mutex. This also proves that the plain lock() above was real while the switch was off.
    mutex.lockWhileMultithreading();
    EXPECT_FALSE(otherThreadGets());
    mutex.unlock();
    EXPECT_FALSE(otherThreadGets());
    mutex.unlock();
    EXPECT_TRUE(otherThreadGets());
    _KXSetMultithreadingActive(0);
}

TEST(Threads, workIsDoneWhereNoneCanStart)
{
    pthread_attr_t former, unaffordable;
    ASSERT_EQ(pthread_getattr_default_np(&former), 0);
    ASSERT_EQ(pthread_attr_init(&unaffordable), 0);
    // A stack of 2 to the power of 50 bytes cannot be reserved, so each thread started with the
    // default attributes fails.
    ASSERT_EQ(pthread_attr_setstacksize(&unaffordable, size_t(1) << 50), 0);
    ASSERT_EQ(pthread_setattr_default_np(&unaffordable), 0);
    // Proves that no thread can start; otherwise the count below would say nothing about the
    // fallback.
    EXPECT_THROW(std::thread([] {}).join(), std::system_error);
    std::atomic<int> numDone{0};
    // The second run shows that the failed starts of the first left the workers usable.
    for (int i = 0; i < 2; ++i) {
        kx::Workers::get().run(4, 1000, [&](size_t, int) { ++numDone; });
    }
    // Without this, later threads of the process could not start either.
    pthread_setattr_default_np(&former);
    EXPECT_EQ(numDone, 2000);
}

TEST(SystemInfo, everyProcessorHasACore)
{
    EXPECT_GE(kx::SystemInfo::getNumPhysicalProcessors(), 1);
    // A core can serve several virtual processors, but not less than one.
    EXPECT_GE(kx::SystemInfo::getNumVirtualProcessors(), kx::SystemInfo::getNumPhysicalProcessors());
}

TEST(ApplicationProperties, comeFromTheHostOrTheDefault)
{
    using kx::ApplicationProperties;
    KXApplicationPropertiesHook hook;
    // The host tells through found whether it knows the name; if not, its return value is ignored
    // and the default counts. An exception from the host must end in the default too.
    hook.getInt = [](void* userData, const char* name, short* found) {
        if (name == std::string("throws")) {
            throw KX_BAD_STATE;
        }
        *found = name == std::string("TextureMemoryInMB");
        return *static_cast<int*>(userData);
    };
    hook.getBool = [](void*, const char*, short* found) {
        *found = 1;
        // Not 1, to show that other values than zero count as true.
        return 2;
    };
    int memory = 42;
    // Points to a local variable, so the hook has to be removed before the test returns.
    hook.userData = &memory;
    KXSetApplicationPropertiesHook(&hook);
    EXPECT_EQ(ApplicationProperties::getInt("TextureMemoryInMB", 128), 42);
    EXPECT_EQ(ApplicationProperties::getInt("unknown", 128), 128);
    EXPECT_EQ(ApplicationProperties::getInt("throws", 128), 128);
    EXPECT_TRUE(ApplicationProperties::getBool("any", false));
    // The test sets no getString, so the default comes back.
    EXPECT_EQ(ApplicationProperties::getString("any", nullptr), nullptr);
    EXPECT_TRUE(ApplicationProperties::hasProperty("TextureMemoryInMB"));
    KXSetApplicationPropertiesHook(nullptr);
    EXPECT_EQ(ApplicationProperties::getInt("TextureMemoryInMB", 128), 128);
    EXPECT_FALSE(ApplicationProperties::hasProperty("TextureMemoryInMB"));
}

TEST(EventFilter, requestsGoToTheHost)
{
    // Static because the hook is a plain function pointer, and a lambda that captures cannot
    // become one.
    static std::vector<int> requests;
    KXAddEventFilterCB(nullptr, nullptr, 1, 2); // dropped: no host yet
    KXSetEventFilterApplicationHook(
        [](void*, int mode, void*, void*, int from, int to) { requests.insert(requests.end(), {mode, from, to}); },
        nullptr);
    KXAddEventFilterCB(nullptr, nullptr, 3, 4);
    KXRemoveEventFilterCB(nullptr, nullptr);
    KXSetEventFilterApplicationHook(nullptr, nullptr);
    // Adding arrives as mode 0 with its range, removing as mode 1 with an empty range. The 1 and 2
    // from before the hook must not turn up later.
    EXPECT_EQ(requests, (std::vector<int>{0, 3, 4, 1, 0, 0}));
}
