/*
 * Tests the binary nodes, their file format and the tree interface with GoogleTest. The helpers
 * build a fixed tree, a numbered series of values and raw file bytes, and the tests compare these
 * with what saving, loading and printing give back. Files go to the paths of scratchFile, and
 * trees.py, run with python3, serves as a second implementation of the format. The locale and the
 * registration of Patient are set up once, before the tests run.
 */
#include "kxBinaryNodeIO.h"
#include "kxBinaryTreeNode.h"
#include "kxStringConversion.h"
#include "kxUtilsAPI.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <climits>
#include <clocale>
#include <csignal>
#include <sstream>

#include <sys/resource.h>

using namespace kx;
namespace fs = std::filesystem;

/// Keeps one half of its state as text and the other in the tree.
class Patient : public Base
{
    KX_CLASS(Patient, Base)
public:
    // A new string for each call, which clearPersistentState releases. BinaryTreeNode::addChild
    // pairs the two calls.
    char* getPersistentState() const override { return StringConversion::newString(name.c_str()); }
    void clearPersistentState(char* state) const override { StringConversion::deleteString(state); }
    void setPersistentState(const char* state) override { name = state; }
    void addStateToTree(TreeNode* parent) const override { parent->addChild(weight, "weight"); }
    void readStateFromTree(TreeNode* parent) override { parent->readChild(weight, "weight"); }

    std::string name;
    double weight = 0;
};
KX_CLASS_SOURCE(Patient)

namespace {

// Under the environment's locale a decimal comma could slip into the numbers, which the tests
// expect with a point. Patient must be registered before it can be created by its name.
const bool isSetUp = (std::setlocale(LC_ALL, ""), Patient::initClass(), true);

std::string taken(char* text)
{
    const std::string copy = text;
    StringConversion::deleteString(text);
    return copy;
}

/// The code and the reason of what is thrown.
template <class Action> std::string failureOf(Action action)
{
    // Other exceptions pass through and fail the test. Without a reason the result ends in the
    // blank, as in "30 ".
    try {
        action();
    } catch (const BinaryTreeNodeException& exception) {
        return std::to_string(exception.code) + ' ' + (exception.reason ? exception.reason : "");
    }
    return "none";
}

template <class Visitor> void forEachValue(Visitor visit)
{
    Tmat3 small;
    small[0][2] = 0.1;
    Tmat4 large;
    large[2][3] = -1e-300;
    int count = 0;
    // Visits the values in order with the tags "0", "1" and so on, so a later call meets each
    // value under the tag it was written with.
    const auto visitAll = [&](const auto&... values) { (visit(values, std::to_string(count++).c_str()), ...); };
    // The integers include limits of their types, and a third comes back equal only if its text
    // has enough digits.
    visitAll(
        true, 'x', static_cast<unsigned char>(200), short(-3), static_cast<unsigned short>(65535), INT_MIN, UINT_MAX,
        LONG_MIN, ULONG_MAX, LLONG_MIN, ULLONG_MAX, 0.1f, 1.0 / 3, 1.0L / 3, Tvec2(0.5, 2), Tvec3(1, 2.5, 3),
        Tvec4(1, 2, 3, 4.5), Tvec6(1, 2, 3, 4, 5, 6.5), ImageVector(1, 2, 3, 4, 5, 1LL << 40), small, large,
        SubImgBox(ImageVector(-1), ImageVector(7)), SubImgBoxf{Tvec6(0.5, 0, 0, 0, 0, 0), Tvec6(1, 2, 3, 4, 5, 6)});
}

// Four nodes on three levels: the root has two children, and the first of these has one. The
// values 4000000000 and 2 to the power of 63 exceed the signed types of their size, so a mistaken
// sign would show.
BinaryNode treeOfAllFormats()
{
    BinaryNode root("\1\2\3", 3, BinaryNode::Other, "root", 5, BinaryNode::String, -2);
    BinaryNode* child = root.appendChild(new BinaryNode);
    child->setInt32Data(-7);
    child->setUInt32Tag(4000000000u);
    child = child->appendChild(new BinaryNode);
    child->setDoubleData(0.5);
    child->setInt64Tag(-(1LL << 40));
    child = root.appendChild(new BinaryNode);
    child->setUInt64Data(1ULL << 63);
    child->setStringTag("last");
    return root;
}

std::string textOf(const BinaryNode& node, bool hideHeader, bool readable, KXint64 depth, bool markup = false)
{
    // The dots show the level, so ".." starts a grandchild's line. A depth of -1 prints the whole
    // tree, 0 just the node.
    std::ostringstream text;
    node.toStream(text, !markup, 0, 1, hideHeader, markup, ".", readable, depth);
    return text.str();
}

std::string words(std::initializer_list<KXuint64> values)
{
    return std::string(reinterpret_cast<const char*>(values.begin()), values.size() * 8);
}

// The explicit length keeps the NUL behind the 31 characters. With the word 1 the start has 40
// bytes.
const std::string fileStart = std::string("BinaryTreeNodeFile 000.000.0000", 32) + words({1});

// A chain of nodes without data or tag, each with one child except the last. nest(1) has 40 + 48 +
// 8 = 96 bytes and equals the saved file of an empty BinaryNode.
std::string nest(int levels)
{
    std::string bytes = fileStart;
    for (int level = 1; level <= levels; ++level) {
        bytes += words({0, 0, 0, 0, 0, level < levels});
    }
    return bytes + words({4711});
}

/// Also checks that a failure leaves nothing.
int loadBytes(const std::string& bytes)
{
    // The stream is a temporary, so the file is flushed and closed before it is loaded.
    std::ofstream(scratchFile("bytes"), std::ios::binary) << bytes;
    // Starts filled, so that a failure which left the node untouched would be noticed.
    BinaryNode root = treeOfAllFormats();
    const int code = BinaryNodeIO::load(root, scratchFile("bytes"));
    EXPECT_TRUE(code == KX_OK || root.treesEqual(BinaryNode(), 1));
    return code;
}

} // namespace

TEST(BinaryNode, showsItselfAsText)
{
    const BinaryNode root = treeOfAllFormats();
    EXPECT_EQ(
        textOf(root, true, true, -1),
        " root 010203\n. 4000000000 -7\n.. -1099511627776 0.500000\n. last 9223372036854775808");
    // The header follows the order of a record in the file: version -2 as unsigned, data size 3,
    // tag size 5, the two formats and 2 children. Then come "root" with its NUL and the data.
    EXPECT_EQ(textOf(root, false, false, 0), "18446744073709551614 3 5 0 1 2 726F6F7400 010203");
    EXPECT_EQ(
        textOf(*root.getChild(0), false, true, 0),
        "Version=0 DataSize=4 TagSize=4 DataFormat=Int32Data TagFormat=UInt32Tag NumChildren=1 4000000000 -7");
    EXPECT_EQ(textOf(BinaryNode(), true, true, 0, true), " <font color=gray></font> <font color=gray></font>");
    EXPECT_EQ(BinaryNode::getAsString("abc", 2, BinaryNode::String, true), "ab");
    // Three bytes cannot be an Int32, so they are shown in hexadecimal.
    EXPECT_EQ(BinaryNode::getAsString("abc", 3, BinaryNode::Int32, true), "616263");
}

TEST(BinaryNode, keepsChildrenInOrderAndCopiesFromItself)
{
    BinaryNode root = treeOfAllFormats();
    EXPECT_EQ(root.getNumNodes(), 4u);
    EXPECT_EQ(root.getNumLevels(), 3u);
    // The children are now "last", 4000000000, "last".
    EXPECT_EQ(root.getChildIndex(root.insertChildCopy(0, *root.getChild(1))), 0);
    // An index past the end appends, so 99 becomes 3. The root is copied into itself, and the copy
    // has the three children from before the insertion.
    EXPECT_EQ(root.getChildIndex(root.insertChildCopy(99, root)), 3);
    // The search starts at index 1 and so passes over the "last" at 0. With a final true the
    // format counts as well, and Other does not match the String tag.
    EXPECT_EQ(root.findFirstChildWith("last", 5, BinaryNode::Other, true, 1, false), 2);
    EXPECT_EQ(root.findFirstChildWith("last", 5, BinaryNode::Other, true, 0, true), -1);
    // The operator compares the node without its children, of which there are now four against
    // two.
    EXPECT_TRUE(root == treeOfAllFormats());
    EXPECT_FALSE(root.treesEqual(treeOfAllFormats(), 1));

    // The source lies inside the tree that the assignment replaces. Without its first child the
    // result equals the original tree again, and index 2 no longer exists.
    root = *root.getChild(3);
    EXPECT_TRUE(root.unlinkAndDeleteChild(0));
    EXPECT_FALSE(root.unlinkAndDeleteChild(2));
    EXPECT_TRUE(root.treesEqual(treeOfAllFormats(), 9));
    // The change is two levels below the root, which depth 1 does not reach and depth 2 does.
    root.getChild(0)->getChild(0)->setDoubleData(1);
    EXPECT_TRUE(root.treesEqual(treeOfAllFormats(), 1));
    EXPECT_FALSE(root.treesEqual(treeOfAllFormats(), 2));
    // The new tag points into the old one, so its text must be copied before the old tag is
    // released.
    EXPECT_STREQ(root.setStringTag(static_cast<const char*>(root.getTag()) + 1), "oot");
}

TEST(BinaryNodeIO, pythonReadsTheFileAndWritesItBigEndian)
{
    BinaryNode root = treeOfAllFormats();
    for (const size_t size : {100000, 200000, 700000, 5}) { // around and beyond the buffers
        root.appendChild(new BinaryNode)->setStringData(std::string(size, char('a' + size % 7)).c_str());
    }
    const std::string little = scratchFile("little"), big = scratchFile("big");
    ASSERT_EQ(BinaryNodeIO::save(root, little, false), KX_OK);
    const std::string script = std::string(sourceFolder()) + "/kernel/binarytree/tests/trees.py";
    ASSERT_EQ(std::system(("python3 '" + script + "' " + little + ' ' + big).c_str()), 0);
    // If the files were equal, the loop below would test one byte order twice.
    EXPECT_NE(contentOf(little), contentOf(big));
    for (const std::string& file : {little, big}) {
        BinaryNode loaded = treeOfAllFormats();
        EXPECT_EQ(BinaryNodeIO::load(loaded, file), KX_OK);
        EXPECT_TRUE(loaded.treesEqual(root, 9)) << file;
    }
}

TEST(BinaryNodeIO, damagedFilesGiveACodeAndAnEmptyNode)
{
    ASSERT_EQ(BinaryNodeIO::save(treeOfAllFormats(), scratchFile("whole"), true), KX_OK);
    const std::string whole = contentOf(scratchFile("whole"));
    // Tries each shorter length. Up to 39 bytes the start is incomplete and the code must be 53,
    // from 40 on it may also be 24.
    for (size_t size = 0; size < whole.size(); ++size) {
        const int code = loadBytes(whole.substr(0, size));
        EXPECT_TRUE(code == 53 || (size >= 40 && code == 24)) << size;
    }
    // Bytes behind the end word are ignored. The data size 2^64 - 4 plus the tag size 12 wraps to
    // 8, so a test of the sum alone would pass, and 2^32 cut to 32 bits would be a valid 0. The
    // chains lie at MaxLevels, one above it and far beyond it.
    const std::pair<std::string, int> cases[] = {
        {whole + "more", 0},
        {'b' + whole.substr(1), 53},
        {fileStart + words({0, 0, 0, 0, 0, 0}), 24},
        {fileStart + words({0, 0, 0, 0, 0, 0, 4712}), 53},
        {fileStart + words({0, ~0ULL - 3, 12, 0, 0, 0, 0, 4711}), 53},
        {fileStart + words({0, 1ULL << 32, 0, 0, 0, 0, 4711}), 53},
        {fileStart + words({0, UINT32_MAX, UINT32_MAX, 0, 0, 0, 4711}), 53},
        {fileStart + words({0, 0, 0, 0, 0, 1ULL << 60, 4711}), 24},
        {nest(2000), 0},
        {nest(2001), 53},
        {nest(500000), 53}};
    for (const auto& row : cases) {
        EXPECT_EQ(loadBytes(row.first), row.second) << "row " << &row - cases;
    }
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // This is the peak of the whole process. It would be exceeded if the sizes of almost 4 GiB
    // claimed above were allocated and filled before the file's length is checked.
    EXPECT_LT(usage.ru_maxrss, 1000000) << "kilobytes";
}

TEST(BinaryNodeIO, aSaveThatFailsLeavesTheEarlierFile)
{
    const fs::path folder = scratchFile("folder"), file = folder / "tree";
    fs::create_directory(folder);
    ASSERT_EQ(BinaryNodeIO::save(BinaryNode(), file, true), KX_OK);
    EXPECT_EQ(BinaryNodeIO::save(treeOfAllFormats(), file, false), 62);
    EXPECT_EQ(BinaryNodeIO::save(BinaryNode(), folder, true), 65);
    EXPECT_EQ(BinaryNodeIO::save(BinaryNode(), folder / "no/tree", true), 65);

    BinaryNode deep;
    BinaryNode* last = &deep;
    for (int i = 0; i < 500000; ++i) {
        last = last->appendChild(new BinaryNode);
    }
    // The chain of 500001 nodes is far deeper than MaxLevels.
    EXPECT_EQ(BinaryNodeIO::save(deep, file, true), 53);

    rlimit former;
    getrlimit(RLIMIT_FSIZE, &former);
    const rlimit fullDisk{200, former.rlim_max};
    // Ignoring the signal makes a write beyond the limit fail with an error instead of ending the
    // process. The tree needs more than 200 bytes, as its start and four record headers alone take
    // 40 + 4 * 48 = 232.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &fullDisk);
    const int code = BinaryNodeIO::save(treeOfAllFormats(), file, true);
    // Restored before the checks, so that the limit affects nothing but this save.
    setrlimit(RLIMIT_FSIZE, &former);
    EXPECT_NE(code, KX_OK);

    // The file still holds the empty node from the first save, and no temporary file is left
    // beside it.
    EXPECT_EQ(contentOf(file), nest(1));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);

    fs::permissions(file, fs::perms(0640));
    fs::create_symlink(file, folder / "link");
    // Saving through a link must replace the file it points to and keep that file's permissions.
    // Renaming over the link itself would leave the old content in place.
    EXPECT_EQ(BinaryNodeIO::save(treeOfAllFormats(), folder / "link", true), KX_OK);
    EXPECT_NE(contentOf(file), nest(1));
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0640));
}

TEST(BinaryTreeNode, everythingComesBackFromAFile)
{
    const std::string file = scratchFile("tree");
    // A NUL inside and none at the end, so the length must come from the stored size.
    const unsigned char bytes[] = {'a', 0, 255};
    Patient patient;
    patient.name = "Jürgen";
    patient.weight = 80.5;
    {
        BinaryTreeNode root(TreeNode::WRITE_MODE);
        forEachValue([&](const auto& value, const char* tag) { root.addChild(value, tag); });
        TreeNode* const inner = root.addChild("outer")->addChild("inner");
        inner->setVersion("any", -2);
        inner->addChild("first", "text");
        inner->addChild("second", "text");
        inner->addChild(bytes, 3, "bytes");
        inner->addChild(bytes, 1, "unterminated");
        inner->addChild(&patient, "Patient", false);
        root.writeToFile(file.c_str());
    }

    BinaryTreeNode root(TreeNode::READ_MODE);
    // Content from before the load, which must be gone afterwards together with its handles.
    root.addChild("outer")->addChild("gone");
    root.readFromFile(file.c_str());
    root.addChild(5, "later");
    forEachValue([&](const auto& value, const char* tag) {
        std::decay_t<decltype(value)> read{};
        root.readChild(read, tag);
        EXPECT_TRUE(read == value) << "value " << tag;
    });
    // Deleting a handle leaves the binary node alone, so the next read makes a new handle for it.
    delete root.readContainerChild("outer");
    EXPECT_FALSE(root.readContainerChild("outer")->hasChild("gone"));
    TreeNode* const inner = root.readContainerChild("outer")->readContainerChild("inner");
    // The class name plays no part: the version was set under "any".
    EXPECT_EQ(inner->getVersion("other"), -2);
    char* text = nullptr;
    inner->readChild(text, "text");
    EXPECT_EQ(taken(text), "first");
    inner->readChild(text, "unterminated");
    EXPECT_EQ(taken(text), "a");
    void* block = nullptr;
    unsigned long size = 0;
    inner->readChild(block, size, "bytes");
    EXPECT_EQ(std::string(static_cast<char*>(block), size), std::string(bytes, bytes + 3));
    inner->deleteString(static_cast<char*>(block));

    Patient restored;
    inner->readChild(restored, "Patient");
    const std::unique_ptr<Base> made(inner->readBaseChild("Patient"));
    for (const Patient* copy : {&restored, &dynamic_cast<Patient&>(*made)}) {
        EXPECT_EQ(copy->name, patient.name);
        EXPECT_EQ(copy->weight, patient.weight);
    }
}

TEST(BinaryTreeNode, isWrittenAsText)
{
    BinaryTreeNode root(TreeNode::WRITE_MODE);
    root.addChild("a")->addChild(0.5, "b");
    char* text = nullptr;
    root.writeToString(text);
    // Tags and values are shown with their NUL: "a" is 6100 and the text 0.5 is 302E3500.
    EXPECT_EQ(taken(text), "  \n     6100 \n         6200 302E3500");
    root.writeToReadableString(text);
    EXPECT_EQ(taken(text), "  \n     a \n         b 0.5");
}

TEST(BinaryTreeNode, failuresHaveTheirCodes)
{
    BinaryTreeNode root(TreeNode::WRITE_MODE);
    // The tag is also the name of a registered class that does not derive from Base, so
    // readBaseChild finds the child and then fails with code 4.
    root.addChild("twelve", "BinaryNode");
    long number = 0;
    Tvec3 vector;
    EXPECT_EQ(failureOf([&] { root.readChild(number, "other"); }), "2 Child not found with that tag name");
    EXPECT_EQ(failureOf([&] { root.readChild(number, "BinaryNode"); }), "12 twelve");
    EXPECT_EQ(failureOf([&] { root.readChild(vector, "BinaryNode"); }), "18 twelve");
    EXPECT_EQ(failureOf([&] { root.readBaseChild("BinaryNode"); }), "4 Instance could not be created.");
    EXPECT_EQ(failureOf([&] { root.writeToFile(scratchFile("no/tree").c_str()); }), "30 ");
    EXPECT_EQ(failureOf([&] { root.readFromFile(scratchFile("no/tree").c_str()); }), "0 ");
    // The failed readFromFile has emptied the tree.
    EXPECT_FALSE(root.hasChild("BinaryNode"));

    // The registry uses the default constructor, so this node has no binary node and the reason is
    // the signature of the method called.
    const std::unique_ptr<TreeNode> bare(static_cast<TreeNode*>(Runtime::fromName("BinaryTreeNode")->createInstance()));
    EXPECT_EQ(failureOf([&] { bare->readChild(number, "a"); }), "33 readChild(Long& val, const char* tagName)");
    EXPECT_EQ(
        taken(BinaryTreeNodeException(37, "x").getMessage()),
        "BinaryTreeNodeException occurred (code 37): Error reading size of raw data. - x");
}
