// Built volumes against plain arrays.

#include "BrixFixtures.h"
#include "bxException.h"
#include "bxNodeDataCreator.h"
#include "bxNodeVisitors.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

/// One level of a pyramid, with zeros all around.
struct PlainVolume
{
    template <class Formula> PlainVolume(const bxInt3& newSize, Formula formula) : size(newSize)
    {
        forEachVoxel(size, [&](const bxInt3& at) { voxels.push_back(formula(at)); });
    }

    uint32_t operator()(const bxInt3& at) const
    {
        const bool isInside = at.smallest() >= 0 && (size - at).smallest() > 0;
        return isInside ? voxels[at.x + size.x * (at.y + size.y * at.z)] : 0;
    }
    /// The border goes on instead.
    uint32_t continued(const bxInt3& at) const { return (*this)(bxInt3::minimum(at, size - 1)); }

    PlainVolume halved(bool isColor, int method, int rank) const
    {
        return {(size + 1) / 2, [&](const bxInt3& at) {
                    uint32_t block[8];
                    for (int i = 0; i < 8; ++i) {
                        block[i] = continued(at * 2 + bxInt3(i & 1, i >> 1 & 1, i >> 2));
                    }
                    if (!isColor) {
                        std::sort(block, block + 8);
                        return method == 1 ? block[rank] : std::accumulate(block, block + 8, 0u) / 8;
                    }
                    uint32_t result = 0;
                    for (int shift = 0; shift < 32; shift += 8) {
                        double sum = 0;
                        for (const uint32_t color : block) {
                            sum += color >> shift & 0xff;
                        }
                        result |= uint32_t(std::lround(sum / 8)) << shift;
                    }
                    return result;
                }};
    }

    bxInt3 size;
    std::vector<uint32_t> voxels;
};

void expectImagesOfLevel(bxVolumeData& volume, int t, int u, int level, const PlainVolume& plain)
{
    for (bxRenderDataOctreeNode* node : bxValidNodesVisitor(volume.getOctree(t, u)->getRoot()).nodes) {
        if (node->getLevel() != level || node->hasFlag(bxNodeFlag::singleValue)) {
            continue;
        }
        const bxImagePointer image = volume.getNodeImage(node);
        ASSERT_TRUE(image);
        ASSERT_EQ(image->getSize(), volume.getPaddedNodeSize());
        ASSERT_EQ(0u, countDifferences(*image, [&](const bxInt3& offset) {
                      return plain.continued((node->getBox().min >> level) + offset);
                  }));
    }
}

void expectPyramid(bxVolumeData& volume, int t, int u, const std::vector<PlainVolume>& pyramid)
{
    std::minstd_rand random(5);
    for (int level = 0; level <= volume.getMaxDepth(); ++level) {
        SCOPED_TRACE(level);
        const PlainVolume& plain = pyramid[level];
        const int depth = volume.getMaxDepth() - level;
        const bxImagePointer whole = volume.createImage(plain.size);
        ASSERT_TRUE(volume.readSubImage(depth, volume.getValidRegion(), *whole, t, u));
        ASSERT_EQ(0u, countDifferences(*whole, std::cref(plain)));
        expectImagesOfLevel(volume, t, u, level, plain);

        // Boxes around a voxel of the volume, which may stick out on any side.
        for (int i = 0; i < 10; ++i) {
            bxIntBox box;
            for (int axis = 0; axis < 3; ++axis) {
                const int inside = int(random() % plain.size[axis]);
                box.min[axis] = inside - int(random() % 20);
                box.max[axis] = inside + 1 + int(random() % 20);
            }
            const bxImagePointer part = volume.createImage(box.getExtent());
            part->fillImage(77);
            ASSERT_TRUE(volume.readSubImage(depth, {box.min * (1 << level), box.max * (1 << level)}, *part, t, u));
            ASSERT_EQ(0u, countDifferences(*part, [&](const bxInt3& at) { return plain(box.min + at); }));
        }
    }
}

void expectAllPyramids(FormulaLoader& loader, const bxOctreeCreationSettings& settings)
{
    const auto before = countResources();
    {
        const CacheLimit limit(1 << 20);
        const std::string file = scratchFile("pyramid.brix");
        const bxVolumeDataPointer volumes[] = {
            bxVolumeDataFactory().createVolume(loader, settings),
            bxVolumeDataFactory().createVolume(loader, settings, file), bxLoadVolume(file)};
        ASSERT_TRUE(volumes[0] && volumes[1] && volumes[2]);
        const bxVolumeSize size = volumes[0]->getSize();
        forEachVoxel({size.t, size.u, 1}, [&](const bxInt3& point) {
            std::vector<PlainVolume> pyramid{
                {size, [&](const bxInt3& at) { return loader.getVoxel(at, point.x, point.y); }}};
            while (int(pyramid.size()) <= volumes[0]->getMaxDepth()) {
                pyramid.push_back(
                    pyramid.back().halved(volumes[0]->getNumChannels() == 4, settings.parentMethod, settings.rank));
            }
            for (const bxVolumeDataPointer& volume : volumes) {
                expectPyramid(*volume, point.x, point.y, pyramid);
            }
        });
    }
    EXPECT_EQ(countResources(), before);
}

bxFloat3 directionOf(uint32_t gradient)
{
    return (bxFloat3(float(gradient & 0xff), float(gradient >> 8 & 0xff), float(gradient >> 16 & 0xff)) - 127.5f) / 127;
}

float cosineOf(const bxFloat3& a, const bxFloat3& b)
{
    const auto dot = [](const bxFloat3& p, const bxFloat3& q) { return p.x * q.x + p.y * q.y + p.z * q.z; };
    return dot(a, b) / std::sqrt(dot(a, a) * dot(b, b));
}

bxRenderDataOctreeNode* leafAt(const bxVolumeData& volume, const bxInt3& position, int t = 0)
{
    return volume.getNodeAtLevel(volume.getMaxDepth(), position, t, 0);
}

} // namespace

TEST(Volumes, EveryDepthEqualsAPlainPyramid)
{
    for (const bxInt3& size : {bxInt3(1), bxInt3(29), bxInt3(58, 59, 30), bxInt3(512, 512, 3)}) {
        for (const Voxels voxels : {Voxels::Bytes, Voxels::Words, Voxels::RGB}) {
            for (const int variant : {0, 1, 2, 3}) {
                // A wide volume takes long, and shows nothing new for the same pad with the other method.
                if (size.x == 512 && (variant == 0 || variant == 3) == (voxels == Voxels::Words)) {
                    continue;
                }
                SCOPED_TRACE(
                    testing::Message() << size.x << " wide, voxels " << int(voxels) << ", variant " << variant);
                FormulaLoader loader(size, voxels);
                expectAllPyramids(loader, {bxInt3(29), variant & 1 ? 3 : 1, variant >> 1, 4});
            }
        }
    }
}

TEST(Volumes, ThinImagesKeepTheirMeanOnEveryLevel)
{
    for (int numSlices = 1; numSlices <= 5; ++numSlices) {
        for (int rank = -1; rank < 8; ++rank) {
            SCOPED_TRACE(std::to_string(numSlices) + " slices, rank " + std::to_string(rank));
            FormulaLoader loader({71, 67, numSlices}, Voxels::Words);
            // One voxel is the lowest value, which all others lie far above.
            loader.formula = [](const bxInt3& at, int, int) { return at == bxInt3(20, 30, 0) ? 0 : 1064; };
            const bxVolumeDataPointer volume = buildVolume(loader, 13, 3, {}, rank >= 0, rank);
            for (int level = 1; level <= volume->getMaxDepth(); ++level) {
                const bxInt3 size = ((volume->getSize() - 1) >> level) + 1;
                const bxImagePointer image = volume->createImage(size);
                ASSERT_TRUE(volume->readSubImage(volume->getMaxDepth() - level, volume->getValidRegion(), *image));
                double sum = 0;
                forEachVoxel(size, [&](const bxInt3& at) { sum += voxelOf(*image, at); });
                // Of the lowest voxel's neighbours only one may be drawn down.
                const double numVoxels = double(image->getNumPixels());
                EXPECT_GE(sum / numVoxels, 1064 * (1 - 1 / numVoxels) - 1) << level;
            }
        }
    }
}

TEST(Volumes, TimePointsAndManyRowsKeepTheirPlaces)
{
    FormulaLoader series({58, 59, 30}, Voxels::Words, 2, 3);
    expectAllPyramids(series, {bxInt3(29), 3, 1, 4});
    for (const int height : {63, 64, 65, 66, 83}) {
        SCOPED_TRACE(height);
        FormulaLoader tower({9, 13, height}, Voxels::Bytes, 3, 2);
        expectAllPyramids(tower, {bxInt3(4), 2, height % 2, height % 8});
    }
}

TEST(Volumes, NodesInMemoryNeedNotBeCubes)
{
    FormulaLoader loader({40, 21, 33}, Voxels::Words);
    const bxVolumeDataPointer volume = bxVolumeDataFactory().createVolume(loader, {{12, 5, 7}, 2, 0, 0});
    ASSERT_TRUE(volume);
    std::vector<PlainVolume> pyramid{{volume->getSize(), [&](const bxInt3& at) { return loader.getVoxel(at, 0, 0); }}};
    while (int(pyramid.size()) <= volume->getMaxDepth() + 1) {
        pyramid.push_back(pyramid.back().halved(false, 0, 0));
    }
    expectPyramid(*volume, 0, 0, pyramid);
}

TEST(Volumes, TheTreeIsWiderThanTheVolume)
{
    const struct
    {
        bxInt3 size;
        int nodeSize;
        int depth;
        int numValidLeaves;
    } cases[] = {
        {bxInt3(512), 64, 4, 512}, {bxInt3(511), 64, 3, 512}, {{100, 20, 10}, 32, 2, 4}, {bxInt3(1), 31, 0, 1}};
    for (const auto& each : cases) {
        const bxVolumeDataPointer volume = new bxVolumeData(each.size, bxInt3(each.nodeSize), 1);
        volume->buildOctrees();
        volume->countLeafNodes();
        const bxRenderDataOctreeNode* const root = volume->getCurrentOctree()->getRoot();
        EXPECT_EQ(volume->getMaxDepth(), each.depth);
        EXPECT_EQ(root->getBox(), bxIntBox({}, bxInt3(each.nodeSize << each.depth)));
        EXPECT_EQ(volume->getNumValidLeafNodes(), each.numValidLeaves);
        EXPECT_EQ(
            bxVolumeData::countValidNodes(each.size, bxInt3(each.nodeSize)), bxCountNodesVisitor(root).numValidNodes);
    }
    try {
        bxVolumeData empty({4, 0, 4}, bxInt3(31), 1);
        ADD_FAILURE();
    } catch (bxIllegalArgumentsException* exception) {
        delete exception;
    }
}

TEST(Volumes, FindsNodesAndLoadsThem)
{
    FormulaLoader loader({40, 20, 20}, Voxels::Bytes);
    const bxVolumeDataPointer volume = buildVolume(loader, 8, 1, scratchFile("nodes.brix"));
    bxVolumeDataCacheManager::self()->clear();
    const bxIntBox box(8, 0, 16, 16, 8, 24);
    EXPECT_FALSE(volume->isRegionLoaded(3, box));
    bxRenderDataOctreeNode* const node = volume->getNode(3, box);
    ASSERT_TRUE(node && node->getImage());
    EXPECT_TRUE(volume->isRegionLoaded(3, box));
    EXPECT_FALSE(volume->isRegionLoaded(3, {8, 0, 15, 16, 8, 24}));
    EXPECT_EQ(volume->getNodeAtLevel(3, {16, 0, 17}), node);
    EXPECT_EQ(volume->getNodeAtLevel(2, {16, 0, 17}), node->getParent());
    EXPECT_FALSE(volume->getNode(2, box));
    EXPECT_FALSE(volume->getNodeAtLevel(4, {9, 1, 17}));
    EXPECT_FALSE(volume->getNodeAtLevel(3, {-1, 1, 17}));

    const bxImagePointer image = volume->createImage(8);
    EXPECT_FALSE(volume->readSubImage(3, {40, 0, 0, 48, 8, 8}, *image));
    EXPECT_FALSE(volume->readSubImage(3, box, *image, 1, 0));
    volume->setLoader(nullptr);
    EXPECT_TRUE(volume->readSubImage(3, box, *image));
    EXPECT_FALSE(volume->readSubImage(3, {0, 0, 0, 8, 8, 8}, *image));
}

TEST(Volumes, UniformNodesShareAnImageWithoutZeros)
{
    // The first uniform node to be finished has the volume's border in it.
    FormulaLoader loader({20, 20, 40}, Voxels::Words);
    loader.formula = [](const bxInt3& at, int, int) { return at.z < 12 && at.x < 16 ? noiseAt(at.x, at.y, at.z) : 17; };
    for (const std::string& file : {std::string(), scratchFile("uniform.brix")}) {
        const bxVolumeDataPointer built = buildVolume(loader, 8, 1, file);
        const bxVolumeDataPointer volume = file.empty() ? built : bxLoadVolume(file);
        EXPECT_TRUE(holdsVoxelsOf(*volume, loader));
        bxRenderDataOctreeNode* const inner = leafAt(*volume, {1, 1, 20});
        EXPECT_TRUE(inner->hasFlag(bxNodeFlag::singleValue));
        EXPECT_EQ(inner->getImage(), leafAt(*volume, {19, 19, 1})->getImage());
        EXPECT_EQ(inner->getImage(), volume->getNodeImage(inner->getParent()));
        EXPECT_FALSE(inner->getRoot()->hasFlag(bxNodeFlag::singleValue));
    }
}

TEST(Volumes, ANodesStatisticsCoverAllThatItShows)
{
    // The bright planes lie in the padding of the first node of level 1, but in that of none of its children.
    FormulaLoader loader({48, 16, 16}, Voxels::Bytes);
    loader.formula = [](const bxInt3& at, int, int) { return at.x == 17 || at.x == 18 ? 200 : 10; };
    const bxVolumeDataPointer volume = buildVolume(loader, 8, 1, {}, 0);
    const bxRenderDataOctreeNode* const leaf = leafAt(*volume, {15, 1, 1});
    EXPECT_TRUE(leaf->hasFlag(bxNodeFlag::singleValue));
    const bxRenderData& parent = leaf->getParent()->getData();
    EXPECT_FALSE(parent.hasFlag(bxNodeFlag::singleValue));
    EXPECT_EQ(parent.getMaxValue(), 105);
    EXPECT_TRUE(parent.getImageHistogram().contains(105));

    bxRenderDataOctreeNode* const root = volume->getCurrentOctree()->getRoot();
    EXPECT_EQ(root->getData().getMinValue(), 10);
    EXPECT_EQ(root->getData().getMaxValue(), 200);
    EXPECT_EQ(volume->getHistogram()->getBins()[200], 2u * 16 * 16);
    EXPECT_EQ(volume->getHistogram()->getBins()[10], 46u * 16 * 16);
    EXPECT_GT(leafAt(*volume, {17, 1, 1})->getData().getErrorOriginal(), 1);

    for (int i = 0; i < 8; ++i) {
        root->getChild(i)->getData().setErrorOriginal(float(i + 1));
    }
    bxNodeDataCreator::updateNodeStatistics(*volume, root);
    EXPECT_EQ(root->getData().getErrorOriginal(), 4.5f);
    EXPECT_EQ(root->getData().getErrorChildren(), 0);
}

TEST(Volumes, ColorsAreCountedByTheirFourthByte)
{
    FormulaLoader loader({5, 4, 3}, Voxels::RGB);
    loader.formula = [](const bxInt3&, int, int) { return 0x075b3c1e; };
    EXPECT_EQ(buildVolume(loader, 8, 1)->getHistogram()->getBins()[60], 60u);
    loader.attributes.size[3] = 4;
    EXPECT_EQ(buildVolume(loader, 8, 1)->getHistogram()->getBins()[7], 60u);
}

TEST(Gradients, PointUphillAtTheTimePointAskedFor)
{
    const bxFloat3 center(22, 19, 20);
    const bxFloat3 slopes(300, -200, 100);
    FormulaLoader loader({48, 40, 44}, Voxels::Words, 2);
    loader.formula = [&](const bxInt3& at, int t, int) {
        const bxFloat3 ramp = bxFloat3(at) * slopes;
        const bxFloat3 away = (bxFloat3(at) - center) * (bxFloat3(at) - center);
        return uint32_t(t == 0 ? 20000 + ramp.x + ramp.y + ramp.z : 60000 - 1000 * std::sqrt(away.x + away.y + away.z));
    };
    for (const int padSize : {1, 3, 4}) {
        const bxVolumeDataPointer volume = buildVolume(loader, 8, padSize, {}, 0);
        for (const int variant : {0, 1, 2, 3}) {
            const int t = variant & 1;
            const int level = variant >> 1;
            volume->setCurrentTimePoint(1 - t);
            const bxInt3 size = volume->getSize() >> level;
            const bxImagePointer all = volume->createGradientImage(size);
            ASSERT_TRUE(
                volume->readSubImage(volume->getMaxDepth() - level, volume->getValidRegion(), *all, t, 0, true));

            float worst = 1;
            forEachVoxel(size - 2, [&](const bxInt3& inner) {
                const bxFloat3 inward = center - (bxFloat3(inner + 1) * float(1 << level) + 0.5f * float(level));
                if (t == 0 || std::hypot(inward.x, inward.y, inward.z) > 6) {
                    worst = std::min(worst, cosineOf(directionOf(voxelOf(*all, inner + 1)), t == 0 ? slopes : inward));
                }
            });
            EXPECT_GT(worst, 0.999f) << "pad " << padSize << ", variant " << variant;
            // At the border the step from nothing to the volume outweighs all else.
            EXPECT_GT(directionOf(voxelOf(*all, {0, 9, 9})).x, 0.99f);

            for (bxRenderDataOctreeNode* node : bxValidNodesVisitor(volume->getOctree(t, 0)->getRoot()).nodes) {
                if (node->getLevel() != level) {
                    continue;
                }
                const bxImagePointer own = node->getGradientImage();
                EXPECT_EQ(0u, countDifferences(*own, [&](const bxInt3& offset) {
                              const bxInt3 at = (node->getBox().min >> level) + offset;
                              const int room = (size - at).smallest();
                              return room > 0 ? voxelOf(*all, at) : room == 0 ? voxelOf(*own, offset) : 0x808080;
                          }));
            }
        }
    }
}

TEST(Gradients, ASecondVolumeOfBytesGivesTheMagnitudes)
{
    FormulaLoader words(bxInt3(20), Voxels::Words);
    FormulaLoader bytes(bxInt3(20), Voxels::Bytes);
    const bxVolumeDataPointer volume = buildVolume(words, 8, 1);
    bxRenderDataOctreeNode* const node = leafAt(*volume, bxInt3(9));
    EXPECT_FALSE(bxNodeDataCreator::updateNodeGradientImage(*volume, node, GradientMethodSobel, volume.get()));
    const bxImagePointer plain = bxNodeDataCreator::updateNodeGradientImage(*volume, node, GradientMethodSobel);
    bxNodeDataCreator::updateNodeGradientImage(*volume, node, GradientMethodSobel, buildVolume(bytes, 8, 1).get());
    EXPECT_EQ(0u, countDifferences(*node->getGradientImage(), [&](const bxInt3& at) {
                  return (voxelOf(*plain, at) & 0xffffff) | bytes.getVoxel(at + 8, 0, 0) << 24;
              }));
}

TEST(OtherVolumes, GiveWhatTheyHaveInANodesPlace)
{
    FormulaLoader main(bxInt3(30), Voxels::Words, 3);
    FormulaLoader other(bxInt3(30), Voxels::Bytes, 2);
    other.formula = [](const bxInt3& at, int t, int) { return at.z < 16 ? noiseAt(at.x, at.y, at.z, t) : 0; };
    const bxVolumeDataPointer volume = buildVolume(main, 8, 1);
    const bxVolumeDataPointer aligned = buildVolume(other, 8, 1);
    const bxVolumeDataPointer finer = buildVolume(other, 6, 3);

    // The third time point gets the other volume's last.
    bxRenderDataOctreeNode* const node = leafAt(*volume, bxInt3(9), 2);
    EXPECT_EQ(
        bxNodeDataCreator::getSecondaryImage(*volume, *aligned, node, {}, true, 3),
        leafAt(*aligned, bxInt3(9), 1)->getImage());
    EXPECT_TRUE(node->getData().hasSecondaryFlag(3, bxSecondaryFlag::histogramSet));
    EXPECT_FALSE(node->getData().hasSecondaryFlag(2, bxSecondaryFlag::histogramSet));

    const bxInt3 offset(3, -10, -2);
    const auto shiftedBy = [](const bxInt3& voxels) {
        SMLMatrix4f matrix;
        for (int axis = 0; axis < 3; ++axis) {
            matrix(axis, 3) = float(voxels[axis]);
        }
        return bxVolumePlace(matrix);
    };
    const bxImagePointer tags = bxNodeDataCreator::getTagImage(*volume, *finer, node, shiftedBy(offset), false, true);
    ASSERT_EQ(tags->getSize(), bxInt3(9));
    EXPECT_EQ(0u, countDifferences(*tags, [&](const bxInt3& at) {
                  return at.y < 2 ? 0 : other.getVoxel(at + 8 + offset, 1, 0);
              }));
    EXPECT_TRUE(node->getData().getTagImageHistogram().contains(voxelOf(*tags, bxInt3(4))));

    bxRenderDataOctreeNode* const empty = leafAt(*volume, bxInt3(25));
    EXPECT_EQ(
        bxNodeDataCreator::getSecondaryImage(*volume, *finer, empty, shiftedBy({99, 0, 0}), true, 1),
        finer->getSingleValueImage(0));
    EXPECT_TRUE(empty->getData().hasSecondaryFlag(1, bxSecondaryFlag::empty));
    EXPECT_FALSE(bxNodeDataCreator::getTagImage(*volume, *aligned, empty, {}, false, true));
    EXPECT_TRUE(empty->hasFlag(bxNodeFlag::tagImageEmpty));
    EXPECT_EQ(
        bxNodeDataCreator::getTagImage(*volume, *aligned, empty, {}, false, false), aligned->getSingleValueImage(0));
}

TEST(OtherVolumes, WithFewerLevelsKeepTheirScale)
{
    FormulaLoader main(bxInt3(30), Voxels::Bytes);
    FormulaLoader small(bxInt3(20), Voxels::Bytes);
    const bxVolumeDataPointer volume = buildVolume(main, 8, 1);
    const bxVolumeDataPointer other = buildVolume(small, 31, 1);
    const bxImagePointer image = bxNodeDataCreator::getSecondaryImage(
        *volume, *other, volume->getCurrentOctree()->getRoot(), bxVolumePlace(*volume, *other), false, 0);
    EXPECT_EQ(0u, countDifferences(*image, [&](const bxInt3& at) {
                  return at.largest() < 5 ? small.getVoxel(at * 4 + 2, 0, 0) : 0;
              }));
}

TEST(OtherVolumes, LieWhereTheirWorldCoordinatesSay)
{
    // Both hold a slope through the world, and are turned, stretched and shifted against each other.
    const float worldToMain[16] = {1.25f, 0, 0, 4, 0, 1, 0, -3, 0, 0, 0.4f, 2, 0, 0, 0, 1};
    const float worldToOther[16] = {0, 0.5f, 0, 9, -0.48f, 0, 0.14f, 30, 0.14f, 0, 0.48f, 3, 0, 0, 0, 1};
    const auto heightAt = [](const float* worldToVoxel, const bxFloat3& voxel) {
        SMLMatrix4f toWorld;
        toWorld.Invert(SMLMatrix4f(worldToVoxel));
        SMLVec3f place;
        toWorld.TransformPoint({voxel.x, voxel.y, voxel.z}, place);
        return 20000 + 200 * place.x - 110 * place.y + 60 * place.z;
    };
    const auto build = [&](const bxInt3& size, const float* worldToVoxel) {
        FormulaLoader loader(size, Voxels::Words);
        std::copy_n(worldToVoxel, 16, loader.attributes.worldToVoxelMatrix);
        loader.formula = [&](const bxInt3& at, int, int) {
            return uint32_t(heightAt(worldToVoxel, bxFloat3(at) + 0.5f));
        };
        return buildVolume(loader, 13, 3, {}, 0);
    };
    const bxVolumeDataPointer main = build({40, 40, 20}, worldToMain);
    const bxVolumeDataPointer other = build({40, 40, 40}, worldToOther);
    const bxVolumePlace place(*main, *other);
    EXPECT_FALSE(place.isAligned());
    EXPECT_TRUE(bxVolumePlace(*main, *build({40, 40, 20}, worldToMain)).isAligned());
    EXPECT_FALSE(bxVolumePlace(*main, *build({40, 40, 20}, worldToOther)).isAligned());
    const float halfAVoxelOff[16] = {1.25f, 0, 0, 4.5f, 0, 1, 0, -3, 0, 0, 0.4f, 2, 0, 0, 0, 1};
    EXPECT_FALSE(bxVolumePlace(*main, *build({40, 40, 20}, halfAVoxelOff)).isAligned());

    for (const bool interpolates : {false, true}) {
        for (const int level : {0, 1}) {
            int numInside = 0, numWrong = 0;
            for (bxRenderDataOctreeNode* node : bxValidNodesVisitor(main->getCurrentOctree()->getRoot()).nodes) {
                if (node->getLevel() != level) {
                    continue;
                }
                node->getData().releaseSecondaryImage(0);
                const bxImagePointer image =
                    bxNodeDataCreator::getSecondaryImage(*main, *other, node, place, interpolates, 0);
                forEachVoxel(image->getSize(), [&](const bxInt3& at) {
                    const int value = int(voxelOf(*image, at));
                    const bxFloat3 centre = bxFloat3(node->getBox().min) + (bxFloat3(at) + 0.5f) * float(1 << level);
                    // The nearest voxel is up to half a diagonal away; the border goes on for half a voxel.
                    const float tolerance = interpolates ? 260 : 470;
                    numInside += value > 0;
                    numWrong += value > 0 && std::abs(value - heightAt(worldToMain, centre)) > tolerance;
                });
            }
            EXPECT_GT(numInside, 1000) << level;
            EXPECT_EQ(numWrong, 0) << level << interpolates;
        }
    }
}
