// A ball in a labelled scan is drawn as a surface, and half of it is cut away.

#include "Canvas.h"

#include <cmath>
#include <gnMulti.h>

int main()
{
    const int size = 64, radius = 20, ball = 5;
    const std::vector<uint16_t> values(size * size * size, 1000);
    std::vector<uint16_t> labels(values.size()), mask(values.size());
    for (int i = 0; i < int(labels.size()); ++i) {
        const int x = i % size - 32, y = i / size % size - 32, z = i / size / size - 32;
        labels[i] = x * x + y * y + z * z <= radius * radius ? ball : 0;
    }

    const Canvas canvas(256);
    glMatrixMode(GL_PROJECTION);
    glOrtho(0, size, 0, size, -size, size);
    glMatrixMode(GL_MODELVIEW);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_LIGHT0);

    gnMultiRen scene(values.data(), labels.data(), mask.data(), size, size, size);
    gnMulti object(1, &scene);
    object.setSegmentIndices(new int[1]{ball}, 1);
    object.setExtends(0, size - 1, 0, size - 1, 0, size - 1);
    object.setQuality(1);
    object.setIsoThresholdSurface(500);
    object.enableSurface(1);
    object.setMaskMask(1);
    object.draw(0);
    const double disc = M_PI * radius * radius / size / size;
    EXPECT(std::abs(canvas.getLitShare() / disc - 1) < 0.06);

    for (int i = 0; i < int(mask.size()); ++i) {
        mask[i] = i % size < size / 2;
    }
    canvas.clear();
    object.draw(0);
    EXPECT(std::abs(canvas.getLitShare() / disc - 0.5) < 0.06);
}
