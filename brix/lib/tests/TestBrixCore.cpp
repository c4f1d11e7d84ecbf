#include "bxAutoFreeMemory.h"
#include "bxBits.h"
#include "bxCountedMemory.h"
#include "bxDebug.h"
#include "bxLargeFile.h"
#include "bxLog.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(Log, WritesNumbersAndFlushesFullBuffersAndLines)
{
    const std::string file = scratchFile("log");
    bxLog log;
    log.bindToFile(file);
    log << std::string(3000, 'x');
    EXPECT_EQ(contentOf(file).size(), 2046u);
    log << 0.1f << " " << 0.1 << " " << -5 << " " << UINT64_MAX << bxEndl;
    log.bindToFile("");
    log.logLine("nowhere");
    EXPECT_EQ(contentOf(file), std::string(3000, 'x') + "0.10000000 0.1000000000000000 -5 18446744073709551615\n");

    testing::internal::CaptureStderr();
    log.bindToFile("/no/such/log");
    log.logLine("swallowed");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Failed to open log file \"/no/such/log\"\n");
}

TEST(Assertions, FollowTheAnswer)
{
    std::istringstream answers("\ny\ni\n");
    std::streambuf* const input = std::cin.rdbuf(answers.rdbuf());
    testing::internal::CaptureStderr();
    bool ignore = false;
    EXPECT_FALSE(bxAssertAsk(true, "a", 7, "f", &ignore));
    EXPECT_FALSE(bxAssertAsk(false, "a", 7, "f", &ignore));
    EXPECT_EQ(
        testing::internal::GetCapturedStderr(), "Assertion failed: a in line 7 in file f\nstop execution (Y/N/I) ? ");
    EXPECT_TRUE(bxAssertAsk(false, "a", 7, "f", &ignore));
    EXPECT_FALSE(ignore);
    EXPECT_FALSE(bxAssertAsk(false, "a", 7, "f", &ignore));
    EXPECT_TRUE(ignore);
    std::cin.rdbuf(input);
    // In a new process: a mere fork would take the scratch folder with it when it exits.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(bxAssertExit(7, "f"), testing::ExitedWithCode(3), "Assertion failed in line 7 in file f");
}

TEST(AutoFreeList, DeletesFromTheFrontAndReportsTheHeap)
{
    struct Speaker
    {
        ~Speaker() { bxLogLine(name); }
        const char* name;
    };
    const std::string file = scratchFile("heap");
    bxLog::instance().bindToFile(file);
    bxCountedFree(bxCountedMalloc(1));
    const std::unique_ptr<void, void (*)(void*)> kept(bxCountedMalloc(1), bxCountedFree);
    {
        bxAutoFreeMemoryList list;
        list.add(new bxAutoFreeMemoryObject(new Speaker{"second"}));
        list.addBack(new bxAutoFreeMemoryObject(new Speaker{"third"}));
        list.add(nullptr);
        list.add(new bxAutoFreeMemoryObject(new Speaker{"first"}));
    }
    bxLog::instance().bindToFile("");
    EXPECT_TRUE(testing::internal::RE::PartialMatch(
        contentOf(file), "BEGIN.*first.*second.*third.*END.*ALLOCATIONS: 2\nFREES:       1\nBLOCKS:      1\n"));
}

TEST(LargeFile, ReachesBeyond4GiBUnderALongName)
{
    const std::string folder = scratchFile(std::string(200, 'a'));
    std::filesystem::create_directory(folder);
    const std::string name = folder + "/ä" + std::string(200, 'b');
    const uint64_t far = uint64_t(5) << 30;
    bxLargeFile file(name, bxLargeFile::Create);
    ASSERT_TRUE(file.seek(far));
    EXPECT_EQ(file.write("abc", 3), 3u);
    EXPECT_EQ(file.tell(), far + 3);

    ASSERT_TRUE(file.open(name, bxLargeFile::Read));
    char text[4] = {};
    EXPECT_TRUE(file.readAt(far, text, 3));
    EXPECT_STREQ(text, "abc");
    EXPECT_FALSE(file.readAt(far + 1, text, 3));
    EXPECT_EQ(file.write("abc", 3), 0u);
    EXPECT_TRUE(bxLargeFile::remove(name));
    EXPECT_FALSE(file.open(name, bxLargeFile::Read));
}

TEST(Bits, LogarithmsAndAxes)
{
    for (const auto& [n, bits] :
         {std::pair(-3, 0), {0, 0}, {1, 0}, {2, 1}, {3, 2}, {4096, 12}, {4097, 13}, {INT32_MAX, 31}}) {
        EXPECT_EQ(bxCeilLog2(n), bits);
        EXPECT_EQ(bxIsPowerOfTwo(n), n == 1 || n == 2 || n == 4096);
    }
    EXPECT_EQ(bxGetMajorAxisDirection({-2, 1, 1}), 5);
    EXPECT_EQ(bxGetMajorAxisDirection({2, 2, 1}), 2);
    EXPECT_EQ(bxGetMajorAxisDirection({2, 1, -2}), 1);
}
