#include "TagwoodException.h"
#include "TagwoodUIDGenerator.h"

#include <gtest/gtest.h>

#include <chrono>
#include <regex>
#include <set>
#include <sstream>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

using namespace Tagwood_Utils;

namespace {

const int threads = 8;
const int uidsOfThread = 500;

/// What eight threads of a new process make.
std::string makeUIDs(const std::string& root)
{
    UIDGenerator::initialize(root, "3", "42");
    std::vector<std::string> texts(threads);
    std::vector<std::thread> running;
    for (std::string& text : texts) {
        running.emplace_back([&text] {
            for (int i = 0; i < uidsOfThread; ++i) {
                text += UIDGenerator::uid() + '\n';
            }
        });
    }
    std::string all;
    for (int i = 0; i < threads; ++i) {
        running[size_t(i)].join();
        all += texts[size_t(i)];
    }
    return all;
}

/// Starts the work in a process of its own; its text comes through the returned pipe.
template <typename Work> FILE* startProcess(const Work& work)
{
    int ends[2];
    if (pipe(ends) != 0) {
        return nullptr;
    }
    if (fork() == 0) {
        close(ends[0]);
        std::string text;
        try {
            text = work();
        } catch (const Tagwood::Exception& exception) {
            text = exception.description();
        }
        FILE* out = fdopen(ends[1], "w");
        fwrite(text.data(), 1, text.size(), out);
        fclose(out);
        _exit(0);
    }
    close(ends[1]);
    return fdopen(ends[0], "r");
}

std::string readAll(FILE* pipe)
{
    std::string text;
    char buffer[4096];
    while (const size_t count = fread(buffer, 1, sizeof buffer, pipe)) {
        text.append(buffer, count);
    }
    fclose(pipe);
    wait(nullptr);
    return text;
}

class UIDs : public testing::TestWithParam<const char*>
{
};

TEST_P(UIDs, AreValidAndAllDifferent)
{
    std::vector<FILE*> pipes;
    for (int process = 0; process < 4; ++process) {
        pipes.push_back(startProcess([] { return makeUIDs(GetParam()); }));
    }
    std::string text;
    for (FILE* pipe : pipes) {
        text += readAll(pipe);
    }
    if (text.find("CANNOT GET MAC") != std::string::npos) {
        GTEST_SKIP() << "no network adapter here";
    }

    const std::regex valid("(0|[1-9][0-9]*)(\\.(0|[1-9][0-9]*))+");
    std::set<std::string> uids;
    std::istringstream lines(text);
    for (std::string uid; std::getline(lines, uid);) {
        EXPECT_TRUE(std::regex_match(uid, valid) && uid.size() <= 64) << uid;
        EXPECT_EQ(uid.find(GetParam()), 0u);
        uids.insert(uid);
    }
    EXPECT_EQ(uids.size(), size_t(4 * threads * uidsOfThread));
}

INSTANTIATE_TEST_SUITE_P(Roots, UIDs, testing::Values("1.2.3", "1.2.840.113619.2", "1.3.6.1.4.1.1234567.89.12"));

TEST(UIDGenerator, IsInitializedOnce)
{
    EXPECT_THROW(UIDGenerator::uid(), Tagwood::Exception);
    const auto start = [](const std::string& root) {
        return readAll(startProcess([&root] {
            UIDGenerator::initialize(root, "3", "42");
            UIDGenerator::initialize(root, "3", "42");
            return std::string();
        }));
    };
    const std::string twice = start("1.2.3");
    EXPECT_TRUE(twice == "INITIALIZED TWICE" || twice == "CANNOT GET MAC") << twice;
    const std::string tooLong = start("1.2.3" + std::string(40, '4'));
    EXPECT_TRUE(tooLong == "UID ROOT TOO LONG" || tooLong == "CANNOT GET MAC") << tooLong;
}

TEST(Threads, AndSemaphores)
{
    void* semaphore = nullptr;
    thread_initsemaphore(semaphore, 0);
    EXPECT_FALSE(thread_waitsemaphore(semaphore, 10));
    void* thread = thread_start(
        [](void* argument) {
            thread_waitsemaphore(*static_cast<void**>(argument));
            return 0u;
        },
        &semaphore);
    EXPECT_TRUE(thread_running(thread));
    thread_postsemaphore(semaphore);
    thread_await(thread);
    thread_postsemaphore(semaphore);
    EXPECT_TRUE(thread_waitsemaphore(semaphore, 0));
    thread_destroysemaphore(semaphore);
}
} // namespace
