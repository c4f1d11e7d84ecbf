#include "BasaltfileHandleBase.h"
#include "BasaltMemory.h"
#include "BasaltrootPath.h"
#include "MemoryFormat.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <atomic>
#include <clocale>
#include <cmath>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sys/fsuid.h>
#include <sys/resource.h>
#include <thread>

namespace {

void describe2x2(MemoryImage& memory, Basalthandle set)
{
    memory.extents = {2, 2, 1};
    memory.strides = {1, 2, 4};
    memory.data.assign(4, 0);
    memory.unit = {2, 2, 1};
    BasaltsetImageSize(set, 2, 2, 2);
    BasaltsetImagePlanes(set, 1);
    BasaltsetImageColorSpace(set, 0);
    BasaltsetImageDataType(set, 0);
    BasaltsetImageBitDepth(set, 8);
}

} // namespace

TEST(BasaltLibrary, ErrorsAreFoundByTheNumberInTheirLastBrackets)
{
    EXPECT_STREQ(BasaltgetErrorString(806), "Tag data roundoff [806]");
    EXPECT_EQ(BasaltgetErrorString(0), nullptr);
    const char* const table[] = {"none", "five [-5]", "hidden [1:2] [x]", "[12] and more", ""};
    EXPECT_STREQ(BasaltgetUserErrorString(-5, table), "five [-5]");
    EXPECT_STREQ(BasaltgetUserErrorString(12, table), "[12] and more");
    EXPECT_EQ(BasaltgetUserErrorString(1, table), nullptr);
    EXPECT_STREQ(BasaltlongChar2Str(Basaltcode("Size")), "Size");
}

TEST(BasaltLibrary, MemoryGoesBackToWhereItCameFrom)
{
    static int blocks;
    blocks = 0;
    const auto alloc = [](size_t size) {
        ++blocks;
        return std::malloc(size);
    };
    const auto release = [](void* memory) {
        --blocks;
        std::free(memory);
    };
    Basaltinit(1);
    EXPECT_EQ(Basaltinit(2), kBasalterrWrongVersion);
    EXPECT_EQ(BasaltinitSetAlloc(1, alloc, nullptr), kBasalterrInvalidParameter);
    ASSERT_EQ(BasaltinitSetAlloc(1, alloc, release), 0);
    Basalthandle set = nullptr;
    ASSERT_EQ(BasaltnewImageParset(&set), 0);
    BasaltsetImageComment(set, "text");
    EXPECT_GT(blocks, 0);
    Basaltinit(1);
    BasaltdeleteImageParset(set);
    EXPECT_EQ(blocks, 0);

    ASSERT_EQ(BasaltinitSetAlloc(1, [](size_t) -> void* { return nullptr; }, release), 0);
    EXPECT_EQ(BasaltnewImageParset(&set), kBasalterrOutOfMemory);
    Basaltinit(1);
}

TEST(BasaltLibrary, HandlesOfOtherKindsOrOfThePastAreRefused)
{
    MemoryFormat format;
    MemoryFile file(kBasaltaccessRead);
    EXPECT_EQ(BasaltgetModuleFlags(file.file), -1);
    EXPECT_EQ(BasaltcloseDeleteFile(&format), kBasalterrInvalidHandle);
    EXPECT_EQ(BasaltcloseDeleteFile(nullptr), kBasalterrInvalidParameter);
    EXPECT_EQ(BasaltcopyParset(file.set, file.format), kBasalterrInvalidParameter);
    Basalthandle set = nullptr;
    BasaltnewImageParset(&set);
    EXPECT_EQ(BasaltdeleteFormatParset(set), kBasalterrInvalidHandle);
    EXPECT_EQ(BasaltdeleteImageParset(set), 0);
    EXPECT_EQ(BasaltdeleteImageParset(set), kBasalterrInvalidHandle);
}

TEST(BasaltLibrary, PropertiesHaveOneTypeAndOnePlace)
{
    MemoryFile file(kBasaltaccessRead);
    const int code = Basaltcode("Test");
    int value = -1, count = 0, values[4] = {};
    float number = 1;
    EXPECT_EQ(BasaltsetIntVProperty(file.set, code, 3, 5, 6, 7), 0);
    EXPECT_EQ(BasaltgetIntVProperty(file.set, code, 2, &count, nullptr, &value), 0);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(value, 6);
    EXPECT_EQ(BasaltgetFloatProperty(file.set, code, &number), kBasalterrDataTypeMismatch);
    EXPECT_EQ(BasaltsetIntProperty(file.set, code, 9), 0);
    EXPECT_EQ(BasaltgetIntAProperty(file.set, code, 4, &count, values), 0);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(values[0], 9);
    EXPECT_EQ(BasaltgetIntPropCheck(file.set, code, &value, 3, 0, 8, 77), 77);
    EXPECT_EQ(BasaltgetIntPropCheck(file.set, Basaltcode("None"), &value, 3, 0, 8, 77), 0);
    EXPECT_EQ(value, 3);

    char name[3];
    BasaltsetFormatName(file.format, "TIFF");
    EXPECT_EQ(BasaltgetFormatName(file.format, name, 3), 0);
    EXPECT_STREQ(name, "TI");
    EXPECT_EQ(BasaltraiseFormatFlags(file.format, 0x21), 0);
    EXPECT_EQ(BasaltunsetFormatFlags(file.format, 0x20), 0);
    EXPECT_TRUE(BasalttestFormatFlags(file.format, 0x01));
    EXPECT_FALSE(BasalttestFormatFlags(file.format, 0x20));
    const char* extension = nullptr;
    EXPECT_EQ(BasaltgetFilenameFormat("C:\\images\\one.tif", &extension), 0);
    EXPECT_STREQ(extension, "tif");
    for (const char* const none : {"/a.b/c", "a.b\\c", "one."}) {
        EXPECT_EQ(BasaltgetFilenameFormat(none, &extension), kBasalterrNoFormatName) << none;
    }
}

TEST(BasaltLibrary, TagValuesBecomeOtherTypes)
{
    std::setlocale(LC_ALL, ""); // as Qt does
    MemoryImage none;
    MemoryImage* image = &none;
    MemoryModule module(image);
    int count = 0;

    struct FloatRow
    {
        double from;
        int to;
        int condition;
    };
    const FloatRow rows[] = {
        {2.9, 2, 806}, {-2.9, -2, 806}, {2147483648.0, INT32_MAX, 805}, {-1e30, INT32_MIN, 805}, {NAN, 0, 805}};
    for (const FloatRow& row : rows) {
        int value = -1;
        EXPECT_EQ(module.convertDataToInt(&row.from, 1, kBasalttagFloat, 64, 1, &count, &value), 0);
        EXPECT_EQ(value, row.to) << row.from;
        EXPECT_EQ(module.getConditionError(), row.condition) << row.from;
    }
    const int integers[] = {100000, 3};
    uint16_t shorts[2];
    EXPECT_EQ(module.convertDataFromInt(integers, 2, kBasalttagUnsigned, 16, 2, &count, shorts), 0);
    EXPECT_EQ(shorts[0], 34464);
    EXPECT_EQ(module.getConditionError(), 805);

    // Numbers are found between anything else, and the text stays as it is.
    const char text[] = "12, -7; x +9 1e999";
    int numbers[2];
    EXPECT_EQ(module.convertDataToInt(text, 12, kBasalttagText, 8, 2, &count, numbers), 0);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(numbers[1], -7);
    float floats[4];
    EXPECT_EQ(module.convertDataToFloat(text, 18, kBasalttagText, 8, 4, &count, floats), 0);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(floats[2], 9);
    EXPECT_EQ(module.getConditionError(), 805);
    EXPECT_EQ(module.convertDataToInt("nan inf", 7, kBasalttagText, 8, 2, &count, numbers), kBasalterrBadTagType);
    EXPECT_EQ(module.convertDataToFloat("nan inf", 7, kBasalttagText, 8, 2, &count, floats), kBasalterrBadTagType);
    uint8_t byte = 0;
    module.convertDataFromString("300", 3, kBasalttagUnsigned, 8, 1, &count, &byte);
    EXPECT_EQ(byte, 44);

    struct TextRow
    {
        int capacity;
        const char* text;
        int count;
    };
    for (const TextRow& row : {TextRow{4, "1 2 ", 4}, TextRow{10, "1 2 3 ", 7}}) {
        char written[11] = "##########";
        const int values[] = {1, 2, 3};
        module.convertDataToString(values, 3, kBasalttagSigned, 32, row.capacity, &count, written);
        EXPECT_EQ(count, row.count);
        EXPECT_EQ(std::string(written, std::strlen(row.text)), row.text);
    }
    char half[8];
    const float number = 0.5f;
    module.convertDataToString(&number, 1, kBasalttagFloat, 32, 8, &count, half);
    EXPECT_STREQ(half, "0.5 ");
}

TEST(BasaltLibrary, FilesReportWhatHappened)
{
    const std::string name = scratchFile("forty");
    std::ofstream(name) << std::string(40, 'x');
    Basalthandle handle = nullptr;
    EXPECT_EQ(BasaltnewFileByName(&handle, "", 1), kBasalterrInvalidParameter);
    EXPECT_EQ(BasaltnewFileByName(&handle, "x", 3), kBasalterrInvalidParameter);
    ASSERT_EQ(BasaltnewFileByName(&handle, name.c_str(), kBasaltaccessRead), 0);
    auto& file = *static_cast<BasaltfileHandleBase*>(handle);
    char buffer[100];
    int done = -1;
    int64_t position = 0, size = 0;
    EXPECT_EQ(file.read(buffer, 1, &done), kBasalterrFileNotOpen);
    ASSERT_EQ(file.open(), 0);
    EXPECT_EQ(file.write(buffer, 1, &done), kBasalterrNoWriteAccess);
    EXPECT_EQ(file.read(buffer, 100, &done), kBasalterrEndOfFile);
    EXPECT_EQ(done, 40);
    EXPECT_TRUE(file.eof());
    EXPECT_EQ(file.read(buffer, 1, &done), kBasalterrEndOfFile);
    EXPECT_EQ(file.seek(7, BasaltfileHandleBase::FromStart), 0);
    EXPECT_EQ(file.getSize(&size), 0);
    EXPECT_EQ(file.tell(&position), 0);
    EXPECT_EQ(size, 40);
    EXPECT_EQ(position, 7);
    EXPECT_EQ(file.close(), 0);
    EXPECT_EQ(file.close(), kBasalterrFileNotOpen);
    EXPECT_EQ(file.open(), kBasalterrAccessDenied);
    BasaltcloseDeleteFile(handle);

    struct Row
    {
        const char* name;
        int error;
    };
    for (const Row& row : {Row{"/nowhere/x", kBasalterrFileNotFound}, Row{"/tmp", kBasalterrAccessDenied}}) {
        BasaltnewFileByName(&handle, row.name, kBasaltaccessRead);
        EXPECT_EQ(static_cast<BasaltfileHandleBase*>(handle)->open(), row.error) << row.name;
        BasaltcloseDeleteFile(handle);
    }
}

/// A file keeps what it had until a new one is complete.
TEST(BasaltLibrary, AFullDiskIsMetWhenTheFileIsClosed)
{
    Basalthandle handle = nullptr;
    ASSERT_EQ(BasaltnewFileByName(&handle, "/dev/full", kBasaltaccessWrite), 0);
    auto& file = *static_cast<BasaltfileHandleBase*>(handle);
    ASSERT_EQ(file.open(), 0);
    EXPECT_EQ(file.write("few", 3, nullptr), 0);
    EXPECT_EQ(file.close(), kBasalterrWriteFailure);
    BasaltcloseDeleteFile(handle);
}

TEST(BasaltLibrary, WritersOfOneNameLeaveEachOtherAlone)
{
    const std::string name = scratchFile("wanted by all");
    std::atomic<int> failures{0};
    std::vector<std::thread> writers;
    for (int i = 0; i < 3; ++i) {
        writers.emplace_back([&] {
            for (int n = 0; n < 500; ++n) {
                Basalthandle handle = nullptr;
                BasaltnewFileByName(&handle, name.c_str(), kBasaltaccessWrite);
                auto& file = *static_cast<BasaltfileHandleBase*>(handle);
                failures += file.open() || file.write("whole", 5, nullptr) || file.close();
                BasaltcloseDeleteFile(handle);
            }
        });
    }
    for (std::thread& writer : writers) {
        writer.join();
    }
    EXPECT_EQ(failures, 0);
    EXPECT_EQ(contentOf(name), "whole");
}

TEST(BasaltLibrary, AFileInAClosedFolderIsReplacedOnlyByAWholeImage)
{
    namespace fs = std::filesystem;
    std::string folder = fs::temp_directory_path() / "closed-XXXXXX";
    const std::string name = mkdtemp(folder.data()) + std::string("/image");
    std::ofstream(name) << "old";
    fs::permissions(name, fs::perms(0666));
    fs::permissions(folder, fs::perms(0555));
    const int user = setfsuid(65534); // for root, who may write everywhere
    for (const bool isIncomplete : {true, false}) {
        Basalthandle handle = nullptr;
        BasaltnewFileByName(&handle, name.c_str(), kBasaltaccessWrite);
        auto& file = *static_cast<BasaltfileHandleBase*>(handle);
        EXPECT_EQ(file.open(), 0);
        file.write("n", 1, nullptr);
        file.setIncomplete(isIncomplete);
        EXPECT_EQ(file.close(), 0);
        BasaltcloseDeleteFile(handle);
        EXPECT_EQ(contentOf(name), isIncomplete ? "old" : "n");
    }

    // The disk gets full when the image takes its place.
    Basalthandle handle = nullptr;
    BasaltnewFileByName(&handle, name.c_str(), kBasaltaccessWrite);
    auto& file = *static_cast<BasaltfileHandleBase*>(handle);
    EXPECT_EQ(file.open(), 0);
    file.write(std::string(10'000, 'n').data(), 10'000, nullptr);
    file.seek(0, BasaltfileHandleBase::FromStart);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit low{5000, usual.rlim_max};
    const auto former = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &low);
    EXPECT_EQ(file.close(), kBasalterrWriteFailure);
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, former);
    BasaltcloseDeleteFile(handle);
    EXPECT_EQ(contentOf(name), "n");

    setfsuid(uid_t(user));
    fs::permissions(folder, fs::perms(0700));
    fs::remove_all(folder);
}

TEST(BasaltLibrary, FailedWritingDamagesNoFile)
{
    const std::string folder = scratchFile("images"), name = folder + "/image.mem";
    std::filesystem::create_directory(folder);
    std::ofstream(name) << "old";
    MemoryFormat format;
    for (const int failingCall : {1, 0}) {
        MemoryImage memory;
        MemoryFile sets(kBasaltaccessWrite);
        describe2x2(memory, sets.set);
        memory.failingCall = failingCall;
        format.image = &memory;
        Basalthandle file = nullptr;
        BasaltnewFileByName(&file, name.c_str(), kBasaltaccessWrite);
        const int strides[] = {1, 2, 4};
        EXPECT_EQ(
            BasaltwriteImage(file, "1234", strides, sets.set, sets.format),
            failingCall ? int(kBasalterrBadImageFormat) : 0);
        BasaltcloseDeleteFile(file);
        EXPECT_EQ(contentOf(name), failingCall ? "old" : "");
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

/// Even when it was the last block that failed, and the caller ends the image as usual.
TEST(BasaltLibrary, AFailedBlockFailsTheWholeFile)
{
    const std::string name = scratchFile("blocks.mem");
    std::ofstream(name) << "old";
    MemoryFormat format;
    MemoryImage memory;
    MemoryFile sets(kBasaltaccessWrite);
    describe2x2(memory, sets.set);
    memory.failingCall = 1;
    format.image = &memory;
    Basalthandle file = nullptr, image = nullptr;
    BasaltnewFileByName(&file, name.c_str(), kBasaltaccessWrite);
    ASSERT_EQ(BasaltnewImageWrite(&image, file, sets.set, sets.format), 0);
    const int strides[] = {1, 2, 4}, origin[] = {0, 0, 0};
    ASSERT_EQ(BasaltsetBufferLayout(image, 0, memory.extents.data(), strides), 0);
    ASSERT_EQ(BasaltwriteImageHeader(image), 0);
    EXPECT_EQ(BasaltwriteImageBlock(image, "1234", origin, memory.extents.data()), kBasalterrBadImageFormat);
    EXPECT_EQ(BasaltendImageWrite(image), kBasalterrBadImageFormat);
    BasaltcloseDeleteFile(file);
    EXPECT_EQ(contentOf(name), "old");
}

TEST(BasaltLibrary, PlugInsThatDoNotLoadAreNamed)
{
    const std::string folder = scratchFile("plug-ins");
    std::filesystem::create_directory(folder);
    for (const char* name : {"/Basalt_JPEG.so", "/Basalt_JPEG_D.so", "/Other.so"}) {
        std::ofstream(folder + name) << "no library";
    }
    testing::internal::CaptureStderr();
    EXPECT_EQ(BasaltloadModules(folder.c_str(), nullptr), 0);
    const std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_EQ(messages.find("Image format plug-in " + folder + "/Basalt_JPEG.so cannot be loaded: "), 0u) << messages;
    EXPECT_EQ(std::count(messages.begin(), messages.end(), '\n'), 1);
    EXPECT_EQ(BasaltwriteImage2D((folder + "/a.jpeg").c_str(), "1234", 2, 2, 0, 0, 8), kBasalterrUnknownFormat);
    EXPECT_FALSE(std::filesystem::exists(folder + "/a.jpeg"));
    EXPECT_EQ(BasaltloadModules((folder + "/none").c_str(), nullptr), kBasalterrNoPluginDirectory);
}

TEST(BasaltLibrary, FormatsAreFoundByNameAliasAndTrial)
{
    MemoryFormat first, second;
    EXPECT_EQ(BasaltfindModuleByName("MEMORY"), &second);
    BasaltaddModule(&first);
    EXPECT_EQ(BasaltfindModuleByName("memory"), &first);
    EXPECT_EQ(BasaltfindModuleByAlias("RAM"), &first);
    EXPECT_EQ(BasaltfindModuleByAlias("ra"), nullptr);
    EXPECT_EQ(BasaltfindModuleByAlias(""), nullptr);
    Basalthandle one = nullptr;
    EXPECT_EQ(BasaltgetAllModules(1, &one), 2);
    EXPECT_EQ(one, &first);

    MemoryImage memory;
    MemoryFile file(kBasaltaccessWrite);
    describe2x2(memory, file.set);
    first.image = second.image = &memory;
    Basalthandle image = nullptr;
    BasaltsetFormatName(file.format, "jpeg");
    EXPECT_EQ(BasaltnewImageWrite(&image, file.file, file.set, file.format), kBasalterrUnknownFormat);
    BasaltsetFormatName(file.format, "mem");
    BasaltsetIntProperty(file.set, Basaltcode("Odd "), 1);
    EXPECT_EQ(BasaltnewImageWrite(&image, file.file, file.set, file.format), kBasalterrUnknownImageProperty);
    BasaltraiseFormatFlags(file.format, kBasaltfmtFlagAnyImageProperty);
    EXPECT_EQ(BasaltnewImageWrite(&image, file.file, file.set, file.format), 0);
    BasaltendImageWrite(image);
}

TEST(BasaltLibrary, ImagesThatCannotBeWrittenAreRefused)
{
    MemoryFormat format;
    struct Row
    {
        const char code[5];
        std::vector<int> values;
        int error;
    };
    const Row rows[] = {{"Colr", {2}, 303},          {"Colr", {7}, 305},
                        {"MnMx", {0, 300}, 308},     {"MnMx", {9, 2}, 308},
                        {"MnMx", {0, 1, 0, 1}, 309}, {"MnMx", {0, 255}, 0},
                        {"Bits", {65}, 307},         {"Size", {2, 0}, 302},
                        {"Size", {}, 301},           {"Size", {INT32_MAX, INT32_MAX, INT32_MAX}, 302}};
    for (const Row& row : rows) {
        MemoryImage memory;
        MemoryFile file(kBasaltaccessWrite);
        describe2x2(memory, file.set);
        format.image = &memory;
        BasaltsetIntAProperty(file.set, Basaltcode(row.code), int(row.values.size()), row.values.data());
        Basalthandle image = nullptr;
        EXPECT_EQ(BasaltnewImageWrite(&image, file.file, file.set, file.format), row.error) << row.code;
        if (image) {
            BasaltendImageWrite(image);
        }
    }
}

/// A base image's tags go into the new file and nowhere else, whatever happens.
TEST(BasaltLibrary, TagsOfABaseImageAreLentForOneFile)
{
    MemoryFormat format;
    MemoryImage old;
    old.tags = {{1, "one"}, {2, "two"}};
    MemoryFile oldFile(kBasaltaccessRead);
    describe2x2(old, oldFile.set);
    format.image = &old;
    Basalthandle base = nullptr;
    ASSERT_EQ(BasaltnewImageRead(&base, oldFile.file, oldFile.set, oldFile.format), 0);

    MemoryImage memory;
    MemoryFile file(kBasaltaccessWrite);
    describe2x2(memory, file.set);
    format.image = &memory;
    char own[] = "mine";
    BasaltaddImageTagEntry(file.set, 2, 9, kBasalttagText, 8, 0, own);
    BasaltaddImageTagEntry(file.set, 2, 4, kBasalttagText, 8, 0, own);
    ASSERT_EQ(BasaltsetBaseImage(file.set, base), 0);
    Basalthandle image = nullptr;
    ASSERT_EQ(BasaltnewImageWrite(&image, file.file, file.set, file.format), 0);
    BasalttagDirEntry entries[3];
    int count = 0;
    BasaltgetImageTagDir(file.set, 3, &count, entries);
    ASSERT_EQ(count, 2);
    EXPECT_EQ(entries[0].data, own);
    EXPECT_EQ(entries[0].count, 4);
    EXPECT_STREQ(static_cast<char*>(entries[1].data), "one");
    EXPECT_EQ(BasaltendImageWrite(image), kBasalterrNotInitialized);
    BasaltgetImageTagDir(file.set, 3, &count, entries);
    EXPECT_EQ(count, 1);

    BasaltendImageRead(base);
    EXPECT_EQ(BasaltnewImageWrite(&image, file.file, file.set, file.format), kBasalterrInvalidHandle);
}

TEST(BasaltLibrary, TagsAreReadAsTheCallerWants)
{
    MemoryFormat format;
    MemoryImage memory;
    memory.tags = {{1, "12 4.5"}};
    MemoryFile file(kBasaltaccessRead);
    describe2x2(memory, file.set);
    format.image = &memory;
    Basalthandle image = nullptr, child = nullptr, grandchild = nullptr;
    ASSERT_EQ(BasaltnewImageRead(&image, file.file, file.set, file.format), 0);
    ASSERT_EQ(BasaltnewChildImageRead(&child, image, 7, 0), 0);
    ASSERT_EQ(BasaltnewChildImageRead(&grandchild, child, 8, 1), 0);
    EXPECT_EQ(BasaltgetImageModule(grandchild), &format);
    EXPECT_EQ(BasaltnewChildImageRead(&child, file.set, 7, 0), kBasalterrInvalidHandle);

    int count = 0;
    float floats[3];
    char text[8];
    EXPECT_EQ(BasaltgetTagDataAsFloat(grandchild, 1, 3, &count, floats), 0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(floats[1], 4.5f);
    EXPECT_EQ(BasaltgetTagDataAsString(image, 1, 8, &count, text), 0);
    EXPECT_STREQ(text, "12 4.5");
    EXPECT_EQ(count, 7);
    EXPECT_EQ(BasaltgetTagData(image, 1, 0, &count, nullptr), 0);
    EXPECT_EQ(count, 6);
    EXPECT_EQ(BasaltgetTagData(image, 1, 0, nullptr, nullptr), kBasalterrInvalidParameter);
    EXPECT_EQ(BasaltgetTagDataAsInt(image, 9, 3, &count, &count), kBasalterrTagNotFound);

    EXPECT_EQ(BasaltendImageRead(image), 0);
    EXPECT_EQ(BasaltgetTagDataAsFloat(child, 1, 3, &count, floats), kBasalterrInvalidHandle);
    EXPECT_EQ(BasaltendImageRead(grandchild), 0);
    EXPECT_EQ(BasaltendImageRead(child), 0);
}
