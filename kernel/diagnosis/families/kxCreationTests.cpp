/*
 * Creates and deletes instances of the module while memory is counted: a single one in
 * _newDeleteTests, up to 50 living at the same time in _instantiationTests. Failed deletions are
 * reported as fatal, and leaks are looked for only if no deletion failed. Both methods return 0
 * only when disabled.
 */
#include "kxFamilyTools.h"
#include "kxGeneralTester.h"

#include <array>

namespace kx {

unsigned GeneralTester::_newDeleteTests()
{
    _showProgress("Testing module creation/deletion...");
    if (!(_enabledTests & NewDelete)) {
        return 0;
    }

    MemoryTester::startMemoryCounting();
    // The infos passed here let a failed creation be reported; _instantiationTests passes null and
    // merely counts the successes.
    const bool isDeleted = family::survivesDeletion(createNewInstance(*_module, &getInfo()));
    MemoryTester::finishMemoryCounting();

    const std::string when = "After deleting one instance of this module";
    if (isDeleted) {
        checkAndAddLeak(*_module, when);
    } else {
        getInfo().add(TestInfos::DeletionFailed, "", TestInfos::Fatal, _module->whoAmI(true));
    }
    checkAndAddExceeds(*_module, when);
    return NewDelete;
}

unsigned GeneralTester::_instantiationTests()
{
    _showProgress("Testing multiple instantiations...");
    if (!(_enabledTests & Instantiation)) {
        return 0;
    }

    // Starts with null pointers, so slots not reached in time, or whose creation failed, stay
    // null.
    std::array<BaseOp*, 50> instances{};
    unsigned numCreated = 0, numUndeleted = 0;
    MemoryTester::startMemoryCounting();
    for (size_t i = 0; i < instances.size() && !isTimeExceeded(); ++i) {
        instances[i] = createNewInstance(*_module, nullptr);
        numCreated += instances[i] != nullptr;
    }
    for (BaseOp* instance : instances) {
        numUndeleted += !family::survivesDeletion(instance);
    }
    MemoryTester::finishMemoryCounting();

    // Made after the counting has finished, so these strings do not enter the balance.
    const std::string count = std::to_string(numCreated);
    const std::string when = "After deleting a set of " + count + " instances of this module";
    if (numUndeleted) {
        family::reportCrash(
            getInfo(), *_module,
            " Error: Deleting\n" + std::to_string(numUndeleted) + " instances of (" + count +
                ") of this module failed.\n");
    } else {
        checkAndAddLeak(*_module, when);
    }
    checkAndAddExceeds(*_module, when);
    return Instantiation;
}

} // namespace kx
