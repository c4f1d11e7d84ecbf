/*
 * Hands base objects to the base fields of one module instance and notes where the module throws.
 * BaseInputTrial collects the fields, runs the stages and remembers a crash. _baseInputTests
 * drives it: first without an image, then perhaps with field touches, then with a test image on
 * the inputs, and at last the deletion. The stages between the first and the deletion run only if
 * there are base fields, nothing has crashed and time is left. Memory is counted around the whole
 * trial, so the trial and its objects must be gone before the counting ends.
 */
#include "kxArbitraryValues.h"
#include "kxFamilyTools.h"
#include "kxGeneralTester.h"
#include "kxLists.h"
#include "kxTestInput.h"

namespace kx {

namespace {

/// Gives objects of several types to the base inputs of one instance, and reports in the name of the tested module.
class BaseInputTrial
{
public:
    BaseInputTrial(BaseOp& instance, const BaseOp& module, TestInfos& infos)
        : _instance(instance), _module(module), _infos(infos)
    {
        const FieldContainer& fields = instance.getFieldContainer();
        for (unsigned i = 0; i < fields.getSize(); ++i) {
            Field* const field = fields.getField(i);
            const RuntimeType* const type = field->getTypeId();
            // Classes derived from BaseField count as well, unlike in a comparison of type ids.
            // The null check has to come first, as a field may lack a type.
            if (type && type->isDerivedFrom(BaseField::getClassTypeId()) && !isOutputFieldName(field->getName())) {
                // Borrowed from the instance: these pointers are stale after deleteInstance.
                _inputs.push_back(static_cast<BaseField*>(field));
            }
        }
    }

    bool hasInputs() const { return !_inputs.empty(); }
    bool hasCrashed() const { return _hasCrashed; }

    void tryWithoutImage()
    {
        setObjects("\nHandling of base field failed.\nThe module crashed after doing the following:\n");
    }

    void tryWithImage()
    {
        // Spells out for the reports the parameters passed to the TestInput below, so both have to
        // change together.
        const std::string image = "image of extents 3x2x3x4x2x3, page extents 4x3x4x5x2x3, \n"
                                  "data type 'double' and fill pattern 'FILL_STRIPES' ";
        const auto atInput = [](int input) {
            return "\ninput " + std::to_string(input) +
                   " after base field connectings of \n'RasterFunction', NULL, 'XMarkerList' and finally 'DiscList' "
                   "\nthe module crashed. \n";
        };
        const int doubleType = 7;
        // Local to this method, so the inputs are disconnected below, before it is destroyed.
        TestInput source(
            TestImgState(TestParams({3, 2, 3, 4, 2, 3}, {4, 3, 4, 5, 2, 3}, doubleType, TestParams::FILL_STRIPES)));

        // A failing input does not end the loop; each input that throws gets its own report.
        for (int i = 0; i < _instance.getInputNum(); ++i) {
            if (!family::survives([&] { BaseTester::connect(source, _instance, i, true); })) {
                report("\nIn BaseInput test, second part: When connecting a test \n" + image + "to " + atInput(i));
            }
        }
        setObjects(
            "\nIn BaseInput test, third part: after connecting a test \n" + image +
            "to \nall inputs and doing the following the module \ncrashed:\n");
        for (int i = 0; i < _instance.getInputNum(); ++i) {
            if (!family::survives([&] { BaseTester::disconnect(_instance, i); })) {
                report(
                    "\nIn BaseInput test, fourth part: When disconnecting the test \n" + image + "from " + atInput(i));
            }
        }
    }

    /// Here, because its fields still point at the objects.
    void deleteInstance()
    {
        // A failure here sets the crash flag too, which _baseInputTests reads afterwards to leave
        // out the leak check.
        if (!family::survivesDeletion(&_instance)) {
            report("\nDeleting the module instance after all base input tests failed.\n");
        }
    }

private:
    // The search does the work: its predicate performs a step, and the first step that throws ends
    // it for that field. If the third one throws, the report ends with 'XMarkerList' and the disc
    // list is not set on that field. The other fields are still tried.
    void setObjects(const std::string& occasion)
    {
        // The texts in tryWithImage name these objects in the same order. The marker list is
        // replaced by the disc list without a null in between.
        const std::pair<Base*, const char*> steps[] = {
            {&_function, "Connecting the base type 'RasterFunction'.\n"},
            {nullptr, "Disconnecting the base type 'RasterFunction', setting NULL.\n"},
            {&_markers, "Connecting the base type 'XMarkerList'.\n"},
            {&_discs, "Connecting the base type 'DiscList'.\n"}};
        for (BaseField* input : _inputs) {
            const auto failed = std::find_if_not(std::begin(steps), std::end(steps), [input](const auto& step) {
                return family::survives([&] { input->setBaseValue(step.first); });
            });
            if (failed != std::end(steps)) {
                report(occasion + failed->second);
            }
        }
    }

    void report(const std::string& text)
    {
        _hasCrashed = true;
        family::reportCrash(_infos, _module, text);
    }

    BaseOp& _instance;
    const BaseOp& _module;
    TestInfos& _infos;
    std::vector<BaseField*> _inputs;
    RasterFunction _function;
    XMarkerList _markers;
    DiscList _discs;
    bool _hasCrashed = false;
};

} // namespace

unsigned GeneralTester::_baseInputTestWithoutFieldTouches()
{
    _showProgress("Testing base inputs withput field touching...");
    // The flag is checked first, so a disabled test does not run. The result is 0 as well when the
    // time ran out.
    return (_enabledTests & BaseInputsWithoutTouches) && _baseInputTests(false) ? BaseInputsWithoutTouches : 0u;
}

unsigned GeneralTester::_baseInputTestWithFieldTouches()
{
    _showProgress("Testing base inputs with field touching...");
    return (_enabledTests & BaseInputsWithTouches) && _baseInputTests(true) ? BaseInputsWithTouches : 0u;
}

// Returns only whether time was left at the end; crashes and leaks go into the infos.
bool GeneralTester::_baseInputTests(bool touchFields)
{
    bool crashed = false;
    family::startCountingWithoutCache();
    if (BaseOp* const instance = createNewInstance(*_module, nullptr)) {
        BaseInputTrial trial(*instance, *_module, getInfo());
        // The time is asked last, so a step is counted only when the other conditions hold.
        const auto goesOn = [&] { return trial.hasInputs() && !trial.hasCrashed() && !crashed && !isTimeExceeded(); };
        trial.tryWithoutImage();
        if (touchFields && goesOn()) {
            // Touches this very instance and starts no memory count, since one is already running.
            _fieldTouchTests(*instance, true, "The error occured while base field testing.\n", false, crashed);
        }
        if (goesOn()) {
            trial.tryWithImage();
        }
        trial.deleteInstance();
        crashed = crashed || trial.hasCrashed();
    }
    family::finishCountingWithoutCache();

    const std::string when = "After connecting multiple base types to base fields, \n"
                             "connecting a test image, testing base inputs again and \ndeleting the module";
    // A module that threw may have left memory behind for that reason, so no leak is reported
    // then. Overwritten memory is checked in both cases.
    if (!crashed) {
        checkAndAddLeak(*_module, when);
    }
    checkAndAddExceeds(*_module, when);
    return !isTimeExceeded();
}

} // namespace kx
