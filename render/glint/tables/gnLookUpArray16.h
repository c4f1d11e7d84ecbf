#pragma once

#include "gnLookUpTable.h"

#include <map>

/// Colours by two 16-bit numbers: a row (a segment's label) chooses a table of 65536 packed words, the data value its
/// entry.
///
/// A row is bound to the default table, to a table of its own, or to a caller's table, which the caller keeps alive.
/// Row 0 never has a table of its own. Writing to a row writes to whatever table it is bound to.
class GLINT_EXPORT gnLookUpArray16
{
public:
    /// The default table is a grey ramp.
    gnLookUpArray16();
    /// The default table is the given one, repeated as often as it fits.
    explicit gnLookUpArray16(const gnLookUpCore* table);
    gnLookUpArray16(const gnLookUpArray16& other);
    gnLookUpArray16& operator=(const gnLookUpArray16& other);
    virtual ~gnLookUpArray16();

    std::uint32_t* getLutPtr(std::uint16_t row) { return _rows[row]; }
    const std::uint32_t* getLutPtr(std::uint16_t row) const { return _rows[row]; }
    std::uint32_t* getDefaultLutPtr() { return _default.data(); }
    const std::uint32_t* getDefaultLutPtr() const { return _default.data(); }
    std::uint32_t getColor(std::uint16_t row, std::uint16_t value) const { return _rows[row][value]; }

    /// Gives the row a table of its own (zeros, if it had none), or takes that away.
    void createEntry(std::uint16_t row, short own);
    /// Without `copy` the row follows the table's later changes.
    void setLut(std::uint16_t row, gnLookUpTable16* table, short copy);
    /// The row becomes f x first + (1 - f) x second, with `fAlpha` for the opacity; `copy` as `own` in createEntry().
    void createLutMix(
        std::uint16_t row, const gnLookUpTable16* first, const gnLookUpTable16* second, float f, float fAlpha,
        short copy);
    void
    createLutMix(std::uint16_t row, std::uint16_t firstRow, std::uint16_t secondRow, float f, float fAlpha, short copy);

    /// Binds the row to the default table.
    void resetEntry(std::uint16_t row);
    /// Binds all rows to the default table.
    void resetPointers();
    void setAllPointersToDefaultLut() { resetPointers(); }
    /// The default table becomes the grey ramp.
    void resetDefaultLut();
    void reset();

private:
    using Table = std::vector<std::uint32_t>;

    Table _default;
    std::vector<std::uint32_t*> _rows;
    std::map<std::uint16_t, Table> _owned;
};
