// Trees without voxels: nodes, the cache's order, walks, the volume of interest and culling.

#include "BrixFixtures.h"
#include "bxFrustumNodeCuller.h"
#include "bxLog.h"
#include "bxNodeVisitors.h"
#include "bxOctreeTraverser.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <random>

namespace {

bxVolumeDataPointer makeEmptyVolume(const bxInt3& size, int nodeSize, int padSize)
{
    const bxVolumeDataPointer volume = new bxVolumeData(size, bxInt3(nodeSize), padSize);
    volume->buildOctrees();
    return volume;
}

/// Whether a walk from the root, as the renderer makes it, gets to the node.
bool isReached(const bxRenderDataOctreeNode* node)
{
    return !node ||
           (node->hasFlag(bxNodeFlag::inVOI) && !node->hasFlag(bxNodeFlag::culled) && isReached(node->getParent()));
}

/// Eight nodes, each with an image of 1 MB that the file is said to have.
struct Cache : testing::Test
{
    Cache()
    {
        octree->getRoot()->createChildren();
        for (int i = 0; i < 8; ++i) {
            node(i).setFlags(bxNodeFlag::imageCached);
            node(i).setImage(makeImage());
        }
    }

    static bxImagePointer makeImage() { return bxImage::create(1, bxImage::UInt8, {1024, 1024, 1}, 0, 255); }
    bxRenderDataOctreeNode& node(int index) { return *octree->getRoot()->getChild(index); }

    /// The nodes that have an image after a flush.
    std::string flushTo(uint64_t megabytes)
    {
        const CacheLimit limit(megabytes << 20);
        cache.flush();
        std::string kept;
        for (int i = 0; i < 8; ++i) {
            kept += node(i).getImage() ? std::to_string(i) : "";
        }
        return kept;
    }

    bxVolumeDataCacheManager& cache = *bxVolumeDataCacheManager::self();
    bxPointer<bxRenderDataOctree> octree = new bxRenderDataOctree;
};

} // namespace

TEST_F(Cache, DropsTheOldestAndNoMoreThanNeeded)
{
    EXPECT_EQ(flushTo(8), "01234567");
    node(0).touch();
    node(3).touch();
    node(3).touch();
    EXPECT_EQ(flushTo(5), "03567");
    EXPECT_EQ(flushTo(1), "3");
    std::string text;
    cache.getInfoString(text);
    EXPECT_EQ(text.substr(0, 27), "Image cache: 1/512 MB  Max ");
    EXPECT_GE(cache.getPeakBytes(), 8u << 20);
    EXPECT_EQ(flushTo(0), "");
}

TEST_F(Cache, KeepsWhatCannotBeHadAgainOrIsPinned)
{
    node(2).setFlags(bxNodeFlag::imageCached, false);
    node(2).setImage(makeImage());
    EXPECT_FALSE(node(2).hasFlag(bxNodeFlag::inCache));
    node(2).setGradientImage(makeImage());
    node(5).setGradientImage(makeImage());
    node(5).removeGradientInfo();
    EXPECT_TRUE(node(5).hasFlag(bxNodeFlag::inCache));
    {
        const bxRenderDataOctreeNode::Pin pin(node(6));
        EXPECT_EQ(flushTo(0), "26");
    }
    EXPECT_FALSE(node(2).getGradientImage());
    EXPECT_EQ(flushTo(0), "2");
}

TEST_F(Cache, KeepsItsLimitBesideImagesThatCannotBeDropped)
{
    const bxImagePointer large = bxImage::create(1, bxImage::UInt8, {1024, 1024, 20}, 0, 255);
    EXPECT_EQ(flushTo(8), "01234567");
    EXPECT_EQ(flushTo(6), "234567");
}

TEST_F(Cache, ForgetsDeletedNodes)
{
    cache.touch(octree->getRoot());
    octree = nullptr;
    EXPECT_EQ(cache.getUsedBytes(), 0u);
    const bxImagePointer other = makeImage();
    cache.clear();
    EXPECT_EQ(cache.getUsedBytes(), 1u << 20);
}

TEST(Nodes, SplitTheirBoxesAndDescribeThemselves)
{
    const bxPointer<bxRenderDataOctree> octree = new bxRenderDataOctree;
    octree->getRoot()->setBox({0, 0, 0, 5, 64, 64});
    octree->getRoot()->createChildren();
    EXPECT_EQ(octree->getRoot()->getChild(5)->getBox(), bxIntBox(2, 0, 32, 5, 32, 64));
    EXPECT_EQ(octree->getRoot()->getChild(5)->getCenter(), bxFloat3(3.5f, 16, 48));

    bxLog::instance().bindToFile(scratchFile("dump"));
    octree->verbose();
    bxLog::instance().bindToFile("");
    EXPECT_TRUE(testing::internal::RE::PartialMatch(
        contentOf(scratchFile("dump")), "getDepth = 0\nhasChildren = 1\ninValidRgn, inVOI, \n(.*hasChildren = 0){8}"));
}

TEST(Walks, KeepTheirOrderAndCanStop)
{
    struct Recorder : bxConstNodeVisitor
    {
        void visit(const bxRenderDataOctreeNode* node) override
        {
            text += std::to_string(node->getDepth());
            _continue = node->getBox().min != bxInt3(8, 4, 0);
        }
        void postVisit(const bxRenderDataOctreeNode* node) override { text += node->hasChildren() ? ")" : ""; }
        std::string text;
    } recorder;
    recorder.traverse(makeEmptyVolume({9, 3, 3}, 4, 1)->getCurrentOctree()->getRoot());
    EXPECT_EQ(recorder.text, "0122222222)1222))");

    // No child may come after one that it could hide.
    for (int signs = 0; signs < 8; ++signs) {
        const int* const order =
            bxOctreeTraverser::getViewDependentNodeOrder(bxInt3(-(signs & 1), -(signs & 2), -(signs & 4)));
        for (int later = 1; later < 8; ++later) {
            for (int earlier = 0; earlier < later; ++earlier) {
                EXPECT_NE((order[later] ^ signs) & ~(order[earlier] ^ signs), 0);
            }
        }
    }
}

TEST(VolumeOfInterest, IsCoveredOnceByTheLeavesThatCanBeReached)
{
    // The last 10 planes lie in a branch whose upper nodes begin to draw only beyond the volume.
    const bxVolumeDataPointer volume = makeEmptyVolume({242, 60, 31}, 29, 3);
    for (const bxIntBox& voi : {bxIntBox(-5, -5, -5, 999, 999, 999), bxIntBox(31, 7, 3, 119, 31, 30), bxIntBox()}) {
        volume->setVOI(voi);
        EXPECT_EQ(volume->getVOI(), voi.intersection(volume->getValidRegion()));
        double covered = 0;
        for (const bxRenderDataOctreeNode* node : bxValidNodesVisitor(volume->getCurrentOctree()->getRoot()).nodes) {
            const bxFloat3 extent = node->getData().getVOIBox().getExtent();
            covered += node->getLevel() == 0 && isReached(node) ? double(extent.x) * extent.y * extent.z : 0;
        }
        const bxInt3 extent = volume->getVOI().getExtent();
        EXPECT_EQ(covered, extent.x * extent.y * extent.z);
    }
    bxFrustumNodeCuller culler;
    EXPECT_EQ(culler.cull(volume->getCurrentOctree()->getRoot()), 0);
}

TEST(Culler, KeepsExactlyTheLeavesThatNoPlaneRulesOut)
{
    const int padSize = 3;
    const bxVolumeDataPointer volume = makeEmptyVolume({70, 45, 58}, 8, padSize);
    bxRenderDataOctreeNode* const root = volume->getCurrentOctree()->getRoot();
    const auto nodes = bxValidNodesVisitor(root).nodes;
    std::mt19937 random(3);
    const auto makePlanes = [&](size_t count, float side) {
        std::normal_distribution<float> normal;
        std::vector<SMLPlane> planes;
        while (planes.size() < count) {
            const SMLVec3f direction = SMLVec3f(normal(random), normal(random), normal(random)).Normalized();
            planes.emplace_back(direction, SMLVec3f(35, 22, 29) + direction * (side + 15 * normal(random)));
        }
        return planes;
    };

    // One culler and one tree throughout: what an earlier pass left in the flags must not matter.
    bxFrustumNodeCuller culler;
    culler.setPadding(bxInt3(padSize));
    int numVisible = 0;
    int numHidden = 0;
    for (int pass = 0; pass < 1000; ++pass) {
        const auto frustum = makePlanes(6, pass % 7 ? 25 : 200);
        const auto clip = makePlanes(random() % 3, -20);
        const auto draw = makePlanes(pass % 4 ? 0 : 1 + random() % 2, 0);
        culler.setFrustumPlanes(frustum);
        culler.setClipPlanes(clip);
        culler.setDrawPlanes(draw);
        const float fraction = culler.cull(root);

        const int numVisibleBefore = numVisible;
        for (const bxRenderDataOctreeNode* leaf : nodes) {
            if (leaf->getLevel() > 0 || leaf->getData().getVOIBox().isEmpty()) {
                continue;
            }
            const bxFloatBox box(bxIntBox(leaf->getValidBox().min, leaf->getValidBox().max + padSize));
            // The corner that lies furthest along, or against, the normal decides.
            const auto reach = [&](const SMLPlane& plane, float sign) {
                const SMLVec3f n = plane.normal * sign;
                const bxFloat3 corner = box.getCorner((n.x > 0) + 2 * (n.y > 0) + 4 * (n.z > 0));
                return plane.Distance({corner.x, corner.y, corner.z});
            };
            const auto hasBehind = [&](const SMLPlane& plane) { return reach(plane, -1) < 0; };
            const auto hasInFront = [&](const SMLPlane& plane) { return reach(plane, 1) >= 0; };
            const auto cuts = [&](const SMLPlane& plane) { return hasBehind(plane) && hasInFront(plane); };
            const bool isVisible = std::all_of(frustum.begin(), frustum.end(), hasBehind) &&
                                   std::all_of(clip.begin(), clip.end(), hasInFront) &&
                                   (draw.empty() || std::any_of(draw.begin(), draw.end(), cuts));
            ASSERT_EQ(isReached(leaf), isVisible) << pass;
            ++(isVisible ? numVisible : numHidden);
        }
        EXPECT_TRUE(fraction >= 0 && fraction <= 1);
        EXPECT_EQ(fraction > 0, numVisible > numVisibleBefore) << pass;
    }
    EXPECT_GT(std::min(numVisible, numHidden), 50000);
}
