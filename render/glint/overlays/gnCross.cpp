/*
 * Turns a centre and half widths into box extents, and draws a box as three axis-parallel lines
 * between the centres of opposite faces.
 */
#include "gnCross.h"

#include "gnGLState.h"

void gnCross::setCenterWidth(float cx, float cy, float cz, float wx, float wy, float wz)
{
    setExtends(cx - wx, cx + wx, cy - wy, cy + wy, cz - wz, cz + wz);
}

void gnCross::drawLines(const Extends& extends) const
{
    const auto [x1, x2, y1, y2, z1, z2] = extends;
    glBegin(GL_LINES);
    for (int end = 0; end < 6; ++end) {
        gnPoint3d point((x1 + x2) / 2, (y1 + y2) / 2, (z1 + z2) / 2);
        // Ends 0 and 1 move x, 2 and 3 y, 4 and 5 z, so each pair makes one line.
        point[end / 2] = extends[end];
        glVertex3fv(point.data());
    }
    glEnd();
}
