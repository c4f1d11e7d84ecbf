/*
 * Checks the kernel's value types, image parts, lookup tables, view transforms and text helpers,
 * mostly against small results that can be worked out by hand. TextTree keeps values as texts in
 * memory, so that reading one back exercises the string conversion and the error codes without a
 * file. Two helpers build on it: one writes a value and compares what comes back, the other turns
 * a failed read into its code. The remaining tests call the kernel classes directly on small local
 * buffers.
 */
#include "kxErrorOutput.h"
#include "kxLists.h"
#include "kxLUTFunction.h"
#include "kxOrthoCoord.h"
#include "kxStringConversion.h"
#include "kxTools.h"
#include "kxTreeNode.h"
#include "kxTSubImg.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <climits>
#include <cstring>
#include <map>
#include <memory>
#include <numeric>

namespace {

using kx::ImageVector;
using kx::SubImgBox;

/// Keeps values as texts under their names.
class TextTree : public kx::TreeNode
{
public:
    void writeToFile(const char*) override {}
    void readFromFile(const char*) override {}
    void writeToString(char*& text) override { text = nullptr; }
    void readFromString(const char*) override {}
    // The tree owns the child. A second call with the same tag destroys the earlier node, so
    // pointers to that one must no longer be used.
    kx::TreeNode* addChild(const char* tag) override { return (_nodes[tag] = std::make_unique<TextTree>()).get(); }
    void addChild(const kx::Base*, const char*, bool) override {}
    void addChild(const unsigned char*, unsigned long, const char*) override {}
    void addChild(const char* text, const char* tag) override { _texts[tag] = text; }
    // The caller receives its own copy and gives it back through deleteString(). For a missing tag
    // find() throws before text is assigned.
    void readChild(char*& text, const char* tag) override { text = kx::StringConversion::newString(find(tag).c_str()); }
    void readChild(void*&, unsigned long&, const char*) override {}
    void readChild(kx::TreeNode*& node, const char* tag) override
    {
        // Asks count() first, because operator[] would insert an empty pointer for an unknown tag
        // and the caller would get null instead of an exception.
        if (!_nodes.count(tag)) {
            throw kx::TreeNodeException(2, "no such node");
        }
        node = _nodes[tag].get();
    }
    void readChild(kx::Base&, const char*) override {}
    void readChild(kx::Base*&, const char*) override {}
    using kx::TreeNode::addChild;
    using kx::TreeNode::readChild;
// Defines the write and the read of one type, both by way of its text. A text that does not
// convert throws code 12, an absent tag code 2 from find(). Types without a line below, such as
// int or double, use the overloads of the base class, which would be hidden without the two using
// declarations above.
#define TEXT_TREE_VALUE(Type)                                                                                          \
    void addChild(const Type& value, const char* tag) override                                                         \
    {                                                                                                                  \
        _texts[tag] = kx::StringConversion::writeToStdString(value);                                                   \
    }                                                                                                                  \
    void readChild(Type& value, const char* tag) override                                                              \
    {                                                                                                                  \
        if (!kx::StringConversion::readFromString(find(tag).c_str(), value))                                           \
            throw kx::TreeNodeException(12, "not such a value");                                                       \
    }
    TEXT_TREE_VALUE(kx::SubImgBoxf)
    TEXT_TREE_VALUE(kx::SubImgBox)
    TEXT_TREE_VALUE(kx::Tmat4)
    TEXT_TREE_VALUE(kx::Tmat3)
    TEXT_TREE_VALUE(kx::ImageVector)
    TEXT_TREE_VALUE(kx::Tvec6)
    TEXT_TREE_VALUE(kx::Tvec4)
    TEXT_TREE_VALUE(kx::Tvec3)
    TEXT_TREE_VALUE(kx::Tvec2)
    TEXT_TREE_VALUE(long double)
    TEXT_TREE_VALUE(KXint64)
    TEXT_TREE_VALUE(KXuint64)
    TEXT_TREE_VALUE(long)
    TEXT_TREE_VALUE(unsigned long)
    void deleteString(char* text) override { kx::StringConversion::deleteString(text); }
    void setVersion(const char*, int) override {}
    int getVersion(const char*) override { return 0; }
    char* correctName(const char* name) const override { return kx::StringConversion::newString(name); }
    bool isCorrectName(const char*) const override { return true; }

private:
    // Throws for an absent tag instead of returning an empty text, so that a stored empty string
    // remains distinguishable from a missing one.
    const std::string& find(const char* tag) const
    {
        const auto at = _texts.find(tag);
        if (at == _texts.end()) {
            throw kx::TreeNodeException(2, "no such child");
        }
        return at->second;
    }
    std::map<std::string, std::string> _texts;
    std::map<std::string, std::unique_ptr<TextTree>> _nodes;
};

// Compares with ==, so floating point values must come back exactly, without tolerance. Pass a
// value that differs from T{}, or a read that leaves back untouched would go unnoticed.
template <class T> void expectRoundTrip(const T& value)
{
    TextTree tree;
    tree.addChild(value, "value");
    T back{};
    tree.readChild(back, "value");
    EXPECT_TRUE(back == value) << typeid(T).name();
}

// Reads "value" as T and returns the code of the exception, or 0 if the read succeeds. It also
// requires a message that is not empty, and releases it with deleteString().
template <class T> int errorOfReading(TextTree& tree)
{
    try {
        T value;
        tree.readChild(value, "value");
    } catch (const kx::TreeNodeException& error) {
        char* const message = error.getMessage();
        EXPECT_TRUE(std::strlen(message));
        kx::StringConversion::deleteString(message);
        return error.code;
    }
    return 0;
}

} // namespace

TEST(KXValues, everyTypeSurvivesATree)
{
    expectRoundTrip(true);
    expectRoundTrip('a');
    expectRoundTrip(static_cast<unsigned char>(200));
    expectRoundTrip(short(-32768));
    expectRoundTrip(static_cast<unsigned short>(65535));
    expectRoundTrip(INT_MIN);
    expectRoundTrip(UINT_MAX);
    expectRoundTrip(LONG_MIN);
    expectRoundTrip(ULONG_MAX);
    expectRoundTrip(KXint64(LLONG_MIN));
    expectRoundTrip(KXuint64(ULLONG_MAX));
    // 0.1 has no exact binary form. It comes back equal only if the text has enough digits, up to
    // nine significant ones for a float and seventeen for a double.
    expectRoundTrip(0.1f);
    expectRoundTrip(FLT_MIN);
    expectRoundTrip(0.1);
    expectRoundTrip(-DBL_MAX);
    expectRoundTrip(1.0L / 3);
    expectRoundTrip(kx::Tvec2(0.1, -2e-300));
    expectRoundTrip(kx::Tvec3(1, 2, 3));
    expectRoundTrip(kx::Tvec4(1, 2, 3, 1e20));
    expectRoundTrip(kx::Tvec6(1, 2, 3, 4, 5, 1.0 / 3));
    expectRoundTrip(ImageVector(1, -2, LLONG_MAX, 4, 5, LLONG_MIN));
    expectRoundTrip(SubImgBox({1, 2, 3, 4, 5, 6}, {7, 8, 9, 10, 11, 12}));
    expectRoundTrip(kx::SubImgBoxf{{0.5, 1, 2, 3, 4, 5}, {6, 7, 8, 9, 10, 11}});
    kx::Tmat3 small;
    kx::Tmat4 large;
    // An entry off the diagonal tells a matrix from its transpose, so swapped rows and columns
    // would show.
    small[1][2] = large[3][0] = 0.7;
    expectRoundTrip(small);
    expectRoundTrip(large);

    // A flag written as int is read as char; what does not fit has its type's own code.
    TextTree tree;
    tree.addChild(1, "value");
    char flag = 0;
    tree.readChild(flag, "value");
    EXPECT_EQ(flag, 1);
    // Replaces the text stored under the same tag. 70000 lies above both 32767 and 65535 but fits
    // an int, so only the int read returns 0. The 12 for ImageVector is thrown by TextTree itself.
    tree.addChild(70000, "value");
    EXPECT_EQ(errorOfReading<bool>(tree), 5);
    EXPECT_EQ(errorOfReading<char>(tree), 6);
    EXPECT_EQ(errorOfReading<short>(tree), 8);
    EXPECT_EQ(errorOfReading<unsigned short>(tree), 9);
    EXPECT_EQ(errorOfReading<int>(tree), 0);
    EXPECT_EQ(errorOfReading<ImageVector>(tree), 12);
    tree.addChild("node")->addChild(3.5, "inner");
    EXPECT_TRUE(tree.hasChild("node"));
    EXPECT_FALSE(tree.hasChild("nothing"));
    double inner = 0;
    tree.readContainerChild("node")->readChild(inner, "inner");
    EXPECT_EQ(inner, 3.5);
}

TEST(KXValues, vectorsAndBoxes)
{
    const ImageVector a(4, 3, 2, 1, 1, 1);
    // Each stride is the product of the extents before it, starting from 1: 4, 4 * 3 = 12, 12 * 2
    // = 24, and extents of 1 leave it at 24. A zero extent makes the later strides zero, as the
    // next check shows.
    EXPECT_EQ(a.strides(1), ImageVector(1, 4, 12, 24, 24, 24));
    EXPECT_EQ(ImageVector(4, 0, 2, 1, 1, 1).strides(1), ImageVector(1, 4, 0, 0, 0, 0));
    EXPECT_EQ(a.print("(", ",", ")"), "(4,3,2,1,1,1)");
    // The width of 4 pads on the left but does not cut, so 30000 keeps its five digits. Widths of
    // 0 and -1 give the same text as each other.
    EXPECT_EQ(ImageVector(1, -20, 30000, 4, 5, 6).print("", "|", "", 4), "   1| -20|30000|   4|   5|   6");
    EXPECT_EQ(a.print("", " ", "", 0), a.print("", " ", "", -1));
    // Quotients are rounded up: 8 / 3 gives 3, while 7 / 7 and 0 / 5 stay exact. In single
    // precision 100000001 would become 100000000 and the first quotient 1 instead of 2.
    EXPECT_EQ(ImageVector(100000001, 7, 8, 1, 9, 0).divCeil({100000000, 7, 3, 2, 3, 5}), ImageVector(2, 1, 3, 1, 3, 0));
    EXPECT_THROW(a.divCeil({1, 0, 1, 1, 1, 1}), int);
    // The product would be 2 to the power of 80, which does not fit 64 bits.
    EXPECT_EQ(ImageVector(KXint64(1) << 40, KXint64(1) << 40, 1, 1, 1, 1).componentProduct(), 0);

    const SubImgBox none;
    EXPECT_TRUE(none.isEmpty());
    EXPECT_EQ(none.getExtent(), ImageVector());
    // Both corners belong to the box, so equal corners enclose one voxel.
    EXPECT_EQ(SubImgBox(a, a).getExtent(), ImageVector(1));
    // In x the intersection runs from max(0, 5) = 5 to min(2, 9) = 2. Crossed corners mean an
    // empty box: they are kept as computed, hence last.x is 2, while the extent is reported as
    // zero.
    const SubImgBox apart =
        SubImgBox::intersect({ImageVector(0), ImageVector(2)}, {{5, 0, 0, 0, 0, 0}, ImageVector(9)});
    EXPECT_TRUE(apart.isEmpty());
    EXPECT_EQ(apart.getExtent(), ImageVector());
    EXPECT_EQ(apart.last.x, 2);
}

TEST(KXValues, typedPartsOfImages)
{
    // Twelve voxels for a box of 3 x 2 x 2, corners included. The part works directly on this
    // memory, so the vector must outlive it.
    std::vector<float> voxels(3 * 2 * 2, -1.f);
    kx::SubImg part;
    part.setDataType(6);
    part.setBox({{10, 20, 30, 0, 0, 0}, {12, 21, 31, 0, 0, 0}});
    part.setData(voxels.data());
    kx::TSubImg<float> typed(part);
    // Positions count in image coordinates, not from the start of the buffer. This one is one step
    // from the first corner in x, y and z, which makes 1 + 3 + 3 * 2 = 10.
    EXPECT_EQ(typed.voxelPointer({11, 21, 31, 0, 0, 0}), &voxels[1 + 3 + 6]);
    // The cursor starts at index 3, one row down, and the step in x takes it to 4.
    typed.placeCursor({10, 21, 30, 0, 0, 0});
    typed.advanceCursorX();
    typed.writeAtCursor(5.f);
    EXPECT_EQ(voxels[4], 5.f);
    typed.fillSubImg(7.f);
    // Twelve times 7 is 84, so the fill also replaced the 5 written through the cursor.
    EXPECT_EQ(std::accumulate(voxels.begin(), voxels.end(), 0.f), 84.f);

    // A wrong type is reported once, a part without voxels when it is filled.
    int reports = 0;
    // The counter travels through the user pointer, because a lambda that captured it could not be
    // converted to a plain function pointer.
    const auto count = [](void* user, const char*, const kx::ErrorOutputInfos& infos) {
        *static_cast<int*>(user) += infos.messageType == KX_FATAL;
    };
    kx::KXErrorOutput.addErrorOutputCB(&reports, count);
    kx::TSubImg<short> wrong(part);
    EXPECT_EQ(reports, 1);
    EXPECT_EQ(wrong.getDataType(), 6);
    kx::SubImg empty;
    kx::TSubImg<short> nothing(empty);
    EXPECT_EQ(reports, 1);
    // A single failed fill gives two fatal reports, raising the count from 1 to 3, and throws an
    // int.
    EXPECT_THROW(nothing.fillSubImg(1), int);
    EXPECT_EQ(reports, 3);
    // Removed with the same pair it was added with. The counter is a local variable, so a callback
    // left registered would later write to a dead address.
    kx::KXErrorOutput.removeErrorOutputCB(&reports, count);

    using Carrier = KXTCarrierType<24, 14>;
    double sum = 2;
    sum += Carrier(1.5);
    EXPECT_EQ(sum, 3.5);
    EXPECT_TRUE(Carrier(2) > 1.9);
    EXPECT_FALSE(Carrier(2) < 2.0);
    // Conversion to an integer cuts toward zero; rounding down would give -4.
    EXPECT_EQ(static_cast<long long>(Carrier(-3.7)), -3);
    EXPECT_EQ(static_cast<double>(Carrier()), 0);
}

TEST(KXValues, lookupTables)
{
    kx::LUTData<unsigned char> bytes(1);
    // Refused with 19 because the range ends at 4, below its start at 5. The next call has a valid
    // range but fails on its last argument of -1.
    EXPECT_EQ(bytes.init(3, 5, 4, 0, 0, 0, 0), 19);
    EXPECT_EQ(bytes.init(3, 0, 255, 0, 0, 0, 0, -1.0), 19);
    // Colour channels come first and alpha is added to them, so 3 makes four bytes per entry. The
    // ranges 0 to 255 and 0 to 1 give two rows of 256 entries, which the loop below walks in steps
    // of 4 * 256.
    ASSERT_EQ(bytes.init(3, 0, 255, 0, 1, 0, 0, 255.0), 0);
    kx::LUTFRampPair ramp;
    ramp.setRelative(true);
    ramp.setRGBStart({1, 0, 0});
    ramp.setRGBEnd({0, 0, 1});
    // Alpha rises from 0.25 - 0.5 / 2 = 0 to 0.5 of the range. Entry 128 lies at 128 / 255, just
    // past the end, and is full; entry 64 lies at about 0.251, half way up, so it is near 128.
    ramp.setAlphaCenter(0.25);
    ramp.setAlphaWidth(0.5);
    // A rendered table keeps the id of the ramp it came from. As the id changes with the ramp's
    // settings, comparing the two tells whether the table is still current.
    const unsigned before = ramp.getId();
    ASSERT_TRUE(ramp.renderRescaled(bytes, -1000, 3000));
    EXPECT_EQ(bytes.getFunctionId(), before);
    const unsigned char* entry = bytes.getData();
    for (int row = 0; row < 2; ++row, entry += 4 * 256) {
        EXPECT_EQ(entry[0], 255);
        EXPECT_EQ(entry[2], 0);
        EXPECT_EQ(entry[3], 0);
        EXPECT_EQ(entry[4 * 255], 0);
        EXPECT_EQ(entry[4 * 255 + 2], 255);
        EXPECT_EQ(entry[4 * 128 + 3], 255);
        EXPECT_NEAR(entry[4 * 64 + 3], 128, 1);
    }
    ramp.setAlphaEnd(0.5);
    EXPECT_NE(ramp.getId(), before);
    EXPECT_NE(ramp.getId(), kx::LUTFRampPair().getId());

    // An absolute ramp stands still when the range moves.
    ramp.setRelative(false);
    // The ramp now runs from 95 to 105 in absolute values. With the range 0 to 200 entry 90 lies
    // below it and entry 110 above. With 50 to 250 entry 60 stands for 50 + 60 = 110 and is full.
    ramp.setAlphaCenter(100);
    ramp.setAlphaWidth(10);
    ramp.setAlphaEnd(1);
    kx::LUTData<float> floats(6);
    ASSERT_EQ(floats.init(1, 0, 200, 0, 0, 0, 0, 1.0), 0);
    ramp.renderRescaled(floats, 0, 200);
    EXPECT_EQ(floats.getData()[2 * 90 + 1], 0.f);
    EXPECT_EQ(floats.getData()[2 * 110 + 1], 1.f);
    ramp.renderRescaled(floats, 50, 250);
    EXPECT_EQ(floats.getData()[2 * 60 + 1], 1.f);
}

// Traces each voxel of a rearranged image back to its origin in two ways. Its value must be that
// of the source voxel named by getSourceBox(), and the output matrix must place it at the same
// world point as the input matrix places that source.
TEST(KXValues, threeViewsOfOneVolume)
{
    const ImageVector extent(4, 3, 2, 1, 1, 1);
    std::vector<short> volume(24), view(24);
    // Each voxel holds its own index, so a value identifies the place it came from.
    std::iota(volume.begin(), volume.end(), short(0));
    kx::Tmat4 toWorld;
    toWorld[0][0] = 2;
    toWorld[1][3] = 7;
    for (int direction : {3, 2, 1}) {
        OrthoCoordTrafo trafo;
        trafo.setViewDir(OrthoCoordMap::ViewDir(direction));
        trafo.setControlMode(OrthoCoordMap::VOXEL_AXES);
        trafo.setImageProperties(extent, toWorld);
        trafo.setBufferProperties(extent, extent, sizeof(short));
        // 0 swaps from the input to the view and 1 back again.
        const ImageVector viewExtent = trafo.swapDims(extent, 0);
        EXPECT_EQ(trafo.swapDims(viewExtent, 1), extent);
        EXPECT_EQ(direction == 3, trafo.getCoordMap() == ImageVector(1, 2, 3, 4, 5, 6));
        trafo.transformImage(volume.data(), view.data(), extent);
        ImageVector at;
        size_t i = 0;
        for (at.z = 0; at.z < viewExtent.z; ++at.z) {
            for (at.y = 0; at.y < viewExtent.y; ++at.y) {
                for (at.x = 0; at.x < viewExtent.x; ++at.x, ++i) {
                    const ImageVector source = trafo.getSourceBox({at, at}).first;
                    // The dot product with the strides is the index in the volume: source (1, 2,
                    // 1) gives 1 + 2 * 4 + 1 * 12 = 21.
                    ASSERT_EQ(view[i], volume[size_t(ImageVector::dot(source, extent.strides()))]);
                    const kx::Tvec3 world = trafo.getOutToWorldMatrix().transformPoint(kx::Tvec3(at.x, at.y, at.z));
                    ASSERT_EQ(world, toWorld.transformPoint(kx::Tvec3(source.x, source.y, source.z)));
                }
            }
        }
    }
}

TEST(KXValues, textsAndCurves)
{
    // Empty parts are kept, including the one behind a final separator, yet an empty text has no
    // parts at all.
    EXPECT_EQ(kx::Tools::separate("a\n\nb\n", "\n"), (std::vector<std::string>{"a", "", "b", ""}));
    EXPECT_TRUE(kx::Tools::separate("", "\n").empty());
    EXPECT_EQ(kx::Tools::replace("a b  c", " ", "__"), "a__b____c");
    EXPECT_FALSE(kx::Tools::appendToLog("/nowhere/at/all", "x"));
    const float values[] = {1, 10, 2, 20, 3, 30};
    kx::CurveData curve;
    // The stride of 2 picks x from 1, 2, 3 and y from 10, 20 in the interleaved array. The curve
    // has as many points as the shorter list.
    curve.setX(3, values, 2);
    curve.setY(2, values + 1, 2);
    EXPECT_EQ(curve.getNumPoints(), 2);
    EXPECT_EQ(curve.getX(1), 2.f);
    EXPECT_EQ(curve.getY(1), 20.f);
}
