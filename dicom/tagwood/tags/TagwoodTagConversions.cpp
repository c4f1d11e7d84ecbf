// A tag's values as numbers, texts and times, both ways.

#include "TagwoodTag.h"

#include "TagwoodException.h"
#include "TagwoodUtils.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

// What the bytes of a value mean, by value representation.
namespace Tagwood {

namespace {

const char* const notForTexts = "VR of UN,OB,OW,SQ are not supported for strings";

void nullChecking(const Value& value)
{
    if (value.isNull()) {
        throw Exception("nullChecking");
    }
}

template <typename Number> Number numberIn(const Value& value, size_t offset = 0)
{
    if (value.size() < offset + sizeof(Number)) {
        throw Exception("numberIn", "the value is shorter than its type");
    }
    Number number;
    memcpy(&number, value.data() + offset, sizeof number);
    return number;
}

template <typename Number> void store(Value& value, Number number)
{
    value.setSize(sizeof number);
    memcpy(value.data(), &number, sizeof number);
}

/// The nearest number of the type; 0 for what is no number.
template <typename Whole> Whole wholeNumber(double number)
{
    using Limits = std::numeric_limits<Whole>;
    if (std::isnan(number)) {
        return 0;
    }
    // The greatest numbers of wide types have no exact double.
    if (number >= double(Limits::max())) {
        return Limits::max();
    }
    return number <= double(Limits::min()) ? Limits::min() : Whole(number);
}

std::string textIn(const Value& value)
{
    const uint8_t* bytes = value.data();
    return std::string(bytes, std::find(bytes, bytes + value.size(), 0));
}

int64_t wholeNumberIn(const std::string& text)
{
    return strtoll(text.c_str(), nullptr, 10);
}

int to_Int(const Value& value, Vr vr)
{
    switch (vr) {
    case IS:
        return int(std::clamp<int64_t>(wholeNumberIn(textIn(value)), INT32_MIN, INT32_MAX));
    case SS:
        return numberIn<int16_t>(value);
    case US:
        return numberIn<uint16_t>(value);
    default:
        return numberIn<int32_t>(value);
    }
}

unsigned int to_UInt(const Value& value, Vr vr)
{
    return vr == US ? numberIn<uint16_t>(value) : numberIn<uint32_t>(value);
}

double to_Double(const Value& value, Vr vr)
{
    switch (vr) {
    case FD:
        return numberIn<double>(value);
    case FL:
        return numberIn<float>(value);
    case DS:
        return Tagwood_Utils::toDouble(textIn(value));
    case OF:
        throw Exception("to_Float", "UNIMPLEMENTED");
    default:
        return isType(vr, VRC_INT) ? double(to_Int(value, vr)) : double(to_UInt(value, vr));
    }
}

std::string to_String(const Value& value, Vr vr)
{
    switch (vr) {
    case SS:
    case US:
    case SL:
        return std::to_string(to_Int(value, vr));
    case UL:
        return std::to_string(to_UInt(value, vr));
    case AT:
        return TagId(numberIn<uint16_t>(value), numberIn<uint16_t>(value, 2)).toString();
    case FL:
    case FD:
        return Tagwood_Utils::toString(to_Double(value, vr));
    default:
        break;
    }
    if (!isType(vr, VRC_STRING)) {
        throw Exception("to_String", "unsupported vr");
    }
    return textIn(value);
}

/// The shortest text that reads back as the number, or the nearest one with the 16 characters that DS allows.
template <typename Real> std::string decimalText(Real number)
{
    if (!std::isfinite(number)) {
        throw Exception("Tag::setValue", "a decimal text cannot hold an infinite number");
    }
    char text[64];
    size_t length = size_t(std::to_chars(text, text + sizeof text, number).ptr - text);
    for (int digits = 16; length > 16; --digits) {
        length = size_t(std::to_chars(text, text + sizeof text, number, std::chars_format::general, digits).ptr - text);
    }
    return std::string(text, length);
}
} // namespace

int Tag::toInt(uint32_t index) const
{
    typeChecking(VRC_INT);
    rangeChecking(index);
    nullChecking(_values[index]);
    return to_Int(_values[index], _info->vr());
}

unsigned int Tag::toUInt(uint32_t index) const
{
    typeAndRangeChecking(VRC_UINT, index);
    nullChecking(_values[index]);
    return to_UInt(_values[index], _info->vr());
}

short Tag::toShort(uint32_t index) const
{
    typeAndRangeChecking(VRC_SHORT, index);
    nullChecking(_values[index]);
    return numberIn<int16_t>(_values[index]);
}

unsigned short Tag::toUShort(uint32_t index) const
{
    typeAndRangeChecking(VRC_USHORT, index);
    nullChecking(_values[index]);
    return numberIn<uint16_t>(_values[index]);
}

float Tag::toFloat(uint32_t index) const
{
    typeChecking(VRC_FLOAT);
    rangeChecking(index);
    nullChecking(_values[index]);
    return float(to_Double(_values[index], _info->vr()));
}

double Tag::toDouble(uint32_t index) const
{
    typeChecking(VRC_DOUBLE);
    rangeChecking(index);
    nullChecking(_values[index]);
    return to_Double(_values[index], _info->vr());
}

std::string Tag::toString(uint32_t index) const
{
    if (isOfType(VRC_BINARY)) {
        throw Exception("Tag::toString", notForTexts);
    }
    rangeChecking(index);
    nullChecking(_values[index]);
    return to_String(_values[index], _info->vr());
}

std::string Tag::toString() const
{
    std::string text;
    for (uint32_t i = 0; i < numberOfValues(); ++i) {
        if (i) {
            text += '\\';
        }
        if (!_values[i].isNull()) {
            text += toString(i);
        }
    }
    return text;
}

Date Tag::toDate(uint32_t index) const
{
    typeChecking(VRC_DATE);
    rangeChecking(index);
    if (_info->vr() == DT) {
        return toDateTime(index).first;
    }
    nullChecking(_values[index]);
    return Tagwood_Utils::toDate(textIn(_values[index]));
}

Time Tag::toTime(uint32_t index) const
{
    typeChecking(VRC_TIME);
    rangeChecking(index);
    if (_info->vr() == DT) {
        return toDateTime(index).second;
    }
    nullChecking(_values[index]);
    return Tagwood_Utils::toTime(textIn(_values[index]));
}

DateTime Tag::toDateTime(uint32_t index) const
{
    typeChecking(VRC_DATETIME);
    rangeChecking(index);
    nullChecking(_values[index]);
    return Tagwood_Utils::toDateTime(textIn(_values[index]));
}

void Tag::setValue(short value, uint32_t index)
{
    typeAndRangeChecking(VRC_SHORT, index);
    store<int16_t>(_values[index], value);
}

void Tag::setValue(unsigned short value, uint32_t index)
{
    typeAndRangeChecking(VRC_USHORT, index);
    store<uint16_t>(_values[index], value);
}

void Tag::setValue(unsigned int value, uint32_t index)
{
    typeAndRangeChecking(VRC_UINT, index);
    if (_info->vr() == AT) {
        throw Exception("Tag::setValue unsigned int", "UNEXPECTED VR");
    }
    if (_info->vr() == US) {
        store<uint16_t>(_values[index], uint16_t(value));
    } else {
        store<uint32_t>(_values[index], value);
    }
}

void Tag::setValue(int value, uint32_t index)
{
    typeChecking(VRC_INT);
    rangeChecking(index);
    switch (_info->vr()) {
    case IS:
        _values[index].setData(std::to_string(value));
        break;
    case SL:
        store<int32_t>(_values[index], value);
        break;
    default:
        store<int16_t>(_values[index], int16_t(value));
        break;
    }
}

void Tag::setValue(float value, uint32_t index)
{
    typeChecking(VRC_FLOAT);
    rangeChecking(index);
    if (_info->vr() == DS) {
        _values[index].setData(decimalText(value)); // 0.1, not the double next to it
    } else if (_info->vr() == FL) {
        store<float>(_values[index], value);
    } else {
        setValue(double(value), index);
    }
}

void Tag::setValue(double value, uint32_t index)
{
    typeChecking(VRC_DOUBLE);
    rangeChecking(index);
    switch (_info->vr()) {
    case FD:
        store<double>(_values[index], value);
        break;
    case FL:
        store<float>(_values[index], float(value));
        break;
    case DS:
        _values[index].setData(decimalText(value));
        break;
    case OF:
        throw Exception("Tag::setValue float", "UNIMPLEMENTED");
    case UL:
    case AT:
        setValue(uint32_t(wholeNumber<int64_t>(value)), index);
        break;
    default:
        setValue(wholeNumber<int32_t>(value), index);
        break;
    }
}

void Tag::setValue(std::string value, uint32_t index)
{
    rangeChecking(index);
    const auto whole = [&value](int64_t greatest) {
        return std::clamp<int64_t>(wholeNumberIn(value), INT32_MIN, greatest);
    };
    switch (_info->vr()) {
    case SS:
        store<int16_t>(_values[index], int16_t(whole(INT32_MAX)));
        break;
    case US:
        store<uint16_t>(_values[index], uint16_t(whole(INT32_MAX)));
        break;
    case SL:
        store<int32_t>(_values[index], int32_t(whole(INT32_MAX)));
        break;
    case UL:
        store<uint32_t>(_values[index], uint32_t(whole(UINT32_MAX)));
        break;
    case FL:
        store<float>(_values[index], float(Tagwood_Utils::toDouble(value)));
        break;
    case FD:
        store<double>(_values[index], Tagwood_Utils::toDouble(value));
        break;
    case AT: {
        unsigned short parts[2] = {0, 0};
        sscanf(value.c_str(), " ( %hx , %hx )", &parts[0], &parts[1]);
        _values[index].setData(sizeof parts, reinterpret_cast<const uint8_t*>(parts));
        break;
    }
    default:
        if (!isOfType(VRC_STRING)) {
            throw Exception("Tag::setValue", "unsupported type for string write access");
        }
        _values[index].setData(value);
    }
}

void Tag::setValue(const Date& value, uint32_t index)
{
    typeChecking(VRC_DATE);
    rangeChecking(index);
    if (_info->vr() == DT) {
        setValue(DateTime(value, toDateTime(index).second), index);
    } else {
        setValue(Tagwood_Utils::toString(value), index);
    }
}

void Tag::setValue(const Time& value, uint32_t index)
{
    typeChecking(VRC_TIME);
    rangeChecking(index);
    if (_info->vr() == DT) {
        setValue(DateTime(toDateTime(index).first, value), index);
    } else {
        setValue(Tagwood_Utils::toString(value), index);
    }
}

void Tag::setValue(const DateTime& value, uint32_t index)
{
    typeChecking(VRC_DATETIME);
    rangeChecking(index);
    setValue(Tagwood_Utils::toString(value), index);
}

template <typename T> void Tag::append(VRCType type, const T& value)
{
    typeChecking(type);
    addValue();
    setValue(value, numberOfValues() - 1);
}

void Tag::addValue(short value)
{
    append(VRC_SHORT, value);
}

void Tag::addValue(unsigned short value)
{
    append(VRC_USHORT, value);
}

void Tag::addValue(int value)
{
    append(VRC_INT, value);
}

void Tag::addValue(unsigned int value)
{
    append(VRC_UINT, value);
}

void Tag::addValue(float value)
{
    append(VRC_FLOAT, value);
}

void Tag::addValue(double value)
{
    append(VRC_DOUBLE, value);
}

void Tag::addValue(const Date& value)
{
    append(VRC_DATE, value);
}

void Tag::addValue(const Time& value)
{
    append(VRC_TIME, value);
}

void Tag::addValue(const DateTime& value)
{
    append(VRC_DATETIME, value);
}

void Tag::addValue(std::string value)
{
    if (isOfType(VRC_BINARY)) {
        throw Exception("Tag::addValue", notForTexts);
    }
    const Vr vr = _info->vr();
    const bool isLongText = vr == LT || vr == ST || vr == UT;
    const std::list<std::string> pieces =
        isLongText ? std::list<std::string>{value} : Tagwood_Utils::split(value, '\\', false);
    for (const std::string& piece : pieces) {
        addValue();
        setValue(piece, numberOfValues() - 1);
    }
}
} // namespace Tagwood
