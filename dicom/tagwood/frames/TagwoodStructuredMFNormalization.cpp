// How a structured multi-frame tree moves tags to the level where they are shared.

#include "TagwoodStructuredMF.h"

#include <boost/make_shared.hpp>

namespace Tagwood {

namespace {

using Entry = Tree::TagMap::value_type;

/// One item of a level, its tags walked through in ascending order while those that stay are collected.
struct LevelItem
{
    // Noted before the pass: an item without tags has no say in whether a tag is shared.
    explicit LevelItem(Tree& tree_) : tree(tree_), isEmpty(tree_.tagsSize() == 0) {}

    // Hands out the item's tag if the next one has this id, else null. The cursor moves on a match
    // alone, so the ids asked for must ascend and include all of the item's own; a skipped one
    // would block those after it.
    boost::shared_ptr<Tag> takeOwn(const TagId& id)
    {
        if (at == tree.tags().size()) {
            return boost::shared_ptr<Tag>();
        }
        const Entry& entry = *tree.tags().nth(at);
        if (entry.first != id) {
            return boost::shared_ptr<Tag>();
        }
        ++at;
        return entry.second;
    }

    Tree& tree;
    const bool isEmpty;
    size_t at = 0;
    Tree::TagMap::sequence_type staying;
};

/// The tags of all items by their ids, each from the first item that has it.
std::vector<Entry> collectTags(const std::vector<LevelItem>& items)
{
    std::vector<Entry> collection;
    std::vector<Entry> merged;
    const auto byId = [](const Entry& one, const Entry& other) { return one.first < other.first; };
    for (const LevelItem& item : items) {
        const Tree::TagMap& tags = item.tree.tags();
        if (std::includes(collection.begin(), collection.end(), tags.begin(), tags.end(), byId)) {
            continue;
        }
        // For ids on both sides set_union keeps the entry of the first range, so the earlier
        // item's tag stays. The caller counts on that when it takes the collected tag as the
        // shared one.
        merged.clear();
        std::set_union(
            collection.begin(), collection.end(), tags.begin(), tags.end(), std::back_inserter(merged), byId);
        collection.swap(merged);
    }
    return collection;
}

/// The tag that holds for the innermost of the trees, itself or inherited from those around it.
boost::shared_ptr<Tag> findTag(const std::vector<Tree*>& trees, const TagId& id)
{
    for (auto tree = trees.rbegin(); tree != trees.rend(); ++tree) {
        if (const boost::shared_ptr<Tag> tag = (*tree)->getTag_rw(id)) {
            return tag;
        }
    }
    return boost::shared_ptr<Tag>();
}
} // namespace

void StructuredMF::normalizeTagStructure(double tolerance, bool mergeEqualTags)
{
    if (_writableTree) {
        normalizeTagStructure(_writableTree, tolerance, mergeEqualTags, {});
    }
}

void StructuredMF::normalizeTagStructure(
    boost::shared_ptr<Tree> tree, double tolerance, bool mergeEqualTags, const std::vector<Tree*>& enclosing)
{
    const boost::shared_ptr<Tag> sequence = tree->getTag_rw(_dimensionGroupTagId);
    if (!sequence) {
        return;
    }
    std::vector<Tree*> levels = enclosing;
    levels.push_back(tree.get());
    std::vector<LevelItem> items;
    for (const boost::shared_ptr<Tree>& item : sequence->sequenceItems()) {
        if (!item) {
            continue;
        }
        // Inner levels go first, so that a tag they moved into this item can move on to the tree
        // around it.
        normalizeTagStructure(item, tolerance, mergeEqualTags, levels);
        items.emplace_back(*item);
    }

    std::vector<boost::shared_ptr<Tag>> row(items.size());
    for (const Entry& collected : collectTags(items)) {
        const TagId id = collected.first;
        for (size_t k = 0; k < items.size(); ++k) {
            row[k] = items[k].takeOwn(id);
        }

        if (id.groupId() != 0x0002 && id != _dimensionGroupTagId) {
            const boost::shared_ptr<Tag> shared = findTag(levels, id);
            const boost::shared_ptr<Tag> missing =
                shared ? shared : boost::make_shared<Tag>(collected.second->sharedInfo());
            const Tag* reference = nullptr;
            bool areEqual = mergeEqualTags;
            for (size_t k = 0; k < items.size() && areEqual; ++k) {
                if (items[k].isEmpty) {
                    continue;
                }
                const Tag* tag = row[k] ? row[k].get() : missing.get();
                if (!reference) {
                    reference = tag;
                } else {
                    // Compared with the first tag, not with the neighbour: 1.0, 1.4 and 0.6 in an
                    // FD tag with tolerance 0.5 become 1.0, though the last two are 0.8 apart.
                    areEqual = tag == reference || reference->isEqual(*tag, tolerance);
                }
            }
            if (areEqual) {
                // The first item that has tags supplied the reference, so unless it lacks this
                // one, the collected tag is that very object.
                tree->addTag(id, reference == missing.get() ? missing : collected.second);
                continue;
            }
            // The tag stays below, so all items get one of their own. Those that inherited it now
            // point to the same Tag object, while items without tags get an empty one.
            for (size_t k = 0; k < items.size(); ++k) {
                if (!row[k]) {
                    row[k] =
                        shared && !items[k].isEmpty ? shared : boost::make_shared<Tag>(collected.second->sharedInfo());
                }
            }
            // The items now carry the value themselves. A tag from an enclosing tree is left
            // there, since other branches may inherit it.
            if (mergeEqualTags && tree->hasTag(id, OWN_TAGS)) {
                tree->removeTag(id);
            }
        }
        for (size_t k = 0; k < items.size(); ++k) {
            if (row[k]) {
                items[k].staying.emplace_back(id, std::move(row[k]));
            }
        }
    }
    // Tags that moved up leave their items here, by missing from the adopted sequence; takeOwn
    // needed the maps unchanged until now. The ids were collected in ascending order and once, as
    // ordered_unique_range demands.
    for (LevelItem& item : items) {
        item.staying.shrink_to_fit();
        item.tree.tags().adopt_sequence(boost::container::ordered_unique_range, std::move(item.staying));
    }
}
} // namespace Tagwood
