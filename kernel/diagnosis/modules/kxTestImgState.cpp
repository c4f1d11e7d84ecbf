#include "kxTestImgState.h"

#include "kxErrorOutput.h"

#include <new>
#include <utility>

namespace kx {

namespace {

// clang-format off
constexpr KXint64 imageExtents[][6] = {
    {  1,   1,  1,  1,  1,  1},
    {  2,   1,  2,  1,  2,  1},
    {  3,   1,  1,  1,  1,  1},
    {  1,   7,  1,  1,  1,  1},
    {  1,   1, 23,  1,  1,  1},
    {  1,   1,  1, 29,  1,  1},
    {  1,   1,  1,  1, 31,  1},
    {  1,   1,  1,  1,  1, 61},
    {  5,   7,  3,  5,  3,  5},
    {128,  64,  4,  1,  1,  1},
    { 32,  32, 32,  3,  2,  2},
    {512, 512, 16,  2,  1,  1},
    {512, 512, 32,  1,  1,  1},
    { 29,  37, 31,  3,  7, 61}};

constexpr KXint64 pageExtents[][6] = {
    {   1,    1,  1,  1,  1,  1},
    {   5,    3,  5,  3,  2,  3},
    {  32,   32,  1,  1,  1,  1},
    {   7,    1,  1,  1,  1,  1},
    {   1,    9,  1,  1,  1,  1},
    {   1,    1, 11,  1,  1,  1},
    {   1,    1,  1, 13,  1,  1},
    {   1,    1,  1,  1, 23,  1},
    {   1,    1,  1,  1,  1, 17},
    {   8,    8,  8,  8,  1,  1},
    { 511,  511,  1,  1,  1,  1},
    {2049, 1025,  1,  1,  1,  1}};
// clang-format on

constexpr int dataTypes[] = {1, 0, 3, 2, 5, 4, 6, 7, 8, 9};
constexpr unsigned numPatterns = 4;
constexpr unsigned numTests = numPatterns * std::size(imageExtents) * std::size(pageExtents) * std::size(dataTypes);

ImageVector toVector(const KXint64 (&extent)[6])
{
    return {extent[0], extent[1], extent[2], extent[3], extent[4], extent[5]};
}

TestParams combination(unsigned testNumber)
{
    size_t rest = testNumber;
    const auto choose = [&rest](const auto& list) -> const auto& {
        return list[std::exchange(rest, rest / std::size(list)) % std::size(list)];
    };
    const int dataType = choose(dataTypes);
    const ImageVector pageExt = toVector(choose(pageExtents));
    const ImageVector imgExt = toVector(choose(imageExtents));
    return {imgExt, pageExt, dataType, TestParams::FillPattern(rest)};
}

} // namespace

TestParams* TestImgState::_params = nullptr;
unsigned TestImgState::_numInstances = 0;

TestImgState::TestImgState(unsigned testNumber)
{
    _initTestTables();
    setParams(testNumber < numTests ? testNumber : 0);
}

TestImgState::TestImgState(const TestParams& params)
{
    _initTestTables();
    setParams(params);
}

TestImgState::TestImgState(const TestImgState& other) : _index(other._index), _current(other._current)
{
    _initTestTables();
}

TestImgState::~TestImgState()
{
    if (--_numInstances == 0) {
        delete[] std::exchange(_params, nullptr);
    }
}

void TestImgState::setParams(unsigned testNumber)
{
    if (testNumber < numTests) {
        _current = _tableEntry(testNumber);
        _index = testNumber;
    }
}

void TestImgState::setParams(const TestParams& params)
{
    _current = params;
    _index = -1;
}

unsigned TestImgState::getMaxIndex()
{
    return numTests - 1;
}

bool TestImgState::isBiggerThan(unsigned testNumber, unsigned size)
{
    return testNumber < numTests && _tableEntry(testNumber).isBiggerThan(size);
}

void TestImgState::_initTestTables()
{
    ++_numInstances;
    if (_params) {
        return;
    }
    _params = new (std::nothrow) TestParams[numTests];
    if (!_params) {
        KXErrorOutput.printAndNotify(
            KX_FATAL, "KX", "Function=", "TestImgState::_initTestTable()", KX_NO_MEMORY,
            "Continuing without table initialization.", "kxTestImgState", __LINE__);
        return;
    }
    for (unsigned testNumber = 0; testNumber < numTests; ++testNumber) {
        _params[testNumber] = combination(testNumber);
    }
}

TestParams TestImgState::_tableEntry(unsigned testNumber)
{
    return _params ? _params[testNumber] : combination(testNumber);
}

} // namespace kx
