#pragma once

#include "bxRenderStatistics.h"
#include "bxTextureCache.h"
#include "bxVolumeRenderer.h"
#include "Scene.h"

/// A context that shares nothing, with a frame buffer of floats, so that faint slices add up exactly.
class Canvas
{
public:
    /// The one that stages draw on unless they are told otherwise.
    static Canvas& standard();

    static constexpr int windowSize = 400;

    /// 0 stands for the frame buffer that a window has, for pictures of that size.
    explicit Canvas(GLenum colorFormat = GL_RGBA32F);
    ~Canvas();
    Canvas(const Canvas&) = delete;

    unsigned getID() const { return _id; }
    /// Makes it current, with a frame buffer of that size.
    void activate(int size = 96);
    Picture read() const;

private:
    kx::GLContext _context;
    GLenum _colorFormat;
    unsigned _id;
    int _size = 0;
    GLuint _frameBuffer = 0;
    GLuint _buffers[2] = {};
};

class GridLoader : public bxImageLoader
{
public:
    explicit GridLoader(const Grid& grid, const Vec& voxelSize = {1, 1, 1}) : _grid(grid), _voxelSize(voxelSize) {}

    bool getImageAttributes(ImageAttributes& attributes) override;
    bool loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) override;

private:
    const Grid& _grid;
    Vec _voxelSize;
};

/// Draws a scene through the facade, as a node of the scene graph would. Between frames the scene may be changed;
/// what is changed in its volumes and tables needs loadVolumes and loadTables.
class Stage
{
public:
    explicit Stage(const Scene& newScene);

    void loadVolumes();
    void loadTables();
    /// Hands the scene's settings and view to the facade.
    void apply();
    /// Throws when the frame leaves an OpenGL error.
    void render(Canvas& canvas = Canvas::standard());
    Picture draw(Canvas& canvas = Canvas::standard());
    const bxFrameRecord& getLastFrame() const { return bxRenderStatistics::instance().getFrame(1); }

    Scene scene;
    bxVolumeRenderer renderer;
    std::vector<bxColorTableProviderPointer> tables;
    /// Runs just before and just after the facade draws.
    std::function<void()> beforeDraw = [] {};
    std::function<void()> afterDraw = [] {};

private:
    void setUpOpenGL() const;

    bxVolumeRenderSettings _settings;
    std::unique_ptr<bxDepthPeelInterface> _layers;
};

/// Sets the texture cache's limit while it lives.
class TextureLimit
{
public:
    explicit TextureLimit(uint64_t bytes) { bxTextureCache::instance()->setTextureMemoryLimit(bytes); }
    ~TextureLimit() { bxTextureCache::instance()->setTextureMemoryLimit(_before); }

private:
    uint64_t _before = bxTextureCache::instance()->getTextureMemoryLimit();
};

/// The share of the pixels in which red, green or blue differ by more than so many 255ths.
double shareOfDifferences(const Picture& a, const Picture& b, double tolerance = 3);
/// As NAME.ppm in the folder that BRIX_PICTURES names, if it does.
void keepPicture(const Picture& picture, const std::string& name);
