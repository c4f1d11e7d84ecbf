#pragma once

#include "GlintExport.h"
#include "gnBBox.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

// Scene files store the values of these three enumerations.

enum GN_MASK_FIGURES : int {
    GN_MASK_BOX = 1,
    GN_MASK_SPHERE = 2,
    GN_MASK_CYLINDER = 3,
    GN_MASK_CLIP_PLANE = 4,
    GN_MASK_CLIPPLANE = GN_MASK_CLIP_PLANE,
    GN_MASK_WEDGE = 5,
    GN_MASK_OPEN_WEDGE = 6,
    GN_MASK_CONE = 7,
    GN_MASK_OPEN_CONE = 8,
    GN_MASK_HALF_SPHERE = 9,
    GN_MASK_QUARTER_SPHERE = 10,
    GN_MASK_EIGHTH_SPHERE = 11,
    GN_MASK_VOLUME = 12, ///< every voxel
    GN_MASK_FILL = GN_MASK_VOLUME,
    GN_MASK_DILATE = 13,
    GN_MASK_ERODE = 14,
    GN_MASK_USER = 15 ///< the function given to setRasterFunction()
};

enum GN_MASK_OPS : int {
    GN_MASK_SET = 1,
    GN_MASK_AND = 2,
    GN_MASK_OR = 3,
    GN_MASK_XOR = 4,
    GN_MASK_ANY = 5 ///< no valid operation
};

/// How a block of 3 x 3 x 3 voxels on a figure's border is painted.
enum GN_MASK_PRECISION : int {
    GN_MASK_PRECISION_CENTER = 1, ///< whole, if its centre is inside
    GN_MASK_PRECISION_VOTE = 2,   ///< whole, if four of seven samples are inside
    GN_MASK_PRECISION_VOXEL = 3,  ///< voxel by voxel
    GN_MASK_RAW = GN_MASK_PRECISION_CENTER,
    GN_MASK_MEDIUM = GN_MASK_PRECISION_VOTE,
    GN_MASK_HIGH = GN_MASK_PRECISION_VOXEL
};

/// Sixteen binary masks over one volume, one bit each in a word a voxel; renderers hide the voxels whose bits are set.
///
/// Figures are painted into chosen bits. Every drawing pushes the box that it changed on a stack, so that a renderer
/// can ask what changed since it last looked. Coordinates and indices are not checked.
class GLINT_EXPORT gnMask
{
public:
    /// Not zero for a point, in voxel coordinates, inside the figure.
    using RasterFunction = short (*)(float x, float y, float z, gnMask* mask);

    /// Works on `data`, which stays the caller's, or else on zeroed words of its own.
    gnMask(unsigned sizeX, unsigned sizeY, unsigned sizeZ, std::uint16_t* data = nullptr);
    /// A copy owns its words.
    gnMask(const gnMask& other);
    gnMask& operator=(const gnMask& other);
    virtual ~gnMask();

    // Layout: x runs fastest

    unsigned getSizeX() const { return _size[0]; }
    unsigned getSizeY() const { return _size[1]; }
    unsigned getSizeZ() const { return _size[2]; }
    /// The number of voxels.
    std::size_t getSize() const { return getStrideZ() * _size[2]; }
    void getSize(unsigned* x, unsigned* y, unsigned* z) const;
    bool hasSize(unsigned x, unsigned y, unsigned z) const { return _size == std::array{x, y, z}; }
    unsigned getTypeSize() const { return sizeof(std::uint16_t); }
    std::size_t getStrideX() const { return 1; }
    std::size_t getStrideY() const { return _size[0]; }
    std::size_t getStrideZ() const { return std::size_t(_size[0]) * _size[1]; }
    void getStrides(std::size_t* x, std::size_t* y, std::size_t* z) const;
    /// Voxel (0, 0, 0), after the shift.
    std::uint16_t* getMaskData() { return _origin; }
    const std::uint16_t* getMaskData() const { return _origin; }

    /// Moves voxel (0, 0, 0) within the caller's array, which must hold getShift() + getSize() words.
    void setShift(unsigned x, unsigned y, unsigned z);
    void setShiftX(unsigned x) { setShift(x, _shift[1], _shift[2]); }
    void setShiftY(unsigned y) { setShift(_shift[0], y, _shift[2]); }
    void setShiftZ(unsigned z) { setShift(_shift[0], _shift[1], z); }
    unsigned getShiftX() const { return _shift[0]; }
    unsigned getShiftY() const { return _shift[1]; }
    unsigned getShiftZ() const { return _shift[2]; }
    std::size_t getShift() const { return indexOf(_shift[0], _shift[1], _shift[2]); }
    void getShift(unsigned* x, unsigned* y, unsigned* z) const;

    // Single voxels. Without `bits` the mask's own (getMMask) count. Edits push no box.

    std::uint16_t getMask(std::size_t index) const { return _origin[index]; }
    std::uint16_t getMask(unsigned x, unsigned y, unsigned z) const { return _origin[indexOf(x, y, z)]; }
    /// 1 when none of the bits is set.
    short maskTest(std::size_t index) const { return !invMaskTest(index); }
    short maskTest(std::size_t index, std::uint16_t bits) const { return !invMaskTest(index, bits); }
    short maskTest(unsigned x, unsigned y, unsigned z) const { return !invMaskTest(x, y, z); }
    short maskTest(unsigned x, unsigned y, unsigned z, std::uint16_t bits) const { return !invMaskTest(x, y, z, bits); }
    /// Those of the bits that are set.
    std::uint16_t invMaskTest(std::size_t index) const { return getMask(index) & _pen.bits; }
    std::uint16_t invMaskTest(std::size_t index, std::uint16_t bits) const { return getMask(index) & bits; }
    std::uint16_t invMaskTest(unsigned x, unsigned y, unsigned z) const { return getMask(x, y, z) & _pen.bits; }
    std::uint16_t invMaskTest(unsigned x, unsigned y, unsigned z, std::uint16_t bits) const
    {
        return getMask(x, y, z) & bits;
    }
    void maskSet(unsigned x, unsigned y, unsigned z, std::uint16_t bits) { _origin[indexOf(x, y, z)] = bits; }
    void maskAnd(unsigned x, unsigned y, unsigned z, std::uint16_t bits) { _origin[indexOf(x, y, z)] &= bits; }
    void maskOr(unsigned x, unsigned y, unsigned z, std::uint16_t bits) { _origin[indexOf(x, y, z)] |= bits; }
    void maskXor(unsigned x, unsigned y, unsigned z, std::uint16_t bits) { _origin[indexOf(x, y, z)] ^= bits; }
    void maskSet(unsigned x, unsigned y, unsigned z) { maskSet(x, y, z, _pen.bits); }
    void maskAnd(unsigned x, unsigned y, unsigned z) { maskAnd(x, y, z, _pen.bits); }
    void maskOr(unsigned x, unsigned y, unsigned z) { maskOr(x, y, z, _pen.bits); }
    void maskXor(unsigned x, unsigned y, unsigned z) { maskXor(x, y, z, _pen.bits); }

    short isInside(unsigned x, unsigned y, unsigned z) const { return x < _size[0] && y < _size[1] && z < _size[2]; }
    short isInside(int x, int y, int z) const { return isInside(unsigned(x), unsigned(y), unsigned(z)); }
    short isInside(float x, float y, float z) const;
    /// The squared distance of a point from the nearest voxel; 0 inside.
    float SqrDistToVol(float x, float y, float z) const;

    // What draw() paints

    void setFigure(GN_MASK_FIGURES figure) { _pen.figure = figure; }
    GN_MASK_FIGURES getFigure() const { return _pen.figure; }
    void setMMask(std::uint16_t bits) { _pen.bits = bits; }
    std::uint16_t getMMask() const { return _pen.bits; }
    void setOperation(GN_MASK_OPS operation) { _pen.operation = operation; }
    GN_MASK_OPS getOperation() const { return _pen.operation; }
    void setMorphMask(std::uint16_t bits) { _pen.morphBits = bits; }
    std::uint16_t getMorphMask() const { return _pen.morphBits; }
    void setPrecision(GN_MASK_PRECISION precision) { _pen.precision = precision; }
    GN_MASK_PRECISION getPrecision() const { return _pen.precision; }
    /// A block whose centre and corners are inside is painted without further questions.
    void setRasterFunction(RasterFunction function) { _pen.rasterFunction = function; }
    RasterFunction getRasterFunction() const { return _pen.rasterFunction; }
    /// A point inside the user's figure. It is only stored: drawing finds a figure wherever it lies.
    void setUserStart(float x, float y, float z) { _pen.userStart = {x, y, z}; }
    void getUserStart(float* x, float* y, float* z) const;

    /// Where the figure lies: two matrices in OpenGL's order, each the inverse of the other.
    void setTransform(const float objectToMask[16], const float maskToObject[16]);
    void getTransform(float objectToMask[16], float maskToObject[16]) const;
    void point2MaskCoords(float& x, float& y, float& z) const;
    void point2ObjCoords(float& x, float& y, float& z) const;

    /// Combines the words inside the figure with `bits` and returns how many it met. Dilation and erosion grow and
    /// shrink the voxels that have one of `bits`, by setting and clearing `morphBits`; they clear bit 15 everywhere.
    virtual std::size_t
    draw(GN_MASK_FIGURES figure, std::uint16_t bits, GN_MASK_OPS operation, std::uint16_t morphBits);
    virtual std::size_t draw(GN_MASK_FIGURES figure, GN_MASK_OPS operation, std::uint16_t morphBits);
    virtual std::size_t draw();

    // The built-in figures, about the origin of their own coordinates

    static short isBox(float x, float y, float z, gnMask* mask);
    static short isSph(float x, float y, float z, gnMask* mask);
    static short isCyl(float x, float y, float z, gnMask* mask);
    static short isCPl(float x, float y, float z, gnMask* mask);
    static short isWed(float x, float y, float z, gnMask* mask);
    static short isOWd(float x, float y, float z, gnMask* mask);
    static short isCon(float x, float y, float z, gnMask* mask);
    static short isOCn(float x, float y, float z, gnMask* mask);
    static short isHSp(float x, float y, float z, gnMask* mask);
    static short isQSp(float x, float y, float z, gnMask* mask);
    static short isESp(float x, float y, float z, gnMask* mask);

    // The stack of changed boxes. While it is inactive nothing is pushed or widened.

    /// The top box for a negative index, an empty one beyond the top.
    virtual gnBBox getBBox(int index) const;
    /// The union of the boxes from `index` to the top.
    virtual gnBBox getBBoxSince(int index) const;
    /// The index of the top box; -1 without one.
    virtual int getMaskCompareCounter() const { return int(_boxes.size()) - 1; }
    virtual void activateBBStack(short active) { _boxesActive = active; }
    virtual short isBBStackActive() const { return _boxesActive; }
    virtual void pushEmptyBBox();
    virtual void pushStackTopCopy();
    /// Bricks have 12 voxels a side.
    virtual void expandBoxByBrick(int brickX, int brickY, int brickZ);
    virtual void expandBoxToVolume();

protected:
    virtual void fillMaskVolume(std::uint16_t value);
    virtual void andMaskVolume(std::uint16_t value);
    virtual void orMaskVolume(std::uint16_t value);
    virtual void xorMaskVolume(std::uint16_t value);
    virtual void dilate(std::uint16_t testBits, std::uint16_t setBits);
    virtual void erode(std::uint16_t testBits, std::uint16_t clearBits);
    virtual std::size_t drawFigure(RasterFunction test, std::uint16_t bits, GN_MASK_OPS operation);

private:
    using Matrix = std::array<float, 16>;

    struct Pen
    {
        GN_MASK_FIGURES figure = GN_MASK_BOX;
        GN_MASK_OPS operation = GN_MASK_SET;
        GN_MASK_PRECISION precision = GN_MASK_PRECISION_CENTER;
        std::uint16_t bits = 0xffff;
        std::uint16_t morphBits = 1;
        RasterFunction rasterFunction = nullptr;
        std::array<float, 3> userStart{};
        Matrix objectToMask{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
        Matrix maskToObject = objectToMask;
    };

    std::size_t indexOf(unsigned x, unsigned y, unsigned z) const { return x + y * getStrideY() + z * getStrideZ(); }
    void allocate(std::size_t words);

    std::array<unsigned, 3> _size{};
    std::array<unsigned, 3> _shift{};
    std::vector<std::uint16_t> _ownWords;
    std::uint16_t* _base = nullptr;
    std::uint16_t* _origin = nullptr;
    Pen _pen;
    std::vector<gnBBox> _boxes;
    short _boxesActive = 1;
};
