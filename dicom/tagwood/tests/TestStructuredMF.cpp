/*
 * Tests a grid layout that is kept inside a tag tree: its extents, the tags and frame indexes at
 * its positions, the shared tags at the root, and the normalization that moves equal tags up. A
 * typical test lays a StructuredMF over a new Tree, puts tags in through the layout or straight
 * into the tree, and reads them back. As the state lives in the tree, a second StructuredMF on the
 * same tree finds what the first one wrote. The helper texts turns a whole grid into one string,
 * so that an expectation shows all positions at once.
 */
#include "TagwoodException.h"
#include "TagwoodStructuredMF.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

using namespace Tagwood;

namespace {

const TagId thickness(0x0018, 0x0050);
const TagId instance(0x0020, 0x0013);

boost::shared_ptr<Tag> makeTag(const TagId& id, Vr vr, const std::string& text)
{
    const auto tag = boost::make_shared<Tag>(TagInfo(id, "Name", vr, Multiplicity(1, 1)));
    tag->addValue(text);
    return tag;
}

/// What holds at each position, x running fastest: the text, "-" for an empty tag, "." for none.
std::string texts(const StructuredMF& layout, const TagId& id, bool ownOnly = false)
{
    // Needs a grid with at least one dimension, since extent[0] is read unchecked, and looks at z
    // = 0 alone. Texts follow each other without a separator: "5", "5.01" and an empty tag give
    // "55.01-".
    std::string text;
    const auto extent = layout.getGridExtent();
    for (unsigned y = 0; y < (extent.size() > 1 ? extent[1] : 1); ++y) {
        for (unsigned x = 0; x < extent[0]; ++x) {
            // SPECIFIC_ONLY leaves the shared tags out, whereas tagForGridPosition falls back to
            // them. Comparing both strings shows where a tag lies.
            const auto tree = layout.extractTagTreeForGridPosition(x, y, 0, StructuredMF::SPECIFIC_ONLY);
            const auto tag = ownOnly ? tree->getTag(id, ALL_TAGS) : layout.tagForGridPosition(id, x, y, 0);
            text += !tag ? "." : tag->isEmpty() ? "-" : tag->toString();
        }
    }
    return text;
}

TEST(StructuredMF, TakesItsExtents)
{
    // Extents of 1 at the end are dropped, but one between larger extents stays, as in {5, 1, 3}.
    // A 0 ends the list, whatever follows it: {5, 0, 3} gives {5}, and {0, 3, 3} gives none.
    const std::pair<std::array<unsigned, 3>, std::vector<unsigned>> cases[] = {
        {{5, 1, 1}, {5}}, {{5, 3, 1}, {5, 3}}, {{5, 1, 3}, {5, 1, 3}}, {{5, 0, 3}, {5}}, {{0, 3, 3}, {}},
    };
    for (const auto& [size, extent] : cases) {
        const auto tree = boost::make_shared<Tree>();
        const StructuredMF layout(tree, size[0], size[1], size[2]);
        EXPECT_EQ(layout.getGridExtent(), extent);
        // Built from the tree alone, the layout has to read back the extents that the first one
        // stored there.
        EXPECT_EQ(StructuredMF(tree).getGridExtent(), extent);
        EXPECT_EQ(tree->tagsSize(), 2u);
    }
    // 65536 is the first number that does not fit into 16 bits.
    EXPECT_THROW(StructuredMF(boost::make_shared<Tree>(), 65536, 0, 0), Exception);
    EXPECT_TRUE(StructuredMF(boost::make_shared<Tree>()).getGridExtent().empty());
}

TEST(StructuredMF, ReplacesAnEarlierLayout)
{
    const auto tree = boost::make_shared<Tree>();
    // Takes the first free private element, 0x10, so the layout has to settle in 0x11 and its tags
    // get elements from 0x1100 on. A layout that assumed block 0x10 would fail here.
    tree->getPrivateSlot(0x0041, "Somebody else");
    // The temporary is gone after this line, but its extents and the frame index stay in the tree
    // for the next layout to replace.
    StructuredMF(tree, 2, 3, 0).setFrameIndexForGridPosition(1, 0, 0, 0);
    const StructuredMF layout(tree, 4, 0, 0);
    EXPECT_TRUE(tree->hasTag(TagId(0x0041, 0x1101), ALL_TAGS));
    EXPECT_FALSE(tree->hasTag(TagId(0x0041, 0x1102), ALL_TAGS));
    // -1 says that the position has no frame index.
    EXPECT_EQ(layout.frameIndexForGridPosition(0, 0, 0), -1);
}

TEST(StructuredMF, FindsThePositionBeforeTheSharedTag)
{
    const auto tree = boost::make_shared<Tree>();
    StructuredMF layout(tree, 2, 3, 0);
    tree->addTag(makeTag(thickness, DS, "5"));
    EXPECT_EQ(layout.tagForGridPosition(thickness, 1, 2, 0)->toString(), "5");
    layout.setTagForGridPosition(makeTag(thickness, DS, "7"), 1, 2, 0);
    layout.setFrameIndexForGridPosition(4, 1, 2, 0);
    // Position (1, 2) is the last of six, as x runs fastest: 2 * 2 + 1 = 5, counted from 0.
    EXPECT_EQ(texts(layout, thickness), "555557");
    EXPECT_EQ(texts(layout, thickness, true), ".....7");
    EXPECT_EQ(layout.frameIndexForGridPosition(1, 2, 0), 4);
    EXPECT_TRUE(layout.frameExists({1, 2}) && !layout.frameExists({0, 2}));
    // The outer sequence holds the rows and the inner one, under the same id, the columns.
    // Reaching y = 2 takes three items, and reaching x = 1 within that row takes two.
    const auto rows = tree->getTag(TagId(0x0041, 0x1002), ALL_TAGS);
    ASSERT_EQ(rows->numberOfSequenceItems(), 3u);
    EXPECT_EQ(rows->sequenceItems()[2]->getTag(TagId(0x0041, 0x1002), ALL_TAGS)->numberOfSequenceItems(), 2u);

    // Outside the grid there is nothing, and nothing goes there.
    EXPECT_FALSE(layout.tagForGridPosition(thickness, 2, 0, 0) || layout.frameExists({0, 3}));
    // Not even the shared thickness turns up in a merged copy from outside the grid.
    EXPECT_EQ(layout.extractTagTreeForGridPosition(0, 3, 0, StructuredMF::MERGED_COPY)->tagsSize(), 0u);
    EXPECT_THROW(layout.setTagForGridPosition(makeTag(thickness, DS, "7"), 2, 0, 0), Exception);
    EXPECT_THROW(layout.setFrameIndexForGridPosition(65536, 0, 0, 0), Exception);
    // The braces are needed: with parentheses this line would declare a function that has a
    // parameter named tree. A layout over a const tree ignores writing without an exception and
    // gives null for writable tags, so the 9 must not appear below.
    StructuredMF reading{boost::shared_ptr<const Tree>(tree)};
    reading.setTagForGridPosition(makeTag(thickness, DS, "9"), 0, 0, 0);
    EXPECT_FALSE(reading.tagForGridPosition_rw(thickness, 0, 0, 0));
    EXPECT_EQ(texts(reading, thickness), "555557");
}

TEST(StructuredMF, ExtractsTrees)
{
    const auto tree = boost::make_shared<Tree>();
    StructuredMF layout(tree, 2, 0, 0);
    tree->addTag(makeTag(thickness, DS, "5"));
    layout.setTagForGridPosition(makeTag(instance, IS, "1"), 1, 0, 0);
    const auto merged = layout.extractTagTreeForGridPosition(1, 0, 0, StructuredMF::MERGED_COPY);
    // Both trees show the same two tags, but the linked one gets the thickness from a parent and
    // the merged one has a copy of it. Changing the shared value later tells them apart: 6 in the
    // linked tree, still 5 in the merged one.
    const auto linked = layout.extractTagTreeForGridPosition(1, 0, 0, StructuredMF::LINKED_TO_SHARED);
    for (const auto& extracted : {merged, linked}) {
        EXPECT_EQ(extracted->tagIds(ALL_TAGS)->size(), 2u);
        // Works on a copy of the position's tag, hence the layout still gives 1 afterwards.
        extracted->getTag_rw(instance)->setValue(9, 0);
    }
    EXPECT_EQ(layout.tagForGridPosition(instance, 1, 0, 0)->toInt(0), 1);
    layout.sharedTag_rw(thickness)->setValue(6.0, 0);
    EXPECT_EQ(linked->getTag(thickness, ALL_TAGS)->toString(), "6");
    EXPECT_EQ(merged->getTag(thickness, ALL_TAGS)->toString(), "5");
    // The root also holds the layout's private tags. The extracted tree leaves them out, and the
    // thickness remains.
    EXPECT_EQ(layout.extractSharedTagTree()->tagsSize(), 1u);
}

TEST(StructuredMF, ResolvesFunctionalGroups)
{
    // Wraps a tag into a sequence with a single item. Nested calls build deeper levels, so the
    // thickness below lies two sequences deep.
    const auto sequence = [](uint32_t id, const boost::shared_ptr<Tag>& tag) {
        const auto made = boost::make_shared<Tag>(TagInfo(TagId(id), "", SQ, Multiplicity(1, 1)));
        const auto item = boost::make_shared<Tree>();
        item->addTag(tag);
        made->addSequenceItem(item);
        return made;
    };
    // In DICOM, (5200,9229) holds the functional groups shared by all frames and (5200,9230) those
    // of single frames.
    const auto source = boost::make_shared<Tree>();
    source->addTag(sequence(0x52009229, sequence(0x00289110, makeTag(thickness, DS, "5"))));
    source->addTag(sequence(0x52009230, makeTag(instance, IS, "1")));
    source->addTag(makeTag(TagId(0x0008, 0x0060), CS, "MR"));
    const auto tree = boost::make_shared<Tree>();
    StructuredMF layout(tree, 1, 0, 0);
    layout.setSharedTags(source, true);
    EXPECT_EQ(layout.extractSharedTagTree()->tagsSize(), 2u);
    EXPECT_EQ(layout.sharedTag(thickness)->toString(), "5");
    layout.setSharedTags(source, false);
    // The second call adds to what is there: the three tags of the source as they stand, plus the
    // thickness left from the first call.
    EXPECT_EQ(layout.extractSharedTagTree()->tagsSize(), 4u);
}

/// What a grid of two by two holds before and after: a tag's text at each position, "." for no tag.
struct Normalization
{
    const char* name;
    // One character for each position, x running fastest. A blank means no frame at all, a "." a
    // frame without the tag.
    const char* before;
    const char* shared;
    const char* after;     // what holds at each position
    // Tags that moved up to a row still count here, as in "EqualInARow". What moved up to the root
    // shows as ".".
    const char* own;       // what lies below the root
    const char* newShared; // "" for none
};

class Normalizing : public testing::TestWithParam<Normalization>
{
};

TEST_P(Normalizing, MovesEqualTagsUp)
{
    const Normalization& test = GetParam();
    const auto tree = boost::make_shared<Tree>();
    StructuredMF layout(tree, 2, 2, 0);
    if (*test.shared) {
        tree->addTag(makeTag(thickness, DS, test.shared));
    }
    for (unsigned i = 0; i < 4; ++i) {
        if (test.before[i] == ' ') {
            continue; // no frame there
        }
        // The differing numbers make every frame exist, even one without thickness, and keep it
        // from becoming empty when its thickness moves up.
        layout.setTagForGridPosition(makeTag(instance, IS, std::to_string(i)), i % 2, i / 2, 0);
        if (test.before[i] != '.') {
            layout.setTagForGridPosition(makeTag(thickness, DS, std::string(1, test.before[i])), i % 2, i / 2, 0);
        }
    }
    layout.normalizeTagStructure(0, true);
    EXPECT_EQ(texts(layout, thickness), test.after);
    EXPECT_EQ(texts(layout, thickness, true), test.own);
    const auto shared = layout.sharedTag(thickness);
    EXPECT_EQ(shared ? shared->toString() : "", test.newShared);
}

// A position without a frame does not hinder the move to the root and then shows the shared value,
// so "555 " ends as "5555". A frame without the tag does hinder it: "5..." leaves the root without
// thickness and puts an empty tag at (1, 0). With a shared 5, "7..." still reads as "7555", though
// (1, 0) now has a 5 below the root.
INSTANTIATE_TEST_SUITE_P(
    Grid, Normalizing,
    testing::Values(
        Normalization{"EqualEverywhere", "5555", "", "5555", "....", "5"},
        Normalization{"EqualInARow", "5567", "", "5567", "5567", ""},
        Normalization{"MissingFrame", "555 ", "", "5555", "....", "5"},
        Normalization{"MissingTag", "5...", "", "5-..", "5-..", ""},
        Normalization{"SharedFillsUp", "7...", "5", "7555", "75..", "5"},
        Normalization{"SharedIsReplaced", "7777", "5", "7777", "....", "7"}),
    [](const auto& test) { return test.param.name; });

TEST(StructuredMF, NormalizesWithToleranceAndWithoutMerging)
{
    const TagId meta(0x0002, 0x0010);
    for (const bool merge : {true, false}) {
        const auto tree = boost::make_shared<Tree>();
        StructuredMF layout(tree, 3, 0, 0);
        // The third column gets no frame. It has to be listed as empty after normalizing, although
        // it then shows the shared 5 or an empty tag.
        for (unsigned x = 0; x < 2; ++x) {
            layout.setTagForGridPosition(makeTag(thickness, DS, x ? "5.01" : "5"), x, 0, 0);
            layout.setTagForGridPosition(makeTag(meta, UI, "1.2"), x, 0, 0);
        }
        layout.normalizeTagStructure(0.1, merge);
        // 5 and 5.01 differ by less than the tolerance of 0.1, so merging keeps the first for all.
        // Without merging both stay.
        EXPECT_EQ(texts(layout, thickness), merge ? "555" : "55.01-");
        // Tags of group 0x0002 stay at their positions even when they are equal and merging is on.
        EXPECT_EQ(texts(layout, meta, true), "1.21.2.");
        std::vector<StructuredMF::Position> empty;
        layout.getEmptyFrames(empty);
        EXPECT_EQ(empty, (std::vector<StructuredMF::Position>{{2}}));
    }
}

TEST(StructuredMF, ListsEmptyFramesInOrder)
{
    StructuredMF layout(boost::make_shared<Tree>(), 2, 2, 0);
    std::vector<StructuredMF::Position> empty;
    layout.getEmptyFrames(empty);
    EXPECT_EQ(empty.size(), 4u);
    layout.setTagForGridPosition(makeTag(instance, IS, "1"), 0, 0, 0);
    layout.setTagForGridPosition(makeTag(instance, IS, "2"), 1, 1, 0);
    // The vector still holds the four positions from before, so the call must replace its content
    // and not append to it.
    layout.getEmptyFrames(empty);
    EXPECT_EQ(empty, (std::vector<StructuredMF::Position>{{1, 0}, {0, 1}}));
}
} // namespace
