#pragma once

#include "kxCarrierType.h"
#include "kxErrorOutput.h"
#include "kxImages.h"

#include <cstdint>

namespace kx {

/// A part of an image seen as voxels of type T. The voxels belong to whoever owns the part.
///
/// No position is checked: one outside the part gives an address outside it.
template <class T> class TSubImg : public SubImg
{
public:
    explicit TSubImg(SubImg& source)
    {
        KX_TRACE("TSubImg( )");
        try {
            setBox(source.getBox());
            ImageProperties::setDataType(source.getDataType());
            _voxelSize = KXSizeOf(source.getDataType());
            TSubImg::setData(source.getData());
            if (source.getData() && source.getDataType() != CarrierId<T>::get()) {
                KXErrorOutput.printAndNotify(
                    KX_FATAL, "KX", "Function=", "TSubImg::TSubImg()", KX_BAD_DATA_TYPE,
                    "Mismatch of data type between argument and template typename.", "kxTSubImg", 166);
            }
        } catch (...) {
            KXPrintAndNotifyFatal("kxTSubImg", 169, KX_UNKNOWN_EXCEPTION);
            throw;
        }
    }

    void setData(void* data) override
    {
        _data = data;
        _typedData = static_cast<T*>(data);
        const SubImgBox box = getBox();
        const ImageVector lowest = ImageVector::componentMin(box.first, box.last);
        _baseAddress = reinterpret_cast<uintptr_t>(data) - uintptr_t(getVoxelOffset(lowest)) * sizeof(T);
        _cursor = _typedData;
    }

    /// The voxel at a position in the image.
    T* voxelPointer(const ImageVector& position) const
    {
        return reinterpret_cast<T*>(_baseAddress + uintptr_t(getVoxelOffset(position)) * sizeof(T));
    }

    void placeCursor(const ImageVector& position) { _cursor = voxelPointer(position); }
    void advanceCursorX() { _cursor += _strides.x; }
    void writeAtCursor(const T& value) { *_cursor = value; }

    void fillSubImg(const T& value)
    {
        KX_TRACE("TSubImg::fillSubImg( )");
        struct CurrentType
        {
            explicit CurrentType(int type) : saved(KXTypeInfosPushAndSetBoth(type)) {}
            ~CurrentType() { KXTypeInfosPop(saved); }
            int saved;
        } currentType(getDataType());
        try {
            if (!_typedData) {
                KXPrintAndNotifyFatal("kxTSubImg", 1236, KX_BAD_POINTER_OR_0);
                throw int(KX_BAD_POINTER_OR_0);
            }
            T* const end = _typedData + getNumVoxels();
            for (T* voxel = _typedData; voxel != end; ++voxel) {
                *voxel = value;
            }
        } catch (...) {
            KXPrintAndNotifyFatal("kxTSubImg", 1245, KX_UNKNOWN_EXCEPTION);
            throw;
        }
    }

private:
    T* _typedData = nullptr;
    uintptr_t _baseAddress = 0;
    T* _cursor = nullptr;
};

} // namespace kx
