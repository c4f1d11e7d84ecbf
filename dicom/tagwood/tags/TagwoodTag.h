#pragma once

#include "TagwoodDate.h"
#include "TagwoodTagInfo.h"
#include "TagwoodValue.h"

#include <boost/container/small_vector.hpp>

#include <memory>
#include <vector>

namespace Tagwood {

class Tree;

/// One DICOM attribute: its info, its values and, for a sequence, its items.
///
/// Typed access throws when the value representation does not allow it or the value is not there. Text is stored and
/// given as it is in the data set's character set; text values that are written here end with a zero byte.
class TAGWOOD_EXPORT Tag : public Tagwood_Serialization::Serializable, public Tagwood_Serialization::Deserializable
{
public:
    using Items = std::vector<boost::shared_ptr<Tree>>;

    Tag();
    explicit Tag(const TagInfo& info);
    /// Many tags may share one info.
    explicit Tag(boost::shared_ptr<const TagInfo> info);
    /// Copies the items as whole trees.
    Tag(const Tag& other);
    Tag& operator=(const Tag& other);
    ~Tag() override;
    boost::shared_ptr<Tag> copy() const;

    const TagInfo& info() const { return *_info; }
    const boost::shared_ptr<const TagInfo>& sharedInfo() const { return _info; }
    void setInfo(const TagInfo& info);
    bool isSequence() const { return _info->vr() == SQ; }

    uint32_t numberOfValues() const { return uint32_t(_values.size()); }
    /// Counts null items too.
    uint32_t numberOfSequenceItems() const { return _items ? uint32_t(_items->size()) : 0; }
    /// Neither values nor items.
    bool isEmpty() const { return _values.empty() && numberOfSequenceItems() == 0; }
    bool isNull(uint32_t index) const;
    bool isSequenceItemNull(uint32_t index) const;
    /// In bytes, of all values.
    uint32_t getValueSize() const;
    uint32_t getValueSize(uint32_t index) const;

    const Value& getValue(uint32_t index) const;
    void setValue(const Value& value, uint32_t index);
    /// Appends a null value.
    Value& addValue();
    void dropValues();

    int toInt(uint32_t index) const;
    unsigned int toUInt(uint32_t index) const;
    short toShort(uint32_t index) const;
    unsigned short toUShort(uint32_t index) const;
    float toFloat(uint32_t index) const;
    double toDouble(uint32_t index) const;
    std::string toString(uint32_t index) const;
    /// All values with backslashes between them.
    std::string toString() const;
    Date toDate(uint32_t index) const;
    Time toTime(uint32_t index) const;
    DateTime toDateTime(uint32_t index) const;

    void setValue(short value, uint32_t index);
    void setValue(unsigned short value, uint32_t index);
    void setValue(int value, uint32_t index);
    void setValue(unsigned int value, uint32_t index);
    void setValue(float value, uint32_t index);
    void setValue(double value, uint32_t index);
    void setValue(std::string value, uint32_t index);
    void setValue(const Date& value, uint32_t index);
    void setValue(const Time& value, uint32_t index);
    void setValue(const DateTime& value, uint32_t index);

    void addValue(short value);
    void addValue(unsigned short value);
    void addValue(int value);
    void addValue(unsigned int value);
    void addValue(float value);
    void addValue(double value);
    /// Backslashes separate values, but not in the long texts LT, ST and UT.
    void addValue(std::string value);
    void addValue(const Date& value);
    void addValue(const Time& value);
    void addValue(const DateTime& value);

    Items& sequenceItems();
    const Items& sequenceItems() const;
    void setSequenceItem(const boost::shared_ptr<Tree>& item, uint32_t index);
    /// Appends a null item.
    boost::shared_ptr<Tree>& addSequenceItem();
    void addSequenceItem(const boost::shared_ptr<Tree>& item);
    /// Makes the item null; the others keep their index.
    void dropSequenceItem(uint32_t index);
    void dropSequenceItems();

    /// Negative, 0 or positive. Numbers count as equal when they differ by at most tolerance times the larger one.
    int compare(const Tag& other, double tolerance) const;
    /// The tolerance is an absolute one, for FL, FD and DS.
    bool isEqual(const Tag& other, double tolerance) const;
    bool operator==(const Tag& other) const { return isEqual(other, 0.0); }
    bool operator!=(const Tag& other) const { return !isEqual(other, 0.0); }

    void toStream(std::ostream& stream) const;
    void fromStream(std::istream& stream);
    void serializeX(Tagwood_Serialization::Sink& sink) const override;
    void deserializeX(Tagwood_Serialization::Source& source) override;

private:
    bool isOfType(VRCType type) const { return isType(_info->vr(), type); }
    void typeChecking(VRCType type) const;
    void rangeChecking(uint32_t index) const;
    void sequenceRangeChecking(uint32_t index) const;
    void typeAndRangeChecking(VRCType type, uint32_t index) const;
    int compareBytes(const Tag& other, uint32_t count) const;
    int compareNumerical(const Tag& other, uint32_t count, double tolerance) const;
    Items& items();
    template <typename T> void append(VRCType type, const T& value);

    boost::shared_ptr<const TagInfo> _info; // never null
    boost::container::small_vector<Value, 1> _values;
    std::unique_ptr<Items> _items; // null for none
};
} // namespace Tagwood
