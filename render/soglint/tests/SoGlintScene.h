#pragma once

#include "GlintPicture.h"
#include "KXHandles.h"
#include "SoGlintSupport.h"
#include "SoSFKXImage.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoGLCacheContextElement.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/nodes/SoDirectionalLight.h>
#include <Inventor/nodes/SoOrthographicCamera.h>
#include <Inventor/nodes/SoSeparator.h>
#include <tiffio.h>
#include <unistd.h>

#include <filesystem>

/// An ImageLoad on a file of bytes.
class Phantom
{
public:
    using Formula = std::function<int(int x, int y, int z)>;

    Phantom() : _module((KXLoadLibrary("KXImageLoad"), "ImageLoad")) {}
    Phantom(int edge, const Formula& value) : Phantom() { fill(edge, value); }
    ~Phantom() { std::filesystem::remove(_file); }

    /// The channels of a voxel are neighbours along the formula's x.
    void fill(int edge, const Formula& value, int channels = 1)
    {
        static int serial = 0;
        std::filesystem::remove(_file);
        _file = std::filesystem::temp_directory_path() /
                ("phantom-" + std::to_string(getpid()) + '-' + std::to_string(++serial) + ".tif");
        TIFF* const tiff = TIFFOpen(_file.c_str(), "w");
        std::vector<uint8_t> row(edge * channels);
        for (int z = 0; z < edge; ++z) {
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, edge);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, edge);
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, channels);
            TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, channels == 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK);
            for (int y = 0; y < edge; ++y) {
                std::generate(row.begin(), row.end(), [&, x = 0]() mutable { return value(x++, y, z); });
                TIFFWriteScanline(tiff, row.data(), y);
            }
            TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);
        load(_file);
    }

    void load(const std::string& file) { _module.set("filename", file); }

    void feed(SoSFKXImage& field) const
    {
        field.connectFromKX(_module.field("output0"));
        field.touch();
    }

private:
    KXModuleHandle _module;
    std::filesystem::path _file;
};

/// A lit scene, seen from positive z. Pixel (x, y) shows the voxels of that x and y, or `zoom` pixels do.
class SoGlintScene
{
public:
    explicit SoGlintScene(int pixels, float zoom = 1)
        : picture(pixels, pixels), action(SbViewportRegion(pixels, pixels))
    {
        root->ref();
        camera->height = float(pixels) / zoom;
        camera->position.setValue(float(pixels) / zoom / 2, float(pixels) / zoom / 2, 1000);
        camera->farDistance = 2000;
        root->addChild(camera);
        root->addChild(new SoDirectionalLight);
        action.setCacheContext(SoGLCacheContextElement::getUniqueCacheContext());
        SoDebugError::setHandlerCallback(
            [](const SoError* error, void*) { messages.emplace_back(error->getDebugString().getString()); }, nullptr);
        messages.clear();
    }
    ~SoGlintScene() { root->unref(); }

    template <class Node> Node* add(const char* fields = nullptr)
    {
        auto* const node = new Node;
        root->addChild(node);
        if (fields && !node->set(fields)) {
            throw std::runtime_error(fields);
        }
        return node;
    }

    void render()
    {
        picture.makeCurrent();
        picture.clear();
        glEnable(GL_DEPTH_TEST);
        action.apply(root);
        glFinish();
    }

    GlintImage draw()
    {
        render();
        return picture.read();
    }

    static inline std::vector<std::string> messages;
    GlintPicture picture;
    SoGLRenderAction action;
    SoSeparator* root = new SoSeparator;
    SoOrthographicCamera* camera = new SoOrthographicCamera;
};
