#pragma once

#include "TagwoodTree.h"

namespace Tagwood {

/// The frames of a series on a grid of up to three extents inside one tag tree.
///
/// Tags that all frames share lie at the root, the others in the items of nested private sequences, one level for each
/// extent. This is a view: it shares the tree and never copies it. A position has an index for each extent, x first;
/// missing ones count as 0. Writing outside the grid throws; looking there finds nothing.
class TAGWOOD_EXPORT StructuredMF
{
public:
    using Position = std::vector<unsigned int>;

    enum ExtractMode {
        MERGED_COPY,     ///< copies of the position's tags and of the shared ones
        SPECIFIC_ONLY,   ///< copies of the position's tags
        LINKED_TO_SHARED ///< copies of the position's tags in a child of the layout's tree
    };

    static const char* const privateCreator;

    /// Starts a new layout in the tree; an earlier one is removed.
    StructuredMF(const boost::shared_ptr<Tree>& tree, unsigned int x, unsigned int y, unsigned int z);
    StructuredMF(const boost::shared_ptr<Tree>& tree, const std::vector<unsigned int>& extent);
    /// Views of the layout that the tree holds.
    explicit StructuredMF(const boost::shared_ptr<Tree>& tree);
    explicit StructuredMF(const boost::shared_ptr<const Tree>& tree);

    const std::vector<unsigned int>& getGridExtent() const { return _gridExtent; }
    unsigned int getGridDimension() const { return unsigned(_gridExtent.size()); }
    unsigned int getNumberOfFrames() const;
    /// Null for a read-only view.
    boost::shared_ptr<Tree> tagTree() { return _writableTree; }
    boost::shared_ptr<const Tree> tagTree() const { return _readTree; }

    /// With resolveFunctionalGroups the tags inside the shared functional groups are taken instead of the groups.
    void setSharedTags(const boost::shared_ptr<Tree>& source, bool resolveFunctionalGroups);
    /// Shares the tag with the caller.
    void setTagForGridPosition(const boost::shared_ptr<Tag>& tag, const Position& position);
    void setTagForGridPosition(const boost::shared_ptr<Tag>& tag, unsigned int x, unsigned int y, unsigned int z);
    void setGridPositionSpecificTags(const boost::shared_ptr<Tree>& source, const Position& position);
    void
    setGridPositionSpecificTags(const boost::shared_ptr<Tree>& source, unsigned int x, unsigned int y, unsigned int z);
    void setFrameIndexForGridPosition(unsigned int frameIndex, const Position& position);
    void setFrameIndexForGridPosition(unsigned int frameIndex, unsigned int x, unsigned int y, unsigned int z);

    boost::shared_ptr<const Tag> sharedTag(TagId id) const;
    boost::shared_ptr<Tag> sharedTag_rw(TagId id);
    /// The position's own tag, else that of the level around it, else the shared one.
    boost::shared_ptr<const Tag> tagForGridPosition(TagId id, Position position) const;
    boost::shared_ptr<const Tag> tagForGridPosition(TagId id, unsigned int x, unsigned int y, unsigned int z) const;
    /// A change reaches every position for which the tag holds.
    boost::shared_ptr<Tag> tagForGridPosition_rw(TagId id, Position position);
    boost::shared_ptr<Tag> tagForGridPosition_rw(TagId id, unsigned int x, unsigned int y, unsigned int z);
    /// -1 for none.
    int frameIndexForGridPosition(const Position& position) const;
    int frameIndexForGridPosition(unsigned int x, unsigned int y, unsigned int z) const;
    bool frameExists(const Position& position) const;
    /// Positions without any value, x running fastest.
    void getEmptyFrames(std::vector<Position>& positions) const;

    boost::shared_ptr<Tree> extractSharedTagTree() const;
    boost::shared_ptr<Tree> extractTagTreeForGridPosition(Position position, ExtractMode mode) const;
    boost::shared_ptr<Tree>
    extractTagTreeForGridPosition(unsigned int x, unsigned int y, unsigned int z, ExtractMode mode) const;

    /// Moves tags that are equal in all frames of a level up to that level, in the end to the shared ones.
    ///
    /// Frames that lack a tag of the others receive the shared one or an empty one. Without mergeEqualTags that is all
    /// that happens. The tolerance is that of Tag::isEqual.
    void normalizeTagStructure(double tolerance, bool mergeEqualTags);

private:
    bool initPrivateTagIds(bool create);
    void clearPrivateTags();
    void readExtent();
    void setDimensionsTag();
    void createDimensionSubtree(const boost::shared_ptr<Tag>& sequence, int level) const;
    boost::shared_ptr<Tree> gridPositionTagTree(Position position);
    boost::shared_ptr<const Tree> gridPositionTagTree(Position position) const;
    bool findLevels(const Tag* sequence, const Position& position, std::vector<Tree*>& levels) const;
    Position indexVectorFromIndexes(unsigned int x, unsigned int y, unsigned int z) const;
    bool isPrivateTagId(const TagId& id) const;
    void copyTags(const Tree& from, Tree& to, bool replace) const;
    void normalizeTagStructure(
        boost::shared_ptr<Tree> tree, double tolerance, bool mergeEqualTags, const std::vector<Tree*>& enclosing);

    TagInfo defaultCreatorTagInfo() const;
    TagInfo dimensionsTagInfo() const;
    TagInfo dimensionGroupTagInfo() const;
    TagInfo frameIndexTagInfo() const;

    boost::shared_ptr<Tree> _writableTree;
    boost::shared_ptr<const Tree> _readTree;
    std::vector<unsigned int> _gridExtent;
    TagId _creatorTagId;
    TagId _blockTagId;
    TagId _dimensionsTagId;
    TagId _dimensionGroupTagId;
    TagId _frameIndexTagId;
};
} // namespace Tagwood
