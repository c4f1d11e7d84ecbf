#pragma once

#include "bxBaseTexture.h"

#include <array>

/// The textures of one brick in the illuminated mode, each with the unit that it goes to.
class bxMultiTexture : public bxTexture
{
public:
    enum SlotIndex { Intensity, Gradient, Tag, FirstSecondary, NumSlots = FirstSecondary + 4 };

    /// It takes part while it has both a texture and a unit.
    struct Slot
    {
        bool isInUse() const { return texture && unit >= 0; }
        /// Whether its owner must make the texture, or make it anew.
        bool lacksTexture() const
        {
            return unit >= 0 && (!texture || (texture->needsUpload() && !texture->hasImage()));
        }

        bxTexturePointer texture;
        int unit = -1;
    };

    Slot& operator[](int slot) { return _slots[slot]; }

    bool upload() override;
    bool bind() override;
    bool needsUpload() const override;
    bool makeResident() override { return upload(); }
    void contextChanged() override {}
    uint64_t getNumBytes() const override;

private:
    std::array<Slot, NumSlots> _slots;
};
