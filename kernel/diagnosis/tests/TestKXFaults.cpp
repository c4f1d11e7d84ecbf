// What the Tester and its child process find in modules with known faults.

#include "TesterRun.h"

namespace {

const char* const ampleTime = "200000";

struct Fault
{
    const char* type;
    const char* counts; ///< fatals, errors, warnings
    std::vector<const char*> texts;
    bool needsMemoryCounts = false;
    Module::Values settings = {};
};

void PrintTo(const Fault& fault, std::ostream* stream)
{
    *stream << fault.type;
}

const Module::Values withoutImages = {{"testMultipleInputImages", "FALSE"}, {"testBaseInputsWTouch", "FALSE"}};

const Fault faults[] = {
    {"Faultless", "0 0 0", {}},
    {"BadModule",
     "0 3 7", // six families see its leaks
     {"control characters):\ninv alidField2, inv%alidField3.\n", "more than\nonce: fieldUsedTwice.\n",
      "untypical format:\n_invalidField1, inv alidField2, inv%alidField3, InvalidField4.\n",
      "one instance of this module the following memory leak left:\n#Leaked Bytes         =316\n",
      "set of 50 instances of this module the following memory leak left:\n#Leaked Bytes         =15800\n",
      "BadModule describes an invalid image: its data type is unknown"},
     true},
    {"FaultyCase", "0 0 1", {"case sensitivity: maxSize.\n"}},
    {"FaultyFieldClass", "0 1 0", {"'userFieldType::initClass':\nunknown.\n"}},
    {"FaultyReference", "0 0 1", {"reference external values", "\nreferring.\n"}},
    {"FaultyOddPages", "0 0 1", {"Page extents\nare changed to unusual values"}, false, withoutImages},
    {"FaultyConstructor", "1 0 0", {"module failed on reinstantiation"}},
    {"FaultyDestructor", "1 0 0", {"*** Module 'FaultyDestructor' crashed", "newDeleteTests"}},
    // Alone and with the first image.
    {"FaultyTouch",
     "2 0 0",
     {"2 times, at first:\nModule 'FaultyTouch': Failure", "of field with name 'trigger'\n",
      "'triggerThe error occured after connecting test image #0 and before updating image properties.\n'"}},
    {"FaultyValue", "1 0 0", {"Setting arbitrary values in field trigger caused module crash."}},
    {"FaultyBaseObject",
     "2 0 0",
     {"Handling of base field failed.\nThe module crashed after doing the following:\n"
      "Connecting the base type 'DiscList'.\n"}},
    {"FaultyBaseObjectWithImage", "2 0 0", {"third part", "crashed:\nConnecting the base type 'XMarkerList'.\n"}},
    {"FaultyProperties",
     "1 0 0",
     {"40 times, at first:", "When connecting test image #0\nand updating output 0 the module crashed.\n"}},
    {"FaultyPage",
     "1 0 0",
     {"40 times, at first:", "test image #0 and requesting image corners", "Error on requesting corner voxels."}},
    {"FaultyTile", "0 1 0", {"40 times, at first:", "gives none of its corner voxels:\n"}},
    {"FaultyPageEnd", "1 0 0", {"illegal write accesses into 'no mans land' after"}, true},
    {"FaultyPageStart", "1 0 0", {"illegal write accesses into 'no mans land' before"}, true},
    {"FaultySource", "1 0 0", {"*** Module 'FaultySource' crashed", "multiInImageTests"}},
    {"FaultyType", "0 1 0", {"FaultyType describes an invalid image: its data type is unknown"}},
    {"FaultyRange", "0 1 0", {"FaultyRange describes an invalid image: its minimum is above its maximum"}},
    {"FaultyPageExtent", "0 1 0", {"FaultyPageExtent describes an invalid image: its page extent is below 1"}},
    {"FaultyLeakPerPage", "0 0 1", {"requesting output data,\n", "#Leaked Bytes         =280\n"}, true},
    {"FaultyWriteBefore", "1 0 0", {">= 2 illegal write accesses into 'no mans land' before"}, true, withoutImages},
    // Once in the test of touches, and once with all images.
    {"FaultyWriteBehind", "2 0 0", {">= 2 illegal write accesses into 'no mans land' after"}, true},
    {"FaultyNullAccess", "1 0 0", {"*** Module 'FaultyNullAccess' crashed", "fieldTouchTests"}},
};

class Faults : public DiagnosisFixture, public testing::WithParamInterface<Fault>
{
};

TEST_P(Faults, AreFoundAndNothingElse)
{
    const Fault& fault = GetParam();
#ifdef __SANITIZE_ADDRESS__
    if (fault.needsMemoryCounts) {
        GTEST_SKIP() << "The sanitizer has taken the allocator.";
    }
#endif
    ASSERT_EQ(KXLoadLibrary("KXFaultyModules"), 0);
    Module::Values settings = {{"imgSizeLimit", "0"}, {"mSecsPerModule", ampleTime}, {"mSecsPerTest", ampleTime}};
    settings.insert(settings.end(), fault.settings.begin(), fault.settings.end());
    const TesterRun run(fault.type, settings);

    EXPECT_TRUE(run.hasTested()) << run.value("reportView");
    EXPECT_EQ(run.faults(), fault.counts) << run.messages();
    EXPECT_EQ(run.value("timeoutInfos"), "0");
    for (const char* text : fault.texts) {
        EXPECT_TRUE(run.has("infoView", text)) << text << "\nis not in\n" << run.messages();
    }
}

INSTANTIATE_TEST_SUITE_P(Tester, Faults, testing::ValuesIn(faults), testing::PrintToStringParamName());

} // namespace
