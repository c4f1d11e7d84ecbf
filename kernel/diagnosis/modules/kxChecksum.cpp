#include "kxChecksum.h"

#include "kxHandlingOff.h"
#include "kxPageDispatch.h"

#include <cmath>
#include <limits>

namespace kx {

KX_CLASS_SOURCE(Checksum)

namespace {

const char* const noResult = "No result yet";

/// Towards zero. What 64 bits can't hold, and not-a-number, give the lowest integer.
KXint64 truncated(double number)
{
    return std::fabs(number) < 0x1p63 ? KXint64(number) : std::numeric_limits<KXint64>::lowest();
}

template <class T> KXint64 weightOf(const T& voxel)
{
    if constexpr (std::is_floating_point_v<T> || std::is_same_v<T, KXldouble>) {
        return truncated(double(voxel));
    } else {
        return static_cast<KXint64>(voxel);
    }
}

} // namespace

Checksum::Totals::Totals() : minimum(std::numeric_limits<double>::max()), maximum(-minimum) {}

template <class T> void Checksum::Totals::addRow(const T* voxels, KXint64 firstX, KXint64 length)
{
    Totals totals = *this; // in registers: for all the compiler knows, the voxels are the members
    for (KXint64 i = 0; i < length; ++i) {
        const double value = static_cast<double>(voxels[i]);
        if constexpr (std::is_arithmetic_v<T>) {
            totals.sum += value;
        } else {
            totals.sum += voxels[i]; // a carrier has an addition of its own
        }
        totals.checksum += double(KXint64(KXuint64(weightOf(voxels[i])) * KXuint64(firstX + i)));
        totals.minimum = value < totals.minimum ? value : totals.minimum;
        totals.maximum = value > totals.maximum ? value : totals.maximum;
    }
    totals.count += length;
    *this = totals;
}

Checksum::Checksum() : BaseOp(1, 0)
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _status = fields.addString("status");
    _autoCompute = fields.addBool("autoCompute");
    _numVoxel = fields.addInt("numVoxel");
    _voxelSum = fields.addDouble("voxelSum");
    _minimum = fields.addDouble("minimum");
    _maximum = fields.addDouble("maximum");
    _checkSum = fields.addDouble("checkSum");
    _controlCheckSum = fields.addDouble("controlCheckSum");
    _epsilon = fields.addDouble("epsilon");
    _comparisonOkay = fields.addBool("comparisonOkay");
    _postKXError = fields.addBool("postKXError");
    _intChecksum = fields.addInt("intChecksum");
    _description = fields.addString("description");
    _cascadeInput = fields.addString("cascadeInput");
    _report = fields.addString("report");
    _calculateChecksum = fields.addNotify("calculateChecksum");

    _description->setStringValue("Checksum Test");
    _resetStatusFields(noResult);
}

void Checksum::activateAttachments()
{
    const ModuleUse use(*this);
    _resetStatusFields(noResult);
    BaseOp::activateAttachments();
    {
        const HandlingOff quiet(*this);
        _cascadeInput->setStringValue("");
    }
    handleNotification(_autoCompute);
}

void Checksum::handleNotification(Field* field)
{
    const bool isInput = field == getInputField(0);
    if (isInput) {
        _resetStatusFields(noResult);
    }
    if (field == _calculateChecksum && !_isCalculating && !getUpdatedInImg(0)) {
        // Else the report would have no line for the comparison.
        _totals = Totals();
        _showOutcome(KX_POINTER_TO_INPUT_IMAGE_IS_INVALID);
    } else if (field == _calculateChecksum || (_autoCompute->getBoolValue() && (isInput || field == _autoCompute))) {
        _calculate();
    } else if (field == _controlCheckSum || field == _epsilon || field == _description || field == _cascadeInput) {
        _updateStatusFields(_lastResultCode);
    }
}

void Checksum::_calculate()
{
    // The end of a calculation announces "autoCompute", which must not start the next.
    if (_isCalculating || !getUpdatedInImg(0)) {
        return;
    }
    struct Calculating
    {
        ~Calculating() { flag = false; }
        bool& flag;
    } calculating{_isCalculating = true};

    _resetStatusFields("calculating...");
    _totals = Totals();
    int resultCode = KX_OK;
    try {
        resultCode = processAllPages(-1, 0, SubImgBox());
    } catch (...) {
        // Or an earlier success would stay in the report.
        _showOutcome(KX_PAGE_CALCULATION_ERROR_IN_MODULE);
        throw;
    }
    _showOutcome(resultCode);
}

void Checksum::_showOutcome(int resultCode)
{
    _lastResultCode = resultCode;
    _hasResult = true;
    _showTotals(_totals);
    _updateStatusFields(resultCode);
    Field* const announced[] = {_numVoxel, _voxelSum, _minimum, _maximum, _checkSum, _intChecksum, _autoCompute};
    for (Field* field : announced) {
        field->notifyAttachments();
    }
    if (_postKXError->getBoolValue() && !_comparisonOkay->getBoolValue()) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "Checksum::handleNotification", KX_CALCULATION_ERROR,
            _status->getStringValue(), "kxChecksum", __LINE__);
    }
}

void Checksum::_showTotals(const Totals& totals)
{
    _numVoxel->setIntValue(totals.count);
    _voxelSum->setDoubleValue(totals.sum);
    _minimum->setDoubleValue(totals.hasRange() ? totals.minimum : 0);
    _maximum->setDoubleValue(totals.hasRange() ? totals.maximum : 0);
    _checkSum->setDoubleValue(totals.checksum);
    _intChecksum->setIntValue(truncated(totals.checksum));
}

void Checksum::_resetStatusFields(const std::string& status)
{
    _hasResult = false;
    _showTotals(Totals());
    _comparisonOkay->setBoolValue(false);
    _status->setStringValue(status);
}

void Checksum::_updateStatusFields(int resultCode)
{
    const double difference = _checkSum->getDoubleValue() - _controlCheckSum->getDoubleValue();
    const bool agrees =
        _hasResult && _totals.hasRange() && std::fabs(difference) <= std::fabs(_epsilon->getDoubleValue());
    if (!_hasResult) {
        _status->setStringValue(noResult);
    } else if (resultCode != KX_OK) {
        _status->setStringValue(KXGetErrorCodeDescription(resultCode));
    } else {
        _status->setStringValue(agrees ? "Okay" : "Checksum comparison failed");
    }
    _comparisonOkay->setBoolValue(resultCode == KX_OK && agrees);

    std::string report = _cascadeInput->getStringValue();
    if (!_comparisonOkay->getBoolValue()) {
        report += (report.empty() ? "" : "\n") + _description->getStringValue() + " : " + _status->getStringValue();
    }
    _report->setStringValue(report);
}

void Checksum::calcOutSubImage(SubImg* out, int output, SubImg* in)
{
    KX_TRACE("Checksum::calcOutSubImage( )");
    const PagedImg* const image = getInImg(0);
    if (output >= 0 || !image) {
        return;
    }
    const SubImgBox region = SubImgBox::intersect(in->getBox(), image->getImageBox());
    dispatchPage("kxChecksum", out, in, [&](auto& /*page*/, auto& input) {
        forEachRow(region, [&](const ImageVector& start, KXint64 length) {
            _totals.addRow(input.voxelPointer(start), start.x, length);
        });
    });
}

} // namespace kx
