#include "TagwoodTree.h"

#include "TagwoodException.h"
#include "TagwoodRecords.h"
#include "TagwoodUnicode.h"
#include "TagwoodUtils.h"

#include <boost/make_shared.hpp>

#include <istream>

using Tagwood_Serialization::Nesting;
using Tagwood_Serialization::RecordType;

namespace Tagwood {

namespace {

const TagId firstId(0, 0);
const TagId lastId(0xffff, 0xffff);
const TagId characterSetId(0x0008, 0x0005);

struct ConvertedText
{
    Tag* tag;
    uint32_t index;
    std::string text;
};

void convertTexts(Tree& tree, const std::string& from, const std::string& to, std::vector<ConvertedText>& converted);

/// An item may name a character set of its own. Then its texts are of that set, and the name changes with them.
void convertItem(Tree& item, const std::string& from, const std::string& to, std::vector<ConvertedText>& converted)
{
    const boost::shared_ptr<Tag> own = item.getTag_rw(characterSetId);
    const std::string set = own && own->info().vr() == CS ? own->toString() : std::string();
    if (set.empty()) {
        convertTexts(item, from, to, converted);
        return;
    }
    convertTexts(item, set, to, converted);
    std::string text;
    if (Tagwood_Unicode::convertCharacterSet(set, to, text)) {
        converted.push_back({own.get(), 0, to});
    }
}

void convertTexts(Tree& tree, const std::string& from, const std::string& to, std::vector<ConvertedText>& converted)
{
    for (const auto& entry : tree.tags()) {
        Tag& tag = *entry.second;
        if (tag.isSequence()) {
            for (const boost::shared_ptr<Tree>& item : tag.sequenceItems()) {
                if (item) {
                    convertItem(*item, from, to, converted);
                }
            }
        } else if (tag.info().isCodedString()) {
            for (uint32_t i = 0; i < tag.numberOfValues(); ++i) {
                std::string text = tag.isNull(i) ? std::string() : tag.toString(i);
                if (!tag.isNull(i) && Tagwood_Unicode::convertCharacterSet(from, to, text)) {
                    converted.push_back({&tag, i, std::move(text)});
                }
            }
        }
    }
}
} // namespace

Tree::Tree() = default;

Tree::Tree(const boost::shared_ptr<const Tree>& parent) : _parent(parent)
{
    if (parent) {
        _dict = parent->_dict;
    }
}

Tree::Tree(const Tree& other) : Serializable(), Deserializable()
{
    *this = other;
}

Tree& Tree::operator=(const Tree& other)
{
    if (this == &other) {
        return *this;
    }
    // Copied before anything goes, since the other one may lie inside this tree.
    TagMap copies;
    copies.reserve(other._tags.size());
    for (const auto& entry : other._tags) {
        copies.emplace_hint(copies.end(), entry.first, entry.second->copy());
    }
    _deleted = other._deleted;
    _dict = other._dict;
    const boost::shared_ptr<const Tree> parent = other._parent;
    _parent = parent;
    _tags.swap(copies);
    return *this;
}

Tree::~Tree() = default;

boost::shared_ptr<const Tree> Tree::root() const
{
    if (!_parent) {
        return boost::shared_ptr<const Tree>(boost::shared_ptr<const Tree>(), this);
    }
    const Tree* tree = this;
    while (tree->_parent->_parent) {
        tree = tree->_parent.get();
    }
    return tree->_parent;
}

void Tree::setDict(const boost::shared_ptr<const Dict>& dict)
{
    _dict = dict;
    for (const auto& entry : _tags) {
        if (!entry.second->isSequence()) {
            continue;
        }
        const Tag::Items items = entry.second->sequenceItems();
        for (const boost::shared_ptr<Tree>& item : items) {
            if (item) {
                item->setDict(dict);
            }
        }
    }
}

const boost::shared_ptr<Tag>* Tree::tag4tagid(const TagId& id) const
{
    const auto found = _tags.find(id);
    return found == _tags.end() || isDeleted(id) ? nullptr : &found->second;
}

const boost::shared_ptr<Tag>* Tree::const_tag4tagid(const TagId& id, TagSelector selector) const
{
    if (unsigned(selector) > OWN_TAGS) {
        return nullptr;
    }
    for (const Tree* tree = this;; tree = tree->_parent.get()) {
        if (selector == NON_ROOT_TAGS && !tree->_parent) {
            return nullptr;
        }
        const boost::shared_ptr<Tag>* own = tree->tag4tagid(id);
        if (own || selector == OWN_TAGS || !tree->_parent || tree->isDeleted(id)) {
            return own;
        }
    }
}

boost::shared_ptr<const Tag> Tree::getTag(const TagId& id, TagSelector selector) const
{
    const boost::shared_ptr<Tag>* tag = const_tag4tagid(id, selector);
    return tag ? *tag : boost::shared_ptr<const Tag>();
}

boost::shared_ptr<const Tag> Tree::getTag(const std::string& name, TagSelector selector) const
{
    if (!_dict) {
        return boost::shared_ptr<const Tag>();
    }
    TagId id;
    try {
        id = _dict->tagId(name);
    } catch (const Exception&) {
        return boost::shared_ptr<const Tag>();
    }
    return getTag(id, selector);
}

bool Tree::hasTag(const TagId& id, TagSelector selector) const
{
    return const_tag4tagid(id, selector);
}

bool Tree::hasTag(const std::string& name, TagSelector selector) const
{
    return bool(getTag(name, selector));
}

boost::shared_ptr<Tag> Tree::getTag_rw(const TagId& id)
{
    const boost::shared_ptr<Tag>* tag = tag4tagid(id);
    return tag ? *tag : boost::shared_ptr<Tag>();
}

/// Calls visit(entry, isDeleted) for the tags of all trees that take part, the farthest ancestor's first.
template <typename Visitor>
void Tree::visitTags(const TagId& from, const TagId& to, TagSelector selector, const Visitor& visit) const
{
    if (unsigned(selector) > OWN_TAGS || (selector == NON_ROOT_TAGS && !_parent)) {
        return;
    }
    if (selector != OWN_TAGS && _parent) {
        _parent->visitTags(from, to, selector, visit);
    }
    for (auto entry = _tags.lower_bound(from); entry != _tags.end() && entry->first <= to; ++entry) {
        visit(*entry, isDeleted(entry->first));
    }
}

boost::shared_ptr<Tree::TagIds> Tree::tagIds(TagSelector selector) const
{
    return tagIds(firstId, lastId, selector);
}

boost::shared_ptr<Tree::TagIds> Tree::tagIds(const TagId& from, const TagId& to, TagSelector selector) const
{
    const auto ids = boost::make_shared<TagIds>();
    if (selector == OWN_TAGS || (selector == ALL_TAGS && !_parent)) {
        visitTags(from, to, selector, [&ids](const TagMap::value_type& entry, bool deleted) {
            if (!deleted) {
                ids->push_back(entry.first);
            }
        });
        return ids;
    }
    const auto tags = getTags(from, to, selector);
    for (const auto& entry : *tags) {
        ids->push_back(entry.first);
    }
    return ids;
}

boost::shared_ptr<Tree::ConstTagMap> Tree::getTags(TagSelector selector) const
{
    return getTags(firstId, lastId, selector);
}

boost::shared_ptr<Tree::ConstTagMap> Tree::getTags(const TagId& from, const TagId& to, TagSelector selector) const
{
    const auto tags = boost::make_shared<ConstTagMap>();
    visitTags(from, to, selector, [&tags](const TagMap::value_type& entry, bool deleted) {
        if (deleted) {
            tags->erase(entry.first);
        } else {
            (*tags)[entry.first] = entry.second;
        }
    });
    return tags;
}

void Tree::addTag(const TagId& id, const boost::shared_ptr<Tag>& tag)
{
    _deleted.erase(id.rawId());
    if (_tags.empty() || _tags.rbegin()->first < id) {
        _tags.emplace_hint(_tags.end(), id, tag);
    } else {
        _tags.insert_or_assign(id, tag);
    }
}

void Tree::addTag(const boost::shared_ptr<Tag>& tag)
{
    addTag(tag->info().id(), tag);
}

void Tree::setTag(const TagId& id, const boost::shared_ptr<const Tag>& tag)
{
    addTag(id, tag->copy());
}

void Tree::setTag(const boost::shared_ptr<const Tag>& tag)
{
    setTag(tag->info().id(), tag);
}

void Tree::removeTag(const TagId& id)
{
    if (isDeleted(id)) {
        return;
    }
    const boost::shared_ptr<const Tag> inherited =
        _parent ? _parent->getTag(id, ALL_TAGS) : boost::shared_ptr<const Tag>();
    if (!inherited) {
        _tags.erase(id);
        return;
    }
    const uint32_t deleted = id.rawId(); // the id may lie in the tag that goes
    addTag(TagId(deleted), boost::make_shared<Tag>(inherited->sharedInfo()));
    _deleted.insert(deleted);
}

void Tree::removeTags(const boost::shared_ptr<TagIds>& ids)
{
    for (const TagId& id : *ids) {
        removeTag(id);
    }
}

void Tree::convertCharacterSet(const std::string& from, const std::string& to)
{
    std::vector<ConvertedText> converted;
    convertTexts(*this, from, to, converted);
    for (ConvertedText& text : converted) {
        text.tag->setValue(std::move(text.text), text.index);
    }
}

boost::shared_ptr<Tree> Tree::copy() const
{
    return boost::make_shared<Tree>(*this);
}

boost::shared_ptr<Tree> Tree::copy(const TagId& from, const TagId& to) const
{
    const auto tree = boost::make_shared<Tree>();
    const auto tags = getTags(from, to, ALL_TAGS);
    for (const auto& entry : *tags) {
        tree->setTag(entry.first, entry.second);
    }
    return tree;
}

boost::shared_ptr<Tree> Tree::copy(const boost::shared_ptr<TagIds>& ids) const
{
    const auto tree = boost::make_shared<Tree>();
    for (const TagId& id : *ids) {
        if (const boost::shared_ptr<const Tag> tag = getTag(id, ALL_TAGS)) {
            tree->setTag(id, tag);
        }
    }
    return tree;
}

boost::shared_ptr<Tree> Tree::mergedCopy(TagSelector selector) const
{
    const auto tree = boost::make_shared<Tree>();
    const auto tags = getTags(selector);
    for (const auto& entry : *tags) {
        tree->setTag(entry.first, entry.second);
    }
    return tree;
}

void Tree::addTags(const boost::shared_ptr<Tree>& other)
{
    if (other.get() == this) {
        return;
    }
    for (const auto& entry : other->_tags) {
        if (!other->isDeleted(entry.first)) {
            addTag(entry.first, entry.second);
        }
    }
}

void Tree::setTags(const boost::shared_ptr<const Tree>& other)
{
    const auto tags = other->getTags(OWN_TAGS);
    for (const auto& entry : *tags) {
        setTag(entry.first, entry.second);
    }
}

/// Tags as they were read: in any order, a later one of the same id counting.
void Tree::takeTags(std::vector<TagMap::value_type>& tags)
{
    const auto byId = [](const auto& one, const auto& other) { return one.first < other.first; };
    if (!std::is_sorted(tags.begin(), tags.end(), byId)) {
        std::stable_sort(tags.begin(), tags.end(), byId);
    }
    _tags.reserve(tags.size());
    for (auto& entry : tags) {
        addTag(entry.first, entry.second);
    }
}

void Tree::toStream(std::ostream& stream) const
{
    if (_parent) {
        throw Exception("Tree::toStream", "cannot stream tree with parents");
    }
    const Nesting nesting;
    nesting.check("Tree::toStream");
    Tagwood_Utils::toStream(stream, int(_tags.size()));
    for (const auto& entry : _tags) {
        TagId(entry.first).toStream(stream);
        entry.second->toStream(stream);
    }
    Tagwood_Utils::toStream(stream, int(_deleted.size()));
    for (uint32_t id : _deleted) {
        TagId(id).toStream(stream);
    }
}

void Tree::fromStream(std::istream& stream)
{
    _parent.reset();
    _tags.clear();
    _deleted.clear();
    const Nesting nesting;
    if (nesting.isTooDeep()) {
        stream.setstate(std::ios::failbit);
    }

    std::vector<TagMap::value_type> tags;
    int count = 0;
    Tagwood_Utils::fromStream(stream, count);
    for (int i = 0; i < count && stream; ++i) {
        TagId id;
        id.fromStream(stream);
        tags.emplace_back(id, boost::make_shared<Tag>());
        tags.back().second->fromStream(stream);
    }
    takeTags(tags);
    Tagwood_Utils::fromStream(stream, count);
    std::vector<uint32_t> deleted;
    for (int i = 0; i < count && stream; ++i) {
        TagId id;
        id.fromStream(stream);
        deleted.push_back(id.rawId());
    }
    _deleted.insert(deleted.begin(), deleted.end());
}

void Tree::serializeX(Tagwood_Serialization::Sink& sink) const
{
    const Nesting nesting;
    nesting.check("Tree::serializeX");
    Tagwood_Serialization::writeBuffered(sink, [this](Tagwood_Serialization::Sink& buffer) {
        const boost::shared_ptr<ConstTagMap> tags = getTags(ALL_TAGS);
        writeRecord(buffer, RecordType::UInt, uint32_t(tags->size()));
        for (const auto& entry : *tags) {
            entry.second->serializeX(buffer);
        }
    });
}

void Tree::deserializeX(Tagwood_Serialization::Source& source)
{
    _parent.reset();
    _tags.clear();
    _deleted.clear();
    const Nesting nesting;
    nesting.check("Tree::deserializeX");

    std::vector<TagMap::value_type> tags;
    try {
        for (uint32_t count = readRecord(source, RecordType::UInt); count; --count) {
            const auto tag = boost::make_shared<Tag>();
            tags.emplace_back(TagId(), tag);
            tag->deserializeX(source);
            tags.back().first = tag->info().id();
        }
    } catch (const Exception&) {
        takeTags(tags);
        throw;
    }
    takeTags(tags);
}
} // namespace Tagwood
