#include "kxImages.h"

#include "kxPages.h"

namespace kx {

KX_CLASS_SOURCE(ImageProperties)
KX_CLASS_SOURCE(MedicalImageProperties)
KX_CLASS_SOURCE(SubImg)
KX_CLASS_SOURCE(MemoryImg)
KX_CLASS_SOURCE(PagedImg)

ImageProperties::~ImageProperties() = default;

MedicalImageProperties::MedicalImageProperties(const MedicalImageProperties& other) : ImageProperties(other)
{
    *this = other;
}

MedicalImageProperties& MedicalImageProperties::operator=(const MedicalImageProperties& other)
{
    ImageProperties::operator=(other);
    _toWorld = other._toWorld;
    _toVoxel = other._toVoxel;
    _isToWorldValid = other._isToWorldValid;
    _extensions = other._extensions;
    setDicomTagList(other._dicomTagList);
    cDimInfos = other.cDimInfos;
    uDimInfos = other.uDimInfos;
    tDimInfos = other.tDimInfos;
    return *this;
}

MedicalImageProperties::~MedicalImageProperties()
{
    if (_dicomTagList) {
        _dicomTagList->unref();
    }
}

void MedicalImageProperties::setToWorldMatrix(const Tmat4& matrix)
{
    _toWorld = matrix;
    _toVoxel = matrix.inverse(&_isToWorldValid);
}

void MedicalImageProperties::setToWorldMatrix(const float* matrix16)
{
    Tmat4 matrix;
    for (size_t i = 0; i < 16; ++i) {
        matrix.data()[i] = static_cast<double>(matrix16[i]);
    }
    setToWorldMatrix(matrix);
}

void MedicalImageProperties::getToVoxelMatrix(float* matrix16) const
{
    for (size_t i = 0; i < 16; ++i) {
        matrix16[i] = static_cast<float>(_toVoxel.data()[i]);
    }
}

void MedicalImageProperties::getVoxelSize(double& x, double& y, double& z) const
{
    double* const sizes[] = {&x, &y, &z};
    for (size_t column = 0; column < 3; ++column) {
        *sizes[column] = Tvec3(_toWorld[0][column], _toWorld[1][column], _toWorld[2][column]).length();
    }
}

void MedicalImageProperties::getVoxelSize(float& x, float& y, float& z) const
{
    double size[3];
    getVoxelSize(size[0], size[1], size[2]);
    x = static_cast<float>(size[0]);
    y = static_cast<float>(size[1]);
    z = static_cast<float>(size[2]);
}

void MedicalImageProperties::setVoxelSize(double x, double y, double z)
{
    double former[3];
    getVoxelSize(former[0], former[1], former[2]);
    const double wanted[] = {x, y, z};
    Tmat4 matrix = _toWorld;
    for (size_t column = 0; column < 3; ++column) {
        for (size_t row = 0; row < 3; ++row) {
            matrix[row][column] = former[column] > 0 ? matrix[row][column] * wanted[column] / former[column]
                                  : row == column    ? wanted[column]
                                                     : 0;
        }
    }
    setToWorldMatrix(matrix);
}

void MedicalImageProperties::setDicomTagList(const RefCounting* list)
{
    const RefCounting* const former = _dicomTagList;
    if (list) {
        list->ref();
    }
    _dicomTagList = list;
    if (former) {
        former->unref();
    }
}

PagedImg::PagedImg() : _pages(std::make_unique<ImagePages>()) {}

PagedImg::~PagedImg() = default;

ImageVector PagedImg::getPageSetExt() const
{
    ImageVector count;
    for (int i = 0; i < 6; ++i) {
        count[i] = _pageExt[i] > 0 ? (_imgExt[i] + _pageExt[i] - 1) / _pageExt[i] : 0;
    }
    return count;
}

KXuint64 PagedImg::getPageMemorySize() const
{
    return _pages->getSize();
}

void PagedImg::clearPages()
{
    _pages->clear();
}

bool PagedImg::invalidate()
{
    if (_state == State::Stale || _state == State::InCalculation) {
        return false;
    }
    _state = State::Stale;
    ++_generation;
    setOutOfDate();
    clearPages();
    return true;
}

} // namespace kx
