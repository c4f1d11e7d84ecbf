#include "kxCAPI.h"
#include "sceneBridge.h"
#include "SoSFKXImage.h"
#include "TestFolders.h"

#include <gtest/gtest.h>
#include <Inventor/actions/SoGetPrimitiveCountAction.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/sensors/SoSensorManager.h>
#include <Inventor/SoDB.h>

namespace {

int trianglesOf(SoNode* node)
{
    SoDB::getSensorManager()->processDelayQueue(true);
    SoGetPrimitiveCountAction action;
    action.apply(node);
    return action.getTriangleCount();
}

} // namespace

// A face without corners makes the OpenGL driver read from nowhere.
TEST(ImageSlice, HasAFaceOnlyWhileItHasAnImage)
{
    ASSERT_TRUE(KXInit(1, 8, 23));
    ASSERT_EQ(KXLoadLibrary("KXTestModules"), 0);
    InvInitInventor();
    InvLoadLibrary((std::string(buildFolder()) + "/lib/libSoImageSlices.so").c_str());
    auto* const slice = static_cast<SoNode*>(InvCreateNodeFromName("SoImageSlice"));
    ASSERT_TRUE(slice);
    slice->ref();
    EXPECT_EQ(trianglesOf(slice), 0);

    void* const source = KXCreateModuleFromName("TestFormula");
    auto* const image = static_cast<SoSFKXImage*>(slice->getField("image"));
    image->connectFromKX(KXModuleGetField(source, "output0"));
    image->touch();
    SoDB::getSensorManager()->processDelayQueue(true);
    EXPECT_EQ(trianglesOf(slice), 2);

    image->disconnectFromKX();
    image->touch();
    SoDB::getSensorManager()->processDelayQueue(true);
    EXPECT_EQ(trianglesOf(slice), 0);
    slice->unref();
    KXDeleteModule(source);
}
