// How a structured multi-frame tree finds the tags of a grid position.

#include "TagwoodStructuredMF.h"

#include <boost/make_shared.hpp>

#include <algorithm>

// Finding and extracting the tags that hold for a position.
namespace Tagwood {

boost::shared_ptr<const Tag> StructuredMF::sharedTag(TagId id) const
{
    // The root of the tree holds the shared tags and also the layout's own, so the lookups below
    // fetch the outermost sequence this way.
    return _readTree ? _readTree->getTag(id, ALL_TAGS) : boost::shared_ptr<const Tag>();
}

boost::shared_ptr<Tag> StructuredMF::sharedTag_rw(TagId id)
{
    return _writableTree ? _writableTree->getTag_rw(id) : boost::shared_ptr<Tag>();
}

boost::shared_ptr<const Tag> StructuredMF::tagForGridPosition(TagId id, Position position) const
{
    std::vector<Tree*> levels;
    // A position outside the grid ends here, without falling back on the shared tag. A tree whose
    // sequences haven't been built passes with null levels and gets the shared one.
    if (!findLevels(sharedTag(_dimensionGroupTagId).get(), position, levels)) {
        return boost::shared_ptr<const Tag>();
    }
    // Index 0 is the position itself, so the most specific tag wins. For {1, 2} the order is item
    // 1 within row 2, then row 2, then the root.
    for (const Tree* level : levels) {
        if (const boost::shared_ptr<const Tag> tag = level ? level->getTag(id, ALL_TAGS) : nullptr) {
            return tag;
        }
    }
    return sharedTag(id);
}

boost::shared_ptr<const Tag>
StructuredMF::tagForGridPosition(TagId id, unsigned int x, unsigned int y, unsigned int z) const
{
    return tagForGridPosition(id, indexVectorFromIndexes(x, y, z));
}

boost::shared_ptr<Tag> StructuredMF::tagForGridPosition_rw(TagId id, Position position)
{
    std::vector<Tree*> levels;
    if (!_writableTree || !findLevels(sharedTag_rw(_dimensionGroupTagId).get(), position, levels)) {
        return boost::shared_ptr<Tag>();
    }
    for (Tree* level : levels) {
        if (const boost::shared_ptr<Tag> tag = level ? level->getTag_rw(id) : nullptr) {
            return tag;
        }
    }
    return sharedTag_rw(id);
}

boost::shared_ptr<Tag> StructuredMF::tagForGridPosition_rw(TagId id, unsigned int x, unsigned int y, unsigned int z)
{
    return tagForGridPosition_rw(id, indexVectorFromIndexes(x, y, z));
}

int StructuredMF::frameIndexForGridPosition(const Position& position) const
{
    const boost::shared_ptr<const Tag> index = tagForGridPosition(_frameIndexTagId, position);
    // An index without values counts as none, just like a missing one.
    return index && index->numberOfValues() ? int(index->toUInt(0)) : -1;
}

int StructuredMF::frameIndexForGridPosition(unsigned int x, unsigned int y, unsigned int z) const
{
    return frameIndexForGridPosition(indexVectorFromIndexes(x, y, z));
}

boost::shared_ptr<const Tree> StructuredMF::gridPositionTagTree(Position position) const
{
    const boost::shared_ptr<const Tag> sequence = sharedTag(_dimensionGroupTagId);
    std::vector<Tree*> levels;
    if (!sequence || !findLevels(sequence.get(), position, levels) || levels.empty() || !levels[0]) {
        return boost::shared_ptr<const Tree>();
    }
    // Points to the item but shares ownership of the outermost sequence, which in turn holds the
    // item.
    return boost::shared_ptr<const Tree>(sequence, levels[0]);
}

bool StructuredMF::frameExists(const Position& position) const
{
    const boost::shared_ptr<const Tree> tree = gridPositionTagTree(position);
    // Tags without values count here, whereas getEmptyFrames() looks at the values.
    return tree && tree->tagsSize();
}

void StructuredMF::getEmptyFrames(std::vector<Position>& positions) const
{
    positions.clear();
    // An extent of 0 would never be met by the counting below, which compares after adding 1.
    if (getNumberOfFrames() == 0) {
        return;
    }
    Position position(getGridDimension());
    for (size_t level = 0; level < position.size();) {
        const boost::shared_ptr<const Tree> tree = gridPositionTagTree(position);
        const boost::shared_ptr<Tree::ConstTagMap> tags = tree ? tree->getTags(ALL_TAGS) : nullptr;
        // A position without a tree or without tags is empty too, as all_of holds for an empty
        // range.
        if (!tags ||
            std::all_of(tags->begin(), tags->end(), [](const auto& entry) { return entry.second->isEmpty(); })) {
            positions.push_back(position);
        }
        // Counts up like an odometer: an index that reaches its extent returns to 0 and carries
        // into the next. Extents {2, 2} give {0, 0}, {1, 0}, {0, 1}, {1, 1}; then all indexes
        // wrap, level becomes 2 and the outer loop ends.
        for (level = 0; level < position.size() && ++position[level] == _gridExtent[level]; ++level) {
            position[level] = 0;
        }
    }
}

// Leaves out the layout's own tags, so an extracted tree doesn't carry the grid along. Without
// replace, tags that the target already has win.
void StructuredMF::copyTags(const Tree& from, Tree& to, bool replace) const
{
    const auto tags = from.getTags(ALL_TAGS);
    for (const auto& entry : *tags) {
        if (!isPrivateTagId(entry.first) && (replace || !to.hasTag(entry.first, ALL_TAGS))) {
            to.setTag(entry.first, entry.second);
        }
    }
}

boost::shared_ptr<Tree> StructuredMF::extractSharedTagTree() const
{
    const auto tree = boost::make_shared<Tree>();
    if (_readTree) {
        copyTags(*_readTree, *tree, true);
        tree->setDict(_readTree->getDict());
    }
    return tree;
}

boost::shared_ptr<Tree> StructuredMF::extractTagTreeForGridPosition(Position position, ExtractMode mode) const
{
    std::vector<Tree*> levels;
    // Without a tree, or outside the grid, the result is an empty tree and not null.
    if (!_readTree || !findLevels(sharedTag(_dimensionGroupTagId).get(), position, levels)) {
        return boost::make_shared<Tree>();
    }

    boost::shared_ptr<Tree> tree;
    if (mode == LINKED_TO_SHARED) {
        tree = boost::make_shared<Tree>(_readTree);
        // The child is created on the whole root, grid included, so the layout's block is removed
        // from it. In the other modes copyTags() leaves the block out.
        tree->removePrivateTags(_creatorTagId.groupId(), _creatorTagId.elementId());
    } else {
        tree = boost::make_shared<Tree>();
    }
    // From the outermost level to the position, each replacing what came before, so the most
    // specific tag remains.
    for (auto level = levels.rbegin(); level != levels.rend(); ++level) {
        if (*level) {
            copyTags(**level, *tree, true);
        }
    }
    if (mode == MERGED_COPY) {
        // The shared tags come last and only fill what is missing.
        copyTags(*_readTree, *tree, false);
    }
    tree->setDict(_readTree->getDict());
    return tree;
}

boost::shared_ptr<Tree>
StructuredMF::extractTagTreeForGridPosition(unsigned int x, unsigned int y, unsigned int z, ExtractMode mode) const
{
    return extractTagTreeForGridPosition(indexVectorFromIndexes(x, y, z), mode);
}
} // namespace Tagwood
