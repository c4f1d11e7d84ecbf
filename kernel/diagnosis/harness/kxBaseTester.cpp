/*
 * Provides what the testers share: time limit and rounds, creation and connection of modules,
 * checks of names and page extents, and reports on memory and corner voxels. _beginRound carries
 * the number of steps over from the round before, and isTimeExceeded ends a second round at that
 * number. Findings made through getInfo go into a separate list during the second round. Leaks
 * take another way: the first round merely notes them, and later rounds write them to the store.
 */
#include "kxBaseTester.h"

#include "kxMemoryTester.h"
#include "kxStringConversion.h"
#include "kxTreeNode.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kx {

namespace {

// True if there is a character other than an ASCII letter, a digit or an underscore; an empty
// range gives false. Replacing does not change the result, since the position is found before.
bool checkRange(char* begin, char* end, bool replace)
{
    char* const invalid = std::find_if_not(begin, end, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
    });
    if (replace) {
        std::fill(invalid, end, '_');
    }
    return invalid != end;
}

/// The corners of the first line, then those of the first slice, and so on up to the image's last dimension. Gives an
/// error code if every request fails.
int requestCorners(BaseOp& module, int output, const ImageVector extent)
{
    int code = KX_OK;
    bool hasVoxel = false;
    constexpr int floatType = 6;
    int dimensions = 6;
    // Drops trailing dimensions of extent 1, whose corners would coincide, but keeps at least one.
    // For 100x80x1x1x1x1 two remain, which makes 2 + 4 = 6 requests.
    while (dimensions > 1 && extent[dimensions - 1] == 1) {
        --dimensions;
    }
    for (int used = 1; used <= dimensions; ++used) {
        for (int pattern = 0; pattern < 1 << used; ++pattern) {
            ImageVector corner;
            for (int d = 0; d < 6; ++d) {
                // Bit d of the pattern chooses between the first and the last voxel in dimension
                // d. With 100x80, pattern 2 is binary 10 and gives x = 0, y = 79.
                corner[d] = (pattern >> d & 1) * (extent[d] - 1);
            }
            // The box below starts and ends at the same corner, so a single float is room enough.
            float voxel = 0;
            void* buffer = &voxel;
            code = BaseOp::getTile(&module, output, SubImgBox(corner, corner), floatType, &buffer);
            hasVoxel = hasVoxel || code == KX_OK;
        }
    }
    // One successful request is enough. Otherwise the code of the last request is returned, as
    // each one overwrites the code before.
    return hasVoxel ? KX_OK : code;
}

} // namespace

bool BaseTester::TimeLimit::isExceeded() const
{
    return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count() > milliseconds;
}

// Each call that returns false counts as a step, even though the method is const. If the former
// round counted 40 steps, call 41 of the second round returns true, so both rounds cover the same
// work. Calls therefore must not depend on the round.
bool BaseTester::isTimeExceeded() const
{
    if (_time.isExceeded() || (_round == Round::Second && _numSteps == _numFormerSteps)) {
        return true;
    }
    ++_numSteps;
    return false;
}

TestInfos& BaseTester::getInfo()
{
    // Keeps the findings of the second round apart from those already stored.
    return _round == Round::Second ? _repeatedInfos : _store();
}

void BaseTester::setProgressCB(void* user, ProgressCB callback)
{
    _progressUser = user;
    _progressCB = callback;
}

void BaseTester::getProgressCB(void** user, ProgressCB* callback) const
{
    // Either pointer may be null if the caller does not want that part.
    if (user) {
        *user = _progressUser;
    }
    if (callback) {
        *callback = _progressCB;
    }
}

void BaseTester::_showProgress(const std::string& text)
{
    if (_progressCB) {
        // Lives until the callback has returned, to keep what the callback allocates out of the
        // module's balance.
        const MemoryTester::Sleep uncounted;
        _progressCB(_progressUser, text.c_str());
    }
}

void BaseTester::_beginRound(Round round)
{
    _round = round;
    _hasLeaked = false;
    // Saves the old count and restarts at 0 in one go; resetting first would lose the limit for a
    // second round.
    _numFormerSteps = std::exchange(_numSteps, 0);
    _repeatedInfos.reset();
}

bool BaseTester::checkCharacters(char* text, bool replace)
{
    // A null text counts as having no invalid character.
    return text && checkRange(text, text + std::strlen(text), replace);
}

bool BaseTester::checkCharacters(std::string& text, bool replace)
{
    return checkRange(text.data(), text.data() + text.size(), replace);
}

// True means untypical: "inputImage" gives false, while "InputImage", "input_image" and an empty
// name give true. The name is a copy because checkCharacters takes a reference it could change.
bool BaseTester::checkFieldStyle(std::string name)
{
    return name.empty() || checkCharacters(name, false) || (name[0] >= 'A' && name[0] <= 'Z') ||
           name.find('_') != std::string::npos;
}

bool BaseTester::isSensiblePagePower(int extent)
{
    // A power of two shares no bit with its predecessor: 64 & 63 is 0, but 48 & 47 is 32. The
    // lower bound keeps 0 out, which would pass that test.
    return extent >= 1 && extent <= 256 && (extent & (extent - 1)) == 0;
}

// An empty file name writes nothing and counts as success. Messages are appended, so earlier
// errors in the text remain.
bool BaseTester::save(const std::string& fileName, TreeNode& tree, std::string& errors)
{
    try {
        if (!fileName.empty()) {
            tree.writeToFile(fileName.c_str());
        }
        return true;
    } catch (const TreeNodeException& exception) {
        // The message has to be released with deleteString, and only after its text has been
        // copied into the errors.
        char* const reason = exception.getMessage();
        errors += std::string("\nError: Could not save file due to error ") + (reason ? reason : "");
        StringConversion::deleteString(reason);
    } catch (...) {
        errors += "\nUnknown error occurred while saving tester file.";
    }
    return false;
}

// Gives null on failure, and says why only if infos are passed. The caller has to delete the
// instance, as the tests do with BaseOp::destroy.
BaseOp* BaseTester::createNewInstance(const BaseOp& module, TestInfos* infos)
{
    const auto refuse = [&](TestInfos::Messages kind, TestInfos::Importance importance) -> BaseOp* {
        if (infos) {
            infos->add(kind, "", importance, module.whoAmI(true));
        }
        return nullptr;
    };
    const RuntimeType* type = module.getTypeId();
    if (!type) {
        return refuse(TestInfos::ModuleWithoutType, TestInfos::Warning);
    }
    // Without this callback there is nothing to create from, so it is checked before
    // createInstance is called.
    if (!type->getCreateCB()) {
        return refuse(TestInfos::ModuleNotCreatable, TestInfos::Fatal);
    }
    try {
        return static_cast<BaseOp*>(type->createInstance());
    } catch (...) {
        return refuse(TestInfos::CreationFailed, TestInfos::Fatal);
    }
}

// Uses the first output of the source. If that or the input does not exist, nothing happens and
// nothing is reported.
void BaseTester::connect(BaseOp& source, BaseOp& target, int input, bool attachFields)
{
    InputConnectorField* in = target.getInputField(input);
    OutputConnectorField* out = source.getOutputField(0);
    if (!in || !out) {
        return;
    }
    in->getConnector().connect(&out->getConnector());
    if (attachFields) {
        in->attachField(*out);
    }
}

void BaseTester::disconnect(BaseOp& module, int input)
{
    // A negative number stands for all inputs and leads back here once for each of them.
    if (input < 0) {
        for (int i = 0; i < module.getInputNum(); ++i) {
            disconnect(module, i);
        }
    } else if (InputConnectorField* in = module.getInputField(input)) {
        in->detachSourceFields();
        in->getConnector().disconnect();
    }
}

// An empty text means that nothing is to be reported: either messages are off or as much was freed
// as allocated. With 1000 bytes allocated and 900 freed it lists a leak of 100.
std::string BaseTester::getLeakedMemoryString(int numDeletedModules) const
{
    const KXint64 leaked = MemoryTester::allocated - MemoryTester::freed;
    if (!_areLeakMessagesOn || leaked <= 0) {
        return std::string();
    }
    const std::pair<const char*, KXint64> counts[] = {
        {"#Leaked Bytes         =", leaked},
        {"#Allocated/Newed Bytes=", MemoryTester::allocated},
        {"#Freed/Deleted Bytes  =", MemoryTester::freed},
        {"#Allocations/News     =", MemoryTester::numAllocs},
        {"#Frees/Deletes        =", MemoryTester::numFrees},
        {"#Reallocations        =", MemoryTester::numReallocs},
    };
    std::string text =
        numDeletedModules > 0 ? "#Deleted modules      =" + std::to_string(numDeletedModules) + "\n" : "";
    for (const auto& [label, count] : counts) {
        text += label + std::to_string(count) + "\n";
    }
    return text;
}

void BaseTester::checkAndAddLeak(const BaseOp& module, const std::string& description)
{
    // Since an empty text counts as no leak, switching the messages off also keeps _hasLeaked from
    // being set.
    const std::string leak = getLeakedMemoryString(0);
    if (leak.empty()) {
        return;
    }
    _hasLeaked = true;
    // The first round only sets the flag. Later ones write to the store directly, because getInfo
    // would put a leak of the second round into the separate list.
    if (_round != Round::First) {
        _store().add(
            TestInfos::MemoryLeak, "", TestInfos::TestWarning,
            "Module '" + module.whoAmI(true) + ": Memory Leak:\n" + description + " the following memory leak left:\n" +
                leak);
    }
}

// Unlike leaks, overwritten memory is reported in each round, with one entry for either side of
// the blocks.
void BaseTester::checkAndAddExceeds(const BaseOp& module, const std::string& description)
{
    const std::pair<KXint64, const char*> sides[] = {
        {MemoryTester::numPreceeds, "before"}, {MemoryTester::numExceeds, "after"}};
    for (const auto& [count, side] : sides) {
        if (count != 0) {
            getInfo().add(
                TestInfos::MemoryOverwritten, "", TestInfos::Fatal,
                "Module '" + module.whoAmI(true) + ": >= " + std::to_string(count) +
                    " illegal write accesses into 'no mans land' " + side + " memory block:\n" + description + ".\n",
                side);
        }
    }
}

void BaseTester::requestOutputData(BaseOp& module, const std::string& description)
{
    try {
        for (int output = 0, count = module.getOutputNum(); output < count; ++output) {
            // An output that cannot be updated or has no image is passed over without an error;
            // only one that describes an image has to deliver voxels.
            const PagedImg* image = BaseOp::updateImageProps(&module, output) == 0 ? module.getOutImg(output) : nullptr;
            const int code = image ? requestCorners(module, output, image->getImgExt()) : KX_OK;
            if (code) {
                getInfo().add(
                    TestInfos::FreeText, "", TestInfos::TestError,
                    "*** Module '" + module.whoAmI(true) + "':\n" + description + "\nOutput " + std::to_string(output) +
                        " describes an image, but gives none of its corner voxels:\n" +
                        KXGetErrorCodeDescription(code) + "\n");
            }
        }
    } catch (...) {
        // The try block encloses the loop, so a throw also ends the requests to the remaining
        // outputs.
        getInfo().add(
            TestInfos::FreeText, "", TestInfos::Fatal,
            "*** Module '" + module.whoAmI(true) + ":\n" + description + "\nError on requesting corner voxels.\n");
    }
}

} // namespace kx
