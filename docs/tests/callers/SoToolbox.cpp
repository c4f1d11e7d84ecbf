// A node colours its shape with the lookup table that stands before it in the scene.

#include "expect.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoSeparator.h>
#include <kxLUTFunction.h>
#include <SoKXLUT.h>
#include <SoKXLUTElement.h>
#include <SoToolbox.h>
#include <vector>

/// Fills the table of bytes with the colours from the lowest value to the highest.
void readColors(void* colors, SoAction* action)
{
    kx::LUTFunction* const lut = SoKXLUTElement::getLut(action->getState());
    const int unsigned8Bit = 1;
    kx::LUTData<uint8_t> table(unsigned8Bit);
    table.init(table.RGBA, 0, 255, 0, 0, 0, 0);
    table.setMaxValue(255);
    if (lut && lut->render(table)) {
        static_cast<std::vector<uint8_t>*>(colors)->assign(table.getData(), table.getData() + 4 * 256);
    }
}

int main()
{
    SoToolbox::init();
    auto* const scene = new SoSeparator;
    auto* const lut = new SoKXLUT;
    auto* const shape = new SoCallback;
    std::vector<uint8_t> colors;
    shape->setCallback(readColors, &colors);
    scene->ref();
    scene->addChild(lut);
    scene->addChild(shape);

    SoCallbackAction().apply(scene);
    EXPECT(colors.empty());

    kx::LUTFRampPair redToWhite;
    redToWhite.setRGBStart({1, 0, 0});
    redToWhite.setRGBEnd({1, 1, 1});
    lut->inLUT.setValue(&redToWhite);
    SoCallbackAction().apply(scene);
    EXPECT(colors.size() == 4 * 256);
    EXPECT(colors[0] == 255 && colors[1] == 0 && colors[4 * 255 + 1] == 255);
    EXPECT(std::abs(colors[4 * 128 + 1] - 128) <= 1);
    scene->unref();
}
