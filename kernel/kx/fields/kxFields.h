/*
 * Defines the typed fields: numbers, text, boxes, matrices, lists of numbers and addresses.
 * ValueField keeps the value and offers store, which assigns it and then tells Field through
 * valueSet whether it changed. The typed setters and getters are thin wrappers around that;
 * setStringValue and getStringValue offer the value as text, and getNumbers gives it as doubles
 * where a class overrides it. SoNodeField and DicomTagListField own a reference, so they go around
 * store, delete their copy operations and release in their destructors. BaseField and PointerField
 * hold bare addresses and keep nothing alive.
 */
#pragma once

#include "kxField.h"
#include "kxMath.h"
#include "kxRefCounting.h"
#include "kxSubImgBox.h"

#include <algorithm>
#include <cstring>
#include <type_traits>

namespace kx {

/// What fields with a value of type T share.
template <class T> class ValueField : public Field
{
public:
    using Field::Field;

protected:
    // The common end of most setters. The comparison has to come before the assignment. valueSet
    // is called for an equal value too, with false, and has to stay last, since those it tells may
    // delete the field.
    void store(const T& value)
    {
        const bool hasChanged = !isSame(_value, value);
        // Assigned even when nothing counts as changed: 0.0 and -0.0 compare equal but differ in
        // their bits.
        _value = value;
        valueSet(hasChanged);
    }

    // Serves getNumbers in the fields of one number. Without room it returns 0 and leaves
    // `numbers` alone.
    static int giveNumber(double value, double* numbers, int size)
    {
        if (size < 1) {
            return 0;
        }
        *numbers = value;
        return 1;
    }

    // The braces make numbers start at 0, flags at false and pointers at null.
    T _value{};

private:
    /// Not-a-number equals itself here, or correcting a field to it would never end.
    static bool isSame(const T& a, const T& b)
    {
        // Equal bytes settle the matter, which is what makes a NaN equal itself. Different bytes
        // prove nothing, as signed zeros show, so == has the last word. Strings and vectors are
        // not trivially copyable and go straight to ==.
        if constexpr (std::is_trivially_copyable_v<T>) {
            if (std::memcmp(static_cast<const void*>(&a), static_cast<const void*>(&b), sizeof(T)) == 0) {
                return true;
            }
        }
        return a == b;
    }
};

/// Reads true, yes, on and numbers but 0 as true, in any case; written as TRUE and FALSE.
class KX_EXPORT BoolField : public ValueField<bool>
{
    // Names Field as the parent, not ValueField, which is a template without a KX_CLASS line of
    // its own.
    KX_CLASS(BoolField, Field)
public:
    explicit BoolField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    int getNumbers(double* numbers, int size) const override
    {
        // True is given as 1 and false as 0.
        return giveNumber(static_cast<double>(_value), numbers, size);
    }
    void setBoolValue(bool value) { store(value); }
    bool getBoolValue() const { return _value; }
};

// A BoolField with accessors of another name. Value, text and numbers are those of the base, so
// setBoolValue and setToggleValue do the same.
class KX_EXPORT ToggleField : public BoolField
{
    KX_CLASS(ToggleField, BoolField)
public:
    explicit ToggleField(const std::string& name = std::string()) : BoolField(name) {}
    void setToggleValue(bool value) { store(value); }
    bool getToggleValue() const { return _value; }
};

// A 64-bit integer; text goes through integer parsing first, so large values keep all their
// digits.
class KX_EXPORT IntField : public ValueField<KXint64>
{
    KX_CLASS(IntField, Field)
public:
    explicit IntField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    int getNumbers(double* numbers, int size) const override
    {
        // As a double the number is exact up to 2 to the power 53; larger ones may be rounded.
        return giveNumber(static_cast<double>(_value), numbers, size);
    }
    void setIntValue(KXint64 value) { store(value); }
    KXint64 getIntValue() const { return _value; }
};

/// One of a list of names. Text is a name, else a number; a text that is neither leaves the value.
class KX_EXPORT EnumField : public ValueField<int>
{
    KX_CLASS(EnumField, Field)
public:
    explicit EnumField(const std::string& name = std::string()) : ValueField(name) {}
    // Copies the names, so the array need not outlive the call. It must hold at least `count`
    // entries, none of them null. The value starts at 0, the first item.
    EnumField(const std::string& name, const char* const* items, int count)
        : ValueField(name), _items(items, items + count)
    {
    }
    void setStringValue(const std::string& text) override;
    // Empty when the value has no item, which happens when the list is empty.
    std::string getStringValue() const override { return getStringValue(_value); }
    /// Numbers without an item are ignored.
    void setEnumValue(int item);
    int getEnumValue() const { return _value; }
    // Valid values run from 0 to one less than this.
    int getNumItems() const { return int(_items.size()); }
    // Looks up any item, not just the present one; an index out of range gives empty text.
    std::string getStringValue(int item) const;
    const std::vector<std::string>& getItems() const { return _items; }

private:
    // The index of a name is the value it stands for, so reordering the names changes what stored
    // numbers mean. Filled by the constructor and not changed afterwards.
    std::vector<std::string> _items;
};

// A single-precision number that can also be set and read as a double. Such a value is narrowed on
// the way in, so 0.1 comes back from getDoubleValue as the float next to it.
class KX_EXPORT FloatField : public ValueField<float>
{
    KX_CLASS(FloatField, Field)
public:
    explicit FloatField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    int getNumbers(double* numbers, int size) const override
    {
        return giveNumber(static_cast<double>(_value), numbers, size);
    }
    void setFloatValue(float value) { store(value); }
    float getFloatValue() const { return _value; }
    void setDoubleValue(double value);
    double getDoubleValue() const { return static_cast<double>(_value); }
};

/// How much is done, from 0 to 1.
class KX_EXPORT ProgressField : public FloatField
{
    // Adds a type of its own and nothing else: the setters are those of FloatField, which do not
    // clamp.
    KX_CLASS(ProgressField, FloatField)
public:
    explicit ProgressField(const std::string& name = std::string()) : FloatField(name) {}
};

// A double. Its text has as many digits as are needed for a finite number to read back unchanged.
class KX_EXPORT DoubleField : public ValueField<double>
{
    KX_CLASS(DoubleField, Field)
public:
    explicit DoubleField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    int getNumbers(double* numbers, int size) const override
    {
        return giveNumber(static_cast<double>(_value), numbers, size);
    }
    void setDoubleValue(double value) { store(value); }
    double getDoubleValue() const { return _value; }
};

// Stores a plain double: only the type differs from DoubleField, so digits beyond double precision
// are not kept.
class KX_EXPORT LongDoubleField : public DoubleField
{
    KX_CLASS(LongDoubleField, DoubleField)
public:
    explicit LongDoubleField(const std::string& name = std::string()) : DoubleField(name) {}
};

class KX_EXPORT StringField : public ValueField<std::string>
{
    KX_CLASS(StringField, Field)
public:
    explicit StringField(const std::string& name = std::string()) : ValueField(name) {}
    // Kept as it is, blanks included; empty text is a value like others.
    void setStringValue(const std::string& text) override { store(text); }
    std::string getStringValue() const override { return _value; }
};

/// A button: it has no value, and setting any text presses it.
class KX_EXPORT NotifyField : public Field
{
    KX_CLASS(NotifyField, Field)
public:
    explicit NotifyField(const std::string& name = std::string()) : Field(name) {}
    // The text is not looked at, so an empty one presses the button too.
    void setStringValue(const std::string& /*text*/) override { touch(); }
    std::string getStringValue() const override { return std::string(); }
};

/// `Count` numbers; those missing in a text are 0.
template <int Count> class NumbersField : public ValueField<NumberVector<Count>>
{
public:
    using ValueField<NumberVector<Count>>::ValueField;
    void setVectorValue(const NumberVector<Count>& value) { this->store(value); }
    // The reference leads into the field: it shows later changes and ends with the field. Copy the
    // vector to keep an old value.
    const NumberVector<Count>& getVectorValue() const { return this->_value; }
    KX_EXPORT void setStringValue(const std::string& text) override;
    KX_EXPORT std::string getStringValue() const override;
    int getNumbers(double* numbers, int size) const override
    {
        // Gives as many as fit. On a field of three numbers size 2 copies the first two and
        // returns 2, and size 10 copies three and returns 3.
        const int count = size < Count ? size : Count;
        std::copy_n(this->_value.data(), count, numbers);
        return count;
    }
};

// Makes a class of its own for each name, so that ColorField and Vec3fField stay distinct types
// although both rest on NumbersField<3>. A count other than 2, 3, 4 or 6 also needs an
// instantiation in kxFields.cpp.
#define KX_NUMBERS_FIELD(Name, Count)                                                                                  \
    class KX_EXPORT Name : public NumbersField<Count>                                                                  \
    {                                                                                                                  \
        KX_CLASS(Name, Field)                                                                                          \
    public:                                                                                                            \
        explicit Name(const std::string& name = std::string()) : NumbersField(name) {}                                 \
    };
KX_NUMBERS_FIELD(Vec2fField, 2)
KX_NUMBERS_FIELD(Vec3fField, 3)
KX_NUMBERS_FIELD(Vec4fField, 4)
KX_NUMBERS_FIELD(Vec6fField, 6)
KX_NUMBERS_FIELD(ColorField, 3)
KX_NUMBERS_FIELD(PlaneField, 4)
KX_NUMBERS_FIELD(RotationField, 4)
#undef KX_NUMBERS_FIELD

class KX_EXPORT VectorField : public ValueField<ImageVector>
{
    KX_CLASS(VectorField, Field)
public:
    explicit VectorField(const std::string& name = std::string()) : ValueField(name) {}
    // Reads six integers: "10 20" sets the other four to 0, and numbers after the sixth are
    // dropped.
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    void setVectorValue(const ImageVector& value) { store(value); }
    const ImageVector& getVectorValue() const { return _value; }
};

/// Text: the first, then the last corner.
class KX_EXPORT SubImgBoxField : public ValueField<SubImgBox>
{
    KX_CLASS(SubImgBoxField, Field)
public:
    explicit SubImgBoxField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    // The corners are stored as given; their order is not checked or changed.
    void setSubImgBoxValue(const SubImgBox& value) { store(value); }
    const SubImgBox& getSubImgBoxValue() const { return _value; }
};

class KX_EXPORT SubImgBoxfField : public ValueField<SubImgBoxf>
{
    KX_CLASS(SubImgBoxfField, Field)
public:
    explicit SubImgBoxfField(const std::string& name = std::string()) : ValueField(name) {}
    // Takes twelve numbers in the same order as SubImgBoxField, but keeps their fractions.
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    void setSubImgBoxfValue(const SubImgBoxf& value) { store(value); }
    const SubImgBoxf& getSubImgBoxfValue() const { return _value; }
};

/// Numbers missing in a text are those of the identity.
class KX_EXPORT MatrixField : public ValueField<Tmat4>
{
    KX_CLASS(MatrixField, Field)
public:
    explicit MatrixField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    // Replaces all 16 elements, unlike a short text, which starts from the identity and not from
    // the present matrix.
    void setMatrixValue(const Tmat4& value) { store(value); }
    const Tmat4& getMatrixValue() const { return _value; }
};

/// Any number of numbers.
template <class Number> class MultiField : public ValueField<std::vector<Number>>
{
public:
    using ValueField<std::vector<Number>>::ValueField;
    // Replaces the whole list. An empty one is a valid value, and its text is empty.
    void setValues(const std::vector<Number>& values) { this->store(values); }
    const std::vector<Number>& getValues() const { return this->_value; }
    // Stops at the first word that is not a number: "1 2 x 4" gives two values, and text without a
    // leading number empties the list.
    KX_EXPORT void setStringValue(const std::string& text) override;
    KX_EXPORT std::string getStringValue() const override;
};

// The counterpart of KX_NUMBERS_FIELD for lists. Another Number type needs its instantiation of
// MultiField in kxFields.cpp as well.
#define KX_MULTI_FIELD(Name, Number)                                                                                   \
    class KX_EXPORT Name : public MultiField<Number>                                                                   \
    {                                                                                                                  \
        KX_CLASS(Name, Field)                                                                                          \
    public:                                                                                                            \
        explicit Name(const std::string& name = std::string()) : MultiField(name) {}                                   \
    };
KX_MULTI_FIELD(DoubleMultiField, double)
KX_MULTI_FIELD(FloatMultiField, float)
KX_MULTI_FIELD(IntMultiField, KXint64)
#undef KX_MULTI_FIELD

/// A voxel type, by the kernel's name for it. Other texts leave the value.
class KX_EXPORT KXDataTypeField : public ValueField<int>
{
    KX_CLASS(KXDataTypeField, Field)
public:
    explicit KXDataTypeField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    // A type for which KXSizeOf gives 0 is not taken; the present value is stored again, and
    // valueSet hears of no change.
    void setDataTypeValue(int type);
    int getDataTypeValue() const { return _value; }
};

/// The text of a value whose voxel type is chosen beside it. The text stays as it was set.
class KX_EXPORT UniversalTypeField : public ValueField<std::string>
{
    KX_CLASS(UniversalTypeField, Field)
public:
    explicit UniversalTypeField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override { store(text); }
    std::string getStringValue() const override { return _value; }
    // Only notes the type. The text is not converted or checked against it, and valueSet is not
    // called, so a new type alone announces nothing.
    virtual void setDataType(int type) { _dataType = type; }
    int getDataType() const { return _dataType; }

private:
    // Holds until setDataType is called.
    int _dataType = 7;
};

/// A kernel object that belongs to somebody else; text is its address in decimal, or 0.
///
/// When the field dies, connected fields that still hold its object lose it.
class KX_EXPORT BaseField : public ValueField<Base*>
{
    KX_CLASS(BaseField, Field)
public:
    explicit BaseField(const std::string& name = std::string()) : ValueField(name) {}
    ~BaseField() override;
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override;
    // Hands the address on directly. A source that is not a BaseField makes the value null.
    void copyValue(const Field& source) override;
    // Takes no reference: the field neither keeps the object alive nor deletes it, so its owner
    // has to outlast the use made of it here.
    void setBaseValue(Base* object) { store(object); }
    Base* getBaseValue() const { return _value; }

protected:
    // Clears this field first, then those connected BaseFields that still hold the same object.
    // Does nothing when the value is null already.
    void leaveFollowers() override;
};

/// A scene-graph node, held by a reference once the scene-graph side has said how. Text can only clear it.
class KX_EXPORT SoNodeField : public ValueField<void*>
{
    KX_CLASS(SoNodeField, Field)
public:
    explicit SoNodeField(const std::string& name = std::string()) : ValueField(name) {}
    // A memberwise copy would share one reference between two fields, and both destructors would
    // release it.
    SoNodeField(const SoNodeField&) = delete;
    SoNodeField& operator=(const SoNodeField&) = delete;
    ~SoNodeField() override;
    void setStringValue(const std::string& text) override;
    // The address never leaves by way of text, which is why copyValue has to pass the node on
    // itself.
    std::string getStringValue() const override { return "0"; }
    void copyValue(const Field& source) override;
    // Takes a reference on the node, if the callbacks are set, and releases the former one. Null
    // just releases.
    void setSoNodeValue(void* node);
    void* getSoNodeValue() const { return _value; }

    // Applies to all SoNodeFields at once. Nodes already held gain no reference until they are set
    // again. Give both functions together: with only `ref`, references would be taken and not
    // released.
    static void setReferenceCB(void (*ref)(void*), void (*unref)(void*));

private:
    // Whether this field took a reference on the node it holds. It is kept for each field because
    // the callbacks may arrive after the node; releasing such a node would use up a reference that
    // belongs to somebody else.
    bool _isReferenced = false;
};

/// An address that means something to its module only. Text can only clear it: a stored address must not come back.
class KX_EXPORT PointerField : public ValueField<void*>
{
    KX_CLASS(PointerField, Field)
public:
    explicit PointerField(const std::string& name = std::string()) : ValueField(name) {}
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override { return "0"; }
    // Needed because the text is "0" whatever the pointer is. Passes the address on between
    // PointerFields and takes null from other kinds.
    void copyValue(const Field& source) override;
    // The field does not own what the pointer leads to and never frees it.
    void setPointerValue(void* pointer) { store(pointer); }
    void* getPointerValue() const { return _value; }
};

/// Holds a reference on the list.
class KX_EXPORT DicomTagListField : public ValueField<const RefCounting*>
{
    KX_CLASS(DicomTagListField, Field)
public:
    explicit DicomTagListField(const std::string& name = std::string()) : ValueField(name) {}
    // Deleted for the same reason as in SoNodeField: one reference must not be released twice.
    DicomTagListField(const DicomTagListField&) = delete;
    DicomTagListField& operator=(const DicomTagListField&) = delete;
    ~DicomTagListField() override;
    void setStringValue(const std::string& text) override;
    std::string getStringValue() const override { return std::string(); }
    void copyValue(const Field& source) override;
    // Takes its own reference, so the caller keeps and later releases the one it has. Null
    // releases the list held so far.
    void setTagListValue(const RefCounting* list);
    // Comes without a reference for the caller, who has to take one to keep the list beyond the
    // next change of the field.
    const RefCounting* getTagListValue() const { return _value; }
};

} // namespace kx
