#pragma once

#include "GlintExport.h"

/// How the camera sees a volume, as OpenGL's matrices have it when this is made.
///
/// A drawing direction tells which slices are drawn, the farthest first: 1 and 2 along z, 3 and 4 along y, 5 and 6
/// along x; the odd ones downwards, the even ones upwards; 0 none.
class GLINT_EXPORT gnView
{
public:
    gnView();

    bool isPerspective() const { return _perspective; }
    /// The model-view matrix, in perspective multiplied by the projection from the left. Returns isPerspective().
    short getMatrix(float matrix[4][4]) const;
    /// 0 for matrices that hold no numbers.
    short getDrawingDirection() const;
    /// The eye's coordinate on an axis of the volume. Infinite in an orthographic view; not a number where there is no
    /// telling.
    float getEye(int axis) const { return _eye[axis]; }

    /// How far the line of sight runs through a layer of voxels across that direction, in the unit of their sides. It
    /// comes in steps of a twelfth, so that tables which depend on it outlast small turns.
    float getWayThroughLayer(short direction, const float voxelSize[3]) const;

    static bool isDirection(short direction) { return direction >= 1 && direction <= 6; }
    static int sliceAxisOf(short direction) { return 2 - (direction - 1) / 2; }
    static bool runsUpwards(short direction) { return direction % 2 == 0; }

private:
    float _modelView[4][4]{};
    float _projection[4][4]{};
    bool _perspective;
    float _eye[3];
    /// Backwards along the line of sight, in voxels.
    float _sight[3]{};
};
