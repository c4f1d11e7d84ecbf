#include "kxMemory.h"
#include "kxReports.h"
#include "kxUtilsAPI.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {

/// Takes a block of the kernel utilities as text and frees it; "null" for none.
template <class Unit> std::basic_string<Unit> take(Unit* block)
{
    if (!block) {
        return {'n', 'u', 'l', 'l'};
    }
    const std::basic_string<Unit> text(block);
    KXFree(block);
    return text;
}

class Files : public testing::Test
{
protected:
    Files() { std::filesystem::create_directories(_folder); }
    ~Files() override { std::filesystem::remove_all(_folder); }
    std::string path(const char* name) const { return _folder / name; }

private:
    const std::filesystem::path _folder =
        std::filesystem::temp_directory_path() / ("kxFilesTest" + std::to_string(getpid()));
};
} // namespace

TEST_F(Files, areWrittenAppendedAndReadInParts)
{
    const std::string name = path("t\xc3\xa4st");
    EXPECT_EQ(KXFileWriteStringData(name.c_str(), "to be replaced, longer"), 0);
    EXPECT_EQ(KXFileWriteStringData(name.c_str(), "01234"), 0);
    EXPECT_EQ(KXFileAppendBinaryData(name.c_str(), "567", 3), 0);
    EXPECT_EQ(KXFileAppendStringData(name.c_str(), "89"), 0);
    EXPECT_EQ(take(KXFileReadAllAsString(name.c_str())), "0123456789");
    EXPECT_EQ(KXFileGetSizeFromName(name.c_str()), 10);
    EXPECT_EQ(take(KXFileReadChunkAsString(name.c_str(), 7, 100)), "789");
    EXPECT_EQ(take(KXFileReadChunkAsString(name.c_str(), 10, 5)), "");
    EXPECT_EQ(take(KXFileReadChunkAsString(name.c_str(), 11, 1)), "null");
    EXPECT_EQ(errno, EINVAL);

    const int descriptor = KXopen(name.c_str(), O_RDWR, 0);
    ASSERT_GE(descriptor, 0);
    EXPECT_EQ(KXFileWriteBinaryDataAt(descriptor, 2, "xy", 2), 0);
    EXPECT_EQ(KXFileGetBytePos(descriptor), 4);
    char* chunk = static_cast<char*>(KXFileReadChunkAsBinaryFromDesc(descriptor, 0, 2, 1));
    EXPECT_EQ(std::string(chunk, 2), "45");
    KXFree(chunk);
    EXPECT_EQ(KXFileAppendBinaryDataWithDescriptor(descriptor, "!", 1), 0);
    EXPECT_EQ(take(KXFileReadChunkAsStringFromDesc(descriptor, 0, 20)), "01xy456789!");
    EXPECT_FALSE(KXFileReadChunkAsBinaryFromDesc(descriptor, 0, 1, 2));
    EXPECT_EQ(KXclose(descriptor), 0);
}

TEST_F(Files, failuresGiveTheirCodes)
{
    const std::string missing = path("missing/file");
    const std::string folder = path("");
    const char data[] = "data";
    EXPECT_EQ(KXFileWriteBinaryData("/dev/full", data, 4), KX_DISK_OR_RESOURCE_FULL);
    EXPECT_EQ(KXFileWriteStringData("/dev/full", std::string(100000, 'a').c_str()), KX_DISK_OR_RESOURCE_FULL);
    EXPECT_EQ(KXFileAppendBinaryData("/dev/full", data, 4), KX_DISK_OR_RESOURCE_FULL);
    EXPECT_EQ(KXFileWriteBinaryData(missing.c_str(), data, 4), KX_OBJECT_OR_FILE_DOES_NOT_EXIST);
    EXPECT_EQ(KXFileWriteBinaryData(folder.c_str(), data, 4), KX_BAD_PARAMETER);
    EXPECT_EQ(KXFileWriteBinaryData(nullptr, data, 4), KX_INVALID_FILE_NAME);
    EXPECT_EQ(KXFileWriteStringData(missing.c_str(), nullptr), KX_BAD_PARAMETER);
    EXPECT_EQ(KXFileAppendBinaryDataWithDescriptor(-1, data, 4), KX_INVALID_FILE_DESCRIPTOR);
    EXPECT_EQ(KXremove(missing.c_str()), KX_OBJECT_OR_FILE_DOES_NOT_EXIST);
    EXPECT_EQ(KXrename(nullptr, "a"), KX_FILE_IO_ERROR);
    EXPECT_EQ(KXfclose(nullptr), KX_BAD_POINTER_OR_0);
    EXPECT_EQ(KXFileExists(missing.c_str()), 0);
    EXPECT_EQ(KXFileGetSizeFromName(missing.c_str()), -1);

    errno = 0;
    EXPECT_FALSE(KXFileReadAllAsBinary(missing.c_str()));
    EXPECT_EQ(errno, ENOENT);
    EXPECT_FALSE(KXFileReadAllAsBinary(folder.c_str()));
    EXPECT_EQ(errno, EISDIR);
}

TEST_F(Files, dataThatFitOnlyInPartAreAFailure)
{
    const std::string name = path("limited");
    const auto writeTooMuch = [&](bool append) {
        // The system then writes the first part of the data and refuses the rest.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit = {100000, 100000};
        setrlimit(RLIMIT_FSIZE, &limit);
        const std::string data(150000, 'a');
        _exit((append ? KXFileAppendBinaryData : KXFileWriteBinaryData)(name.c_str(), data.data(), data.size()));
    };
    EXPECT_EXIT(writeTooMuch(false), testing::ExitedWithCode(KX_OUT_OF_RESOURCES), "");
    KXremove(name.c_str());
    EXPECT_EXIT(writeTooMuch(true), testing::ExitedWithCode(KX_OUT_OF_RESOURCES), "");
    EXPECT_EQ(KXFileGetSizeFromName(name.c_str()), 100000);
}

TEST_F(Files, randomNamesDoNotExist)
{
    const std::string prefix = path("part");
    const std::string first = take(KXGetNonExistingRandomFileName(prefix.c_str()));
    EXPECT_EQ(first.find(prefix), 0u);
    EXPECT_EQ(first.find_first_not_of("0123456789", prefix.size()), std::string::npos);
    EXPECT_NE(first, take(KXGetNonExistingRandomFileName(prefix.c_str())));
}

TEST(Unicode, convertsWithItsLeniency)
{
    Reports reports;
    const auto utf16 = [](std::initializer_list<unsigned> units) {
        return std::basic_string<uint16_t>(units.begin(), units.end());
    };
    const std::string longText(29, 'a');
    struct
    {
        std::string utf8;
        std::basic_string<uint16_t> utf16;
        std::string latin1;
    } cases[] = {
        {"", utf16({}), ""},
        {"\xc3\xa4\xe2\x82\xac", utf16({0xe4, 0x20ac}), "\xe4?"},
        {"\xf0\x9f\x98\x80", utf16({0xd83d, 0xde00}), "?"},
        {"\xed\xa0\x80z", utf16({0xd800, 'z'}), "?z"},
        {"\xed\xb0\x80", utf16({0xdc00}), "?"},
        {"\xf4\x8f\xbf\xbf", utf16({0xdbff, 0xdfff}), "?"},
        {longText + "\xc3\xbf" + longText,
         std::basic_string<uint16_t>(29, 'a') + utf16({0xff}) + std::basic_string<uint16_t>(29, 'a'),
         longText + "\xff" + longText},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.utf8);
        EXPECT_EQ(take(KXConvertUTF8ToUTF16(c.utf8.c_str())), c.utf16);
        EXPECT_EQ(take(KXConvertUTF16ToUTF8(c.utf16.c_str())), c.utf8);
        EXPECT_EQ(take(KXConvertUTF8ToLatin1(c.utf8.c_str())), c.latin1);
        if (c.latin1.find('?') == std::string::npos) {
            EXPECT_EQ(take(KXConvertLatin1ToUTF8(c.latin1.c_str())), c.utf8);
            EXPECT_EQ(take(KXConvertLatin1ToUTF16(c.latin1.c_str())), c.utf16);
            EXPECT_EQ(take(KXConvertUTF16ToLatin1(c.utf16.c_str())), c.latin1);
        }
    }
    EXPECT_EQ(take(KXConvertUTF8ToUTF32("\xf0\x9f\x98\x80")), std::basic_string<uint32_t>(1, 0x1f600));
    const uint16_t pair[] = {0xd83d, 0xde00, 0};
    EXPECT_EQ(take(KXConvertUTF16ToLatin1(pair)), "??");
    EXPECT_FALSE(KXConvertUTF8ToUTF16(nullptr));
    EXPECT_TRUE(reports.takeMessages().empty());
}

TEST(Unicode, refusesMalformedTexts)
{
    Reports reports;
    for (const char* text :
         {"\xc3", "a\xe2\x82", "\xf0\x9f\x98", "\xc0\x80", "\xe0\x9f\xbf", "\xf0\x8f\xbf\xbf", "\xf4\x90\x80\x80",
          "\xf5\x80\x80\x80", "\x80", "\xc3(", "abcdefgh\xff"}) {
        EXPECT_FALSE(KXConvertUTF8ToUTF16(text)) << text;
        ASSERT_EQ(reports.infos.size(), 1u);
        EXPECT_EQ(reports.infos[0].handling, "Input string is illegal/malformed, returning NULL");
        EXPECT_FALSE(KXConvertUTF8ToLatin1(text)) << text;
        EXPECT_EQ(reports.takeMessages().size(), 1u);
    }
}

TEST(Memory, failuresFollowTheirHandling)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizers' allocators end the process instead of failing";
#endif
    Reports reports;
    const KXuint64 tooMuch = KXuint64(1) << 62;
    struct
    {
        int handling;
        int thrown;
        std::vector<std::string> reports;
    } cases[] = {
        {KX_MEMORY_RETURN_NULL, 0, {}},
        {KX_MEMORY_FATAL_RETURN_NULL, 0, {"KX Error 2:MemoryAllocationFailed"}},
        {KX_MEMORY_THROW, 2, {}},
        {KX_MEMORY_FATAL_THROW, 2, {"KX Error 2:MemoryAllocationFailed"}},
        {7, 0, {"KX Error 19:BadParameter"}},
    };
    char* block = KXStrDup("kept", KX_MEMORY_THROW);
    for (const auto& c : cases) {
        const auto handling = KXMemoryErrorHandling(c.handling);
        for (const bool resize : {false, true}) {
            int thrown = 0;
            try {
                EXPECT_FALSE(resize ? KXRealloc(block, tooMuch, handling) : KXAlloc(tooMuch, handling));
            } catch (int code) {
                thrown = code;
            }
            EXPECT_EQ(thrown, c.thrown);
            EXPECT_EQ(reports.takeMessages(), c.reports);
        }
    }
    EXPECT_STREQ(block, "kept");
    EXPECT_THROW(KXRealloc(block, 0, KX_MEMORY_THROW), int); // frees it
    EXPECT_FALSE(KXStrDup(nullptr, KX_MEMORY_THROW));
    EXPECT_FALSE(KXMemDup(nullptr, 5, KX_MEMORY_THROW));
    KXFree(nullptr);
}
