#pragma once

#include "bxGradientComputationMethod.h"
#include "bxVolumePlace.h"

/// Makes what the nodes of a volume carry, on the caller's thread and the job pool.
class BRIXLIB_EXPORT bxNodeDataCreator
{
public:
    virtual ~bxNodeDataCreator() = default;

    // While a volume is built

    // Beyond the volume a node's image repeats the volume's last planes.

    /// Copies what the slab has of the leaf's padded box into the leaf's image, which is made if need be. False when
    /// the two don't meet or there is no memory.
    static bool fillLeafImage(bxVolumeData& volume, bxNodeAccessor node, const bxImage& slab, const bxInt3& origin);
    /// Halves the next finer level, which must be complete up to the end of the node's padding. A null scratch image
    /// is made, and can be handed in again.
    static bool
    computeParentImage(bxVolumeData& volume, bxNodeAccessor node, int method, int rank, bxImagePointer& scratch);
    /// Errors, value set and extreme values, from a leaf's image or from the children. A node of one value gets the
    /// shared image. False when an image is missing.
    static bool updateNodeStatistics(bxVolumeData& volume, bxNodeAccessor node);

    // While it is drawn

    /// The gradients of the node's own time point, without storing them. Null on failure.
    static void updateGradientInfo(
        bxVolumeData& volume, bxNodeAccessor node, bxImagePointer& gradients, bxGradientComputationMethod method);
    /// Stores and returns them. The values of a second volume take the place of the magnitudes; unless that has the
    /// same layout and one byte a voxel, the node keeps what it has.
    static bxImagePointer updateNodeGradientImage(
        bxVolumeData& volume, bxNodeAccessor node, bxGradientComputationMethod method, bxVolumeData* second = nullptr);

    /// What a secondary volume has in the node's place, at the node's time point or else at its own last one. The node
    /// keeps it, with its value set and bxSecondaryFlag bits. Where there is nothing it is the shared image of zeros.
    ///
    /// An aligned volume lends its own node's image. Any other is sampled at the node's voxels.
    static bxImagePointer getSecondaryImage(
        bxVolumeData& volume, bxVolumeData& secondary, bxNodeAccessor node, const bxVolumePlace& place,
        bool interpolates, int index);
    /// The same for tags. With keepEmpty it is null where there is nothing.
    static bxImagePointer getTagImage(
        bxVolumeData& volume, bxVolumeData& tags, bxNodeAccessor node, const bxVolumePlace& place, bool interpolates,
        bool keepEmpty);
};
