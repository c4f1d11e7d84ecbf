#pragma once

#include "kxBaseOp.h"
#include "kxTestImgState.h"

namespace kx {

/// A source of generated images, the same ones in every run: "testNum" chooses one of TestImgState's table.
///
/// Each image spans the whole range of its voxel type. "outerImageValue" is seen only in the part of a page that lies
/// beyond the image; a tile has 0 there.
class KXDIAGNOSIS_EXPORT TestInput : public BaseOp
{
    KX_CLASS(TestInput, BaseOp)
public:
    TestInput();
    /// Gives that image until a field chooses another; "testNum" and "infoView" speak of image 0 meanwhile.
    explicit TestInput(const TestImgState& state);

    const TestImgState& getTestState() const { return _state; }

    DoubleField& getOuterFillValueFld() const { return *_outerValue; }
    NotifyField& getNotifyOutputFld() const { return *_update; }
    IntField& getNumSecsFld() const { return *_numSecs; }
    NotifyField& getRunTestsFld() const { return *_runTests; }
    IntField& getTestIdxFld() const { return *_testNum; }
    IntField& getNumTestsFld() const { return *_numTests; }
    BoolField& getAutoApplyFld() const { return *_autoApply; }
    StringField& getInfoViewFld() const { return *_infoView; }

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;
    void calcOutImageProps(int output) override;
    SubImgBox calcInSubImageBox(int input, const SubImgBox& outBox, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

    void _updateTest();
    void _showInfo();

private:
    void _init();
    void _announceImage();
    void _runThroughImages();
    bool _isStopPressed() const;

    TestImgState _state;
    DoubleField* _outerValue;
    NotifyField* _update;
    IntField* _numSecs;
    NotifyField* _runTests;
    IntField* _testNum;
    IntField* _numTests;
    BoolField* _autoApply;
    StringField* _infoView;
};

} // namespace kx
