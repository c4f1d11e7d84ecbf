#include "gnMask.h"

#include "gnAllocate.h"
#include "gnMaskPainter.h"
#include "gnOutputs.h"
#include "gnVector.h"

#include <algorithm>
#include <cmath>

namespace {

void applyMaskMatrix(const std::array<float, 16>& m, float& x, float& y, float& z)
{
    const auto component = [&, px = x, py = y, pz = z](int i) {
        return m[i] * px + m[4 + i] * py + m[8 + i] * pz + m[12 + i];
    };
    const float w = component(3);
    x = component(0) / w;
    y = component(1) / w;
    z = component(2) / w;
}

template <class Edit> void editMaskWords(gnMask& mask, Edit edit)
{
    std::uint16_t* words = mask.getMaskData();
    std::transform(words, words + mask.getSize(), words, edit);
}

/// Edits the voxels on one side of the border between those that have one of `testBits` and those that have none:
/// first it marks them in bit 15, so that no edit counts for the next voxel.
template <class Edit> void editMaskBorder(gnMask& mask, std::uint16_t testBits, bool innerSide, Edit edit)
{
    constexpr std::uint16_t mark = 0x8000;
    testBits &= ~mark;
    const std::size_t width = mask.getSizeX();
    const auto isAcross = [=](std::uint16_t word) { return ((word & testBits) != 0) != innerSide; };

    std::uint16_t* row = mask.getMaskData();
    for (unsigned z = 0; z < mask.getSizeZ(); ++z) {
        for (unsigned y = 0; y < mask.getSizeY(); ++y, row += width) {
            // Where a neighbour is missing, the voxel stands in for it.
            const std::uint16_t* south = y > 0 ? row - width : row;
            const std::uint16_t* north = y + 1 < mask.getSizeY() ? row + width : row;
            const std::uint16_t* below = z > 0 ? row - mask.getStrideZ() : row;
            const std::uint16_t* above = z + 1 < mask.getSizeZ() ? row + mask.getStrideZ() : row;
            for (std::size_t x = 0; x < width; ++x) {
                const bool onBorder =
                    !isAcross(row[x]) &&
                    (isAcross(row[x - (x > 0)]) || isAcross(row[x + (x + 1 < width)]) || isAcross(south[x]) ||
                     isAcross(north[x]) || isAcross(below[x]) || isAcross(above[x]));
                row[x] = onBorder ? row[x] | mark : row[x] & ~mark;
            }
        }
    }
    editMaskWords(mask, [=](std::uint16_t word) { return (word & mark ? edit(word) : word) & ~mark; });
}

bool isInUnitBall(float x, float y, float z)
{
    return x * x + y * y + z * z <= 1;
}

bool isInOpenWedge(float x, float y, float z)
{
    return std::abs(y) < 1 && std::abs(x) - z < 1;
}

bool isInOpenCone(float x, float y, float z)
{
    return 2 * std::sqrt(x * x + z * z) + y < 1;
}

} // namespace

gnMask::gnMask(unsigned sizeX, unsigned sizeY, unsigned sizeZ, std::uint16_t* data)
    : _size{sizeX, sizeY, sizeZ}, _base(data)
{
    if (!data) {
        const bool overflows = sizeZ != 0 && getStrideZ() > SIZE_MAX / sizeZ;
        allocate(overflows ? SIZE_MAX : getSize());
    }
    _origin = _base;
}

gnMask::gnMask(const gnMask& other)
{
    *this = other;
}

gnMask& gnMask::operator=(const gnMask& other)
{
    if (this == &other) {
        return *this;
    }
    _size = other._size;
    _shift = other._shift;
    allocate(getShift() + getSize());
    std::copy_n(other._base, _ownWords.size(), _base);
    _origin = _base + getShift();
    _pen = other._pen;
    _boxes = other._boxes;
    _boxesActive = other._boxesActive;
    return *this;
}

gnMask::~gnMask() = default;

void gnMask::allocate(std::size_t words)
{
    gnAllocateOrExit("Error in MaskVolume::MaskVolume: Not enough memory.", [&] { _ownWords.resize(words); });
    _base = _ownWords.data();
}

// Layout and settings

void gnMask::getSize(unsigned* x, unsigned* y, unsigned* z) const
{
    gnStoreEach({x, y, z}, _size);
}

void gnMask::getStrides(std::size_t* x, std::size_t* y, std::size_t* z) const
{
    gnStoreEach({x, y, z}, std::array{getStrideX(), getStrideY(), getStrideZ()});
}

void gnMask::setShift(unsigned x, unsigned y, unsigned z)
{
    _shift = {x, y, z};
    _origin = _base + getShift();
}

void gnMask::getShift(unsigned* x, unsigned* y, unsigned* z) const
{
    gnStoreEach({x, y, z}, _shift);
}

short gnMask::isInside(float x, float y, float z) const
{
    return x >= 0 && y >= 0 && z >= 0 && x < float(_size[0]) && y < float(_size[1]) && z < float(_size[2]);
}

float gnMask::SqrDistToVol(float x, float y, float z) const
{
    const auto beyond = [](float value, unsigned size) {
        return value < 0 ? -value : value < float(size) ? 0 : value - float(size) + 1;
    };
    return gnVector3d(beyond(x, _size[0]), beyond(y, _size[1]), beyond(z, _size[2])).length2();
}

void gnMask::getUserStart(float* x, float* y, float* z) const
{
    gnStoreEach({x, y, z}, _pen.userStart);
}

void gnMask::setTransform(const float objectToMask[16], const float maskToObject[16])
{
    std::copy_n(objectToMask, 16, _pen.objectToMask.begin());
    std::copy_n(maskToObject, 16, _pen.maskToObject.begin());
}

void gnMask::getTransform(float objectToMask[16], float maskToObject[16]) const
{
    std::copy_n(_pen.objectToMask.begin(), 16, objectToMask);
    std::copy_n(_pen.maskToObject.begin(), 16, maskToObject);
}

void gnMask::point2MaskCoords(float& x, float& y, float& z) const
{
    applyMaskMatrix(_pen.objectToMask, x, y, z);
}

void gnMask::point2ObjCoords(float& x, float& y, float& z) const
{
    applyMaskMatrix(_pen.maskToObject, x, y, z);
}

// Figures

short gnMask::isBox(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return std::abs(x) < 1 && std::abs(y) < 1 && std::abs(z) < 1;
}

short gnMask::isSph(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return isInUnitBall(x, y, z);
}

short gnMask::isCyl(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return std::abs(y) < 1 && x * x + z * z < 1;
}

short gnMask::isCPl(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return y < 0;
}

short gnMask::isWed(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return z < 1 && isInOpenWedge(x, y, z);
}

short gnMask::isOWd(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return isInOpenWedge(x, y, z);
}

short gnMask::isCon(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return y > -1 && isInOpenCone(x, y, z);
}

short gnMask::isOCn(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return isInOpenCone(x, y, z);
}

short gnMask::isHSp(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return y >= 0 && isInUnitBall(x, y, z);
}

short gnMask::isQSp(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return x >= 0 && y >= 0 && isInUnitBall(x, y, z);
}

short gnMask::isESp(float x, float y, float z, gnMask* mask)
{
    mask->point2ObjCoords(x, y, z);
    return x >= 0 && y >= 0 && z >= 0 && isInUnitBall(x, y, z);
}

// Drawing

std::size_t gnMask::draw(GN_MASK_FIGURES figure, std::uint16_t bits, GN_MASK_OPS operation, std::uint16_t morphBits)
{
    pushEmptyBBox();
    if (figure == GN_MASK_DILATE) {
        dilate(bits, morphBits);
    } else if (figure == GN_MASK_ERODE) {
        erode(bits, morphBits);
    } else if (figure != GN_MASK_VOLUME) {
        const RasterFunction test = figure == GN_MASK_USER ? _pen.rasterFunction : gnMaskPainter::testOf(figure);
        return test ? drawFigure(test, bits, operation) : 0;
    } else if (operation >= GN_MASK_SET && operation <= GN_MASK_XOR) {
        static constexpr std::array operations{
            &gnMask::fillMaskVolume, &gnMask::andMaskVolume, &gnMask::orMaskVolume, &gnMask::xorMaskVolume};
        (this->*operations[operation - GN_MASK_SET])(bits);
    } else {
        return 0;
    }
    expandBoxToVolume();
    return getSize();
}

std::size_t gnMask::draw(GN_MASK_FIGURES figure, GN_MASK_OPS operation, std::uint16_t morphBits)
{
    return draw(figure, _pen.bits, operation, morphBits);
}

std::size_t gnMask::draw()
{
    return draw(_pen.figure, _pen.bits, _pen.operation, _pen.morphBits);
}

std::size_t gnMask::drawFigure(RasterFunction test, std::uint16_t bits, GN_MASK_OPS operation)
{
    return gnMaskPainter(*this, test, bits, operation).paint();
}

void gnMask::fillMaskVolume(std::uint16_t value)
{
    std::fill_n(_origin, getSize(), value);
}

void gnMask::andMaskVolume(std::uint16_t value)
{
    editMaskWords(*this, [=](std::uint16_t word) { return word & value; });
}

void gnMask::orMaskVolume(std::uint16_t value)
{
    editMaskWords(*this, [=](std::uint16_t word) { return word | value; });
}

void gnMask::xorMaskVolume(std::uint16_t value)
{
    editMaskWords(*this, [=](std::uint16_t word) { return word ^ value; });
}

void gnMask::dilate(std::uint16_t testBits, std::uint16_t setBits)
{
    editMaskBorder(*this, testBits, false, [=](std::uint16_t word) { return word | setBits; });
}

void gnMask::erode(std::uint16_t testBits, std::uint16_t clearBits)
{
    editMaskBorder(*this, testBits, true, [=](std::uint16_t word) { return word & ~clearBits; });
}

// Changed boxes

gnBBox gnMask::getBBox(int index) const
{
    const std::size_t position = index < 0 ? _boxes.size() - 1 : std::size_t(index);
    return position < _boxes.size() ? _boxes[position] : gnBBox();
}

gnBBox gnMask::getBBoxSince(int index) const
{
    gnBBox all;
    for (std::size_t i = std::max(index, 0); i < _boxes.size(); ++i) {
        all.expandBox(_boxes[i]);
    }
    return all;
}

void gnMask::pushEmptyBBox()
{
    if (_boxesActive) {
        gnAllocateOrExit("Error in MaskVolume::pushEmptyBBox: Not enough memory(2).", [&] { _boxes.emplace_back(); });
    }
}

void gnMask::pushStackTopCopy()
{
    if (_boxesActive && !_boxes.empty()) {
        const gnBBox top = _boxes.back();
        pushEmptyBBox();
        _boxes.back() = top;
    }
}

void gnMask::expandBoxByBrick(int brickX, int brickY, int brickZ)
{
    if (_boxesActive && !_boxes.empty()) {
        constexpr int edge = gnMaskPainter::brickEdge;
        const int x = brickX * edge;
        const int y = brickY * edge;
        const int z = brickZ * edge;
        _boxes.back().expandBox(gnBBox(x, x + edge, y, y + edge, z, z + edge));
    }
}

void gnMask::expandBoxToVolume()
{
    if (_boxesActive && !_boxes.empty()) {
        _boxes.back().setBox(0, int(_size[0]) + 1, 0, int(_size[1]) + 1, 0, int(_size[2]) + 1);
    }
}
