#include "DicomTag.h"

#include "ElemdictFormat.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <climits>
#include <clocale>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <limits>
#include <optional>
#include <unordered_map>

namespace {

constexpr int codeOf(const char* letters)
{
    return letters[0] | letters[1] << 8;
}

// clang-format off
enum Representation {
    AE = codeOf("AE"), AS = codeOf("AS"), AT = codeOf("AT"), CS = codeOf("CS"), DA = codeOf("DA"), DS = codeOf("DS"),
    DT = codeOf("DT"), FD = codeOf("FD"), FL = codeOf("FL"), IS = codeOf("IS"), LO = codeOf("LO"), LT = codeOf("LT"),
    OB = codeOf("OB"), OW = codeOf("OW"), PN = codeOf("PN"), SH = codeOf("SH"), SL = codeOf("SL"), SQ = codeOf("SQ"),
    SS = codeOf("SS"), ST = codeOf("ST"), TM = codeOf("TM"), UC = codeOf("UC"), UI = codeOf("UI"), UL = codeOf("UL"),
    UN = codeOf("UN"), UR = codeOf("UR"), US = codeOf("US"), UT = codeOf("UT"), Unknown = codeOf("??")
};
// clang-format on

template <class... Codes> bool isOneOf(int vr, Codes... codes)
{
    return ((vr == codes) || ...);
}

bool isText(int vr)
{
    return isOneOf(vr, AE, AS, CS, DA, DS, DT, IS, LO, LT, PN, SH, ST, TM, UC, UI, UR, UT);
}

int acceptedCode(const char* letters)
{
    const int vr = letters && letters[0] ? codeOf(letters) : Unknown;
    return isText(vr) || isOneOf(vr, AT, FD, FL, OB, OW, SL, SQ, SS, UL, UN, US) ? vr : Unknown;
}

int defaultCode(int key)
{
    int vr = 0;
    BasaltgetDefaultTagType(Elemdict::dicomFormat(), key, nullptr, nullptr, nullptr, &vr);
    return vr ? vr : Unknown;
}

/// One value of the representation AT.
struct KeyPair
{
    uint16_t group;
    uint16_t element;

    static KeyPair of(int key) { return {uint16_t(uint32_t(key) >> 16), uint16_t(key)}; }
    int key() const { return int(uint32_t(group) << 16 | element); }
};

/// Calls the function with a value of the type that a binary representation consists of. Nothing for other ones.
template <class Function> auto withBinaryType(int vr, Function function) -> std::optional<decltype(function(0.0))>
{
    switch (vr) {
    case FD:
        return function(double());
    case FL:
        return function(float());
    case SL:
        return function(int32_t());
    case UL:
        return function(uint32_t());
    case SS:
        return function(int16_t());
    case US:
        return function(uint16_t());
    case AT:
        return function(KeyPair());
    default:
        return std::nullopt;
    }
}

template <class Value> bool readValue(std::string_view bytes, int index, Value& value)
{
    if (index < 0 || size_t(index) >= bytes.size() / sizeof value) {
        return false;
    }
    std::memcpy(&value, bytes.data() + size_t(index) * sizeof value, sizeof value);
    return true;
}

template <class Value> void appendValue(std::string& bytes, Value value)
{
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

template <class Value> std::string textOf(Value value)
{
    char text[32];
    if constexpr (std::is_same_v<Value, KeyPair>) {
        std::snprintf(text, sizeof text, "(%04hx,%04hx)", value.group, value.element);
        return text;
    } else if constexpr (std::is_floating_point_v<Value>) {
        return {text, std::to_chars(text, std::end(text), double(value), std::chars_format::general, 6).ptr};
    } else {
        return std::to_string(value);
    }
}

template <class Value> std::string joined(int count, const Value* values)
{
    std::string text;
    for (int i = 0; i < count; ++i) {
        text += (i ? "\\" : "") + textOf(values[i]);
    }
    return text;
}

double parseReal(const char* text, char** end)
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(text, end, plain);
}

/// Gives the end of the value at the start of the text; null when there is none that the type can hold.
template <class Value> const char* parseValue(const char* text, Value& value)
{
    using Limits = std::numeric_limits<Value>;
    char* end = nullptr;
    if constexpr (std::is_same_v<Value, KeyPair>) {
        int length = 0;
        std::sscanf(text, " ( %hx , %hx ) %n", &value.group, &value.element, &length);
        return length ? text + length : nullptr;
    } else if constexpr (std::is_floating_point_v<Value>) {
        const double number = parseReal(text, &end);
        if (!(std::abs(number) <= Limits::max())) {
            return nullptr;
        }
        value = Value(number);
    } else {
        const long long number = std::strtoll(text, &end, 10);
        value = Value(std::clamp<long long>(number, Limits::min(), Limits::max()));
        const bool mayBeClamped = sizeof value == 4 && (Limits::is_signed || number > 0);
        if (value != number && !mayBeClamped) {
            return nullptr;
        }
    }
    return end == text ? nullptr : end;
}

template <class Number> int orderOf(Number one, Number other)
{
    return (one > other) - (one < other);
}

} // namespace

DicomTag::DicomTag(int key, const char* value) : DicomTag(key, 0, value) {}

DicomTag::DicomTag(int key, const char* vr, const char* value) : DicomTag(key, acceptedCode(vr), value) {}

DicomTag::DicomTag(int key, int vr, const char* value) : _key(key), _vr(vr ? vr : defaultCode(key))
{
    setString(value);
}

void DicomTag::getVR(char* letters) const
{
    getVR().copy(letters, 2);
}

std::string DicomTag::getVR() const
{
    return {char(_vr), char(_vr >> 8)};
}

bool DicomTag::isString() const
{
    return isText(_vr);
}

bool DicomTag::isNumeric() const
{
    return isInteger() || isOneOf(_vr, DS, FD, FL);
}

bool DicomTag::isInteger() const
{
    return isOneOf(_vr, IS, SL, UL, SS, US);
}

int DicomTag::getDataType() const
{
    static const std::pair<int, int> types[] = {{FD, 7}, {FL, 6}, {SL, 4}, {UL, 5}, {SS, 2}, {US, 3}, {AT, 3}, {OW, 3}};
    for (const auto& [vr, type] : types) {
        if (vr == _vr) {
            return type;
        }
    }
    return 1;
}

// Reading

std::string_view DicomTag::bytes() const
{
    return _data ? std::string_view(reinterpret_cast<const char*>(_data), size_t(_size)) : std::string_view();
}

std::string_view DicomTag::text() const
{
    return bytes().substr(0, bytes().find('\0'));
}

std::string_view DicomTag::textValue(int index) const
{
    if (!isString() || index < 0) {
        return {};
    }
    std::string_view rest = text();
    for (; index > 0; --index) {
        const size_t separator = rest.find('\\');
        if (separator == rest.npos) {
            return {};
        }
        rest.remove_prefix(separator + 1);
    }
    return rest.substr(0, rest.find('\\'));
}

int DicomTag::getNumValues() const
{
    if (!_data) {
        return 0;
    }
    if (isString()) {
        const std::string_view all = text();
        return 1 + int(std::count(all.begin(), all.end(), '\\'));
    }
    return withBinaryType(_vr, [this](auto value) { return _size / int(sizeof value); }).value_or(1);
}

std::string DicomTag::getString() const
{
    if (isString()) {
        return std::string(text());
    }
    const auto allValues = [this](auto value) {
        std::string all;
        for (int i = 0; readValue(bytes(), i, value); ++i) {
            all += (i ? "\\" : "") + textOf(value);
        }
        return all;
    };
    return withBinaryType(_vr, allValues).value_or(std::string());
}

const char* DicomTag::getTempString() const
{
    static std::string shared;
    shared = getString();
    return shared.c_str();
}

int DicomTag::getInteger(int index) const
{
    if (_vr == IS) {
        const std::string digits = getString(index);
        int32_t number = 0;
        parseValue(digits.c_str(), number);
        return digits.empty() ? INT_MAX : number;
    }
    const auto integer = [&](auto value) {
        if constexpr (std::is_same_v<decltype(value), KeyPair>) {
            return readValue(bytes(), index, value) ? value.key() : INT_MAX;
        } else {
            return std::is_integral_v<decltype(value)> && readValue(bytes(), index, value) ? int(value) : INT_MAX;
        }
    };
    return withBinaryType(_vr, integer).value_or(INT_MAX);
}

double DicomTag::getDouble(int index) const
{
    if (isOneOf(_vr, DS, IS)) {
        const std::string_view digits = textValue(index);
        if (digits.empty()) {
            return DBL_MAX;
        }
        // The first is the faster one, but takes no blank and no plus sign.
        double number = 0;
        const bool isRead = std::from_chars(digits.data(), digits.data() + digits.size(), number).ec == std::errc();
        return isRead ? number : parseReal(std::string(digits).c_str(), nullptr);
    }
    const auto real = [&](auto value) {
        if constexpr (std::is_same_v<decltype(value), KeyPair>) {
            return DBL_MAX;
        } else {
            return readValue(bytes(), index, value) ? double(value) : DBL_MAX;
        }
    };
    return withBinaryType(_vr, real).value_or(DBL_MAX);
}

// Writing

void DicomTag::attachData(int size, unsigned char* data)
{
    _ownData.reset(data);
    _data = size > 0 ? data : nullptr;
    _size = size;
}

void DicomTag::setData(int size, const unsigned char* data)
{
    const bool hasValue = size > 0 && data;
    attachData(size, hasValue ? std::copy_n(data, size, new unsigned char[size_t(size)]) - size : nullptr);
}

bool DicomTag::setBytes(std::string_view value)
{
    if (value.size() > INT_MAX) {
        return false;
    }
    setData(int(value.size()), reinterpret_cast<const unsigned char*>(value.data()));
    return true;
}

void DicomTag::setStringDataFromLatin1(int size, const unsigned char* latin1)
{
    if (!latin1) {
        return;
    }
    std::string converted;
    for (int i = 0; i < size; ++i) {
        if (latin1[i] < 0x80) {
            converted += char(latin1[i]);
        } else {
            converted += {char(0xC0 | latin1[i] >> 6), char(0x80 | (latin1[i] & 0x3F))};
        }
    }
    setBytes(converted);
}

bool DicomTag::setString(const char* source)
{
    if (!source || isString()) {
        return setBytes(source ? source : "");
    }
    const auto parseAll = [&](auto value) {
        std::string parsed;
        for (const char* at = source; (at = parseValue(at, value)); ++at) {
            appendValue(parsed, value);
            at += std::strspn(at, " \t\n\v\f\r");
            if (*at != '\\') {
                return !*at && setBytes(parsed);
            }
        }
        return false;
    };
    return withBinaryType(_vr, parseAll).value_or(false);
}

bool DicomTag::setInteger(int count, const int* values)
{
    if (count < 0) {
        return false;
    }
    if (isOneOf(_vr, SH, LO, DS, IS, LT, ST, UT)) {
        return setBytes(joined(count, values));
    }
    const auto convertAll = [&](auto value) {
        using Value = decltype(value);
        std::string converted;
        for (int i = 0; i < count; ++i) {
            if constexpr (std::is_same_v<Value, KeyPair>) {
                appendValue(converted, KeyPair::of(values[i]));
            } else if (sizeof value == 2 && int(Value(values[i])) != values[i]) {
                return false;
            } else {
                appendValue(converted, Value(values[i]));
            }
        }
        return setBytes(converted);
    };
    return withBinaryType(_vr, convertAll).value_or(false);
}

bool DicomTag::setDouble(int count, const double* values)
{
    if (count < 0) {
        return false;
    }
    if (isOneOf(_vr, SH, LO, DS, LT, ST, UT)) {
        return setBytes(joined(count, values));
    }
    std::string converted;
    for (int i = 0; i < count; ++i) {
        if (_vr == FD) {
            appendValue(converted, values[i]);
        } else if (std::abs(values[i]) <= FLT_MAX) {
            appendValue(converted, float(values[i]));
        } else {
            return false;
        }
    }
    return isOneOf(_vr, FD, FL) && setBytes(converted);
}

int DicomTag::compare(const DicomTag* other, double eps) const
{
    if (!isNumeric() || !other->isNumeric()) {
        const std::string_view own = bytes(), others = other->bytes();
        const size_t common = std::min(own.size(), others.size());
        const int order = common ? std::strncmp(own.data(), others.data(), common) : 0;
        return order ? order : orderOf(own.size(), others.size());
    }
    const bool areIntegers = isInteger() && other->isInteger() && _vr != UL && other->_vr != UL;
    const int count = getNumValues(), otherCount = other->getNumValues();
    for (int i = 0; i < std::min(count, otherCount); ++i) {
        const double own = areIntegers ? getInteger(i) : getDouble(i);
        const double others = areIntegers ? other->getInteger(i) : other->getDouble(i);
        const double tolerance = areIntegers ? 0 : std::abs(eps) * std::max(std::abs(own), std::abs(others));
        if (std::abs(own - others) > tolerance) {
            return orderOf(own, others);
        }
    }
    return orderOf(count, otherCount);
}

void DicomTag::print() const
{
    const char* const name = getTagName();
    std::printf("%s %s = %s\n", textOf(KeyPair::of(_key)).c_str(), name ? name : "Unkown", getString().c_str());
}

// The dictionary

const char* DicomTag::getNameByKey(int key)
{
    const char* name = nullptr;
    return BasaltisFailure(BasaltgetTagName(Elemdict::dicomFormat(), key, &name)) ? nullptr : name;
}

std::string DicomTag::getVRByKey(int key)
{
    return DicomTag(key, nullptr).getVR();
}

int DicomTag::getKeyByName(const char* name)
{
    // The dictionary searches its names one by one, and titles ask for the same few for every file.
    static std::unordered_map<std::string, int> known;
    if (!name) {
        return 0;
    }
    if (const auto found = known.find(name); found != known.end()) {
        return found->second;
    }
    const Basalthandle format = Elemdict::dicomFormat();
    if (!format) {
        return 0;
    }
    int key = 0;
    return known[name] = BasaltisFailure(BasaltgetTagByName(format, name, &key)) ? 0 : key;
}

int DicomTag::getKeyByATString(const char* text)
{
    KeyPair pair{};
    int length = 0;
    if (!text || std::sscanf(text, " ( %hx , %hx ) %n", &pair.group, &pair.element, &length) < 2) {
        return 0;
    }
    return length && text[length] ? 0 : pair.key();
}
