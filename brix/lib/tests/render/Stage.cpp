#include "Stage.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <GL/glx.h>

namespace {

void writeWorldToVoxel(const Grid& grid, const Vec& voxelSize, float matrix[16])
{
    for (int axis = 0; axis < 3; ++axis) {
        matrix[5 * axis] = float(1 / (voxelSize[axis] * grid.spacing));
        matrix[4 * axis + 3] = float(-grid.origin[axis] / grid.spacing);
    }
}

std::vector<float> getDepths(const std::function<double(int, int)>& depthAt, int size)
{
    std::vector<float> depths;
    for (int pixel = 0; pixel < size * size; ++pixel) {
        depths.push_back(float(depthAt(pixel % size, pixel / size)));
    }
    return depths;
}

kx::GLContext createWindowContext()
{
    Display* const display = XOpenDisplay(nullptr);
    const int wanted[] = {GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_DOUBLEBUFFER, True, GLX_DEPTH_SIZE, 24, 0};
    const int size[] = {GLX_PBUFFER_WIDTH, Canvas::windowSize, GLX_PBUFFER_HEIGHT, Canvas::windowSize, 0};
    int count = 0;
    GLXFBConfig* const configs = display ? glXChooseFBConfig(display, 0, wanted, &count) : nullptr;
    if (count > 0) {
        const GLXPbuffer surface = glXCreatePbuffer(display, *configs, size);
        glXMakeCurrent(display, surface, glXCreateNewContext(display, *configs, GLX_RGBA_TYPE, nullptr, True));
    }
    return kx::GLContext::current();
}

class SceneLayers : public bxDepthPeelInterface
{
public:
    explicit SceneLayers(const Scene& scene) : _scene(scene) {}

    void bindDepthLayer(int layer) override
    {
        bind(2 * layer, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, getDepths(_scene.layers[layer], _scene.pictureSize));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_R_TO_TEXTURE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_GREATER);
    }

    void bindColorLayer(int layer) override
    {
        std::vector<float> colors;
        for (const float depth : getDepths(_scene.layers[layer], _scene.pictureSize)) {
            const Color color = _scene.layerColor * (depth < 1);
            colors.insert(colors.end(), color.begin(), color.end());
        }
        bind(2 * layer + 1, GL_RGBA8, GL_RGBA, colors);
    }

    int getNumLayers() override { return int(_scene.layers.size()); }
    void getLayerSize(int& width, int& height, bool&) override { width = height = _scene.pictureSize; }
    void getProperties(bxDepthPeelProperties& properties) override { properties = _scene.layerProperties; }

private:
    void bind(int index, GLenum stored, GLenum format, const std::vector<float>& texels)
    {
        _textures[index].create();
        glBindTexture(GL_TEXTURE_2D, _textures[index].getHandle());
        glTexImage2D(
            GL_TEXTURE_2D, 0, stored, _scene.pictureSize, _scene.pictureSize, 0, format, GL_FLOAT, texels.data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    }

    const Scene& _scene;
    std::map<int, kx::GLTexture> _textures;
};

} // namespace

Canvas& Canvas::standard()
{
    static Canvas* const canvas = new Canvas; // OpenGL may be gone before static objects are
    return *canvas;
}

Canvas::Canvas(GLenum colorFormat)
    : _context(colorFormat ? kx::GLContext::create() : createWindowContext()), _colorFormat(colorFormat)
{
    static unsigned lastID = 0;
    _id = ++lastID;
    if (!kx::GLContext::activate(_context) || !kx::OpenGL::isReady()) {
        throw std::runtime_error("no OpenGL");
    }
    if (!colorFormat) {
        return;
    }
    glGenFramebuffers(1, &_frameBuffer);
    glGenRenderbuffers(2, _buffers);
    glBindFramebuffer(GL_FRAMEBUFFER, _frameBuffer);
}

Canvas::~Canvas()
{
    kx::GLContext::destroy(_context);
}

void Canvas::activate(int size)
{
    kx::GLContext::activate(_context);
    if (std::exchange(_size, size) == size) {
        return;
    }
    for (int i = 0; _colorFormat && i < 2; ++i) {
        glBindRenderbuffer(GL_RENDERBUFFER, _buffers[i]);
        glRenderbufferStorage(GL_RENDERBUFFER, i ? GL_DEPTH_COMPONENT24 : _colorFormat, size, size);
        glFramebufferRenderbuffer(
            GL_FRAMEBUFFER, i ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, _buffers[i]);
    }
    glViewport(0, 0, size, size);
}

Picture Canvas::read() const
{
    std::vector<std::array<float, 4>> pixels(_size * _size);
    glReadPixels(0, 0, _size, _size, GL_RGBA, GL_FLOAT, pixels.data());
    Picture picture;
    for (const auto& pixel : pixels) {
        picture.push_back({pixel[0], pixel[1], pixel[2], pixel[3]});
    }
    return picture;
}

bool GridLoader::getImageAttributes(ImageAttributes& attributes)
{
    const int sizes[] = {_grid.size[0], _grid.size[1], _grid.size[2], _grid.numChannels, _grid.numTimePoints, 1};
    std::copy_n(sizes, 6, attributes.size);
    std::copy_n(_voxelSize.begin(), 3, attributes.voxelSize);
    attributes.numBytesPerChannel = _grid.maxValue > 255 ? 2 : 1;
    attributes.dataType = _grid.maxValue > 255 ? bxImage::UInt16 : bxImage::UInt8;
    attributes.maxValue = _grid.maxValue;
    writeWorldToVoxel(_grid, _voxelSize, attributes.worldToVoxelMatrix);
    return bool(_grid);
}

bool GridLoader::loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int, void* buffer)
{
    const int numBytes = _grid.maxValue > 255 ? 2 : 1;
    char* next = static_cast<char*>(buffer);
    for (int slice = 0; slice < sizeZ * _grid.numChannels; ++slice) {
        for (int i = 0; i < sizeX * sizeY; ++i, next += numBytes) {
            const int voxel = _grid.at(x + i % sizeX, y + i / sizeX, z + slice % sizeZ, slice / sizeZ, t);
            std::memcpy(next, &voxel, numBytes);
        }
    }
    return true;
}

Stage::Stage(const Scene& newScene) : scene(newScene), _layers(std::make_unique<SceneLayers>(scene))
{
    loadVolumes();
    loadTables();
}

void Stage::loadVolumes()
{
    const auto load = [&](bxVolumeRenderer::VolumeType type, const Grid& grid, int index = 0) {
        GridLoader loader(grid, scene.voxelSize);
        const bool hasOtherLayout = grid.size != scene.volume.size;
        renderer.loadData(
            type, loader, {bxInt3(hasOtherLayout ? 15 : scene.nodeSize), hasOtherLayout ? 1 : scene.padSize}, index);
    };
    load(renderer.Intensity, scene.volume);
    load(renderer.Tag, scene.tags);
    load(renderer.Gradient, scene.magnitudes);
    load(renderer.Mask, scene.mask);

    std::vector<bxTransformedVolumePointer> transformed;
    for (size_t i = 0; i < scene.others.size(); ++i) {
        const OtherVolume& other = scene.others[i];
        bxSecondaryVolumeSettings* settings = nullptr;
        if (other.isTransformed) {
            GridLoader loader(other.grid);
            bxTransformedVolume& volume = *transformed.emplace_back(new bxTransformedVolume);
            volume.loadVolume(loader);
            volume.settings().transformMode = bxTransformedVolumeSettings::TransformMode(other.grid.origin != Vec{});
            writeWorldToVoxel(other.grid, scene.voxelSize, volume.settings().worldToVoxelMatrix);
            settings = &volume.settings();
        } else {
            load(renderer.Secondary, other.grid, int(i));
            settings = &scene.settings.secondaryVolumeSettings[i];
        }
        settings->enableRendering = true;
        settings->volumeName = other.name;
        settings->associatedLutName = "tableOf" + std::to_string(i);
        settings->combineMode = other.combineMode;
    }
    renderer.setTransformedVolumes(transformed);
}

void Stage::loadTables()
{
    tables.resize(scene.others.size() + 1);
    for (size_t i = 0; i < tables.size(); ++i) {
        const Table& table = i ? scene.others[i - 1].table : scene.table;
        tables[i] = tables[i] ? tables[i] : new bxRGBAColorTableTextureProvider;
        tables[i]->setName(i ? "tableOf" + std::to_string(i - 1) : "lutTexture");
        tables[i]->setRGBALut(table.width, table.height, 1, table.entries.data());
    }
    renderer.setColorTables(tables);
}

void Stage::apply()
{
    _settings = scene.settings;
    const Vec origin = scene.toEyeSpace({});
    for (int column = 0; column < 4; ++column) {
        const Vec image =
            column < 3
                ? scene.toEyeSpace({column == 0 ? 1.0 : 0, column == 1 ? 1.0 : 0, column == 2 ? 1.0 : 0}) - origin
                : origin;
        for (int row = 0; row < 3; ++row) {
            // Along an axis, the rest of a sine would tilt the slices.
            _settings.modelViewMatrix[4 * row + column] = std::abs(image[row]) < 1e-9 ? 0 : float(image[row]);
        }
    }
    _settings.viewFrustum = {scene.camera.perspective, float(scene.camera.nearPlane), float(scene.camera.farPlane), {}};
    for (int i = 0; i < 8; ++i) {
        const double distance = i < 4 ? scene.camera.nearPlane : scene.camera.farPlane;
        const Vec corner = scene.toVoxels(scene.getEyePoint(i % 4 < 2 ? -1 : 1, (i + 1) % 4 < 2 ? -1 : 1, distance));
        std::copy_n(corner.begin(), 3, _settings.viewFrustum.corners[i]);
    }
    writeWorldToVoxel(scene.mask, scene.voxelSize, _settings.maskVolumeProperties.worldToVoxelMatrix);
    _settings.maskVolumeProperties.transformMode = bxMaskVolumeProperties::TransformMode(scene.mask.origin != Vec{});
    _settings.depthPeelLayers = scene.layers.empty() ? nullptr : _layers.get();
    renderer.applyRenderSettings(_settings);
}

void Stage::setUpOpenGL() const
{
    const Camera& camera = scene.camera;
    const double half = scene.getEyePoint(1, 1, camera.nearPlane)[0];
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    (camera.perspective ? glFrustum : glOrtho)(-half, half, -half, half, camera.nearPlane, camera.farPlane);
    glMatrixMode(GL_MODELVIEW);
    glLoadTransposeMatrixf(_settings.modelViewMatrix);
    for (int i = 0; i < 6; ++i) {
        const float* plane = _settings.clipPlanes[i];
        const double equation[4] = {plane[0], plane[1], plane[2], -plane[3]};
        glClipPlane(GL_CLIP_PLANE0 + i, equation);
        (i < _settings.numClipPlanes ? glEnable : glDisable)(GL_CLIP_PLANE0 + i);
    }

    glClear(GL_DEPTH_BUFFER_BIT);
    if (scene.wall) {
        glEnable(GL_DEPTH_TEST);
        glWindowPos2i(0, 0);
        glDrawPixels(
            scene.pictureSize, scene.pictureSize, GL_DEPTH_COMPONENT, GL_FLOAT,
            getDepths(scene.wall, scene.pictureSize).data());
    }
    glClearColor(
        float(scene.background[0]), float(scene.background[1]), float(scene.background[2]), float(scene.background[3]));
    glClear(GL_COLOR_BUFFER_BIT);
}

void Stage::render(Canvas& canvas)
{
    canvas.activate(scene.pictureSize);
    renderer.unlockContext(canvas.getID());
    apply();
    setUpOpenGL();
    beforeDraw();
    renderer.draw();
    afterDraw();
    renderer.lockContext();
    glFinish();
    if (const GLenum error = glGetError()) {
        throw std::runtime_error("OpenGL error " + std::to_string(error));
    }
}

Picture Stage::draw(Canvas& canvas)
{
    render(canvas);
    return canvas.read();
}

double shareOfDifferences(const Picture& a, const Picture& b, double tolerance)
{
    int count = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        const Color difference = (a[i] - b[i]) * 255;
        count += !std::all_of(
            difference.begin(), difference.begin() + 3, [=](double d) { return std::abs(d) <= tolerance; });
    }
    return double(count) / a.size();
}

void keepPicture(const Picture& picture, const std::string& name)
{
    const char* folder = std::getenv("BRIX_PICTURES");
    if (!folder) {
        return;
    }
    const int size = int(std::lround(std::sqrt(picture.size())));
    std::ofstream file(folder + ("/" + name) + ".ppm", std::ios::binary);
    file << "P6 " << size << ' ' << size << " 255\n";
    for (int i = 0; i < 3 * size * size; ++i) {
        const double value = picture[(size - 1 - i / 3 / size) * size + i / 3 % size][i % 3];
        file.put(char(std::lround(std::clamp(value, 0.0, 1.0) * 255)));
    }
}
