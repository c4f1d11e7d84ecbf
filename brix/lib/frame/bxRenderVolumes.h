#pragma once

#include "bxNodeVisitors.h"
#include "bxVolumePlace.h"
#include "bxWholeImageTexture.h"

#include <array>

/// A tag or secondary volume, and where it lies in the intensity volume.
struct bxCompanionVolume
{
    bxVolumeDataPointer data;
    bxVolumePlace place;
};

/// What one renderer draws. The nodes of the intensity volume carry the textures of all but the mask.
struct bxRenderVolumes
{
    static constexpr int numSecondaryVolumes = bxRenderData::numSecondaryVolumes;

    // All of these need an intensity volume.

    /// Makes them the current ones of all volumes. Beyond the intensity volume's last it is 0; a volume with fewer
    /// points than that uses its last.
    void setTimePoint(int t, int u) const;
    /// Places the companions, and gives the nodes the value sets of those that are aligned.
    void updateVolumes();
    void freeNodeGeometry() const;
    void removeGradientInfo() const;
    /// What the nodes know of the companions.
    void removeCompanionInfo() const;

    bxVolumeDataPointer intensity;
    /// Its values take the place of the gradients' magnitudes.
    bxVolumeDataPointer gradient;
    bxCompanionVolume tag;
    std::array<bxCompanionVolume, numSecondaryVolumes> secondary;
    bxWholeImageTexture mask;
};

/// Calls work for every node below the root, children first.
template <class Work> void bxForEachNode(bxRenderDataOctreeNode* root, Work work)
{
    struct Visitor : bxNodeVisitor
    {
        explicit Visitor(Work& nodeWork) : work(nodeWork) {}
        void postVisit(bxRenderDataOctreeNode* node) override { work(*node); }
        Work& work;
    };
    Visitor(work).traverse(root);
}

/// The same for all time points and u points.
template <class Work> void bxForEachOctree(const bxVolumeData& volume, Work work)
{
    for (int u = 0; u < volume.getSize().u; ++u) {
        for (int t = 0; t < volume.getSize().t; ++t) {
            bxForEachNode(volume.getOctree(t, u)->getRoot(), work);
        }
    }
}
