#pragma once

#include "kxBaseOp.h"
#include "kxTestInfos.h"

#include <chrono>

namespace kx {

/// What all testers have: a store for their findings, a progress callback, two time limits, and the steps that tests
/// of modules share. Used on one thread.
class KXDIAGNOSIS_EXPORT BaseTester
{
public:
    using ProgressCB = void (*)(void* user, const char* text);

    /// With a store of its own.
    BaseTester() = default;
    /// The store outlives the tester.
    explicit BaseTester(TestInfos& infos) : _givenInfos(&infos) {}
    virtual ~BaseTester() = default;

    TestInfos& getInfo();
    void setMemoryLeakMessages(bool on) { _areLeakMessagesOn = on; }
    bool areMemoryLeakMessagesOn() const { return _areLeakMessagesOn; }
    virtual void setProgressCB(void* user, ProgressCB callback);
    /// Either place may be null.
    virtual void getProgressCB(void** user, ProgressCB* callback) const;

    void startTimeCounting(unsigned milliseconds) { _time = {Clock::now(), milliseconds}; }
    bool isTimeExceeded() const;
    void startTotalTimeCounting(unsigned milliseconds) { _totalTime = {Clock::now(), milliseconds}; }
    bool isTotalTimeExceeded() const { return _totalTime.isExceeded(); }

    /// True when the text has anything but ASCII letters, digits and underscores. `replace` turns all from the first
    /// such character on into underscores.
    static bool checkCharacters(char* text, bool replace);
    static bool checkCharacters(std::string& text, bool replace);
    /// True for a name of untypical style.
    static bool checkFieldStyle(std::string name);
    static bool isSensiblePagePower(int extent);
    /// Without a file name nothing is written, and that is no failure. The reason for one is appended to `errors`.
    static bool save(const std::string& fileName, TreeNode& tree, std::string& errors);

    /// A new module of the same type, owned by the caller. Else null, and the reason goes to `infos` if there is one.
    static BaseOp* createNewInstance(const BaseOp& module, TestInfos* infos);
    /// The source's first output to an input of the target, if it has that input.
    static void connect(BaseOp& source, BaseOp& target, int input, bool attachFields);
    /// A negative input stands for all.
    static void disconnect(BaseOp& module, int input);

    /// The memory tester's counts, if they show a leak and leak messages are on; else empty.
    std::string getLeakedMemoryString(int numDeletedModules) const;
    void checkAndAddLeak(const BaseOp& module, const std::string& description);
    void checkAndAddExceeds(const BaseOp& module, const std::string& description);
    /// Asks for the corner voxels of all output images. One that gives none is a finding.
    void requestOutputData(BaseOp& module, const std::string& description);

protected:
    virtual void _showProgress(const std::string& text);

    /// The kernel's tables grow at first use, which looks like a leak. So a test's first round only notes that it saw
    /// one, and a second round reports its own leak and nothing else. Its time ends where that of the first did at the
    /// latest: further on, something else might be used for the first time.
    enum class Round { Only, First, Second };
    void _beginRound(Round round);
    bool _hasRoundLeaked() const { return _hasLeaked; }

private:
    using Clock = std::chrono::steady_clock;
    struct TimeLimit
    {
        Clock::time_point start;
        unsigned milliseconds = 0;

        bool isExceeded() const;
    };

    TestInfos& _store() { return _givenInfos ? *_givenInfos : _ownInfos; }

    TestInfos _ownInfos;
    TestInfos* _givenInfos = nullptr;
    TestInfos _repeatedInfos;
    ProgressCB _progressCB = nullptr;
    void* _progressUser = nullptr;
    bool _areLeakMessagesOn = true;
    Round _round = Round::Only;
    bool _hasLeaked = false;
    /// How often the time was found not to be exceeded, in this round and in the one before.
    mutable size_t _numSteps = 0;
    size_t _numFormerSteps = 0;
    TimeLimit _time;
    TimeLimit _totalTime;
};

} // namespace kx
