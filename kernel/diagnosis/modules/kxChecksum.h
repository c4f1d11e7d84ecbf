#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxErrorCodes.h"

namespace kx {

/// Reads a whole image and compares its checksum with an expected one; also gives count, sum, minimum and maximum.
///
/// The checksum is the sum of each voxel, cut to an integer, times its x. The voxels are added page by page, so sums
/// that a double can't hold exactly depend on the page extent. Modules form a chain through "report" and
/// "cascadeInput", whose last report has a line for each failure.
class KXDIAGNOSIS_EXPORT Checksum : public BaseOp
{
    KX_CLASS(Checksum, BaseOp)
public:
    Checksum();

    void handleNotification(Field* field) override;

    IntField& getNumVoxelFld() const { return *_numVoxel; }
    DoubleField& getVoxelSumFld() const { return *_voxelSum; }
    DoubleField& getMinFld() const { return *_minimum; }
    DoubleField& getMaxFld() const { return *_maximum; }
    DoubleField& getChecksumFld() const { return *_checkSum; }
    DoubleField& getControlCheckSumFld() const { return *_controlCheckSum; }
    DoubleField& getEpsilonFld() const { return *_epsilon; }
    IntField& getIntChecksumFld() const { return *_intChecksum; }
    StringField& getStatusFld() const { return *_status; }
    BoolField& getAutoComputeFld() const { return *_autoCompute; }
    NotifyField& getCalculateChecksumFld() const { return *_calculateChecksum; }
    StringField& getDescriptionFld() const { return *_description; }
    StringField& getCascdeInputFld() const { return *_cascadeInput; }
    StringField& getReportOutputFld() const { return *_report; }

protected:
    void activateAttachments() override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    struct Totals
    {
        Totals();
        template <class T> void addRow(const T* voxels, KXint64 firstX, KXint64 length);
        /// Not before the first voxel that is a number.
        bool hasRange() const { return minimum <= maximum; }

        KXint64 count = 0;
        double sum = 0;
        double minimum;
        double maximum;
        double checksum = 0;
    };

    void _calculate();
    void _showOutcome(int resultCode);
    void _showTotals(const Totals& totals);
    void _resetStatusFields(const std::string& status);
    void _updateStatusFields(int resultCode);

    StringField* _status;
    BoolField* _autoCompute;
    IntField* _numVoxel;
    DoubleField* _voxelSum;
    DoubleField* _minimum;
    DoubleField* _maximum;
    DoubleField* _checkSum;
    DoubleField* _controlCheckSum;
    DoubleField* _epsilon;
    BoolField* _comparisonOkay;
    BoolField* _postKXError;
    IntField* _intChecksum;
    StringField* _description;
    StringField* _cascadeInput;
    StringField* _report;
    NotifyField* _calculateChecksum;

    /// Of the pages so far. They reach the fields at the end: panels and connected modules would follow every page.
    Totals _totals;
    int _lastResultCode = KX_NO_ERROR_MESSAGE;
    /// Of the image as it is now.
    bool _hasResult = false;
    bool _isCalculating = false;
};

} // namespace kx
