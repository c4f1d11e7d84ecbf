// What has changed in a module since its description was stored.

#include "expect.h"

#include <kxBinaryTreeNode.h>
#include <kxCAPI.h>
#include <kxCompareTester.h>
#include <kxFieldContainerBuffer.h>

/// The messages about a module.
std::vector<kx::TestInfos::Entry> compare(kx::BaseOp& module)
{
    kx::TestInfos differences;
    kx::BinaryTreeNode stored(kx::TreeNode::READ_MODE);
    stored.readFromFile("threshold.tree");
    kx::CompareTester(differences).compareBaseOp(module, stored, "", -1);
    return differences.getEntries();
}

int main()
{
    EXPECT(KXInit(1, 8, 23) && KXLoadLibrary("KXImageFilters") == 0);
    void* const handle = KXCreateModuleFromName("ImageThreshold");
    EXPECT(handle);
    auto& module = dynamic_cast<kx::BaseOp&>(*static_cast<kx::Base*>(handle));

    kx::TestInfos findings;
    kx::BinaryTreeNode description(kx::TreeNode::WRITE_MODE);
    kx::CompareTester(findings).addBaseOp(module, description, "", -1);
    description.writeToFile("threshold.tree");
    const kx::FieldContainerBuffer fields(module.getFieldContainer());
    EXPECT(compare(module).empty());

    KXFieldSetValue(KXModuleGetField(handle, "lower"), "150");
    const auto differences = compare(module);
    EXPECT(differences.size() == 1);
    EXPECT(differences[0].kind == kx::TestInfos::FieldValueChanged && differences[0].first == "Field_lower");

    EXPECT(fields.copyTo(module.getFieldContainer(), false, false));
    EXPECT(compare(module).empty());
    KXDeleteModule(handle);
}
