/*
 * Holds one attribute as its TagInfo, its values and, for sequences, a list of trees whose tags
 * may hold sequences again, so copying, comparing for equality and writing recurse through them.
 * The info object is shared between copies and replaced as a whole, while items are copied in
 * depth. The list of items is made when first needed, and its entries may be null. Both ways of
 * writing and reading keep one order: info, count and values, count and items.
 */
#include "TagwoodTag.h"

#include "TagwoodException.h"
#include "TagwoodRecords.h"
#include "TagwoodTree.h"
#include "TagwoodUtils.h"

#include <boost/make_shared.hpp>

#include <cmath>
#include <istream>

using Tagwood_Serialization::Nesting;
using Tagwood_Serialization::RecordType;

namespace Tagwood {

namespace {

// One object for all default-made tags, which spares them an allocation. It is made at first use,
// so tags built during static initialisation find it too.
const boost::shared_ptr<const TagInfo>& noInfo()
{
    static const boost::shared_ptr<const TagInfo> info = boost::make_shared<TagInfo>();
    return info;
}

int sign(double difference, double limit)
{
    return difference > limit ? 1 : -difference > limit ? -1 : 0;
}

bool isWholeNumber(Vr vr)
{
    return vr == IS || vr == SS || vr == US || vr == SL;
}

bool isNumber(Vr vr)
{
    return isWholeNumber(vr) || vr == DS || vr == UL || vr == FL || vr == FD;
}

double numberOf(const Tag& tag, uint32_t index)
{
    const Vr vr = tag.info().vr();
    return isWholeNumber(vr) ? tag.toInt(index) : vr == UL ? int32_t(tag.toUInt(index)) : tag.toDouble(index);
}

bool areEqualItems(const boost::shared_ptr<Tree>& one, const boost::shared_ptr<Tree>& other, double tolerance)
{
    if (!one || !other) {
        return !one && !other;
    }
    // The loop looks only for the tags of one, so the counts must match first; a further tag in
    // the other would go unnoticed.
    if (one->tagsSize() != other->tagsSize()) {
        return false;
    }
    for (const auto& entry : one->tags()) {
        const boost::shared_ptr<const Tag> counterpart = other->getTag(entry.first, ALL_TAGS);
        if (!counterpart || !counterpart->isEqual(*entry.second, tolerance)) {
            return false;
        }
    }
    return true;
}
} // namespace

Tag::Tag() : _info(noInfo()) {}

Tag::Tag(const TagInfo& info) : _info(boost::make_shared<TagInfo>(info)) {}

Tag::Tag(boost::shared_ptr<const TagInfo> info) : _info(std::move(info)) {}

Tag::Tag(const Tag& other) : Serializable(), Deserializable()
{
    *this = other;
}

Tag& Tag::operator=(const Tag& other)
{
    if (this == &other) {
        return *this;
    }
    // Items are copied before a member changes, so a failing copy leaves this tag as it was. The
    // swap hands the old items to copies, which keeps them until the end, even when other lies
    // inside one of them.
    std::unique_ptr<Items> copies;
    if (other.numberOfSequenceItems()) {
        copies = std::make_unique<Items>();
        copies->reserve(other._items->size());
        for (const boost::shared_ptr<Tree>& item : *other._items) {
            copies->push_back(item ? item->copy() : item);
        }
    }
    _info = other._info;
    _values = other._values;
    _items.swap(copies);
    return *this;
}

Tag::~Tag() = default;

boost::shared_ptr<Tag> Tag::copy() const
{
    return boost::make_shared<Tag>(*this);
}

void Tag::setInfo(const TagInfo& info)
{
    // A new object, since copies of this tag may still point to the old one.
    _info = boost::make_shared<TagInfo>(info);
}

void Tag::typeChecking(VRCType type) const
{
    if (!isOfType(type)) {
        throw Exception("Tag::typeChecking", "illegal type");
    }
}

void Tag::rangeChecking(uint32_t index) const
{
    if (index >= numberOfValues()) {
        throw Exception("Tag::rangeChecking", "index out of range");
    }
}

void Tag::sequenceRangeChecking(uint32_t index) const
{
    if (index >= numberOfSequenceItems()) {
        throw Exception("Tag::sequenceRangeChecking", "index out of range");
    }
}

void Tag::typeAndRangeChecking(VRCType type, uint32_t index) const
{
    rangeChecking(index);
    typeChecking(type);
}

bool Tag::isNull(uint32_t index) const
{
    return getValue(index).isNull();
}

bool Tag::isSequenceItemNull(uint32_t index) const
{
    sequenceRangeChecking(index);
    return !(*_items)[index];
}

uint32_t Tag::getValueSize() const
{
    uint32_t size = 0;
    for (const Value& value : _values) {
        size += value.size();
    }
    return size;
}

uint32_t Tag::getValueSize(uint32_t index) const
{
    return getValue(index).size();
}

const Value& Tag::getValue(uint32_t index) const
{
    rangeChecking(index);
    return _values[index];
}

void Tag::setValue(const Value& value, uint32_t index)
{
    rangeChecking(index);
    _values[index] = value;
}

Value& Tag::addValue()
{
    return _values.emplace_back();
}

void Tag::dropValues()
{
    _values.clear();
}

Tag::Items& Tag::items()
{
    if (!_items) {
        _items = std::make_unique<Items>();
    }
    return *_items;
}

Tag::Items& Tag::sequenceItems()
{
    typeChecking(VRC_SEQUENCE);
    return items();
}

const Tag::Items& Tag::sequenceItems() const
{
    // A const tag cannot make its list, so those without one share this empty one.
    static const Items none;
    typeChecking(VRC_SEQUENCE);
    return _items ? *_items : none;
}

void Tag::setSequenceItem(const boost::shared_ptr<Tree>& item, uint32_t index)
{
    typeChecking(VRC_SEQUENCE);
    sequenceRangeChecking(index);
    (*_items)[index] = item;
}

// Appends a null item for the caller to fill, whatever the VR.
boost::shared_ptr<Tree>& Tag::addSequenceItem()
{
    return items().emplace_back();
}

void Tag::addSequenceItem(const boost::shared_ptr<Tree>& item)
{
    typeChecking(VRC_SEQUENCE);
    items().push_back(item);
}

// Leaves a null in place, so the other items keep their indexes and the count stays. Writing the
// tag throws while the null is there.
void Tag::dropSequenceItem(uint32_t index)
{
    setSequenceItem(boost::shared_ptr<Tree>(), index);
}

void Tag::dropSequenceItems()
{
    _items.reset();
}

// The first differing value decides, and with none the number of values does: 1, 2 comes before 1,
// 2, 3. Ids and sequence items are not looked at.
int Tag::compare(const Tag& other, double tolerance) const
{
    const uint32_t common = std::min(numberOfValues(), other.numberOfValues());
    const int order = isNumber(_info->vr()) && isNumber(other._info->vr()) ? compareNumerical(other, common, tolerance)
                                                                           : compareBytes(other, common);
    // As doubles the counts can be subtracted without wrapping: 2 - 3 gives -1.
    return order ? order : sign(double(numberOfValues()) - double(other.numberOfValues()), 0);
}

int Tag::compareBytes(const Tag& other, uint32_t count) const
{
    for (uint32_t i = 0; i < count; ++i) {
        const Value& mine = _values[i];
        const Value& its = other._values[i];
        const uint32_t size = std::min(mine.size(), its.size());
        for (uint32_t byte = 0; byte < size; ++byte) {
            const int difference = int(mine.data()[byte]) - int(its.data()[byte]);
            if (difference) {
                return difference;
            }
            // Both values have a 0 here, which ends them: what follows is ignored and the next
            // value is compared.
            if (mine.data()[byte] == 0) {
                break;
            }
        }
    }
    return 0;
}

int Tag::compareNumerical(const Tag& other, uint32_t count, double tolerance) const
{
    if (isWholeNumber(_info->vr()) && isWholeNumber(other._info->vr())) {
        tolerance = 0;
    }
    int order = 0;
    for (uint32_t i = 0; i < count && order == 0; ++i) {
        const double mine = numberOf(*this, i);
        const double its = numberOf(other, i);
        // The tolerance is relative to the larger amount: with 0.01, 100 and 100.5 are equal (0.5
        // is within 1.005), while 100 comes before 102 (2 is beyond 1.02).
        order = sign(mine - its, std::abs(tolerance) * std::max(std::abs(mine), std::abs(its)));
    }
    return order;
}

// Unlike in compare, ids, number of values and sequence items must match, and the tolerance is
// absolute, so 100 and 100.5 differ at 0.01. It applies to FL, FD and DS, also inside items; other
// values go by Value's own ==.
bool Tag::isEqual(const Tag& other, double tolerance) const
{
    if (_info->id() != other._info->id() || numberOfValues() != other.numberOfValues() ||
        isSequence() != other.isSequence()) {
        return false;
    }

    if (isSequence()) {
        const Items& mine = sequenceItems();
        const Items& its = other.sequenceItems();
        return std::equal(
            mine.begin(), mine.end(), its.begin(), its.end(),
            [tolerance](const auto& one, const auto& two) { return areEqualItems(one, two, tolerance); });
    }

    const auto isReal = [](Vr vr) { return vr == FL || vr == FD || vr == DS; };
    if (tolerance > 0 && isReal(_info->vr()) && isReal(other._info->vr())) {
        for (uint32_t i = 0; i < numberOfValues(); ++i) {
            // Negated so that NaN, for which no comparison holds, makes the tags unequal.
            if (!(std::abs(toDouble(i) - other.toDouble(i)) <= tolerance)) {
                return false;
            }
        }
        return true;
    }
    // Relies on the equal counts checked at the top, as the second range has no end here.
    return std::equal(_values.begin(), _values.end(), other._values.begin());
}

void Tag::toStream(std::ostream& stream) const
{
    _info->toStream(stream);
    Tagwood_Utils::toStream(stream, numberOfValues());
    for (const Value& value : _values) {
        value.toStream(stream);
    }
    Tagwood_Utils::toStream(stream, numberOfSequenceItems());
    for (uint32_t i = 0; i < numberOfSequenceItems(); ++i) {
        if (isSequenceItemNull(i)) {
            throw Exception("Tag::toStream", "null sequence item in " + _info->id().toString());
        }
        (*_items)[i]->toStream(stream);
    }
}

void Tag::fromStream(std::istream& stream)
{
    dropSequenceItems();
    dropValues();
    const auto info = boost::make_shared<TagInfo>();
    info->fromStream(stream);
    _info = info;
    uint32_t count = 0;
    Tagwood_Utils::fromStream(stream, count);
    // The test of stream ends the loop when reading fails, however large the count.
    for (uint32_t i = 0; i < count && stream; ++i) {
        addValue().fromStream(stream);
    }
    Tagwood_Utils::fromStream(stream, count);
    for (uint32_t i = 0; i < count && stream; ++i) {
        // The tree joins the list before it is read, so what was read stays in the tag if an
        // exception follows.
        addSequenceItem() = boost::make_shared<Tree>();
        _items->back()->fromStream(stream);
    }
}

void Tag::serializeX(Tagwood_Serialization::Sink& sink) const
{
    Tagwood_Serialization::writeBuffered(sink, [this](Tagwood_Serialization::Sink& buffer) {
        _info->serializeX(buffer);
        writeRecord(buffer, RecordType::Vector, numberOfValues());
        for (const Value& value : _values) {
            value.serializeX(buffer);
        }
        writeRecord(buffer, RecordType::UInt, numberOfSequenceItems());
        for (uint32_t i = 0; i < numberOfSequenceItems(); ++i) {
            if (isSequenceItemNull(i)) {
                // The throw skips the final flush: what is still in the buffer is lost, though
                // earlier blocks may have reached the sink.
                throw Exception("Tag::serializeX", "null sequence item in " + _info->id().toString());
            }
            (*_items)[i]->serializeX(buffer);
        }
    });
}

void Tag::deserializeX(Tagwood_Serialization::Source& source)
{
    dropSequenceItems();
    dropValues();
    const auto info = boost::make_shared<TagInfo>();
    info->deserializeX(source);
    _info = info;
    // Nothing is reserved by the count, so one that is too high ends in the source's exception
    // when the input runs out.
    for (uint32_t count = readRecord(source, RecordType::Vector); count; --count) {
        addValue().deserializeX(source);
    }
    for (uint32_t count = readRecord(source, RecordType::UInt); count; --count) {
        addSequenceItem() = boost::make_shared<Tree>();
        _items->back()->deserializeX(source);
    }
}
} // namespace Tagwood
