#pragma once

#include "kxBaseOp.h"
#include "kxCAPI.h"
#include "kxUtilsAPI.h"
#include "sceneBridge.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"
#include "Stage.h"
#include "TestFolders.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/SbRotation.h>
#include <Inventor/sensors/SoSensorManager.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoInput.h>
#include <list>
#include <sstream>

/// A grid as an image of the kernel.
class GridImage : public kx::BaseOp
{
public:
    GridImage(const Grid& voxels, const SbMatrix& placement) : BaseOp(0, 1), grid(voxels), _placement(placement) {}

    void* getOutput() { return getFieldContainer().getOutputConnectorField(0); }

    const Grid grid;
    int numPagesRead = 0;
    bool isUnreadable = false;
    bool isFloat = false;
    double minValue = 0;

protected:
    void calcOutImageProps(int) override
    {
        kx::PagedImg& image = *getOutImg(0);
        image.setImgExt({grid.size[0], grid.size[1], grid.size[2], grid.numChannels, grid.numTimePoints, 1});
        image.setPageExt({grid.size[0], grid.size[1], 1, 1, 1, 1});
        image.setDataType(isFloat ? 6 : 3);
        image.setMinVoxelValue(minValue);
        image.setMaxVoxelValue(grid.maxValue);
        image.setToWorldMatrix(_placement.transpose()[0]);
    }

    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg*) override
    {
        if (isUnreadable) {
            throw std::runtime_error("unreadable");
        }
        ++numPagesRead;
        const kx::ImageVector at = out->getBox().first;
        const size_t count = size_t(grid.size[0]) * grid.size[1];
        const size_t slice = (at.t * grid.numChannels + at.c) * grid.size[2] + at.z;
        const uint16_t* const voxels = &grid.voxels[slice * count];
        if (isFloat) {
            std::copy_n(voxels, count, static_cast<float*>(out->getData()));
        } else {
            std::copy_n(voxels, count, static_cast<uint16_t*>(out->getData()));
        }
    }

private:
    SbMatrix _placement;
};

inline SbVec3f toSb(const Vec& v)
{
    return SbVec3f(float(v[0]), float(v[1]), float(v[2]));
}

inline std::string toText(const SbVec3f& v)
{
    std::ostringstream text;
    text << v[0] << ' ' << v[1] << ' ' << v[2] << ' ';
    return text.str();
}

/// Nodes that show the volume of a Scene as its camera sees it. The image lies obliquely in the world.
class NodeStage
{
public:
    /// The text stands between the table, named "table", and the volume node, named "volume".
    explicit NodeStage(const Scene& newScene, const std::string& nodes = "") : scene(newScene)
    {
        [[maybe_unused]] static const bool isLoaded = [] {
            KXInit(1, 8, 23);
            KXLoadLibrary("KXLUTModules");
            KXLoadLibrary("KXBrix");
            InvInitInventor();
            InvLoadLibrary((std::string(buildFolder()) + "/lib/libSoBrix.so").c_str());
            return true;
        }();
        KXSetMessageCB(this, [](void* self, int, KXMessageType, const char* text, int, const char**) {
            if (std::string(text).find("SoBrix") != std::string::npos) {
                static_cast<NodeStage*>(self)->messages.push_back(text);
            }
        });
        _viewer = std::make_unique<SoGLRenderAction>(SbViewportRegion());
        toWorld.setTransform({30, -20, 7}, SbRotation({1, 2, 3}, 0.7f), toSb(scene.voxelSize));
        const Vec origin = scene.toEyeSpace({});
        for (int row = 0; row < 4; ++row) {
            const Vec axis =
                row == 3 ? origin : scene.toEyeSpace({double(row == 0), double(row == 1), double(row == 2)}) - origin;
            std::copy_n(axis.begin(), 3, toEye[row]);
        }
        const SbMatrix worldToEye = toWorld.inverse() * toEye;
        std::ostringstream text;
        text.precision(9);
        text << "#Inventor V2.1 ascii\nDEF camera OrthographicCamera { position 0 0 0 nearDistance "
             << scene.camera.nearPlane << " farDistance " << scene.camera.farPlane << " height "
             << 2 * scene.camera.halfWidth << " } MatrixTransform { matrix ";
        for (int i = 0; i < 16; ++i) {
            text << worldToEye[i / 4][i % 4] << ' ';
        }
        text << "} DEF table SoKXLUT {} " << nodes
             << " DEF volume SoBrixVolRen { incrementalUpdate FALSE gradientQuality GradientQualityHigh }";
        read(text.str());
        image = &connect("volume", scene.volume);
    }

    ~NodeStage()
    {
        root->unref();
        KXSetMessageCB(nullptr, nullptr);
        for (void* table : _tables) {
            KXDeleteModule(table);
        }
    }

    void read(const std::string& text)
    {
        if (root) {
            root->unref();
        }
        SoInput input;
        input.setBuffer(text.data(), text.size());
        root = SoDB::readAll(&input);
        if (!root) {
            throw std::runtime_error("unreadable scene");
        }
        root->ref();
    }

    template <class Field = SoField> Field& field(const char* node, const char* name)
    {
        return dynamic_cast<Field&>(*SoNode::getByName(node)->getField(name));
    }
    void set(const char* node, const std::string& values) { SoNode::getByName(node)->set(values.c_str()); }
    SbVec3f world(const Vec& voxel) const
    {
        SbVec3f result;
        toWorld.multVecMatrix(toSb(voxel), result);
        return result;
    }

    GridImage& connect(const char* node, const Grid& grid)
    {
        SbMatrix own;
        own.setTransform(toSb(grid.origin), SbRotation::identity(), SbVec3f(1, 1, 1) * float(grid.spacing));
        GridImage& source = _images.emplace_back(grid, own * toWorld);
        connect(node, source);
        return source;
    }

    void connect(const char* node, GridImage& source)
    {
        auto& input = field<SoSFKXImage>(node, "image");
        input.disconnectFromKX();
        input.connectFromKX(source.getOutput());
        input.touch();
    }

    /// Points over the range 0 to 1, or over the values of the image.
    void setTable(const char* node, const std::string& points, bool isRelative = true)
    {
        void* const module = _tables.emplace_back(KXCreateModuleFromName("LUTPoints"));
        static_cast<kx::Field*>(KXModuleGetField(module, "points"))->setStringValue(points);
        static_cast<kx::Field*>(KXModuleGetField(module, "relative"))->setStringValue(isRelative ? "1" : "0");
        field<SoSFKXBase>(node, "inLUT")
            .setValue(static_cast<kx::BaseField*>(KXModuleGetField(module, "outLUT"))->getBaseValue());
    }

    void render(SoGLRenderAction& viewer, Canvas& canvas = Canvas::standard())
    {
        SoDB::getSensorManager()->processDelayQueue(true);
        canvas.activate(scene.pictureSize);
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glEnable(GL_DEPTH_TEST);
        viewer.setViewportRegion({short(scene.pictureSize), short(scene.pictureSize)});
        viewer.setCacheContext(canvas.getID());
        viewer.apply(root);
        glFinish();
    }

    Picture draw()
    {
        render(*_viewer);
        return Canvas::standard().read();
    }

    Scene scene;
    /// From voxels. The camera stands at the origin of the scene.
    SbMatrix toWorld;
    SbMatrix toEye = SbMatrix::identity();
    SoSeparator* root = nullptr;
    GridImage* image = nullptr;
    /// Those of the nodes.
    std::vector<std::string> messages;

private:
    std::list<GridImage> _images;
    std::vector<void*> _tables;
    std::unique_ptr<SoGLRenderAction> _viewer;
};
