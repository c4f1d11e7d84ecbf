/*
 * Loads a module library, creates a scene node by name and sets a field of the module behind it,
 * holding a node reference for as long as the module is used.
 */
#include "kxCAPI.h"
#include "sceneBridge.h"

#include <gtest/gtest.h>

TEST(KXNodes, aNodeHandsOutItsKernelModule)
{
    ASSERT_EQ(KXLoadLibrary("KXTestNodes"), 0);
    InvInitInventor();
    void* const node = InvCreateNodeFromName("SoTestHybrid");
    ASSERT_TRUE(node);
    InvNodeRef(node);
    void* const module = InvSFKXBaseGetPtr(InvNodeGetField(node, "outputKXModule"));
    ASSERT_TRUE(module);
    EXPECT_EQ(KXFieldSetValue(KXModuleGetField(module, "int"), "5"), 0);
    EXPECT_STREQ(KXBaseGetType(module), "TestFields");
    InvNodeUnref(node);
}
