#pragma once

#include "gnMaskUndo.h"
#include "SoGlintSupport.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFMatrix.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFTrigger.h>
#include <Inventor/fields/SoSFUInt32.h>
#include <Inventor/fields/SoSFUShort.h>
#include <Inventor/fields/SoSFVec3f.h>

#include <memory>

/// Paints figures into a volume of mask bits, with undo. The volumes and surfaces that follow hide the voxels whose
/// bits are set, if the mask has their extents.
class SOGLINT_EXPORT SoGlintMask : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoGlintMask);

public:
    static void initClass();
    SoGlintMask();

    SoSFEnum figure;
    SoSFEnum operation;
    SoSFEnum precision;   ///< only stored
    SoSFMatrix transform; ///< from the figure, which spans -1 to 1, to the mask's voxels
    SoSFVec3f size;       ///< other extents start an empty mask
    SoSFVec3f shift;      ///< only stored
    SoSFUShort maskMask;
    SoSFUShort morphMask;
    SoSFBool autoDraw;
    SoSFTrigger draw;
    SoSFUInt32 maxUndoTime; ///< only stored
    SoSFBool useUndoing;    ///< only stored
    SoSFUInt32 numUndoBufs;
    SoSFTrigger undo;
    SoSFTrigger redo;
    SoSFTrigger clear;
    SoSFUInt32 numUndos;
    SoSFUInt32 numRedos;
    /// The mask's extents and, one a line, what was drawn since it was empty. Setting it draws that again.
    SoSFString _drawings;

    /// Null before the first change of a field, and for a size that can't be had.
    gnMaskUndo* getMaskVolume() const { return _volume.get(); }
    /// For a drawing, during which the node may replace its volume.
    std::shared_ptr<gnMask> shareMaskVolume() const { return _volume; }
    /// No other volume of any node has it, not even one at the same address.
    unsigned getVolumeSerial() const { return _volumeSerial; }

    void doAction(SoAction* action) override;
    void GLRender(SoGLRenderAction* action) override;
    void callback(SoCallbackAction* action) override;
    void pick(SoPickAction* action) override;

protected:
    ~SoGlintMask() override;

    /// Runs `edit` on the volume, if there is one, after the fields were handed to it.
    void _nodeChanged(const std::function<void()>& edit);
    void _setParams();
    void _updateReadOnlies();

private:
    void _followSize();
    void _createVolume(const std::array<unsigned, 3>& extents);
    void _drawFigure(const SbMatrix& toMask);
    void _drawAutomatically();
    /// How many lines are not undone.
    size_t _countDrawings() const;
    void _storeDrawings();
    /// False when there is nothing to restore, or not for a mask of this size.
    bool _restoreDrawings();

    std::shared_ptr<gnMaskUndo> _volume;
    unsigned _volumeSerial = 0;
    bool _isSizeRefused = false;     ///< and the user knows
    std::vector<std::string> _lines; ///< of `_drawings`, then those that can be redone
    SbString _settledDrawings;       ///< what the node wrote last, by which it knows its own writes
    SoGlintFieldWatcher _watcher;
};
