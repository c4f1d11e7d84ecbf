#pragma once

#include "kxBaseOp.h"
#include "KXTestModulesExport.h"

namespace kx {

/// An image whose voxel at (x, y, z, c, t, u) is x + 3 y + 7 z + 11 c + 13 t + 17 u + "offset", cut to its type.
///
/// "extent", "pageExtent" and "dataType" say what it is like; "numPages" counts the pages computed.
class TestFormula : public BaseOp
{
    KX_CLASS(TestFormula, BaseOp)
public:
    TestFormula();

protected:
    void handleNotification(Field* field) override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    VectorField* _extent;
    VectorField* _pageExtent;
    KXDataTypeField* _dataType;
    DoubleField* _offset;
    IntField* _numPages;
};

/// Each voxel times "factor" plus "summand", cut to its type; works on several pages at the same time.
class TestScale : public BaseOp
{
    KX_CLASS(TestScale, BaseOp)
public:
    TestScale();

protected:
    void handleNotification(Field* field) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    DoubleField* _factor;
    DoubleField* _summand;
};

/// The mean of each voxel and its neighbours along x, which needs more of the input than it gives.
class TestSmooth : public BaseOp
{
    KX_CLASS(TestSmooth, BaseOp)
public:
    TestSmooth() : BaseOp(1, 1) {}

protected:
    SubImgBox calcInSubImageBox(int input, const SubImgBox& outBox, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;
};

/// The sum of two images as doubles. The second one may be missing.
class TestSum : public BaseOp
{
    KX_CLASS(TestSum, BaseOp)
public:
    TestSum() : BaseOp(2, 1) {}
    int handleInput(int input, int state) const override;

protected:
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;
};

/// Breaks the rules on request: "fault" chooses how.
class KXTESTMODULES_EXPORT TestFaulty : public BaseOp
{
    KX_CLASS(TestFaulty, BaseOp)
public:
    TestFaulty();

protected:
    void handleNotification(Field* field) override;
    void calcOutImageProps(int output) override;
    SubImgBox calcInSubImageBox(int input, const SubImgBox& outBox, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    EnumField* _fault;
};

} // namespace kx
