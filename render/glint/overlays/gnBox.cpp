/*
 * Draws one strip round the lower ring, up the first corner's edge and round the upper ring, then
 * the three upright edges still left.
 */
#include "gnBox.h"

#include <GL/glew.h>

void gnBox::drawLines(const Extends& extends) const
{
    const auto [x1, x2, y1, y2, z1, z2] = extends;
    const float ring[5][2] = {{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}, {x1, y1}};
    glBegin(GL_LINE_STRIP);
    for (int i = 0; i < 10; ++i) {
        glVertex3f(ring[i % 5][0], ring[i % 5][1], i < 5 ? z1 : z2);
    }
    glEnd();
    glBegin(GL_LINES);
    for (int i = 1; i < 4; ++i) {
        glVertex3f(ring[i][0], ring[i][1], z1);
        glVertex3f(ring[i][0], ring[i][1], z2);
    }
    glEnd();
}
