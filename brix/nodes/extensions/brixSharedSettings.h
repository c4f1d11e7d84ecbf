#pragma once

#include "brixIlluminationFields.h"
#include "SoSFKXImage.h"

#include <algorithm>
#include <Inventor/SbRotation.h>

// Fields that several nodes have under the same names, though not in the same order.

template <class Node> void brixCopySides(const Node& node, bxInsideOutsideProperties& sides)
{
    sides.tagMode = bxInsideOutsideProperties::TagMode(node.tagMode.getValue());
    sides.modifyRGBA = node.modifyRGBA.getValue();
    sides.insideAlpha = node.insideAlpha.getValue();
    sides.outsideAlpha = node.outsideAlpha.getValue();
    sides.insideTagValue = node.insideTagValue.getValue();
    sides.outsideTagValue = node.outsideTagValue.getValue();
    brixCopyColor(node.insideColor, sides.insideColor);
    brixCopyColor(node.outsideColor, sides.outsideColor);
}

template <class Node> void brixCopySecondarySettings(const Node& node, bxSecondaryVolumeSettings& settings)
{
    settings.filterData = node.filterData.getValue();
    settings.enableRendering = node.enableRendering.getValue();
    settings.visibility = bxSecondaryVolumeVisibility(node.visibility.getValue());
    settings.volumeName = node.volumeName.getValue().getString();
    settings.associatedLutName = node.associatedLutName.getValue().getString();
    settings.combineMode = bxCombineMode(node.combineMode.getValue());
}

/// From the world to the voxels of an image that is scaled and turned about its centre, and that moved to `center`.
SbMatrix
brixPlaceImage(const SoSFKXImage& image, const SbVec3f& center, const SbVec3f& scale, const SbRotation& rotation);

/// The transform mode and matrix of a node with a valid image. False when a scale of 0 leaves nothing of the image.
template <class Node, class Settings> bool brixCopyPlacement(const Node& node, Settings& settings)
{
    SbMatrix matrix;
    node.image.getWorldToVoxelMatrix(matrix);
    if (node.modifyWorldCoordinates.getValue()) {
        const SbVec3f& scale = node.worldScale.getValue();
        if (scale[0] == 0 || scale[1] == 0 || scale[2] == 0) {
            return false;
        }
        matrix = brixPlaceImage(node.image, node.worldCenter.getValue(), scale, node.worldRotation.getValue());
    }
    settings.transformMode = typename Settings::TransformMode(node.transformMode.getValue());
    std::copy_n(matrix.transpose()[0], 16, settings.worldToVoxelMatrix);
    return true;
}
