#include "DiagnosisFixture.h"
#include "kxBinaryNodeIO.h"
#include "kxBinaryTreeNode.h"
#include "kxCompareTester.h"
#include "kxLists.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <limits>
#include <unistd.h>

using namespace kx;

namespace {

/// Has something of everything that a description holds.
class Sample : public BaseOp
{
public:
    explicit Sample(bool withLastField = true) : BaseOp(1, 1)
    {
        const char* const modes[] = {"Off", "On"};
        getFieldContainer().addDouble("offset")->setDoubleValue(0.1);
        getFieldContainer().addEnum("mode", modes, 2);
        object = getFieldContainer().addBase("object");
        object->setBaseValue(&_markers);
        if (withLastField) {
            getFieldContainer().addInt("odd name");
        }
    }

    int handleInput(int, int) const override { return ALLOW_INPUT; }

    void calcOutImageProps(int output) override
    {
        PagedImg& image = *getOutImg(output);
        image.setImgExt({100, 80, 10, 2, 1, 1});
        image.setMinVoxelValue(-std::numeric_limits<double>::infinity());
        image.setMaxVoxelValue(365.5906481113702); // another number after a detour through long double
        image.setVoxelSize(0.1, 0.7, 2.5);
        image.cDimInfos = {"red: light", "green"};
        image.tDimInfos = {DateTime(2001, 2, 3, 4, 5, 6)};
        image.uDimInfos = {"phase"};
        changeImage(image);
    }

    BaseField* object;
    std::function<void(PagedImg&)> changeImage = [](PagedImg&) {};

private:
    XMarkerList _markers;
};

class Compare : public DiagnosisFixture
{
protected:
    void TearDown() override { std::filesystem::remove(_file); }

    void save(BaseOp&& module) const
    {
        TestInfos infos;
        BinaryTreeNode root(TreeNode::WRITE_MODE);
        CompareTester(infos).addBaseOp(module, root, "", 7);
        root.writeToFile(_file.c_str());
    }

    /// Each message as its importance's initial, its kind and its argument: "W49 Field_offset".
    std::string differences(BaseOp& module)
    {
        _infos.reset();
        BinaryTreeNode root(TreeNode::READ_MODE);
        root.readFromFile(_file.c_str());
        CompareTester(_infos).compareBaseOp(module, root, "start:", 7);
        std::string text;
        for (const TestInfos::Entry& entry : _infos.getEntries()) {
            text += (text.empty() ? "" : ", ") + ("FIWHN"[entry.importance] + std::to_string(entry.kind));
            text += entry.first.empty() ? "" : ' ' + entry.first;
        }
        return text;
    }

    /// Gives a node of the file another value, or with null removes it. Each name of the path is that of a descendant.
    void edit(const std::string& path, const char* value) const
    {
        BinaryNode root;
        ASSERT_EQ(BinaryNodeIO::load(root, _file), 0);
        BinaryNode *parent = nullptr, *node = &root;
        for (const std::string& name : Tools::separate(path, "/")) {
            std::tie(parent, node) = findBelow(*node, name);
            ASSERT_TRUE(node) << path;
        }
        if (value) {
            node->setStringData(value);
        } else {
            parent->unlinkAndDeleteChild(uint32_t(parent->getChildIndex(node)));
        }
        ASSERT_EQ(BinaryNodeIO::save(root, _file, true), 0);
    }

    static std::pair<BinaryNode*, BinaryNode*> findBelow(BinaryNode& node, const std::string& name)
    {
        for (uint32_t i = 0; i < node.getNumChildren(); ++i) {
            BinaryNode* const child = node.getChild(i);
            if (name == static_cast<const char*>(child->getTag())) {
                return {&node, child};
            }
            if (const auto found = findBelow(*child, name); found.second) {
                return found;
            }
        }
        return {};
    }

    std::string _file = testing::TempDir() + "compare" + std::to_string(getpid()) + ".tree";
    TestInfos _infos;
};

} // namespace

TEST_F(Compare, ADescriptionFromAnotherProcessGivesNoMessage)
{
    // The child starts this program anew, with addresses of its own, and inherits the name of the file.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("COMPARE_FILE", _file.c_str(), 0);
    _file = getenv("COMPARE_FILE");
    EXPECT_EXIT((save(Sample()), _exit(0)), testing::ExitedWithCode(0), "");
    Sample module;
    EXPECT_EQ(differences(module), "");
}

TEST_F(Compare, ChangedFieldsGiveTheirMessage)
{
    save(Sample());
    Sample module, smaller(false);
    module.getFieldContainer().getField("offset")->setStringValue("0.2");
    EXPECT_EQ(differences(module), "W49 Field_offset");
    EXPECT_EQ(_infos.getEntries().at(0).place, "start:BaseOp007:FieldContainer:Field_offset:");
    EXPECT_EQ(differences(smaller), "I46");
    smaller.object->setBaseValue(nullptr);
    EXPECT_EQ(differences(smaller), "I46, W49 Field_object");

    save(Sample(false));
    EXPECT_EQ(differences(module), "N45, W49 Field_offset, F48");
}

TEST_F(Compare, ChangedImagesGiveTheirMessage)
{
    const std::pair<void (*)(PagedImg&), const char*> cases[] = {
        {[](PagedImg& image) { image.setMinVoxelValue(0); }, "W14"},
        {[](PagedImg& image) { image.setMaxVoxelValue(std::nextafter(image.getMaxVoxelValue(), 0)); }, "W15"},
        {[](PagedImg& image) { image.setDataType(7); }, "W16"},
        {[](PagedImg& image) { image.setPageExt({100, 128, 1, 1, 1, 1}); }, "N34"},
        {[](PagedImg& image) { image.setVoxelSize(0.1, 0.7, 3); }, "W20, W23"},
        {[](PagedImg& image) {
             Tmat4 moved = image.getToWorldMatrix();
             moved[2][3] = 5;
             image.setToWorldMatrix(moved);
         },
         "W23"},
        {[](PagedImg& image) { image.cDimInfos.pop_back(); }, "W25"},
        {[](PagedImg& image) { image.cDimInfos[1] = "blue"; }, "W26 CDimInfo001_blue"},
        {[](PagedImg& image) { image.tDimInfos.clear(); }, "W28"},
        {[](PagedImg& image) { image.tDimInfos = {DateTime(2001, 2, 3, 4, 5, 7)}; },
         "W29 DateTime000_2001-02-03 04:05:07"},
        {[](PagedImg& image) { image.uDimInfos.push_back("more"); }, "W31, W32 UDimInfo001_more"},
        {[](PagedImg& image) { image.setImgExt({100, 80, 11, 2, 1, 1}); }, "N35, W18"},
        {[](PagedImg& image) { image.setImgExt({101, 80, 10, 2, 1, 1}); }, "W18"},
    };
    save(Sample());
    for (const auto& [change, expected] : cases) {
        Sample module;
        module.changeImage = change;
        EXPECT_EQ(differences(module), expected);
    }
    EXPECT_EQ(_infos.getEntries().at(0).place, "start:BaseOp007:PagedImg_000:MedicalImageProperties:ImageProperties:");
}

TEST_F(Compare, OtherOrMissingEntriesGiveTheirMessage)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"BaseOp007", nullptr, "F1"},
        {"WhoAmI", "Another", "I2"},
        {"NumInputs", "no number", "I3"},
        {"NumOutputs", "2", "I4"},
        {"ThreadSupport", nullptr, "N5"},
        {"InplaceIndices", nullptr, "F6"},
        {"Inplace000", nullptr, "N7 Inplace000"},
        {"OpenInputHandling", nullptr, "F8"},
        {"HandleOpen000", "0", "W9"},
        {"UndefinedInputHandling", nullptr, "F10"},
        {"HandleUndefinedClosed000", "0", "W11"},
        {"ImgProps", nullptr, "F12"},
        {"Outputs", nullptr, "F13"},
        {"MaxGreyVal", "nan", "W15"},
        {"SubImg/DataType", "3", "W16"},
        {"MedicalImgProps", nullptr, "F19"},
        {"HasDicomTagList", "1", "W21"},
        {"HasValidMatrix", "0", "W22"},
        {"CDimInfos", nullptr, "F24"},
        {"NumCDimEntries", nullptr, "W25"},
        {"TDimInfos", nullptr, "F27"},
        {"UDimInfos", nullptr, "F30"},
        {"PagedImg_000", nullptr, "F33"},
        {"PageMemorySize", "1", ""},
        {"MemoryImg", nullptr, "F36"},
        {"MemoryImgSize", "4294967296", "W37"},
        {"ManualControl", "1", "W38"},
        {"MemoryImg/IsValid", "1", "W39"},
        {"SubImg", nullptr, "F40"},
        {"Box", "0 0 0 0 0 0 1 1 1 1 1 1", "W41"},
        {"Stride", nullptr, "W42"},
        {"SubImg/IsValid", "1", "W43"},
        {"FieldContainer", nullptr, "F44"},
        {"NumFields", nullptr, "N45"},
        {"Field_odd_____/Name", "odd game", "I47 Field_odd_____"},
        {"Fields", nullptr, "F48"},
        {"Field_object/Value", "12345", ""},
        {"Field_object/Value", nullptr, "W49 Field_object"},
        {"Field_mode/IsValid", "0", "W50 Field_mode"},
        {"Field_mode/IsActiveAttachments", "0", "I51 Field_mode"},
        {"Field_mode/IsEnabledNotifications", "0", "I52 Field_mode"},
        {"Field_mode/IsEnumType", "0", "I53 Field_mode"},
        {"EnumValues", "'Off', 'On'", ""},
        {"EnumValues", "'On', 'Off'", "I54 Field_mode"},
        {"ClassTypeIDParentName", "", "N55"},
        {"ClassTypeIDName", "", "N56"},
        {"TypeIDParentName", "", "N57"},
        {"Field_mode/TypeIDName", "IntField", "I58"},
    };
    Sample module;
    for (const auto& [path, value, expected] : cases) {
        save(Sample());
        edit(path, value);
        EXPECT_EQ(differences(module), expected) << path;
    }
}

TEST_F(Compare, ADamagedFileIsRefusedOrCompared)
{
    save(Sample());
    std::ifstream file(_file);
    const std::string sound(std::istreambuf_iterator<char>(file), {});
    Sample module;
    int numRefused = 0, numFatal = 0;
    for (size_t at = 0; at < sound.size(); at += 53) {
        std::ofstream(_file) << sound.substr(0, at);
        EXPECT_THROW(differences(module), TreeNodeException) << at;

        std::string damaged = sound;
        damaged[at] = char(damaged[at] ^ (1 << at % 8));
        std::ofstream(_file) << damaged;
        try {
            numFatal += differences(module).compare(0, 1, "F") == 0;
        } catch (const TreeNodeException&) {
            ++numRefused;
        }
    }
    EXPECT_GT(numRefused, 0);
    EXPECT_GT(numFatal, 0);
}

TEST_F(Compare, AFieldWithoutATypeIsAFatalError)
{
    struct Typeless : IntField
    {
        using IntField::IntField;
        const RuntimeType* getTypeId() const override { return nullptr; }
    };
    const Module console("Console", {{"maxConsoleSize", "-1"}});
    Sample module(false);
    module.getFieldContainer().addField(new Typeless("odd name"), true);
    save(Sample());
    EXPECT_EQ(differences(module), "F48");
    EXPECT_TRUE(console.has("consoleString", "Fatal Error:"));
    EXPECT_THROW(save(std::move(module)), int);
}

TEST_F(Compare, AModuleIsFoundByItsField)
{
    Sample module;
    const IntField loose("loose");
    BinaryTreeNode root(TreeNode::WRITE_MODE);
    CompareTester tester(_infos);
    EXPECT_FALSE(tester.addModuleWithField(nullptr, root, 1));
    EXPECT_FALSE(tester.addModuleWithField(&loose, root, 1));
    EXPECT_FALSE(root.hasChild("BaseOp001"));
    EXPECT_TRUE(tester.addModuleWithField(module.object, root, 1234));
    tester.compareBaseOp(module, root, "", 1234);
    EXPECT_EQ(_infos.getResult(), "");
    EXPECT_TRUE(root.hasChild("BaseOp1234"));
}
