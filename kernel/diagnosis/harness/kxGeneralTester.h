#pragma once

#include "kxBaseTester.h"

namespace kx {

class ErrorCollector;

/// Tries one module for broken rules, crashes and leaks, in nine families of tests.
///
/// Families that run the module's code make instances of their own and catch whatever is thrown. Each gives the bits
/// of the tests that it has finished.
class KXDIAGNOSIS_EXPORT GeneralTester : public BaseTester
{
public:
    enum Test : unsigned {
        FieldTypes = 0x001,
        FieldNames = 0x002,
        FieldStyles = 0x004,
        FieldReferences = 0x008,
        PageExtents = 0x010,
        NewDelete = 0x020,
        Instantiation = 0x040,
        FieldTouches = 0x080,
        MultipleInputImages = 0x100,
        BaseInputsWithoutTouches = 0x200,
        BaseInputsWithTouches = 0x400,
        ArbitraryFieldValues = 0x800,
        AllTests = 0xFFF
    };
    /// What is done with each of the multiple input images.
    enum ImageMode : unsigned { TouchFields = 1, RequestData = 2 };

    explicit GeneralTester(TestInfos& infos) : BaseTester(infos) {}

    /// Gives the tests that ran to their end. Images with fewer voxels than `imgSizeLimit` are skipped. The module's
    /// time is looked at between two families only.
    virtual unsigned applyTests(
        BaseOp& module, ErrorCollector& collector, unsigned tests, unsigned imageMode, unsigned imgSizeLimit,
        unsigned mSecsPerModule, unsigned mSecsPerTest);

protected:
    virtual unsigned _fieldTests();
    virtual unsigned _pageExtTests();
    virtual unsigned _newDeleteTests();
    virtual unsigned _instantiationTests();
    /// On the module itself or on a new one of its type. `suffix` follows the field's name in reports.
    virtual unsigned
    _fieldTouchTests(BaseOp& module, bool useItself, const std::string& suffix, bool countMemory, bool& crashed);
    virtual unsigned _multiInImageTests(bool touchFields, unsigned imgSizeLimit, bool requestData);
    virtual unsigned _baseInputTestWithoutFieldTouches();
    virtual unsigned _baseInputTestWithFieldTouches();
    /// False when its time ran out.
    virtual bool _baseInputTests(bool touchFields);
    virtual unsigned _arbitraryFieldValues(bool isRestricted);

    BaseOp* _module = nullptr;
    unsigned _enabledTests = AllTests;

private:
    /// Connects one of the multiple input images, works with it and disconnects it. Once `crashed`, fields are not
    /// touched and voxels not asked for.
    void _tryImage(
        BaseOp& source, const std::string& image, BaseOp& instance, bool touchFields, bool requestData, bool& crashed);
};

} // namespace kx
