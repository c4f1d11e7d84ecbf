/*
 * Keeps the octree nodes of the intensity volume in step with the other volumes. Value sets of
 * aligned companions are copied into its nodes, which can then be judged without a look at the
 * companion's own octree. Updating writes only for aligned companions, so what the nodes knew
 * before has to be removed first. The removing functions go through the octrees of all time and u
 * points, not just the current one.
 */
#include "bxRenderVolumes.h"

namespace {

template <class Copy> void copyValueSets(bxRenderDataOctreeNode& node, const bxRenderDataOctreeNode& source, Copy copy)
{
    copy(node.getData(), source.getData().getImageHistogram());
    // Both trees are descended in step, and only the first is asked for children. The source must
    // therefore reach at least as deep.
    for (int child = 0; node.hasChildren() && child < node.numChildren; ++child) {
        copyValueSets(*node.getChild(child), *source.getChild(child), copy);
    }
}

template <class Copy> void alignCompanion(const bxVolumeData& volume, bxCompanionVolume& companion, Copy copy)
{
    // Without data the place is reset, so that no earlier one lingers.
    companion.place = companion.data ? bxVolumePlace(volume, *companion.data) : bxVolumePlace();
    if (!companion.data || !companion.place.isAligned()) {
        return;
    }
    const bxVolumeSize& available = companion.data->getSize();
    for (int u = 0; u < volume.getSize().u; ++u) {
        for (int t = 0; t < volume.getSize().t; ++t) {
            // A companion with fewer points repeats its last one: with 3 time points, t = 7 reads
            // number 2. This is the rule setTimePoint follows too.
            const auto source = companion.data->getOctree(std::min(t, available.t - 1), std::min(u, available.u - 1));
            copyValueSets(*volume.getOctree(t, u)->getRoot(), *source->getRoot(), copy);
        }
    }
}

} // namespace

void bxRenderVolumes::setTimePoint(int t, int u) const
{
    // Out of range means back to 0, also for negative values; it is not clamped to the nearest
    // end.
    t = t >= 0 && t < intensity->getSize().t ? t : 0;
    u = u >= 0 && u < intensity->getSize().u ? u : 0;
    for (const bxVolumeDataPointer& volume :
         {intensity, gradient, tag.data, secondary[0].data, secondary[1].data, secondary[2].data, secondary[3].data}) {
        // Volumes that are not set are null here.
        if (volume) {
            volume->setCurrentTimePoint(std::min(t, volume->getSize().t - 1));
            volume->setCurrentUPoint(std::min(u, volume->getSize().u - 1));
        }
    }
}

void bxRenderVolumes::updateVolumes()
{
    alignCompanion(
        *intensity, tag, [](bxRenderData& data, const bxValueSet& values) { data.setTagImageHistogram(values); });
    for (int i = 0; i < numSecondaryVolumes; ++i) {
        // The index is captured by value and picks the slot of the node's data that receives the
        // set.
        alignCompanion(*intensity, secondary[i], [i](bxRenderData& data, const bxValueSet& values) {
            data.setSecondaryHistogram(i, values);
        });
    }
}

void bxRenderVolumes::freeNodeGeometry() const
{
    bxForEachOctree(*intensity, [](bxRenderDataOctreeNode& node) { node.getData().freeProxyGeometry(); });
}

void bxRenderVolumes::removeGradientInfo() const
{
    bxForEachOctree(*intensity, [](bxRenderDataOctreeNode& node) { node.removeGradientInfo(); });
}

void bxRenderVolumes::removeCompanionInfo() const
{
    bxForEachOctree(*intensity, [](bxRenderDataOctreeNode& node) {
        node.removeTagInfo();
        // The flags describe the images released here. Left standing, they would pass off the old
        // companion's values as those of the next one.
        node.setFlags(bxNodeFlag::tagHistogramSet | bxNodeFlag::tagImageEmpty | bxNodeFlag::tagSingleValue, false);
        for (int i = 0; i < numSecondaryVolumes; ++i) {
            node.getData().releaseSecondaryImage(i);
            node.getData().setSecondaryFlags(
                i, bxSecondaryFlag::histogramSet | bxSecondaryFlag::empty | bxSecondaryFlag::singleValue, false);
        }
    });
}
