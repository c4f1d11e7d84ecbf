/*
 * Moves field values between text, typed form and other fields. The plain setters parse their text
 * with StringConversion, settle for zeros, the identity or the present value where the text falls
 * short, and end in store, which assigns and then calls valueSet. Fields that hold addresses copy
 * straight from a field of their own kind inside changeFromOutside; a source of another kind
 * clears them. SoNodeField and DicomTagListField do not use store, because a reference has to move
 * along with the value: the new one is taken before the former is released, and valueSet comes
 * last.
 */
#include "kxFields.h"

#include "kxDataTypes.h"
#include "kxStringConversion.h"
#include "kxUtilsAPI.h"
#include "kxValueCast.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace kx {

// Each class that carries KX_CLASS in the header has its line here. The templates ValueField,
// NumbersField and MultiField have none.
KX_CLASS_SOURCE(BoolField)
KX_CLASS_SOURCE(ToggleField)
KX_CLASS_SOURCE(IntField)
KX_CLASS_SOURCE(EnumField)
KX_CLASS_SOURCE(FloatField)
KX_CLASS_SOURCE(ProgressField)
KX_CLASS_SOURCE(DoubleField)
KX_CLASS_SOURCE(LongDoubleField)
KX_CLASS_SOURCE(StringField)
KX_CLASS_SOURCE(NotifyField)
KX_CLASS_SOURCE(Vec2fField)
KX_CLASS_SOURCE(Vec3fField)
KX_CLASS_SOURCE(Vec4fField)
KX_CLASS_SOURCE(Vec6fField)
KX_CLASS_SOURCE(ColorField)
KX_CLASS_SOURCE(PlaneField)
KX_CLASS_SOURCE(RotationField)
KX_CLASS_SOURCE(VectorField)
KX_CLASS_SOURCE(SubImgBoxField)
KX_CLASS_SOURCE(SubImgBoxfField)
KX_CLASS_SOURCE(MatrixField)
KX_CLASS_SOURCE(DoubleMultiField)
KX_CLASS_SOURCE(FloatMultiField)
KX_CLASS_SOURCE(IntMultiField)
KX_CLASS_SOURCE(KXDataTypeField)
KX_CLASS_SOURCE(UniversalTypeField)
KX_CLASS_SOURCE(BaseField)
KX_CLASS_SOURCE(SoNodeField)
KX_CLASS_SOURCE(PointerField)
KX_CLASS_SOURCE(DicomTagListField)

namespace {

// Takes the leading number only: "2.5 mm" gives 2.5, and text that does not start with a number
// gives 0.
double firstNumber(const std::string& text)
{
    const std::vector<double> numbers = StringConversion::readDoubles(text);
    return numbers.empty() ? 0 : numbers[0];
}

// Shared by all SoNodeFields. Both are null until setReferenceCB is called, and a node set before
// that is held without a reference.
void (*refNode)(void*) = nullptr;
void (*unrefNode)(void*) = nullptr;

} // namespace

void BoolField::setStringValue(const std::string& text)
{
    std::string word;
    // Blanks go and case is lowered, so " Yes " matches "yes". The casts matter: isspace and
    // tolower are undefined for negative char values.
    for (char c : text) {
        if (!std::isspace(static_cast<unsigned char>(c))) {
            word += char(std::tolower(static_cast<unsigned char>(c)));
        }
    }
    // Anything but the three words is judged as a number: "0.5" gives true, "off" and empty text
    // give false.
    store(word == "true" || word == "yes" || word == "on" || firstNumber(word) != 0);
}

std::string BoolField::getStringValue() const
{
    return _value ? "TRUE" : "FALSE";
}

void IntField::setStringValue(const std::string& text)
{
    // Only the first number counts: "7 9" stores 7, and text without a leading number stores 0.
    const std::vector<KXint64> numbers = StringConversion::readIntegers(text);
    store(numbers.empty() ? 0 : numbers[0]);
}

std::string IntField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

void EnumField::setStringValue(const std::string& text)
{
    // Names go first and must match exactly, case and blanks included. An item that is itself
    // called "2" therefore wins over the item at index 2.
    const auto item = std::find(_items.begin(), _items.end(), text);
    if (item != _items.end()) {
        store(int(item - _items.begin()));
        return;
    }
    // The whole text has to be one integer. With three items "2" picks the last one, while "3",
    // "-1" and "2.0" keep the present value.
    KXint64 number = -1;
    const bool isItem = StringConversion::readFromString(text.c_str(), number) && number >= 0 && number < getNumItems();
    // Storing the present value again still reaches valueSet, which is then told that nothing
    // changed.
    store(isItem ? int(number) : _value);
}

void EnumField::setEnumValue(int item)
{
    store(item >= 0 && item < getNumItems() ? item : _value);
}

// Gives empty text for an index without an item, such as the initial 0 of a field that has no
// items.
std::string EnumField::getStringValue(int item) const
{
    return item >= 0 && item < getNumItems() ? _items[size_t(item)] : std::string();
}

void FloatField::setStringValue(const std::string& text)
{
    // Parsed as a double and narrowed in setDoubleValue, so that text and numbers pass through the
    // same valueCast.
    setDoubleValue(firstNumber(text));
}

std::string FloatField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

void FloatField::setDoubleValue(double value)
{
    store(valueCast<float>(value));
}

void DoubleField::setStringValue(const std::string& text)
{
    store(firstNumber(text));
}

std::string DoubleField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

template <int Count> void NumbersField<Count>::setStringValue(const std::string& text)
{
    std::vector<double> numbers = StringConversion::readDoubles(text);
    // Makes the copy below fit whatever the text held: with three components "1 2" becomes 1 2 0,
    // and "1 2 3 4" loses its 4.
    numbers.resize(Count);
    NumberVector<Count> value;
    std::copy(numbers.begin(), numbers.end(), value.data());
    this->store(value);
}

template <int Count> std::string NumbersField<Count>::getStringValue() const
{
    return StringConversion::writeToStdString(this->_value);
}

// The member bodies are in this source, so each count that a class in the header uses needs its
// instantiation here, or linking fails.
template class NumbersField<2>;
template class NumbersField<3>;
template class NumbersField<4>;
template class NumbersField<6>;

void VectorField::setStringValue(const std::string& text)
{
    std::vector<KXint64> numbers = StringConversion::readIntegers(text);
    // Fills up with 0 or drops the surplus, so that the loop can read six numbers from any text.
    numbers.resize(6);
    ImageVector value;
    for (int i = 0; i < 6; ++i) {
        value[i] = numbers[size_t(i)];
    }
    store(value);
}

std::string VectorField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

void SubImgBoxField::setStringValue(const std::string& text)
{
    std::vector<KXint64> numbers = StringConversion::readIntegers(text);
    // Six coordinates of first come before six of last, hence the offset of 6. "1 2 3" gives first
    // 1 2 3 0 0 0 and last all 0.
    numbers.resize(12);
    SubImgBox value;
    for (int i = 0; i < 6; ++i) {
        value.first[i] = numbers[size_t(i)];
        value.last[i] = numbers[size_t(i) + 6];
    }
    store(value);
}

std::string SubImgBoxField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

void SubImgBoxfField::setStringValue(const std::string& text)
{
    std::vector<double> numbers = StringConversion::readDoubles(text);
    numbers.resize(12);
    SubImgBoxf value;
    std::copy(numbers.begin(), numbers.begin() + 6, value.first.data());
    std::copy(numbers.begin() + 6, numbers.end(), value.last.data());
    store(value);
}

std::string SubImgBoxfField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

void MatrixField::setStringValue(const std::string& text)
{
    const std::vector<double> numbers = StringConversion::readDoubles(text);
    Tmat4 value;
    // Overwrites only as many elements as the text has numbers, 16 at most: "2" replaces the first
    // one alone.
    std::copy_n(numbers.begin(), std::min<size_t>(numbers.size(), 16), value.data());
    store(value);
}

std::string MatrixField::getStringValue() const
{
    return StringConversion::writeToStdString(_value);
}

template <class Number> void MultiField<Number>::setStringValue(const std::string& text)
{
    std::vector<Number> values;
    // Integers are not read by way of double, which would lose digits above 2 to the power 53.
    if constexpr (std::is_integral_v<Number>) {
        values = StringConversion::readIntegers(text);
    } else {
        for (double number : StringConversion::readDoubles(text)) {
            values.push_back(valueCast<Number>(number));
        }
    }
    this->store(values);
}

template <class Number> std::string MultiField<Number>::getStringValue() const
{
    std::string text;
    for (Number number : this->_value) {
        // A written number is never empty, so only the first one goes without a blank before it.
        if (!text.empty()) {
            text += ' ';
        }
        text += StringConversion::writeToStdString(number);
    }
    return text;
}

template class MultiField<double>;
template class MultiField<float>;
template class MultiField<KXint64>;

void KXDataTypeField::setStringValue(const std::string& text)
{
    // A name that is not found gives the index KXNumDataTypes, and setDataTypeValue leaves it to
    // KXSizeOf to turn that down.
    const auto name = std::find(KXDataTypeNames, KXDataTypeNames + KXNumDataTypes, text);
    setDataTypeValue(int(name - KXDataTypeNames));
}

std::string KXDataTypeField::getStringValue() const
{
    return KXNameFromDataType(_value);
}

void KXDataTypeField::setDataTypeValue(int type)
{
    store(KXSizeOf(type) ? type : _value);
}

BaseField::~BaseField()
{
    // Must happen in this destructor: after it the object is no longer a BaseField, and a virtual
    // call would not reach leaveFollowers.
    isolate();
}

void BaseField::leaveFollowers()
{
    // The field lets go first, so whoever reacts to a follower's change already reads null here.
    Base* const object = std::exchange(_value, nullptr);
    if (!object) {
        return;
    }
    for (int i = 0; i < getNumDestinationFields(); ++i) {
        auto* follower = dynamic_cast<BaseField*>(getDestinationField(i));
        // A follower that has been given another object meanwhile keeps it.
        if (follower && follower->_value == object) {
            follower->setBaseValue(nullptr);
        }
    }
}

void BaseField::setStringValue(const std::string& text)
{
    store(text.empty() ? nullptr : static_cast<Base*>(KXStringToPtr(text.c_str(), 1, "BaseField::setStringValue")));
}

std::string BaseField::getStringValue() const
{
    return StringConversion::writeToStdString(KXuint64(reinterpret_cast<uintptr_t>(_value)));
}

void BaseField::copyValue(const Field& source)
{
    const auto* other = dynamic_cast<const BaseField*>(&source);
    changeFromOutside([&] { store(other ? other->_value : nullptr); });
}

SoNodeField::~SoNodeField()
{
    if (_isReferenced && unrefNode) {
        unrefNode(_value);
    }
}

void SoNodeField::setStringValue(const std::string& /*text*/)
{
    setSoNodeValue(nullptr);
}

void SoNodeField::copyValue(const Field& source)
{
    const auto* other = dynamic_cast<const SoNodeField*>(&source);
    changeFromOutside([&] { setSoNodeValue(other ? other->_value : nullptr); });
}

void SoNodeField::setSoNodeValue(void* node)
{
    // Read before _isReferenced is overwritten, as the flag still speaks of the old node here. A
    // node that was never referenced gives null and is not released.
    void* const former = _isReferenced ? _value : nullptr;
    _isReferenced = node && refNode;
    if (_isReferenced) {
        // Setting the same node again takes its count from 1 to 2 and back to 1, never through 0.
        refNode(node);
    }
    const bool hasChanged = node != _value;
    _value = node;
    // Before others are told: they may delete this field.
    if (former && unrefNode) {
        unrefNode(former);
    }
    valueSet(hasChanged);
}

void SoNodeField::setReferenceCB(void (*ref)(void*), void (*unref)(void*))
{
    refNode = ref;
    unrefNode = unref;
}

void PointerField::setStringValue(const std::string& /*text*/)
{
    store(nullptr);
}

void PointerField::copyValue(const Field& source)
{
    const auto* other = dynamic_cast<const PointerField*>(&source);
    changeFromOutside([&] { store(other ? other->_value : nullptr); });
}

DicomTagListField::~DicomTagListField()
{
    if (_value) {
        _value->unref();
    }
}

void DicomTagListField::setStringValue(const std::string& /*text*/)
{
    setTagListValue(nullptr);
}

void DicomTagListField::copyValue(const Field& source)
{
    const auto* other = dynamic_cast<const DicomTagListField*>(&source);
    changeFromOutside([&] { setTagListValue(other ? other->_value : nullptr); });
}

void DicomTagListField::setTagListValue(const RefCounting* list)
{
    const RefCounting* const former = _value;
    // Same order as in setSoNodeValue: setting the list already held must not drop its last
    // reference.
    if (list) {
        list->ref();
    }
    _value = list;
    if (former) {
        former->unref();
    }
    // The former list may be gone by now; only its address is compared.
    valueSet(list != former);
}

} // namespace kx
