#pragma once

#include "kxDataTypes.h"
#include "KXExport.h"
#include "kxValueCast.h"

#include <cstddef>
#include <vector>

namespace kx {

/// A table of colours: entries by index (fastest), row and layer, each with as many channels as the visual type has.
class KX_EXPORT LUTDataBase
{
public:
    enum VisualType { LUMINANCE = 0, LUMINANCE_ALPHA = 1, RGB = 2, RGBA = 3 };

    explicit LUTDataBase(int dataType) : _dataType(dataType) {}
    virtual ~LUTDataBase();

    /// All bounds belong to the table. Gives 19 (KX_BAD_PARAMETER), and leaves the table, for a last below its first.
    int init(int visualType, int minIndex, int maxIndex, int minRow, int maxRow, int minLayer, int maxLayer);
    void clear();

    int getVisualType() const { return _visualType; }
    int getNumChannels() const { return _visualType + 1; }
    int getMinIndex() const { return _minIndex; }
    int getMaxIndex() const { return _maxIndex; }
    int getMinRow() const { return _minRow; }
    int getMaxRow() const { return _maxRow; }
    int getMinLayer() const { return _minLayer; }
    int getMaxLayer() const { return _maxLayer; }
    int getDataType() const { return _dataType; }
    /// The value that stands for a full channel.
    virtual double getMaxValueAsDouble() const = 0;

    /// The stamp of the function that rendered the table, 0 for none.
    unsigned getFunctionId() const { return _functionId; }
    void setFunctionId(unsigned id) { _functionId = id; }

    /// The first channel of a row's first entry.
    void* getRow(int row, int layer);

protected:
    virtual void resize(size_t count) = 0;
    virtual void* getStart() = 0;

private:
    const int _dataType;
    int _visualType = RGBA;
    int _minIndex = 0, _maxIndex = -1, _minRow = 0, _maxRow = -1, _minLayer = 0, _maxLayer = -1;
    unsigned _functionId = 0;
};

/// Channels of type T, which `dataType` must stand for.
template <class T> class LUTData : public LUTDataBase
{
public:
    explicit LUTData(int dataType) : LUTDataBase(dataType) {}

    using LUTDataBase::init;
    /// The same with the value for a full channel. One that is negative or not a number is refused like wrong bounds.
    int init(
        int visualType, int minIndex, int maxIndex, int minRow, int maxRow, int minLayer, int maxLayer, double maxValue)
    {
        const int badParameter = 19;
        if (!(maxValue >= 0)) {
            return badParameter;
        }
        const int code = init(visualType, minIndex, maxIndex, minRow, maxRow, minLayer, maxLayer);
        if (code == 0) {
            _maxValue = valueCast<T>(maxValue);
        }
        return code;
    }

    void setMaxValue(T value) { _maxValue = value; }
    T getMaxValue() const { return _maxValue; }
    double getMaxValueAsDouble() const override { return static_cast<double>(_maxValue); }
    T* getData() { return _values.data(); }
    const T* getData() const { return _values.data(); }

protected:
    void resize(size_t count) override { _values.assign(count, T()); }
    void* getStart() override { return _values.data(); }

private:
    std::vector<T> _values;
    T _maxValue = 1;
};

} // namespace kx
