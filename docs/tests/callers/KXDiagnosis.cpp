// What has changed in a module since its description was stored.

#include "expect.h"

#include <algorithm>
#include <kxBinaryTreeNode.h>
#include <kxCAPI.h>
#include <kxCompareTester.h>
#include <kxFieldContainerBuffer.h>

using kx::TestInfos;

std::vector<TestInfos::Entry> changesOf(kx::BaseOp& module)
{
    TestInfos infos;
    kx::BinaryTreeNode stored(kx::TreeNode::READ_MODE);
    stored.readFromFile("load.tree");
    kx::CompareTester(infos).compareBaseOp(module, stored, "", -1);
    return infos.getEntries();
}

int main(int, char** arguments)
{
    EXPECT(KXInit(1, 8, 23) && KXLoadLibrary("KXImageLoad") == 0);
    void* const handle = KXCreateModuleFromName("ImageLoad");
    EXPECT(handle);
    const auto load = [&](const char* scan) {
        const std::string folder = std::string(arguments[1]) + scan;
        KXFieldSetValue(KXModuleGetField(handle, "filename"), folder.c_str());
    };
    load("/HeadCT");
    auto& module = dynamic_cast<kx::BaseOp&>(*static_cast<kx::Base*>(handle));
    TestInfos infos;
    kx::BinaryTreeNode description(kx::TreeNode::WRITE_MODE);
    kx::CompareTester(infos).addBaseOp(module, description, "", -1);
    description.writeToFile("load.tree");
    const kx::FieldContainerBuffer fields(module.getFieldContainer());
    EXPECT(changesOf(module).empty());

    load("/AbdomenCT");
    const auto changes = changesOf(module);
    const auto has = [&](TestInfos::Messages kind, const std::string& name) {
        return std::any_of(changes.begin(), changes.end(), [&](const TestInfos::Entry& change) {
            return change.kind == kind && change.first == name;
        });
    };
    EXPECT(has(TestInfos::ImgExtChanged, "") && has(TestInfos::FieldValueChanged, "Field_filename"));
    EXPECT(!has(TestInfos::DataTypeChanged, ""));

    kx::FieldContainerBuffer senseless = fields;
    senseless.setArbitraryFieldSettings(6, true);
    EXPECT(senseless != fields && senseless.copyTo(module.getFieldContainer(), false, false));
    EXPECT(!changesOf(module).empty());
    EXPECT(fields.copyTo(module.getFieldContainer(), false, false));
    EXPECT(changesOf(module).empty());
    KXDeleteModule(handle);
}
