#pragma once

#include "TagwoodDict.h"
#include "TagwoodTag.h"

#include <boost/container/flat_map.hpp>
#include <boost/container/flat_set.hpp>

#include <map>

namespace Tagwood {

/// Which trees of a parent chain a lookup consults.
enum TagSelector {
    ALL_TAGS,      ///< the tree and its ancestors
    NON_ROOT_TAGS, ///< all but the topmost ancestor; nothing in a tree without parent
    OWN_TAGS       ///< the tree alone
};

/// One DICOM data set, or one item of a sequence: tags by their id.
///
/// A tree may inherit the tags of a parent. Its own tags then lie over the inherited ones, and it can hide an inherited
/// tag without changing the parent. Lookups of absent tags give null.
class TAGWOOD_EXPORT Tree : public Tagwood_Serialization::Serializable, public Tagwood_Serialization::Deserializable
{
public:
    using TagMap = boost::container::flat_map<TagNumber, boost::shared_ptr<Tag>>;
    using TagIds = std::vector<TagId>;
    using ConstTagMap = std::map<TagId, boost::shared_ptr<const Tag>>;

    Tree();
    explicit Tree(const boost::shared_ptr<const Tree>& parent);
    /// Copies the own tags; parent and dictionary are shared.
    Tree(const Tree& other);
    Tree& operator=(const Tree& other);
    ~Tree() override;

    boost::shared_ptr<const Tree> parent() const { return _parent; }
    bool hasParent() const { return bool(_parent); }
    /// The topmost ancestor. For a tree without parent the pointer does not own it.
    boost::shared_ptr<const Tree> root() const;

    boost::shared_ptr<const Dict> getDict() const { return _dict; }
    bool hasDict() const { return bool(_dict); }
    /// Reaches the items of all sequences below, but no ancestor.
    void setDict(const boost::shared_ptr<const Dict>& dict);

    /// The own tags, with an empty one for each hidden id. Changes made here pass the hiding by.
    TagMap& tags() { return _tags; }
    uint32_t tagsSize() const { return uint32_t(_tags.size()); }

    boost::shared_ptr<const Tag> getTag(const TagId& id, TagSelector selector) const;
    /// By keyword; null without a dictionary that knows it.
    boost::shared_ptr<const Tag> getTag(const std::string& name, TagSelector selector) const;
    bool hasTag(const TagId& id, TagSelector selector) const;
    bool hasTag(const std::string& name, TagSelector selector) const;
    /// Own tags only.
    boost::shared_ptr<Tag> getTag_rw(const TagId& id);

    /// Ascending. Name the result before you walk through it: "for (id : *tree.tagIds(ALL_TAGS))" loses it at once.
    boost::shared_ptr<TagIds> tagIds(TagSelector selector) const;
    boost::shared_ptr<TagIds> tagIds(const TagId& from, const TagId& to, TagSelector selector) const;
    boost::shared_ptr<ConstTagMap> getTags(TagSelector selector) const;
    boost::shared_ptr<ConstTagMap> getTags(const TagId& from, const TagId& to, TagSelector selector) const;

    /// Shares the tag with the caller.
    void addTag(const TagId& id, const boost::shared_ptr<Tag>& tag);
    void addTag(const boost::shared_ptr<Tag>& tag);
    /// Stores a copy of the tag.
    void setTag(const TagId& id, const boost::shared_ptr<const Tag>& tag);
    void setTag(const boost::shared_ptr<const Tag>& tag);
    /// Hides the tag when an ancestor has it.
    void removeTag(const TagId& id);
    void removeTags(const boost::shared_ptr<TagIds>& ids);

    /// Converts the texts of the own tags and of all items, or throws and changes none.
    void convertCharacterSet(const std::string& from, const std::string& to);

    /// The element 0x10 to 0xFF that holds the creator. Without one the first free element if asked to allocate,
    /// else 0.
    unsigned short findPrivateSlot(unsigned short group, const std::string& creator, bool allocate) const;
    /// Writes the creator into a free element when it has none; 0 when all are taken.
    unsigned short getPrivateSlot(unsigned short group, const std::string& creator);
    /// Whose private block the id lies in; empty when nobody's.
    std::string getPrivateCreator(TagId id) const;
    void removePrivateTags(unsigned short group, unsigned short slot);

    boost::shared_ptr<Tree> copy() const;
    /// These copies take over inherited tags and have neither parent nor dictionary.
    boost::shared_ptr<Tree> copy(const TagId& from, const TagId& to) const;
    boost::shared_ptr<Tree> copy(const boost::shared_ptr<TagIds>& ids) const;
    boost::shared_ptr<Tree> mergedCopy(TagSelector selector) const;
    /// Shares the other tree's own tags.
    void addTags(const boost::shared_ptr<Tree>& other);
    /// Stores copies of the other tree's own tags.
    void setTags(const boost::shared_ptr<const Tree>& other);

    /// Throws for a tree with parent.
    void toStream(std::ostream& stream) const;
    void fromStream(std::istream& stream);
    /// Writes inherited tags as if they were the tree's own.
    void serializeX(Tagwood_Serialization::Sink& sink) const override;
    void deserializeX(Tagwood_Serialization::Source& source) override;

private:
    const boost::shared_ptr<Tag>* tag4tagid(const TagId& id) const;
    const boost::shared_ptr<Tag>* const_tag4tagid(const TagId& id, TagSelector selector) const;
    bool isDeleted(const TagNumber& id) const { return !_deleted.empty() && _deleted.count(id.rawId()); }
    template <typename Visitor>
    void visitTags(const TagId& from, const TagId& to, TagSelector selector, const Visitor& visit) const;
    void takeTags(std::vector<TagMap::value_type>& tags);

    TagMap _tags;
    boost::container::flat_set<uint32_t> _deleted; // each has an empty tag in _tags
    boost::shared_ptr<const Tree> _parent;
    boost::shared_ptr<const Dict> _dict;
};
} // namespace Tagwood
