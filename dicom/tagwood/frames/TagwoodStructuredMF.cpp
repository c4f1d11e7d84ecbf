/*
 * Lays a grid of frames into a tag tree and fills it. A constructor that gets extents claims a
 * private block, clears an earlier layout and stores the extents; the others only read them back.
 * The nested sequences are built when gridPositionTagTree() is first asked for a position, and all
 * writing to positions goes through that method. The last extent is the outermost sequence and x
 * the innermost, so walks down the grid start at the highest level.
 */
#include "TagwoodStructuredMF.h"

#include "TagwoodException.h"

#include <boost/make_shared.hpp>

namespace Tagwood {

namespace {

const uint16_t privateGroup = 0x0041;
const TagId sharedGroupsId(0x5200, 0x9229);
const TagId perFrameGroupsId(0x5200, 0x9230);

/// Extents and frame indices are stored in 16 bits.
unsigned short checkedShort(unsigned int number, const char* method)
{
    if (number > 0xffff) {
        throw Exception(method, std::to_string(number) + " is more than the 65535 that a layout can hold");
    }
    return static_cast<unsigned short>(number);
}

// Drops extents at the end that add no dimension, but keeps a y of 1 when z needs it: (4, 1, 1)
// gives {4} and (4, 1, 3) gives {4, 1, 3}. A zero ends the list, so (4, 0, 3) gives {4} and an x
// of 0 gives no grid.
std::vector<unsigned int> extentFrom(unsigned int x, unsigned int y, unsigned int z)
{
    std::vector<unsigned int> extent;
    if (x) {
        extent.push_back(x);
    }
    if (x && (y > 1 || (y == 1 && z > 1))) {
        extent.push_back(y);
        if (z > 1) {
            extent.push_back(z);
        }
    }
    return extent;
}

unsigned int indexAt(const StructuredMF::Position& position, size_t level)
{
    return level < position.size() ? position[level] : 0;
}
} // namespace

const char* const StructuredMF::privateCreator = "Stelmar StructuredMF data";

StructuredMF::StructuredMF(const boost::shared_ptr<Tree>& tree, unsigned int x, unsigned int y, unsigned int z)
    : StructuredMF(tree, extentFrom(x, y, z))
{
}

StructuredMF::StructuredMF(const boost::shared_ptr<Tree>& tree, const std::vector<unsigned int>& extent)
    : _writableTree(tree), _readTree(tree), _gridExtent(extent)
{
    // Checked before the tree is touched, so an extent that is too large leaves an earlier layout
    // as it was.
    for (unsigned int size : extent) {
        checkedShort(size, "StructuredMF::StructuredMF");
    }
    // Has to precede setDimensionsTag(), which needs the tag ids found here. Without a tree the
    // object just holds the extents.
    if (tree && !initPrivateTagIds(true)) {
        throw Exception("StructuredMF::StructuredMF", "group 0041 has no place for another private creator");
    }
    setDimensionsTag();
}

StructuredMF::StructuredMF(const boost::shared_ptr<Tree>& tree) : _writableTree(tree), _readTree(tree)
{
    readExtent();
}

StructuredMF::StructuredMF(const boost::shared_ptr<const Tree>& tree) : _readTree(tree)
{
    readExtent();
}

// Derives the ids from the slot of the private creator. Slot 0x10 gives the creator (0041,0010)
// and the block (0041,1000), with the extents at 1001, the nested sequence at 1002 and the frame
// index at 1003. Slot 0 means that there is none; the ids then stay unset.
bool StructuredMF::initPrivateTagIds(bool create)
{
    const uint16_t slot = _readTree ? _readTree->findPrivateSlot(privateGroup, privateCreator, create) : 0;
    if (!slot) {
        return false;
    }
    const uint16_t block = uint16_t(slot << 8);
    _creatorTagId = TagId(privateGroup, slot);
    _blockTagId = TagId(privateGroup, block);
    _dimensionsTagId = TagId(privateGroup, block + 1);
    _dimensionGroupTagId = TagId(privateGroup, block + 2);
    _frameIndexTagId = TagId(privateGroup, block + 3);
    if (!create || !_writableTree) {
        return true;
    }

    // Items of an earlier grid may not fit the new extents.
    clearPrivateTags();
    // A private block belongs to whoever its creator tag names, so the tag must be there once the
    // clearing is done.
    if (!_writableTree->hasTag(_creatorTagId, ALL_TAGS)) {
        const boost::shared_ptr<const Dict> dict = _writableTree->getDict();
        const auto creator = boost::make_shared<Tag>(dict ? dict->tagInfo(_creatorTagId) : defaultCreatorTagInfo());
        creator->addValue(std::string(privateCreator));
        _writableTree->addTag(_creatorTagId, creator);
    }
    return true;
}

void StructuredMF::clearPrivateTags()
{
    _writableTree->removePrivateTags(_creatorTagId.groupId(), _creatorTagId.elementId());
}

// Without a layout in the tree the extents stay empty, which gives dimension 0 and no frames.
void StructuredMF::readExtent()
{
    if (!initPrivateTagIds(false)) {
        return;
    }
    if (const boost::shared_ptr<const Tag> dimensions = _readTree->getTag(_dimensionsTagId, ALL_TAGS)) {
        for (uint32_t i = 0; i < dimensions->numberOfValues(); ++i) {
            _gridExtent.push_back(dimensions->toUInt(i));
        }
    }
}

// Stores the extents x first, in the order in which readExtent() takes them back.
void StructuredMF::setDimensionsTag()
{
    if (!_writableTree) {
        return;
    }
    const auto dimensions = boost::make_shared<Tag>(dimensionsTagInfo());
    for (unsigned int size : _gridExtent) {
        dimensions->addValue(size);
    }
    _writableTree->addTag(dimensions);
}

// Fills the sequence with one item for each index of the level and goes down to level 0, whose
// items are the empty trees of the positions. Extents {4, 3, 2} start at level 2 with 2 items,
// each holding a sequence of 3, each of these one of 4: 24 positions.
void StructuredMF::createDimensionSubtree(const boost::shared_ptr<Tag>& sequence, int level) const
{
    for (unsigned int i = 0; i < _gridExtent[size_t(level)]; ++i) {
        const auto item = boost::make_shared<Tree>();
        if (level > 0) {
            const auto inner = boost::make_shared<Tag>(sequence->sharedInfo());
            createDimensionSubtree(inner, level - 1);
            item->addTag(_dimensionGroupTagId, inner);
        }
        sequence->addSequenceItem(item);
    }
}

unsigned int StructuredMF::getNumberOfFrames() const
{
    // The product of no extents would be 1, but a missing grid has no frames.
    unsigned int frames = _gridExtent.empty() ? 0 : 1;
    for (unsigned int size : _gridExtent) {
        frames *= size;
    }
    return frames;
}

StructuredMF::Position StructuredMF::indexVectorFromIndexes(unsigned int x, unsigned int y, unsigned int z) const
{
    Position position{x, y, z};
    // Fits the three indexes to the grid: with two extents (1, 2, 0) becomes {1, 2}, with four it
    // becomes {1, 2, 0, 0}.
    position.resize(getGridDimension());
    return position;
}

bool StructuredMF::isPrivateTagId(const TagId& id) const
{
    // Clearing the low byte maps each element of the block to its start, as (0041,1002) to
    // (0041,1000). The creator lies outside the block and needs its own comparison.
    return (id.rawId() & ~0xffu) == _blockTagId.rawId() || id == _creatorTagId;
}

TagInfo StructuredMF::defaultCreatorTagInfo() const
{
    return TagInfo(_creatorTagId, "PrivateCreator", LO, Multiplicity(1, 1));
}

TagInfo StructuredMF::dimensionsTagInfo() const
{
    return TagInfo(_dimensionsTagId, "StelmarStructuredMFDimensions", US, Multiplicity(1, 10));
}

TagInfo StructuredMF::dimensionGroupTagInfo() const
{
    return TagInfo(_dimensionGroupTagId, "StelmarStructuredMFDimensionSequence", SQ, Multiplicity(1, 65535));
}

TagInfo StructuredMF::frameIndexTagInfo() const
{
    return TagInfo(_frameIndexTagId, "StelmarStructuredMFFrameIndex", US, Multiplicity(0, 1));
}

/// Fills in the trees on the way to the position, the position's own at index 0. Null where the grid has gaps.
/// False when the position lies outside the grid.
bool StructuredMF::findLevels(const Tag* sequence, const Position& position, std::vector<Tree*>& levels) const
{
    levels.assign(getGridDimension(), nullptr);
    // Goes from the outermost level inwards: for {1, 2} it takes item 2 of the outer sequence,
    // then item 1 of the one inside. A missing sequence ends the walk with the remaining levels
    // null and still counts as success, so that callers can fall back on the outer levels and the
    // shared tags.
    for (size_t level = levels.size(); sequence && level-- > 0;) {
        const unsigned int index = indexAt(position, level);
        if (index >= sequence->numberOfSequenceItems()) {
            return false;
        }
        levels[level] = sequence->sequenceItems()[index].get();
        // The item keeps the tag, so the pointer stays valid.
        sequence = levels[level] ? levels[level]->getTag(_dimensionGroupTagId, OWN_TAGS).get() : nullptr;
    }
    return true;
}

// Gives the tree to write a position's tags to. Null means a read-only view or no grid, and the
// setters then do nothing.
boost::shared_ptr<Tree> StructuredMF::gridPositionTagTree(Position position)
{
    if (!_writableTree || _gridExtent.empty()) {
        return boost::shared_ptr<Tree>();
    }
    boost::shared_ptr<Tag> sequence = _writableTree->getTag_rw(_dimensionGroupTagId);
    // The first access builds the whole grid, so that each position has a tree from then on.
    if (!sequence) {
        sequence = boost::make_shared<Tag>(dimensionGroupTagInfo());
        createDimensionSubtree(sequence, int(getGridDimension()) - 1);
        _writableTree->addTag(_dimensionGroupTagId, sequence);
    }
    boost::shared_ptr<Tree> tree;
    for (size_t level = getGridDimension(); level-- > 0;) {
        const unsigned int index = indexAt(position, level);
        if (sequence && index < sequence->numberOfSequenceItems()) {
            tree = sequence->sequenceItems()[index];
        } else {
            tree.reset();
        }
        // Unlike in findLevels(), a gap in the grid is an error here too, as there would be
        // nothing to write to.
        if (!tree) {
            throw Exception("StructuredMF::gridPositionTagTree", "the position lies outside the grid");
        }
        // Null at the innermost level, where the loop ends. Further out, a missing sequence makes
        // the next round throw.
        sequence = tree->getTag_rw(_dimensionGroupTagId);
    }
    return tree;
}

void StructuredMF::setTagForGridPosition(const boost::shared_ptr<Tag>& tag, const Position& position)
{
    if (const boost::shared_ptr<Tree> tree = gridPositionTagTree(position)) {
        tree->addTag(tag);
    }
}

void StructuredMF::setTagForGridPosition(
    const boost::shared_ptr<Tag>& tag, unsigned int x, unsigned int y, unsigned int z)
{
    setTagForGridPosition(tag, indexVectorFromIndexes(x, y, z));
}

void StructuredMF::setFrameIndexForGridPosition(unsigned int frameIndex, const Position& position)
{
    const auto tag = boost::make_shared<Tag>(frameIndexTagInfo());
    // The tag holds 16-bit values: 65535 is accepted, while 65536 throws before the grid is
    // touched.
    tag->addValue(checkedShort(frameIndex, "StructuredMF::setFrameIndexForGridPosition"));
    setTagForGridPosition(tag, position);
}

void StructuredMF::setFrameIndexForGridPosition(unsigned int frameIndex, unsigned int x, unsigned int y, unsigned int z)
{
    setFrameIndexForGridPosition(frameIndex, indexVectorFromIndexes(x, y, z));
}

void StructuredMF::setGridPositionSpecificTags(const boost::shared_ptr<Tree>& source, const Position& position)
{
    // A null source is passed on as the null tree, so one test covers it and a view that can't be
    // written.
    const boost::shared_ptr<Tree> tree = source ? gridPositionTagTree(position) : source;
    if (!tree) {
        return;
    }
    // The source may hold a layout of its own in another slot than this one, so its block is
    // looked up there. With slot 0x11, (0041,0011) and (0041,11xx) are left out; with slot 0
    // nothing is.
    const uint16_t slot = source->findPrivateSlot(privateGroup, privateCreator, false);
    const TagId creator(privateGroup, slot);
    const uint32_t block = TagId(privateGroup, uint16_t(slot << 8)).rawId();
    tree->tags().reserve(source->tagsSize());
    for (const auto& entry : source->tags()) {
        const bool isLayout = slot && (entry.first == creator || (entry.first.rawId() & ~0xffu) == block);
        if (!isLayout && source->hasTag(entry.first, OWN_TAGS)) {
            tree->addTag(entry.second);
        }
    }
}

void StructuredMF::setGridPositionSpecificTags(
    const boost::shared_ptr<Tree>& source, unsigned int x, unsigned int y, unsigned int z)
{
    setGridPositionSpecificTags(source, indexVectorFromIndexes(x, y, z));
}

void StructuredMF::setSharedTags(const boost::shared_ptr<Tree>& source, bool resolveFunctionalGroups)
{
    if (!_writableTree || !source) {
        return;
    }
    // Null for tags that are no sequence and for sequences without items, which are then passed
    // over.
    const auto firstItem = [](Tag& tag) {
        return tag.isSequence() && tag.numberOfSequenceItems() ? tag.sequenceItems()[0] : boost::shared_ptr<Tree>();
    };
    const auto tags = source->getTags(OWN_TAGS);
    for (const auto& entry : *tags) {
        const boost::shared_ptr<Tag> tag = source->getTag_rw(entry.first);
        // Functional groups are nested twice: the item of the shared sequence holds one sequence
        // for each group, and the item of that holds the actual tags. These go to the root.
        if (resolveFunctionalGroups && entry.first == sharedGroupsId) {
            if (const boost::shared_ptr<Tree> groups = firstItem(*tag)) {
                for (const auto& group : groups->tags()) {
                    if (const boost::shared_ptr<Tree> contents = firstItem(*group.second)) {
                        _writableTree->addTags(contents);
                    }
                }
            }
        } else if (!(resolveFunctionalGroups && entry.first == perFrameGroupsId) && !isPrivateTagId(entry.first)) {
            // Not reached by this layout's own ids, which would overwrite the grid, nor by the
            // per-frame groups when groups are resolved, as those don't hold for all frames.
            _writableTree->addTag(entry.first, tag);
        }
    }
}
} // namespace Tagwood
