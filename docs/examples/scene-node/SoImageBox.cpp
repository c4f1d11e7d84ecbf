#include <Inventor/nodes/SoCube.h>
#include <Inventor/nodes/SoDrawStyle.h>
#include <Inventor/nodes/SoLightModel.h>
#include <Inventor/nodes/SoMatrixTransform.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/sensors/SoFieldSensor.h>
#include <SoSFKXImage.h>

/// Draws the edges of an image, in millimetres.
class SoImageBox : public SoSeparator
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoImageBox);

public:
    static void initClass() { SO_NODE_INIT_CLASS(SoImageBox, SoSeparator, "Separator"); }

    SoImageBox() : _sensor(imageChanged, this)
    {
        SO_NODE_CONSTRUCTOR(SoImageBox);
        SO_NODE_ADD_FIELD(image, ());

        auto* const style = new SoDrawStyle;
        style->style = SoDrawStyle::LINES;
        auto* const light = new SoLightModel;
        light->model = SoLightModel::BASE_COLOR;
        addChild(style);
        addChild(light);
        addChild(_place);
        addChild(_cube);

        // At once: a viewer that opens now looks at the box as it is.
        _sensor.setPriority(0);
        _sensor.attach(&image);
        imageChanged(this, nullptr);
    }

    SoSFKXImage image;

private:
    ~SoImageBox() override = default;

    static void imageChanged(void* self, SoSensor*)
    {
        auto* const box = static_cast<SoImageBox*>(self);
        int x = 0, y = 0, z = 0;
        box->image.getSize(x, y, z);
        box->_cube->width = float(x);
        box->_cube->height = float(y);
        box->_cube->depth = float(z);

        // A cube lies around its origin, and an image begins there.
        SbMatrix toCorner, toWorld;
        toCorner.setTranslate({x / 2.0f, y / 2.0f, z / 2.0f});
        box->image.getVoxelToWorldMatrix(toWorld);
        box->_place->matrix = toCorner.multRight(toWorld);
    }

    SoMatrixTransform* const _place = new SoMatrixTransform;
    SoCube* const _cube = new SoCube;
    SoFieldSensor _sensor;
};

SO_NODE_SOURCE(SoImageBox)

// Runs when Orvane loads the library. SO_NODE_SOURCE must stand before it.
static const bool isRegistered = (SoImageBox::initClass(), true);
