#pragma once

#include "gnLookUpCore.h"
#include "kxLUTFunctionConverter.h"
#include "SoGlintSupport.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFNode.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFTrigger.h>
#include <Inventor/sensors/SoNodeSensor.h>

#include <memory>
#include <optional>

class SoGlintChannelEditor;
class SoKXLUT;

/// Gives the nodes that follow their colours and opacities: from ramps, or from the curves of its channel editor.
///
/// Centres and widths count from `rangeMin` at the first entry to `rangeMax` at the last. These are voxel values,
/// except that a range of 0 to 1 which no image gave spreads over whatever is coloured. Tables have 2 to 17 bits,
/// belong to the node and are computed when they are asked for. modules/std/render/glint.def describes the fields.
class SOGLINT_EXPORT SoGlintLookUpTable : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoGlintLookUpTable);

public:
    static constexpr int numTraceColors = 16;

    static void initClass();
    SoGlintLookUpTable();

    SoSFNode outputChannelEditor;
    SoSFKXBase outputLUT;
    SoSFString _channelEditorState;
    SoSFFloat alphaCenter;
    SoSFFloat alphaWidth;
    SoSFFloat greyCenter;
    SoSFFloat greyWidth;
    SoSFFloat redCenter;
    SoSFFloat redWidth;
    SoSFFloat blueCenter;
    SoSFFloat blueWidth;
    SoSFBool useColorRamps;
    SoSFBool invertGrey;
    SoSFBool invertAlpha;
    SoSFColor colorFactor;
    SoSFFloat alphaFactor;
    SoSFTrigger setDefaultRamp;
    SoSFBool autoSetDefaultRamp;
    SoSFBool setDefaultRampOnce;
    SoSFBool inputImageValid;
    SoSFFloat rangeMin;
    SoSFFloat rangeMax;
    SoSFFloat widthMin;
    SoSFBool enableNegWidth;
    SoSFFloat widthMax;
    SoSFFloat rangeStep;
    SoSFFloat rangeStepStep;
    SoSFFloat selectorX;
    SoSFFloat selectorY;
    SoSFKXImage inputImage;
    SoSFBool setInputMinMax;
    SoSFBool useEditor;
    SoSFBool useTraceColors;

    // The fields trCol0, trCol0Name, trCol0Reset and trCol0Alpha, and so on to trColF.
    SoSFColor trCol[numTraceColors];
    SoSFString trColName[numTraceColors];
    SoSFTrigger trColReset[numTraceColors];
    SoSFFloat trColAlpha[numTraceColors];

    /// Null while a table is being modified.
    virtual const gnLookUpCore* getLut(unsigned char bits);
    /// From now on the caller fills the table, until resetModifiableLuts. The computed ones of other widths go.
    virtual gnLookUpCore* getModifiableLut(unsigned char bits);
    virtual const gnLookUpCore* getLastModifiedLut() const;
    virtual void resetModifiableLuts();
    /// The computed table, or the modified one of that width, or else the widest.
    virtual const gnLookUpCore* getAutoLut(unsigned char bits);
    /// The same if it has that width, else null.
    virtual const gnLookUpCore* getLutOfWidth(unsigned char bits);
    virtual const SoSFColor* getTraceColors() const { return trCol; }
    virtual const SoSFFloat* getTraceColorAlphas() const { return trColAlpha; }
    /// Whether the range means no voxel values.
    bool isRelative() const;
    /// Whether the table holds nothing but ramps, and these go on beyond the range.
    bool hasWideRamps() const;
    void fillWithRamps(gnLookUpCore& table, float lowest, float highest) const;

    void doAction(SoAction* action) override;
    void GLRender(SoGLRenderAction* action) override;
    void callback(SoCallbackAction* action) override;
    void handleEvent(SoHandleEventAction* action) override;
    void pick(SoPickAction* action) override;

protected:
    ~SoGlintLookUpTable() override;

private:
    struct Table
    {
        std::unique_ptr<gnLookUpCore> entries;
        bool isDirty = true;
    };

    void _addTraceColorFields();
    void _resetTraceColor(int index);
    gnLookUpCore* _tableOfWidth(unsigned char bits);
    void _updateLut(gnLookUpCore* table) const;
    void _updateProfilesFromEditor(gnLookUpCore* table) const;

    // SoGlintLookUpTableChanges.cpp
    void _watchFields();
    /// After any change.
    void _update();
    void _publishOutputs();
    void _rangeChanged();
    void _setRange(float min, float max);
    void _setMinMaxFromInput();
    void _adjustWidth();
    void _inputImageChanged();
    void _setDefaultRamp(bool replacesOthers);
    void _configureEditor();
    void _editorChanged();
    void _saveState();
    void _restoreState();
    bool _applyState(const SbString& state);

    SoGlintChannelEditor* _channelEditor;
    kx::LUTFunctionConverter _lutConverter{this};
    SoKXLUT* _lutNode;
    std::array<Table, 18> _luts; ///< by width
    int _modifiedLutWidth = -1;

    // What the node wrote last, by which it knows its own writes.
    SbVec2f _settledRange{0, 1};
    SbVec2f _settledSelector{0, 0};
    SbString _settledState;
    /// A minimum that was not below the maximum. That may be about to follow, as when a network is loaded.
    std::optional<float> _refusedMin;

    SoNodeSensor _nodeSensor;
    SoNodeSensor _editorSensor;
    SoGlintFieldWatcher _watcher;
};
