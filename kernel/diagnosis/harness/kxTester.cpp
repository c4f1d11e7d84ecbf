#include "kxTester.h"

#include "kxErrorCollector.h"
#include "kxHandlingOff.h"
#include "kxMemoryTester.h"
#include "kxTestProcess.h"

#include <algorithm>
#include <climits>
#include <list>
#include <unordered_map>

namespace kx {

namespace {

/// A counter adds the findings of one importance and, where there are such, the kernel's messages of like weight.
const struct
{
    const char* name;
    TestInfos::Importance importance;
    unsigned long (ErrorCollector::*kernelCount)() const;
} testerCounters[] = {
    {"fatalInfos", TestInfos::Fatal, &ErrorCollector::getNumFatals},
    {"informationInfos", TestInfos::Information, &ErrorCollector::getNumInformation},
    {"warningInfos", TestInfos::Warning, &ErrorCollector::getNumWarnings},
    {"hintInfos", TestInfos::Hint, nullptr},
    {"noticeInfos", TestInfos::Notice, nullptr},
    {"testErrorInfos", TestInfos::TestError, &ErrorCollector::getNumErrors},
    {"testWarningInfos", TestInfos::TestWarning, nullptr},
    {"timeoutInfos", TestInfos::Timeout, nullptr},
};

const struct
{
    const char* name;
    unsigned test;
    unsigned imageMode;
    bool isCompliance; ///< else a test of stability
} testerSwitches[] = {
    {"testFieldTypes", GeneralTester::FieldTypes, 0, true},
    {"testFieldReferences", GeneralTester::FieldReferences, 0, true},
    {"testFieldStyles", GeneralTester::FieldStyles, 0, true},
    {"testFieldNames", GeneralTester::FieldNames, 0, true},
    {"testPageExtents", GeneralTester::PageExtents, 0, true},
    {"testNewDelete", GeneralTester::NewDelete, 0, false},
    {"testInstantiation", GeneralTester::Instantiation, 0, false},
    {"testFieldTouches", GeneralTester::FieldTouches, 0, false},
    {"testMultipleInputImages", GeneralTester::MultipleInputImages, 0, false},
    {"runMultipleInputImagesFieldTouches", 0, GeneralTester::TouchFields, false},
    {"runMultipleInputImagesDataRequests", 0, GeneralTester::RequestData, false},
    {"testBaseInputsWOTouch", GeneralTester::BaseInputsWithoutTouches, 0, false},
    {"testBaseInputsWTouch", GeneralTester::BaseInputsWithTouches, 0, false},
    {"testArbitraryFieldValues", GeneralTester::ArbitraryFieldValues, 0, false},
};

unsigned limitOf(const IntField& field, unsigned factor = 1)
{
    return unsigned(std::clamp<KXint64>(field.getIntValue(), 0, UINT_MAX / factor)) * factor;
}

void addLine(TestInfos& infos, const std::string& text)
{
    infos.add(TestInfos::FreeText, "", TestInfos::Info, text);
}

/// A module that is deleted while it works lives on until it returns, but no longer has a slot.
bool isDeleted(const BaseOp& module)
{
    for (int slot = 0; slot < BaseOp::getNumBaseOps(); ++slot) {
        if (BaseOp::getBaseOp(slot) == &module) {
            return false;
        }
    }
    return true;
}

/// Deleting one has ended a child, and would end this process. From now on those that exist are only unlinked.
void neverDelete(const RuntimeType* type)
{
    static auto* const uses = new std::list<ModuleUse>;
    for (int slot = 0; slot < BaseOp::getNumBaseOps(); ++slot) {
        BaseOp* const module = BaseOp::getBaseOp(slot);
        if (module && module->getTypeId() == type) {
            uses->emplace_back(*module);
        }
    }
}

/// Takes a finding once in each family of tests, with the number of its repetitions, as a fault shows itself at every
/// field and every test image.
class FindingsOfFamilies : public TestInfos
{
public:
    /// The collector's description names the family.
    explicit FindingsOfFamilies(const ErrorCollector& errors) : _errors(errors) {}

    void
    add(Messages kind, const std::string& place, Importance importance, std::string first, std::string second) override
    {
        // Of writes beside blocks each message has the number of all so far.
        const bool isTotal = kind == MemoryOverwritten;
        std::string key = _errors.getCurrentDescription() + '\n' + std::to_string(kind) + '\n' +
                          (isTotal ? second : withoutImageNumbers(first + '\n' + second));
        if (_size > maxSize && !_places.count(key)) {
            key = first = "Another message. There are too many to show them all.";
        }
        const auto [known, isNew] = _places.try_emplace(key, _found.size());
        if (isNew) {
            _found.push_back({{kind, place, importance, first, second}, 0});
            _size += first.size();
        }
        auto& [entry, number] = _found[known->second];
        if (isTotal) {
            entry.first = first;
        } else {
            ++number;
        }
    }

    void addKernelMessage(const std::string& text)
    {
        add(FreeText, "", Info, _errors.getCurrentDescription() + "\n" + text, "");
    }

    void copyTo(TestInfos& infos) const
    {
        for (const auto& [entry, number] : _found) {
            const std::string times = number > 1 ? std::to_string(number) + " times, at first:" : "";
            infos.add(entry.kind, entry.place + times, entry.importance, entry.first, entry.second);
        }
    }

private:
    /// A module may report in a loop, each time another number. A view would take minutes to show it all.
    static constexpr size_t maxSize = 500000;

    /// And without the time in a message of the kernel, and the latest calls that a fatal one lists.
    static std::string withoutImageNumbers(std::string text)
    {
        text.erase(std::min(text.find("\nCall stack of functions"), text.size()));
        for (size_t at = text.find(':'); at != text.npos && at + 9 < text.size(); at = text.find(':', at + 1)) {
            if (text[at + 3] == ':' && text[at + 6] == ':' && text[at + 9] == ':') {
                text.erase(at, 9);
                break;
            }
        }
        static const std::string mark = "test image #";
        std::string result;
        size_t end = 0;
        for (size_t at; (at = text.find(mark, end)) != text.npos;) {
            result.append(text, end, at - end);
            end = std::min(text.find_first_not_of("0123456789", at + mark.size()), text.size());
        }
        return result.append(text, end);
    }

    const ErrorCollector& _errors;
    std::vector<std::pair<Entry, size_t>> _found;
    std::unordered_map<std::string, size_t> _places;
    size_t _size = 0;
};

} // namespace

/// What has become of the modules of a run.
struct Tester::Tally
{
    struct ModuleNames
    {
        size_t count = 0;
        std::string text;

        void add(const std::string& name) { text += (count++ ? ", " : "") + name; }
    };

    size_t completed = 0;
    size_t timedOut = 0;
    size_t failed = 0;
    size_t stopped = 0;
    size_t notStarted = 0;
    size_t messages = 0;
    ModuleNames excluded;
    ModuleNames withMessages;
    ModuleNames withoutMessages;
    ModuleNames memoryUnchecked;
    TestInfos details;
    std::array<KXint64, std::size(testerCounters)> counts{};

    void write(TestInfos& report, size_t numModules) const;
};

void Tester::Tally::write(TestInfos& report, size_t numModules) const
{
    const auto addCount = [&report](size_t count, const char* text) { addLine(report, std::to_string(count) + text); };
    addCount(numModules, " Modules in list to be tested.");
    addCount(completed + timedOut + failed + stopped, " modules tested.");
    const std::pair<size_t, const char*> ends[] = {
        {completed, " module tests fully completed."},
        {timedOut, " module tests not completed due to timeout of module test time."},
        {failed, " module tests not completed due to a fatal error."},
        {stopped, " module tests not completed due to a stop."},
        {notStarted, " module tests not started due timeout of general test time."},
    };
    for (const auto& [count, text] : ends) {
        if (count) {
            addCount(count, text);
        }
    }
    if (excluded.count) {
        addCount(excluded.count, " Modules explicitly excluded from testing (see also 'Messages').");
        addLine(report, excluded.text + "\n");
    }
    addCount(messages, " messages from testing the following modules (see also 'Messages').");
    addLine(report, withMessages.text + "\n");
    addCount(withoutMessages.count, " modules tested without messages:");
    addLine(report, withoutMessages.text + "\n");
    if (memoryUnchecked.count) {
        addLine(report, "Memory was not checked for leaks and overwrites in:\n" + memoryUnchecked.text + "\n");
    }
    if (messages + notStarted + timedOut + stopped) {
        addLine(report, "\n********* DETAILS **********\n");
        report.append(details);
    }
}

KX_CLASS_SOURCE(Tester)

Tester::Tester() : BaseOp(0, 0)
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _status = fields.addString("status");
    _testedPercentage = fields.addProgress("testedPercentage");
    _moduleConnection = fields.addNotify("moduleConnection");
    _getConnectedModules = fields.addNotify("getConnectedModules");
    _getRuntimeModules = fields.addNotify("getRuntimeModules");
    _getInstantiatedModules = fields.addNotify("getInstantiatedModules");
    _imgSizeLimit = fields.addInt("imgSizeLimit");
    _secsTotal = fields.addInt("secsTotal");
    _mSecsPerModule = fields.addInt("mSecsPerModule");
    _mSecsPerTest = fields.addInt("mSecsPerTest");
    _tryMemoryLeakDetection = fields.addBool("tryMemoryLeakDetection");
    _startTesting = fields.addNotify("startTesting");
    _stopTesting = fields.addNotify("stopTesting");
    _doNotTest = fields.addString("doNotTest");
    _moduleView = fields.addString("moduleView");
    _reset = fields.addNotify("resetTests");
    _infoView = fields.addString("infoView");
    _reportView = fields.addString("reportView");
    for (size_t i = 0; i < _counters.size(); ++i) {
        _counters[i] = fields.addInt(testerCounters[i].name);
    }
    _enableAllTests = fields.addNotify("enableAllTests");
    _disableAllTests = fields.addNotify("disableAllTests");
    _enableStabilityTests = fields.addNotify("enableStabilityTests");
    _enableStandardComplianceTests = fields.addNotify("enableStandardComplianceTests");
    for (size_t i = 0; i < _switches.size(); ++i) {
        _switches[i] = fields.addBool(testerSwitches[i].name);
        _switches[i]->setBoolValue(true);
    }

    _imgSizeLimit->setIntValue(32768);
    _secsTotal->setIntValue(900);
    _mSecsPerModule->setIntValue(10000);
    _mSecsPerTest->setIntValue(2500);
    _tryMemoryLeakDetection->setBoolValue(true);
    _doNotTest->setStringValue("ErrorTest\nTester\nTest\nControl\nChecksum");
}

void Tester::activateAttachments()
{
    BaseOp::activateAttachments();
    if (!_isRunning) {
        _resetTests();
    }
}

void Tester::handleNotification(Field* field)
{
    _activateTests(
        field == _enableAllTests, field == _disableAllTests, field == _enableStabilityTests,
        field == _enableStandardComplianceTests);
    if (_isRunning) {
        // A script's touch arrives here; a click is seen by polling.
        _isStopped = _isStopped || field == _stopTesting;
        return;
    }
    if (field == _getConnectedModules) {
        _collector.appendModulesFromFieldConnections(*_moduleConnection);
    } else if (field == _getRuntimeModules) {
        _collector.appendModulesFromRuntime();
    } else if (field == _getInstantiatedModules) {
        _collector.appendModulesFromInstantiatedModules();
    } else if (field == _reset) {
        _resetTests();
    } else if (field == _startTesting) {
        _applyTests();
    } else {
        return;
    }
    _updateViews();
}

void Tester::_activateTests(bool all, bool none, bool stability, bool compliance)
{
    for (size_t i = 0; i < _switches.size(); ++i) {
        if (all || none || (testerSwitches[i].isCompliance ? compliance : stability)) {
            _switches[i]->setBoolValue(!none);
        }
    }
}

void Tester::_updateViews()
{
    _moduleView->setStringValue(_collector.getModuleNameList());
    _infoView->setStringValue(_infos.getResult());
    _reportView->setStringValue(_report.getResult());
}

void Tester::_resetTests()
{
    _isStopped = false;
    for (IntField* counter : _counters) {
        counter->setIntValue(0);
    }
    _testedPercentage->setFloatValue(0);
    _status->setStringValue("");
    _report.reset();
    _infos.reset();
    _updateViews();
}

bool Tester::_isBreaked()
{
    // A host that has asked for an end lets no further click through, so that is a stop too.
    bool isAsked = shouldTerminate() || isDeleted(*this);
    while (const NotifyField* pressed = getPressedNotifyField()) {
        isAsked = isAsked || pressed == _stopTesting;
    }
    _isStopped = _isStopped || isAsked;
    return isAsked;
}

void Tester::_statusUpdateCB(void* tester, const char* text)
{
    auto& self = *static_cast<Tester*>(tester);
    self._status->setStringValue(text ? text : "");
    self._isBreaked();
}

TestOrder Tester::_makeOrder() const
{
    TestOrder order{
        0,
        0,
        limitOf(*_imgSizeLimit),
        limitOf(*_mSecsPerModule),
        limitOf(*_mSecsPerTest),
        _tryMemoryLeakDetection->getBoolValue()};
    for (size_t i = 0; i < _switches.size(); ++i) {
        if (_switches[i]->getBoolValue()) {
            order.tests |= testerSwitches[i].test;
            order.imageMode |= testerSwitches[i].imageMode;
        }
    }
    return order;
}

Tester::Outcome Tester::_applyGeneralTests(BaseOp& module, TestInfos& infos, ErrorCollector& errors, Tally& tally)
{
    _status->setStringValue("Testing " + module.whoAmI(true) + "...");
    const TestOrder order = _makeOrder();
    std::optional<unsigned> completed;
    bool wasMemoryChecked = false;
    if (TestProcess::canTest(module)) {
        TestProcess child(module, infos, errors);
        completed = child.run(order, [this](const std::string& progress) {
            if (!progress.empty() && progress != _status->getStringValue()) {
                _status->setStringValue(progress);
            }
            _isBreaked();
            return !_isStopped;
        });
        wasMemoryChecked = child.wasMemoryChecked();
    } else {
        completed = order.carryOut(module, infos, errors, this, _statusUpdateCB);
    }
    if (!wasMemoryChecked) {
        tally.memoryUnchecked.add(module.whoAmI(true));
    }
    if (!completed && _isStopped) {
        return Outcome::Stopped;
    }
    if (!completed) {
        if (errors.getCurrentDescription().find("newDeleteTests") != std::string::npos) {
            neverDelete(module.getTypeId());
        }
        return Outcome::Failed;
    }
    return order.tests & ~*completed ? Outcome::TimedOut : Outcome::Complete;
}

void Tester::_test(BaseOp& module, Tally& tally)
{
    TestInfos infos;
    ErrorCollector errors;
    FindingsOfFamilies findings(errors), kernelMessages(errors);
    errors.setListener([&](KXMessageType, const char* text) { kernelMessages.addKernelMessage(text); });
    std::string verdict;
    const Outcome outcome = _applyGeneralTests(module, findings, errors, tally);
    switch (outcome) {
    case Outcome::Complete:
        ++tally.completed;
        verdict = "Complete ";
        break;
    case Outcome::TimedOut:
        ++tally.timedOut;
        verdict = "Incomplete test due to timeout ";
        break;
    case Outcome::Failed:
        ++tally.failed;
        verdict = "Incomplete test due to a fatal error ";
        break;
    case Outcome::Stopped:
        ++tally.stopped;
        verdict = "Incomplete test due to a stop ";
        addLine(
            tally.details, ">>>>>> '" + module.whoAmI(true) + "' stopped." + errors.getCurrentDescription() + "\n" +
                               _status->getStringValue());
        break;
    }
    errors.setDeaf(true);
    findings.copyTo(infos);

    const std::string name = module.whoAmI(true);
    const size_t messages = errors.getTotalNumMess() + infos.getNumberOfMessages(TestInfos::Message);
    tally.messages += messages;
    if (messages || outcome != Outcome::Stopped) {
        (messages ? tally.withMessages : tally.withoutMessages).add(name);
    }
    if (messages) {
        addLine(
            tally.details, ">>>>>> '" + name + "' tested: " + verdict + "(" + std::to_string(messages) +
                               " messages, see 'Messages').");
    }
    if (errors.getTotalNumMess()) {
        addLine(infos, "\n********* KX MESSAGES **********\n");
        kernelMessages.copyTo(infos);
    }
    _infos.append(infos);
    for (size_t i = 0; i < _counters.size(); ++i) {
        const auto& counter = testerCounters[i];
        tally.counts[i] += infos.getNumberOfMessages(counter.importance);
        tally.counts[i] += counter.kernelCount ? KXint64((errors.*counter.kernelCount)()) : 0;
        _counters[i]->setIntValue(tally.counts[i]);
    }
}

void Tester::_applyTests()
{
    struct Running
    {
        bool& flag;
        ~Running() { flag = false; }
    } running{_isRunning = true};
    MemoryTester::activateTester();
    _resetTests();
    _collector.setForbiddenModules(_doNotTest->getStringValue());
    _timer.startTimeCounting(limitOf(*_secsTotal, 1000));

    Tally tally;
    const std::vector<BaseOp*>& modules = _collector.getModuleList();
    for (size_t i = 0; i < modules.size() && !_isStopped; ++i) {
        BaseOp& module = *modules[i];
        std::string name = module.whoAmI(false);
        if (BaseTester::checkCharacters(name, false)) {
            addLine(tally.details, "Could not test module '" + name + "' since its name is invalid.");
            continue;
        }
        _status->setStringValue(name);
        _testedPercentage->setFloatValue(float(i) / float(modules.size()));
        const std::string mark = ">>>>>> '" + module.whoAmI(true) + "'";
        if (_collector.isForbiddenModule(name)) {
            tally.excluded.add(name);
            addLine(tally.details, mark + " not tested since it's in the list of excluded modules.");
        } else if (_timer.isTimeExceeded()) {
            ++tally.notStarted;
            addLine(_report, mark + ": Not tested due to timeout.");
        } else {
            _test(module, tally);
        }
        _isBreaked();
    }

    _isStopped = false;
    tally.write(_report, modules.size());
    _testedPercentage->setFloatValue(1);
    _status->setStringValue("");
    MemoryTester::deactivateTester();
}

} // namespace kx
