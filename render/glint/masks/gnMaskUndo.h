#pragma once

#include "gnMask.h"

/// A mask whose drawings can be undone and redone.
///
/// It records the drawings, not their voxels: undo starts from the newest snapshot that lies before its target, or from
/// what the mask held before the first recorded drawing, and draws the rest again. A snapshot is taken whenever that
/// would take longer than getMaxUndoTime(), also while it draws. Undo and redo leave precision and matrices as the last
/// replayed drawing had them.
class GLINT_EXPORT gnMaskUndo : public gnMask
{
public:
    /// At most `numBufs` - 1 snapshots are kept.
    gnMaskUndo(unsigned sizeX, unsigned sizeY, unsigned sizeZ, std::uint16_t* data, unsigned numBufs);

    using gnMask::draw;
    std::size_t
    draw(GN_MASK_FIGURES figure, std::uint16_t bits, GN_MASK_OPS operation, std::uint16_t morphBits) override;

    /// Undoes all there is when `steps` is more. Returns `steps`.
    virtual unsigned undo(unsigned steps);
    /// Returns how many it redid.
    virtual unsigned redo(unsigned steps);
    /// Forgets the history; the voxels stay.
    virtual void clear();

    /// Switching off forgets the history.
    virtual void useUndoing(short on);
    virtual short useUndoing() const { return _undoing; }

    unsigned getNumUndos() const { return _applied; }
    unsigned getNumRedos() const { return unsigned(_entries.size()) - _applied; }
    unsigned getUndoListSize() const { return unsigned(_entries.capacity()); }
    unsigned getNumUndoBufs() const { return unsigned(_snapshots.size()); }
    unsigned getUndoBufListSize() const { return _slots; }
    /// In whole milliseconds.
    void setMaxUndoTime(double milliseconds);
    unsigned getMaxUndoTime() const { return _maxUndoTime; }

protected:
    /// Records a drawing that has just happened; 0 when memory runs out.
    virtual short addUndoEntry(
        float milliseconds, GN_MASK_FIGURES figure, std::uint16_t bits, GN_MASK_OPS operation, std::uint16_t morphBits);

private:
    struct gnMaskUndoEntry
    {
        GN_MASK_FIGURES figure;
        std::uint16_t bits;
        GN_MASK_OPS operation;
        std::uint16_t morphBits;
        GN_MASK_PRECISION precision;
        RasterFunction rasterFunction;
        float milliseconds;
        float objectToMask[16];
        float maskToObject[16];
    };

    struct gnMaskBufEntry
    {
        std::vector<std::uint16_t> words;
        unsigned undoIndex = 0; ///< of the entry after which it was taken
    };

    void rememberStart();
    bool isSnapshotDue() const;
    void takeSnapshotIfDue();
    std::vector<gnMaskBufEntry>::iterator findDispensableSnapshot();
    /// Drops the snapshots of later states. Returns how many entries the restored state contains.
    unsigned restoreAtMost(unsigned entries);
    void replay(const gnMaskUndoEntry& entry);

    std::vector<gnMaskUndoEntry> _entries; ///< the applied ones, then those that can be redone
    unsigned _applied = 0;
    std::vector<std::uint16_t> _start;      ///< the words before the first entry; none when all were zero
    std::vector<gnMaskBufEntry> _snapshots; ///< oldest first
    unsigned _slots;
    unsigned _maxUndoTime = 3000;
    short _undoing = 1;
};
