#pragma once

#include "kxTestParams.h"

namespace kx {

/// One chosen test image: a numbered one of a fixed table, or one whose parameters were given.
///
/// The table is every combination of 4 patterns, 14 image extents, 12 page extents and 10 voxel types; the type varies
/// fastest. All states share it, and it lives as long as any of them. For the kernel's thread only.
class KXDIAGNOSIS_EXPORT TestImgState
{
public:
    /// A number beyond the table gives image 0.
    explicit TestImgState(unsigned testNumber = 0);
    explicit TestImgState(const TestParams& params);
    TestImgState(const TestImgState& other);
    TestImgState& operator=(const TestImgState& other) = default;
    virtual ~TestImgState();

    /// A number beyond the table changes nothing.
    void setParams(unsigned testNumber);
    void setParams(const TestParams& params);
    const TestParams& getParams() const { return _current; }
    /// The test number, -1 for given parameters.
    KXint64 getParamIndex() const { return _index; }

    /// The highest test number.
    static unsigned getMaxIndex();
    /// Whether the size is bigger than that image's number of voxels; false beyond the table.
    static bool isBiggerThan(unsigned testNumber, unsigned size);

protected:
    void _initTestTables();

private:
    static TestParams _tableEntry(unsigned testNumber);

    KXint64 _index = 0;
    TestParams _current;

    /// Belongs to the living states, which may outlive static objects.
    static TestParams* _params;
    static unsigned _numInstances;
};

} // namespace kx
