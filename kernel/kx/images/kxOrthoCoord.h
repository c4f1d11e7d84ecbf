#pragma once

#include "KXExport.h"
#include "kxMath.h"
#include "kxSubImgBox.h"

/// How a volume looks from one of its three sides: which of its axes become the view's x, y and z. Channel, time and
/// user dimension stay.
class KX_EXPORT OrthoCoordMap
{
public:
    /// The view's axes by the number of the volume's, from 1.
    enum ViewDir { VIEW_231 = 1, VIEW_132 = 2, VIEW_123 = 3, VIEW_213, VIEW_312, VIEW_321 };
    enum ControlMode { VOXEL_AXES = 1 };

    void setViewDir(ViewDir direction) { _viewDir = direction; }
    void setControlMode(ControlMode /*mode*/) {}
    void setImageProperties(const kx::ImageVector& extent, const kx::Tmat4& toWorld);
    /// The view's voxels in the world.
    kx::Tmat4 getOutToWorldMatrix() const;
    kx::ImageVector getCoordMap() const;

protected:
    /// The volume's axis, from 0, that a view's axis shows.
    int sourceAxis(int viewAxis) const;

    kx::ImageVector _extent;

private:
    ViewDir _viewDir = VIEW_123;
    kx::Tmat4 _toWorld;
};

/// Brings boxes and voxels from the volume's order into the view's and back.
class KX_EXPORT OrthoCoordTrafo : public OrthoCoordMap
{
public:
    void clearBufferProperties() { _voxelSize = 0; }
    void setBufferProperties(const kx::ImageVector& sourcePageExt, const kx::ImageVector& targetPageExt, int voxelSize);
    /// Direction 0 from the volume to the view, 1 back.
    kx::ImageVector swapDims(const kx::ImageVector& vector, int direction) const;
    kx::SubImgBox getSourceBox(const kx::SubImgBox& viewBox) const;
    /// Both blocks are dense; `extent` is that of the source.
    void transformImage(const void* source, void* target, const kx::ImageVector& extent) const;

private:
    int _voxelSize = 0;
};
