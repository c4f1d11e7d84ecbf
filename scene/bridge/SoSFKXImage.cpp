/*
 * Follows one kernel image output and answers property queries from a cache. A change in the
 * kernel ends in touch, which only marks the cache stale, renumbers the field and notifies the
 * scene graph; the next cached getter then reads the properties in one go. Tiles, the image state
 * and the raw float matrices are asked of the kernel each time. Connecting does not touch, so the
 * caller of connectFromKX has to do so for a new image to be announced. SoSFKXImagePrivate holds
 * the cache, the kernel sensor and a reference to the tag list.
 */
#include "SoSFKXImage.h"

#include "SoGlobalTraceBuffer.h"

#include "kxCAPI.h"
#include "kxRefCounting.h"

#include <algorithm>

namespace {

/// Marks in the trace that a query of the kernel has come back.
void traceResult()
{
    SO_TRACE("SoSFKXImage.cpp:TestResult");
}

using MatrixQuery = int(void* output, float* matrix);

/// The kernel's matrix with columns and rows exchanged, as the scene graph multiplies vectors from the left.
SbMatrix queryMatrix(void* output, MatrixQuery* query)
{
    float values[16] = {};
    const int error = query(output, values);
    traceResult();
    if (error) {
        return SbMatrix::identity();
    }
    // The kernel puts a translation (5, 6, 7) into values[3], values[7] and values[11].
    // Transposed, it stands in the last row, where multVecMatrix expects it.
    return SbMatrix(reinterpret_cast<const SbMat*>(values)).transpose();
}

// Keeps the kernel's order, so callers get the transpose of what queryMatrix returns. Without an
// output or after an error it writes the identity, which is its own transpose and fits either
// order.
void queryRawMatrix(void* output, MatrixQuery* query, float* matrix)
{
    if (output) {
        const int error = query(output, matrix);
        traceResult();
        if (!error) {
            return;
        }
    }
    const SbMatrix identity = SbMatrix::identity();
    std::copy_n(identity[0], 16, matrix);
}

using SizeQuery = int(void* output, int* x, int* y, int* z, int* c, int* t, int* u);

YTImageSize querySize(void* output, SizeQuery* query)
{
    int x = 0, y = 0, z = 0, c = 0, t = 0, u = 0;
    query(output, &x, &y, &z, &c, &t, &u);
    traceResult();
    YTImageSize size;
    size.x = x;
    size.y = y;
    size.z = z;
    size.c = c;
    size.t = t;
    size.u = u;
    return size;
}

} // namespace

/// The connection to the kernel and the image's properties as last read.
class SoSFKXImagePrivate
{
public:
    explicit SoSFKXImagePrivate(SoSFKXImage* field) : owner(field)
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::SoSFKXImagePrivate");
    }

    ~SoSFKXImagePrivate()
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::~SoSFKXImagePrivate");
        releaseTagList();
        // The sensor carries a bare pointer to this object, so it has to go first, or the kernel
        // could call back into freed memory.
        if (kxSensor) {
            KXFieldSensorDetach(kxSensor);
            KXDeleteFieldSensor(kxSensor);
        }
    }

    void connectFromKX(void* output)
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::connectFromKX");
        // Letting go of the old output first makes a null argument the same as disconnecting, and
        // lets one sensor serve one output after another.
        disconnectFromKX();
        if (!output) {
            return;
        }
        kxOutput = output;
        if (!kxSensor) {
            kxSensor = KXCreateFieldSensor(this, kxImageChangedCB);
        }
        KXFieldSensorAttach(kxSensor, kxOutput);
    }

    // The sensor is kept for the next connection and deleted only by the destructor. With kxOutput
    // null, the next cached getter falls back to the defaults.
    void disconnectFromKX()
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::disconnectFromKX");
        if (kxSensor) {
            KXFieldSensorDetach(kxSensor);
        }
        kxOutput = nullptr;
    }

    // Has to run before a cached member is read. Unconnected, it restores the defaults on each
    // call and leaves stale alone; connected, it reads the kernel once after a touch, so a run of
    // getters costs one set of queries.
    void updatePropertiesFromKX()
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::updatePropertiesFromKX");
        if (!kxOutput) {
            resetProperties();
        } else if (stale) {
            // Cleared before the reading, so that a touch arriving meanwhile sets it again and the
            // next getter reads anew.
            stale = false;
            readProperties();
        }
    }

    const kx::ImagePropertyExtension* getImagePropertyExtension(const char* typeName) const
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::getImagePropertyExtension");
        const void* extension = nullptr;
        KXImageGetFirstImagePropertyExtensionByType(kxOutput, typeName, &extension);
        traceResult();
        return static_cast<const kx::ImagePropertyExtension*>(extension);
    }

    YTImageSize size;
    YTImageSize pageSize;
    int dataType = 1;
    float voxelSize[3] = {1, 1, 1};
    double minValue = 0;
    double maxValue = 0;
    SbMatrix voxelToWorld = SbMatrix::identity();
    SbMatrix worldToVoxel = SbMatrix::identity();
    void* dicomTagList = nullptr;
    void* kxOutput = nullptr;
    void* kxSensor = nullptr;
    SoSFKXImage* owner;
    // True at first, so that the first query after the first connection reads the kernel even if
    // nobody has touched the field.
    bool stale = true;
    uint32_t serialNumber = 1;

private:
    static void kxImageChangedCB(void* self, void*)
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::kxImageChangedCB");
        static_cast<SoSFKXImagePrivate*>(self)->kxImageChanged();
    }

    // Reads nothing yet, so several changes in a row cost one reading at the next query.
    void kxImageChanged()
    {
        SO_TRACE("SoSFKXImage.cpp:SoSFKXImagePrivate::kxImageChanged");
        owner->touch();
    }

    void resetProperties()
    {
        size = YTImageSize();
        pageSize = YTImageSize();
        dataType = 1;
        std::fill_n(voxelSize, 3, 1.0f);
        // What the last image had must not be taken for the next one's.
        minValue = 0;
        maxValue = 0;
        releaseTagList();
        voxelToWorld = SbMatrix::identity();
        worldToVoxel = SbMatrix::identity();
    }

    void readProperties()
    {
        KXImageGetVoxelSize(kxOutput, &voxelSize[0], &voxelSize[1], &voxelSize[2]);
        traceResult();
        size = querySize(kxOutput, KXImageGetSize6D);
        pageSize = querySize(kxOutput, KXImageGetPageSize6D);
        int bytesPerVoxel = 0;
        KXImageGetType(kxOutput, &dataType, &bytesPerVoxel);
        traceResult();

        // The old reference goes first and leaves the pointer null, so a query that writes nothing
        // cannot leave the last image's list behind. The reference taken below keeps the new list
        // alive until releaseTagList gives it back.
        releaseTagList();
        KXImageGetDicomTagList(kxOutput, &dicomTagList);
        traceResult();
        if (dicomTagList) {
            static_cast<kx::RefCounting*>(dicomTagList)->ref();
        }

        minValue = 0;
        maxValue = 0;
        KXImageGetMinValue(kxOutput, &minValue);
        traceResult();
        KXImageGetMaxValue(kxOutput, &maxValue);
        traceResult();
        voxelToWorld = queryMatrix(kxOutput, KXImageGetVoxelToWorldMatrix);
        worldToVoxel = queryMatrix(kxOutput, KXImageGetWorldToVoxelMatrix);
    }

    void releaseTagList()
    {
        if (dicomTagList) {
            static_cast<kx::RefCounting*>(dicomTagList)->unref();
            dicomTagList = nullptr;
        }
    }
};

PRIVATE_TYPEID_SOURCE(SoSFKXImage);

void SoSFKXImage::initClass()
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::initClass");
    if (classTypeId == SoType::badType()) {
        SO_SFIELD_INIT_CLASS(SoSFKXImage, inherited);
    }
}

SoSFKXImage::SoSFKXImage()
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::SoSFKXImage");
    _private = std::make_unique<SoSFKXImagePrivate>(this);
}

// Stands here and not in the header because unique_ptr can delete SoSFKXImagePrivate only where
// that class is complete.
SoSFKXImage::~SoSFKXImage()
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::~SoSFKXImage");
    _private.reset();
}

// Copies nothing, like copyFrom: each field has its own connection, made with connectFromKX.
const SoSFKXImage& SoSFKXImage::operator=(const SoSFKXImage&)
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::operator=");
    return *this;
}

void SoSFKXImage::copyFrom(const SoField&)
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::operator=");
}

// Compares the kernel outputs, not the properties, so two unconnected fields are the same. The
// type test protects the cast.
SbBool SoSFKXImage::isSame(const SoField& field) const
{
    return field.getTypeId() == getTypeId() && static_cast<const SoSFKXImage&>(field).getConnector() == getConnector();
}

SbBool SoSFKXImage::readValue(SoInput*)
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::readValue");
    return TRUE;
}

void SoSFKXImage::writeValue(SoOutput*) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::writeValue");
}

void SoSFKXImage::setValue()
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::setValue");
    touch();
}

void SoSFKXImage::touch()
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::touch");
    // The numbers run from 1 to 0x80000000. There the counter is put to 0 and the increment makes
    // it 1, so a number comes back only after 0x80000000 touches.
    if (_private->serialNumber == 0x80000000u) {
        _private->serialNumber = 0;
    }
    ++_private->serialNumber;
    _private->stale = true;
    // Comes last because the notification may make receivers query the field at once, and they
    // have to find the new number and the stale mark.
    inherited::touch();
}

void SoSFKXImage::connectFromKX(void* kernelOutput)
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::connectFromKX");
    _private->connectFromKX(kernelOutput);
}

void SoSFKXImage::disconnectFromKX()
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::disconnectFromKX");
    _private->disconnectFromKX();
}

void* SoSFKXImage::getConnector() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getConnector");
    return _private->kxOutput;
}

bool SoSFKXImage::isValid() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::isValid");
    // State 0 counts as valid. The state is not cached, so the answer can change without a touch.
    return _private->kxOutput && KXGetImageState(_private->kxOutput) == 0;
}

uint32_t SoSFKXImage::getSerialNumber() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getSerialNumber");
    return _private->serialNumber;
}

void SoSFKXImage::getSize(YTImageSize& size) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getSize");
    _private->updatePropertiesFromKX();
    size = _private->size;
}

void SoSFKXImage::getPageSize(YTImageSize& size) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getPageSize");
    _private->updatePropertiesFromKX();
    size = _private->pageSize;
}

void SoSFKXImage::getSize(int& x, int& y) const
{
    YTImageSize size;
    getSize(size);
    x = int(size.x);
    y = int(size.y);
}

void SoSFKXImage::getSize(int& x, int& y, int& z) const
{
    YTImageSize size;
    getSize(size);
    x = int(size.x);
    y = int(size.y);
    z = int(size.z);
}

void SoSFKXImage::getSize(int& x, int& y, int& z, int& c) const
{
    // This call refreshes the cache, so the member can be read directly afterwards. Read before
    // it, c could still be the last image's. The longer forms build on this one in the same way.
    getSize(x, y, z);
    c = int(_private->size.c);
}

void SoSFKXImage::getSize(int& x, int& y, int& z, int& c, int& t) const
{
    getSize(x, y, z, c);
    t = int(_private->size.t);
}

void SoSFKXImage::getSize(int& x, int& y, int& z, int& c, int& t, int& u) const
{
    getSize(x, y, z, c, t);
    u = int(_private->size.u);
}

int SoSFKXImage::getChannels() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getChannels");
    _private->updatePropertiesFromKX();
    return int(_private->size.c);
}

int SoSFKXImage::getTimePoints() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getTimePoints");
    _private->updatePropertiesFromKX();
    return int(_private->size.t);
}

void SoSFKXImage::getType(int& dataType) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getType");
    _private->updatePropertiesFromKX();
    dataType = _private->dataType;
}

void SoSFKXImage::getType(int& dataType, unsigned int& bytesPerVoxel) const
{
    getType(dataType);
    // Worked out from the type number, as readProperties drops the byte count it gets from the
    // kernel.
    bytesPerVoxel = KXSizeOf(dataType);
}

void SoSFKXImage::getVoxelSize(float& x, float& y, float& z) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getVoxelSize");
    _private->updatePropertiesFromKX();
    x = _private->voxelSize[0];
    y = _private->voxelSize[1];
    z = _private->voxelSize[2];
}

void SoSFKXImage::getVoxelSize(float& x, float& y) const
{
    float z;
    getVoxelSize(x, y, z);
}

double SoSFKXImage::getMinValue() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getMinValue");
    _private->updatePropertiesFromKX();
    return _private->minValue;
}

double SoSFKXImage::getMaxValue() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getMaxValue");
    _private->updatePropertiesFromKX();
    return _private->maxValue;
}

// The pointer is only lent: a property query after a touch or a disconnect releases the list. A
// caller that keeps it longer needs a reference of its own.
const DicomTagList* SoSFKXImage::getDicomTagList() const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getDicomTagList");
    _private->updatePropertiesFromKX();
    return static_cast<const DicomTagList*>(_private->dicomTagList);
}

const kx::ImagePropertyExtension* SoSFKXImage::getImagePropertyExtensionByType(const char* typeName) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getImagePropertyExtensionByType");
    _private->updatePropertiesFromKX();
    return typeName ? _private->getImagePropertyExtension(typeName) : nullptr;
}

void SoSFKXImage::getVoxelToWorldMatrix(SbMatrix& matrix) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getVoxelToWorldMatrix");
    _private->updatePropertiesFromKX();
    matrix = _private->voxelToWorld;
}

void SoSFKXImage::getWorldToVoxelMatrix(SbMatrix& matrix) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getWorldToVoxelMatrix");
    _private->updatePropertiesFromKX();
    matrix = _private->worldToVoxel;
}

// Can differ from the SbMatrix form in more than the order: it shows the output's present matrix
// even when another output was connected without a touch.
void SoSFKXImage::getVoxelToWorldMatrix(float* matrix) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getVoxelToWorldMatrix");
    queryRawMatrix(_private->kxOutput, KXImageGetVoxelToWorldMatrix, matrix);
}

void SoSFKXImage::getWorldToVoxelMatrix(float* matrix) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getWorldToVoxelMatrix");
    queryRawMatrix(_private->kxOutput, KXImageGetWorldToVoxelMatrix, matrix);
}

void SoSFKXImage::mapVoxelToWorld(const SbVec3f& voxel, SbVec3f& world) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::mapVoxelToWorld");
    _private->updatePropertiesFromKX();
    // With a scale of 2 and a translation of 10 along x, voxel x 3 lands at 3 * 2 + 10 = 16.
    // mapWorldToVoxel uses the kernel's own opposite matrix, which for this case takes 16 back to
    // 3.
    _private->voxelToWorld.multVecMatrix(voxel, world);
}

void SoSFKXImage::mapWorldToVoxel(const SbVec3f& world, SbVec3f& voxel) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::mapWorldToVoxel");
    _private->updatePropertiesFromKX();
    _private->worldToVoxel.multVecMatrix(world, voxel);
}

void SoSFKXImage::mapVoxelToWorld(float vx, float vy, float vz, float& wx, float& wy, float& wz) const
{
    SbVec3f world;
    mapVoxelToWorld(SbVec3f(vx, vy, vz), world);
    world.getValue(wx, wy, wz);
}

void SoSFKXImage::mapWorldToVoxel(float wx, float wy, float wz, float& vx, float& vy, float& vz) const
{
    SbVec3f voxel;
    mapWorldToVoxel(SbVec3f(wx, wy, wz), voxel);
    voxel.getValue(vx, vy, vz);
}

bool SoSFKXImage::isVoxelInsideImage(const SbVec3f& voxel) const
{
    return isVoxelInsideImage(voxel[0], voxel[1], voxel[2]);
}

bool SoSFKXImage::isVoxelInsideImage(float x, float y, float z) const
{
    _private->updatePropertiesFromKX();
    const YTImageSize& size = _private->size;
    // The lower bound belongs to the image, the upper does not: with a size of 512, 0 and 511.9
    // are inside, -0.5 and 512 are outside. Unconnected, the extent is 0 and no position is
    // inside.
    return x >= 0 && x < float(size.x) && y >= 0 && y < float(size.y) && z >= 0 && z < float(size.z);
}

bool SoSFKXImage::getTile3D(void* buffer, int dataType, int x, int y, int z, int sx, int sy, int sz) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getTile3D");
    _private->updatePropertiesFromKX();
    if (!_private->kxOutput) {
        return false;
    }
    // The kernel takes the address of the pointer, but buffer is this method's own copy. A pointer
    // changed there would not reach the caller, who therefore has to bring the memory.
    const int error = KXImageGetTile3D(_private->kxOutput, &buffer, x, y, z, sx, sy, sz, dataType);
    traceResult();
    return error == 0;
}

bool SoSFKXImage::getScaledTile3D(
    void* buffer, int dataType, int x, int y, int z, int sx, int sy, int sz, double sourceMin, double sourceMax,
    double targetMin, double targetMax) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getScaledTile3D");
    _private->updatePropertiesFromKX();
    if (!_private->kxOutput) {
        return false;
    }
    // Here dataType comes after the box, in this method's parameters before it. All of them are
    // ints, so a mix-up would compile.
    const int error = KXImageGetScaledTile3D(
        _private->kxOutput, &buffer, x, y, z, sx, sy, sz, dataType, sourceMin, sourceMax, targetMin, targetMax);
    traceResult();
    return error == 0;
}

bool SoSFKXImage::getTile6D(void* buffer, int dataType, const YTImageSize& position, const YTImageSize& extent) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getTile6D");
    _private->updatePropertiesFromKX();
    if (!_private->kxOutput) {
        return false;
    }
    // Each component is converted to int for the kernel, so position and extent have to fit into
    // one.
    const int error = KXImageGetTile6D(
        _private->kxOutput, &buffer, int(position.x), int(position.y), int(position.z), int(position.c),
        int(position.t), int(position.u), int(extent.x), int(extent.y), int(extent.z), int(extent.c), int(extent.t),
        int(extent.u), dataType);
    traceResult();
    return error == 0;
}

bool SoSFKXImage::getScaledTile6D(
    void* buffer, int dataType, const YTImageSize& position, const YTImageSize& extent, double sourceMin,
    double sourceMax, double targetMin, double targetMax) const
{
    SO_TRACE("SoSFKXImage.cpp:SoSFKXImage::getScaledTile6D");
    _private->updatePropertiesFromKX();
    if (!_private->kxOutput) {
        return false;
    }
    // Both ranges go to the kernel as given, source before target and minimum before maximum. Four
    // doubles in a row compile in any order.
    const int error = KXImageGetScaledTile6D(
        _private->kxOutput, &buffer, int(position.x), int(position.y), int(position.z), int(position.c),
        int(position.t), int(position.u), int(extent.x), int(extent.y), int(extent.z), int(extent.c), int(extent.t),
        int(extent.u), dataType, sourceMin, sourceMax, targetMin, targetMax);
    traceResult();
    return error == 0;
}
