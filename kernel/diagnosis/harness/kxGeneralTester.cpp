/*
 * Runs the families of tests on one module in a fixed order, within a time limit for the module
 * and one for each family. The bits that the families return are gathered; whichever requested bit
 * is missing at the end is reported as a timeout. A family whose round leaked is run once more,
 * unheard by the collector.
 */
#include "kxGeneralTester.h"

#include "kxErrorCollector.h"

#include <functional>

namespace kx {

namespace {

const std::pair<GeneralTester::Test, const char*> testDescriptions[] = {
    {GeneralTester::FieldTypes, "test for correctly initialized runtime types of fields"},
    {GeneralTester::FieldNames, "test for invalid characters in field names"},
    {GeneralTester::FieldStyles, "test for non standard field styles"},
    {GeneralTester::FieldReferences, "test for value references"},
    {GeneralTester::PageExtents, "test of page extents"},
    {GeneralTester::NewDelete, "new/delete test"},
    {GeneralTester::Instantiation, "multiple instantiation test"},
    {GeneralTester::FieldTouches, "field touch test"},
    {GeneralTester::MultipleInputImages, "test with multiple input images"},
    {GeneralTester::BaseInputsWithoutTouches, "test with arbitrary base inputs"},
    {GeneralTester::BaseInputsWithTouches, "test with arbitrary base inputs and field touches"},
    {GeneralTester::ArbitraryFieldValues, "test with arbitrary field values"},
};

// Puts all missing tests into one message, with a sentence for each bit found in the table. With
// 0x060 the text names the new/delete test and the multiple instantiation test; with 0 nothing is
// added.
void addTimeouts(TestInfos& infos, const std::string& name, unsigned missing)
{
    std::string text;
    for (const auto& [test, description] : testDescriptions) {
        if (missing & test) {
            text +=
                "Test of Module " + name + " is incomplete: Could not complete " + description + " due to timeout.\n";
        }
    }
    if (missing) {
        infos.add(TestInfos::FreeText, "", TestInfos::Timeout, text);
    }
}

} // namespace

unsigned GeneralTester::applyTests(
    BaseOp& module, ErrorCollector& collector, unsigned tests, unsigned imageMode, unsigned imgSizeLimit,
    unsigned mSecsPerModule, unsigned mSecsPerTest)
{
    _module = &module;
    _enabledTests = tests;
    // Captured by reference and declared outside the loop, so a second round of the field touch
    // tests starts with the value that the first one left.
    bool crashed = false;
    const std::pair<std::string, std::function<unsigned()>> families[] = {
        {"fieldTests", [&] { return _fieldTests(); }},
        {"pageExtTests", [&] { return _pageExtTests(); }},
        {"newDeleteTests", [&] { return _newDeleteTests(); }},
        {"instantiationTests", [&] { return _instantiationTests(); }},
        {"fieldTouchTests", [&] { return _fieldTouchTests(module, false, "", true, crashed); }},
        {"baseInputTestWithoutFieldTouches", [&] { return _baseInputTestWithoutFieldTouches(); }},
        {"baseInputTestWithFieldTouches", [&] { return _baseInputTestWithFieldTouches(); }},
        {"arbitraryFieldValueTests", [&] { return _arbitraryFieldValues(true); }},
        {"multiInImageTests",
         [&] { return _multiInImageTests(imageMode & TouchFields, imgSizeLimit, imageMode & RequestData); }},
    };

    const std::string name = module.getTypeIdName();
    unsigned completed = 0;
    startTotalTimeCounting(mSecsPerModule);
    for (const auto& [label, run] : families) {
        if (isTotalTimeExceeded()) {
            break;
        }
        // First, so that whoever hears of the progress knows the family.
        collector.setCurrentDescription("\nWhile performing " + label + ":");
        _showProgress("Module " + name + ": Applying the test:" + label);
        _beginRound(Round::First);
        startTimeCounting(mSecsPerTest);
        completed |= run();
        // The second round gets its full time again. Its messages are dropped, as the first round
        // has already had them collected, and its result is ignored: only the first round decides
        // what is completed.
        if (_hasRoundLeaked()) {
            _beginRound(Round::Second);
            collector.setDeaf(true);
            startTimeCounting(mSecsPerTest);
            run();
            collector.setDeaf(false);
        }
    }
    _beginRound(Round::Only);

    // Bits that were completed without being requested drop out. With tests 0x030 and completed
    // 0x011, 0x020 remains, the new/delete test.
    addTimeouts(getInfo(), name, tests & ~completed);
    _showProgress("Test finished.");
    return completed;
}

} // namespace kx
