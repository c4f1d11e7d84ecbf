#pragma once

#include "TTuple3.h"

/// How a volume is cut into bricks. A node's image is nodeSize + padSize voxels wide: it repeats the first planes of
/// its upper neighbours, so that filtering needs no second brick.
struct bxOctreeCreationSettings
{
    bxInt3 nodeSize{31};
    int padSize = 1;
    int parentMethod = 1; ///< a bxImageResizer::Method: 0 average, 1 rank
    int rank = 4;
};
