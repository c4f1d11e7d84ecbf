#include "sceneBridge.h"
#include "SceneText.h"
#include "SoGlobalTraceBuffer.h"
#include "SoKXTransform.h"
#include "SoMouseWheelEvent.h"
#include "SoSFKXBase.h"
#include "SoSFKXConnector.h"
#include "SoViewerElement.h"
#include "SoViewerProxy.h"
#include "YTStatus.h"

#include "kxBaseOp.h"
#include "kxCAPI.h"
#include "kxFields.h"

#include <gtest/gtest.h>

#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/SoDB.h>

#include <algorithm>
#include <string_view>

namespace {

// The kernel's numbers for voxel types.
constexpr int _uint16 = 3;
constexpr int _float32 = 6;

} // namespace

/// An image of 4 x 3 x 2 voxels that hold "first", "first" + 1 and so on, moved in the world by 10, 20, 30.
class TestRamp : public kx::BaseOp
{
    KX_CLASS(TestRamp, BaseOp)
public:
    TestRamp() : BaseOp(0, 1)
    {
        handleNotificationOff();
        _first = getFieldContainer().addInt("first");
        handleNotificationOn();
    }

    void handleNotification(kx::Field*) override { getOutputField(0)->touch(); }

protected:
    void calcOutImageProps(int output) override
    {
        kx::PagedImg* image = getOutImg(output);
        image->setImgExt(kx::ImageVector(4, 3, 2, 1, 1, 1));
        image->setPageExt(kx::ImageVector(4, 3, 1, 1, 1, 1));
        image->setDataType(_uint16);
        image->setMinVoxelValue(double(_first->getIntValue()));
        image->setMaxVoxelValue(double(_first->getIntValue() + 23));
        const float toWorld[16] = {2, 0, 0, 10, 0, 2, 0, 20, 0, 0, 4, 30, 0, 0, 0, 1};
        image->setToWorldMatrix(toWorld);
    }

    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg*) override
    {
        auto* voxels = static_cast<uint16_t*>(out->getData());
        const int count = 12;
        for (int i = 0; i < count; ++i) {
            voxels[i] = uint16_t(_first->getIntValue() + out->getBox().first.z * count + i);
        }
    }

private:
    kx::IntField* _first;
};

KX_CLASS_SOURCE(TestRamp)

namespace {

/// How often image fields have asked the kernel something.
int numKernelQueries()
{
    const auto& list = SoGlobalTraceBuffer.getTraceList();
    return int(std::count_if(std::begin(list), std::end(list), [](const char* text) {
        return text && std::string_view(text) == ".\\SoSFKXImage.cpp:TestResult";
    }));
}

class SceneTypes : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        InvInitInventor();
        KXInit(1, 8, 23);
        TestRamp::initClass();
    }

    SceneTypes()
    {
        _module = KXCreateModuleFromName("TestRamp");
        _output = KXModuleGetField(_module, "output0");
        _transform = new SoKXTransform;
        _transform->ref();
    }

    ~SceneTypes() override
    {
        _transform->unref();
        KXDeleteModule(_module);
    }

    SbMatrix currentMatrix()
    {
        InvSensorManagerProcessDelayQueue(0);
        return _transform->matrix.getValue();
    }

    void* _module;
    void* _output;
    SoKXTransform* _transform;
};

} // namespace

TEST_F(SceneTypes, ImageFieldWithoutImageHasDefaults)
{
    SoSFKXImage image;
    int x = 9, y = 9, z = 9, c = 9, t = 9, u = 9;
    image.getSize(x, y, z, c, t, u);
    EXPECT_EQ(x + y + z + c + t + u, 0);
    image.getType(x);
    EXPECT_EQ(x, 1);
    float vx, vy, vz;
    image.getVoxelSize(vx, vy, vz);
    EXPECT_EQ(vx * vy * vz, 1);
    SbMatrix matrix;
    image.getVoxelToWorldMatrix(matrix);
    EXPECT_EQ(matrix, SbMatrix::identity());
    EXPECT_FALSE(image.isValid());
    EXPECT_EQ(image.getSerialNumber(), 1u);
    uint16_t voxel;
    EXPECT_FALSE(image.getTile3D(&voxel, _uint16, 0, 0, 0, 1, 1, 1));
    EXPECT_EQ(image.getDicomTagList(), nullptr);
}

TEST_F(SceneTypes, ImageFieldFollowsAnOutputAndReadsItOncePerChange)
{
    SoSFKXImage image;
    InvKXImageFieldConnectFromKX(&image, _output);
    EXPECT_TRUE(image.isValid());
    YTImageSize size;
    image.getSize(size);
    EXPECT_EQ(
        std::vector<int64_t>({size.x, size.y, size.z, size.c, size.t, size.u}),
        std::vector<int64_t>({4, 3, 2, 1, 1, 1}));
    EXPECT_EQ(image.getMaxValue(), 23);

    int queries = numKernelQueries();
    EXPECT_GT(queries, 0);
    for (int frame = 0; frame < 3; ++frame) {
        image.getSize(size);
        EXPECT_EQ(image.getMinValue(), 0);
    }
    EXPECT_EQ(numKernelQueries(), queries);

    const uint32_t serialNumber = image.getSerialNumber();
    KXFieldSetIntValue(KXModuleGetField(_module, "first"), 100);
    EXPECT_GT(image.getSerialNumber(), serialNumber);
    EXPECT_EQ(image.getMinValue(), 100);
    EXPECT_GT(numKernelQueries(), queries);

    // Nothing of this image is left for whoever looks next.
    InvKXImageFieldDisconnectFromKX(&image);
    EXPECT_EQ(image.getMaxValue(), 0);
    EXPECT_FALSE(image.isValid());
}

TEST_F(SceneTypes, ImageFieldReadsTiles)
{
    SoSFKXImage image;
    image.connectFromKX(_output);
    uint16_t voxels[4];
    ASSERT_TRUE(image.getTile3D(voxels, _uint16, 1, 1, 1, 2, 2, 1));
    EXPECT_EQ(std::vector<int>(voxels, voxels + 4), std::vector<int>({17, 18, 21, 22}));

    YTImageSize position;
    position.x = 1;
    YTImageSize extent(1);
    extent.x = 3;
    float scaled[3];
    ASSERT_TRUE(image.getScaledTile6D(scaled, _float32, position, extent, 0, 4, 0, 1));
    EXPECT_EQ(std::vector<float>(scaled, scaled + 3), std::vector<float>({0.25f, 0.5f, 0.75f}));
    EXPECT_FALSE(image.getTile3D(voxels, _uint16, 3, 0, 0, 2, 1, 1)) << "the box leaves the image";
}

TEST_F(SceneTypes, ImageCoordinatesAreTheSceneGraphs)
{
    SoSFKXImage image;
    image.connectFromKX(_output);
    SbMatrix matrix;
    image.getVoxelToWorldMatrix(matrix);
    EXPECT_EQ(SbVec3f(matrix[3]), SbVec3f(10, 20, 30));
    float raw[16];
    image.getVoxelToWorldMatrix(raw);
    EXPECT_EQ(raw[3], 10);

    float x, y, z;
    image.mapVoxelToWorld(1, 1, 1, x, y, z);
    EXPECT_EQ(SbVec3f(x, y, z), SbVec3f(12, 22, 34));
    image.mapWorldToVoxel(12, 22, 34, x, y, z);
    EXPECT_EQ(SbVec3f(x, y, z), SbVec3f(1, 1, 1));

    EXPECT_TRUE(image.isVoxelInsideImage(3.5f, 0, 0));
    EXPECT_FALSE(image.isVoxelInsideImage(4, 0, 0));
    EXPECT_FALSE(image.isVoxelInsideImage(0, -0.5f, 0));
}

TEST_F(SceneTypes, ImageFieldOutlivesTheModule)
{
    SoSFKXImage image;
    void* module = KXCreateModuleFromName("TestRamp");
    image.connectFromKX(KXModuleGetField(module, "output0"));
    image.disconnectFromKX();
    KXDeleteModule(module);
    image.connectFromKX(_output);
    image.touch();
    EXPECT_EQ(image.getMaxValue(), 23);
}

TEST_F(SceneTypes, TransformFollowsTheImage)
{
    EXPECT_EQ(currentMatrix(), SbMatrix::identity());
    _transform->shift = TRUE;
    EXPECT_EQ(SbVec3f(currentMatrix()[3]), SbVec3f(0.5f, 0.5f, 0.5f));

    _transform->image.connectFromKX(_output);
    _transform->image.touch();
    SbVec3f point;
    currentMatrix().multVecMatrix(SbVec3f(0, 0, 0), point);
    EXPECT_EQ(point, SbVec3f(11, 21, 32)) << "the centre of the first voxel";

    _transform->inverse = TRUE;
    currentMatrix().multVecMatrix(SbVec3f(11, 21, 32), point);
    EXPECT_TRUE(point.equals(SbVec3f(0, 0, 0), 1e-6f));

    _transform->matrix = SbMatrix(0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    EXPECT_EQ(currentMatrix(), SbMatrix::identity());
}

TEST_F(SceneTypes, TransformIsReadFromAFile)
{
    auto* node =
        static_cast<SoKXTransform*>(InvCreateSceneFromString("#Inventor V2.1 ascii\nSoKXTransform { shift TRUE }"));
    ASSERT_NE(node, nullptr);
    node->ref();
    InvSensorManagerProcessDelayQueue(0);
    EXPECT_EQ(node->matrix.getValue()[3][0], 0.5f);

    node->image.connectFromKX(_output);
    node->image.touch();
    const std::string text = sceneText(node);
    void* readBack = InvCreateSceneFromBuffer(text.data(), text.size());
    ASSERT_NE(readBack, nullptr) << text;
    EXPECT_EQ(static_cast<SoKXTransform*>(readBack)->image.getConnector(), nullptr);
    InvNodeRef(readBack);
    InvNodeUnref(readBack);
    node->unref();
}

TEST_F(SceneTypes, ObjectsAreAnnouncedAndConnectorsAreNot)
{
    int object = 0;
    int numChanges = 0;
    const auto count = [](void* user, void*) { ++*static_cast<int*>(user); };
    SoSFKXBase base;
    SoSFKXConnector connector;
    void* sensors[] = {InvCreateFieldSensor(&numChanges, count, 0), InvCreateFieldSensor(&numChanges, count, 0)};
    InvFieldSensorAttach(sensors[0], &base);
    InvFieldSensorAttach(sensors[1], &connector);
    connector.setValue(&object);
    EXPECT_EQ(numChanges, 0);
    InvSFKXBaseSetPtr(&base, &object);
    EXPECT_EQ(numChanges, 1);
    EXPECT_EQ(InvSFKXBaseGetPtr(&base), &object);
    EXPECT_EQ(InvSFKXConnectorGetPtr(&connector), &object);

    SoSFKXBase follower;
    EXPECT_EQ(InvFieldConnectFrom(&follower, &base), 1);
    EXPECT_EQ(follower.getValue(), &object);
    for (void* sensor : sensors) {
        InvDeleteFieldSensor(sensor);
    }
}

TEST_F(SceneTypes, NodesAskTheirViewerForACursor)
{
    struct Viewer : SoViewerProxy
    {
        void setCursor(int shape) override { cursor = shape; }
        int cursor = -1;
    };
    Viewer viewer;
    auto* root = new SoSeparator;
    root->ref();
    auto* node = new SoCallback;
    node->setCallback([](void*, SoAction* action) { SoViewerElement::setCursor(action->getState(), 15); });
    root->addChild(node);

    SoMouseWheelEvent event;
    SoHandleEventAction action(SbViewportRegion(100, 100));
    action.setEvent(&event);
    action.apply(root);
    EXPECT_EQ(viewer.cursor, -1) << "no viewer, no cursor";

    auto* announcement = new SoCallback;
    announcement->setCallback(SoViewerElement::setViewerProxyCB, static_cast<SoViewerProxy*>(&viewer));
    root->insertChild(announcement, 0);
    action.apply(root);
    EXPECT_EQ(viewer.cursor, 15);
    root->unref();
}

TEST_F(SceneTypes, CursorShapesAreNumbered)
{
    SoViewerProxy proxy;
    EXPECT_TRUE(proxy.hasShape(0));
    EXPECT_TRUE(proxy.hasShape(39));
    EXPECT_FALSE(proxy.hasShape(40));
    EXPECT_FALSE(proxy.hasShape(-1));
    EXPECT_EQ(SoViewerProxy::getNextFreeShapeID(), 40);
    EXPECT_EQ(SoViewerProxy::getNextFreeShapeID(), 41);
}

TEST_F(SceneTypes, StatusKnowsTheMouseOfTheActiveViewer)
{
    SbVec2s position(1, 1);
    SbVec2s size(1, 1);
    EXPECT_FALSE(YTStatus::getMouseOverPosition(position, size));
    EXPECT_EQ(position, SbVec2s(0, 0));
    YTStatus::setNormalCursor();

    int viewer = 0;
    YTStatus::setActiveViewer(
        &viewer, [](void* active, void*) { ++*static_cast<int*>(active); },
        [](void*, SbVec2s& mouse, SbVec2s& area) {
            mouse.setValue(5, 6);
            area.setValue(70, 80);
            return true;
        });
    YTStatus::setNormalCursor();
    EXPECT_EQ(viewer, 1);
    EXPECT_TRUE(YTStatus::getMouseOverPosition(position, size));
    EXPECT_EQ(size, SbVec2s(70, 80));
    YTStatus::unsetActiveViewer();
    YTStatus::setNormalCursor();
    EXPECT_EQ(viewer, 1);
}
