#pragma once

#include "kxDataTypes.h"
#include "kxDateTime.h"
#include "KXExport.h"
#include "kxImagePropertyExtensionContainer.h"
#include "kxMath.h"
#include "kxRefCounting.h"
#include "kxSubImgBox.h"

#include <memory>
#include <string>
#include <vector>

namespace kx {

/// What every image or part of one has: extent, voxel type and the range of its values.
class KX_EXPORT ImageProperties
{
    KX_ROOT_CLASS(ImageProperties)
public:
    ImageProperties() = default;
    virtual ~ImageProperties();

    virtual void setImgExt(const ImageVector& extent) { _imgExt = extent; }
    ImageVector getImgExt() const { return _imgExt; }
    virtual void setDataType(int type) { _dataType = type; }
    int getDataType() const { return _dataType; }
    void setMinVoxelValue(double value) { _minValue = value; }
    void setMaxVoxelValue(double value) { _maxValue = value; }
    double getMinVoxelValue() const { return _minValue; }
    double getMaxVoxelValue() const { return _maxValue; }
    KXuint64 getNumVoxels() const
    {
        const KXint64 count = _imgExt.componentProduct();
        return count < 0 ? 0 : KXuint64(count);
    }
    SubImgBox getImageBox() const { return SubImgBox(ImageVector(), _imgExt + -1); }

    virtual bool isUpToDate() const { return _isUpToDate; }
    virtual void setUpToDate() { _isUpToDate = true; }
    /// In a module's calcOutImageProps: there is no image.
    virtual void setOutOfDate() { _isUpToDate = false; }

protected:
    int _dataType = 1;
    ImageVector _imgExt;
    double _minValue = 0;
    double _maxValue = 255;

private:
    bool _isUpToDate = false;
};

/// An image's place in the world and what else is known of the patient and the scan.
///
/// The voxel size is the length of the matrix's first three columns. The first voxel's centre, which is the origin of
/// DICOM, ITK and VTK, has the voxel coordinates (0.5, 0.5, 0.5).
class KX_EXPORT MedicalImageProperties : public ImageProperties
{
    KX_CLASS(MedicalImageProperties, ImageProperties)
public:
    MedicalImageProperties() = default;
    MedicalImageProperties(const MedicalImageProperties& other);
    MedicalImageProperties& operator=(const MedicalImageProperties& other);
    ~MedicalImageProperties() override;

    const Tmat4& getToWorldMatrix() const { return _toWorld; }
    void setToWorldMatrix(const Tmat4& matrix);
    void setToWorldMatrix(const float* matrix16);
    /// The identity when the other matrix has no inverse.
    const Tmat4& getToVoxelMatrix() const { return _toVoxel; }
    void getToVoxelMatrix(float* matrix16) const;
    bool isToWorldMatrixValid() const { return _isToWorldValid; }
    void getVoxelSize(float& x, float& y, float& z) const;
    void getVoxelSize(double& x, double& y, double& z) const;
    /// Keeps directions and position. A column without direction becomes its axis.
    void setVoxelSize(double x, double y, double z);

    ImagePropertyExtensionContainer& getImagePropertyExtensions() { return _extensions; }
    const ImagePropertyExtensionContainer& getImagePropertyExtensions() const { return _extensions; }
    const RefCounting* getDicomTagList() const { return _dicomTagList; }
    /// Takes a reference.
    void setDicomTagList(const RefCounting* list);

    /// What the channels, time points and user dimension stand for.
    std::vector<std::string> cDimInfos, uDimInfos;
    std::vector<DateTime> tDimInfos;

private:
    Tmat4 _toWorld;
    Tmat4 _toVoxel;
    bool _isToWorldValid = true;
    ImagePropertyExtensionContainer _extensions;
    const RefCounting* _dicomTagList = nullptr;
};

/// A box of voxels in memory that belongs to somebody else.
class KX_EXPORT SubImg : public ImageProperties
{
    KX_CLASS(SubImg, ImageProperties)
public:
    SubImg() = default;

    void setDataType(int type) override
    {
        ImageProperties::setDataType(type);
        _voxelSize = KXSizeOf(type);
    }
    int getVoxelByteSize() const { return _voxelSize; }
    SubImgBox getBox() const { return SubImgBox(_origin, _origin + _imgExt + -1); }
    /// Sets extent and position; the voxels lie densely, x fastest.
    void setBox(const SubImgBox& box)
    {
        _imgExt = box.getExtent();
        _origin = box.first;
        _strides = _imgExt.strides();
    }
    void* getData() const { return _data; }
    virtual void setData(void* data) { _data = data; }
    /// Distances between neighbours, in voxels.
    const ImageVector& getStrides() const { return _strides; }
    KXint64 getVoxelOffset(const ImageVector& position) const { return ImageVector::dot(position, _strides); }

protected:
    ImageVector _origin;
    void* _data = nullptr;
    ImageVector _strides;
    int _voxelSize = 0;
};

/// A whole image in one block. Nothing fills it here.
class KX_EXPORT MemoryImg
{
    KX_ROOT_CLASS(MemoryImg)
public:
    MemoryImg() = default;
    virtual ~MemoryImg() = default;

    bool isManualControl() const { return false; }
    bool isValid() const { return false; }
    SubImg& getSubImg() { return _subImg; }
    const SubImg& getSubImg() const { return _subImg; }
    void clear() {}

private:
    SubImg _subImg;
};

class ImagePages;

/// A module's output image, computed page by page when somebody asks for voxels.
class KX_EXPORT PagedImg : public MedicalImageProperties
{
    KX_CLASS(PagedImg, MedicalImageProperties)
public:
    PagedImg();
    ~PagedImg() override;
    PagedImg(const PagedImg&) = delete;
    PagedImg& operator=(const PagedImg&) = delete;

    ImageVector getPageExt() const { return _pageExt; }
    void setPageExt(const ImageVector& extent) { _pageExt = extent; }
    /// How many pages there are in each dimension.
    ImageVector getPageSetExt() const;
    KXuint64 getPageMemorySize() const;
    void clearPages();
    MemoryImg& getMemoryImg() { return _memoryImg; }

    /// Drops the pages. False when the image was stale already.
    bool invalidate();

private:
    friend class ImageRequest;
    enum class State { Stale, InCalculation, Fresh, Failed };

    ImageVector _pageExt{128, 128, 1, 1, 1, 1};
    ImageVector _pageStrides; ///< from a page's position to its number
    State _state = State::Stale;
    int _errorCode = 0;
    /// Grows whenever the image becomes stale, so that a request can see that its image is another one now.
    unsigned _generation = 0;
    bool _isFirstPage = true;
    bool _isFaultReported = false; ///< since the image was last valid
    std::unique_ptr<ImagePages> _pages;
    MemoryImg _memoryImg;
};

} // namespace kx
