#pragma once

#include "bxRenderDataOctreeNode.h"

/// The bricks of one time point of a volume.
class BRIXLIB_EXPORT bxRenderDataOctree : public bxReferenceCounted
{
public:
    static int getNumInstances();

    bxRenderDataOctree();
    ~bxRenderDataOctree() override;

    bxRenderDataOctreeNode* getRoot() const { return _root.get(); }
    /// Of the volume's valid region.
    const bxInt3& getExtent() const { return _extent; }
    void setExtent(const bxInt3& extent) { _extent = extent; }
    /// A copy of the volume's, which sets it.
    const bxIntBox& getVOI() const { return _voi; }
    void setVOI(const bxIntBox& voi) { _voi = voi; }

    /// Describes every node in the log, level by level.
    void verbose() const;

private:
    std::unique_ptr<bxRenderDataOctreeNode> _root;
    bxInt3 _extent;
    bxIntBox _voi;
};
