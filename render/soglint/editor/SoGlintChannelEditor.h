#pragma once

#include "gnColorSelector.h"
#include "SoGlint2DActionArea.h"
#include "SoGlint2DTextInput.h"

#include <Inventor/fields/SoMFInt32.h>
#include <Inventor/fields/SoMFString.h>
#include <Inventor/fields/SoMFUInt32.h>
#include <Inventor/fields/SoMFVec2f.h>
#include <Inventor/fields/SoMFVec4f.h>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/fields/SoSFVec2f.h>

#include <array>

/// Edits a list of lookup tables in a window of its own. A table has a name, six curves and a colour that scales them.
///
/// The fields store all tables; the current one also exists as curves, whose points lie in the window (0 to 1 across
/// it). Every edit stores the curves and touches the node once.
class SOGLINT_EXPORT SoGlintChannelEditor : public SoGlint2DActionArea
{
    using inherited = SoGlint2DActionArea;
    SO_NODE_HEADER(SoGlintChannelEditor);

public:
    static constexpr int numChannels = 6;
    /// Green, blue and alpha follow. The first and the last curve are spare.
    static constexpr int redChannel = 1;

    static void initClass();
    SoGlintChannelEditor();

    // The domain: the values at two corners of the curve area.
    SoSFVec2f lowerLeft;
    SoSFVec2f upperRight;
    SoSFBool sensitive;
    SoSFVec2f selectorPos; ///< output: the point that was moved last, in the domain

    // The stored tables, one value each, but for the points.
    SoSFInt32 _numLuts;
    SoSFInt32 _currentLut;
    SoMFString _lutNames;
    SoMFVec4f _multColors;
    SoMFInt32 _currentChannels;
    SoMFUInt32 _channelSizes[numChannels]; ///< _channelSizes0 to 5: how many points
    SoMFVec2f _channelData[numChannels];   ///< _channelData0 to 5: table after table, 0 to 1 across the curve area

    const gn2DSelectorList* getSelectorLists() const { return _curves.data(); }
    const gnColor4f& getMultColor() const { return _multColor; }
    const gnColor4f& getCurrentColor() const { return _colorSelector.getColor(); }

    /// Stores the curves as the current table, or after the last one when there is no current.
    void updateFields() { _lut2Fields(); }
    /// Makes curves of the current table. False, with a message and the former curves, when the fields are damaged.
    bool loadFieldState() { return _field2Lut(); }
    /// The fields hold the one default table; the curves stay.
    void resetStoredTables();
    /// Moves the point that was moved last, and tells where in the domain it landed.
    void moveSelector(float& x, float& y);

    void GLRender(SoGLRenderAction* action) override;
    void handleEvent(SoHandleEventAction* action) override;
    void notify(SoNotList* list) override;

protected:
    ~SoGlintChannelEditor() override;

    void drawScene(SoGLRenderAction* action) override;
    void evaluateEvent(SoHandleEventAction* action, const SoEvent* event) override;

private:
    struct Control
    {
        gn2DSelector selector;
        std::function<void()> click; ///< none for a label
    };

    // The curve area
    static constexpr float areaLeft = 0.15f, areaRight = 0.96f, areaWidth = 0.81f;
    static constexpr float areaBottom = 0.15f, areaTop = 0.975f, areaHeight = 0.825f;

    static gnColor4f _channelColor(int channel, float brightness = 0.75f);
    void _toDomain(float& x, float& y) const;
    void _toLocal(float& x, float& y) const;
    gn2DSelector* _addPoint(int channel, float x, float y, bool isNormalized);
    void _correct();
    void _forgetPointsOf(int channel);
    void _resetChannel(int channel);
    void _resetCurrentChannels();
    void _assignChannel(int from, int to);
    void _moveSelector(gn2DSelector* point, gn2DSelectorList& curve, float& x, float& y, const SbVec2f& pixel);

    bool _areStoredTablesSound() const;
    int _firstPointOf(int table, int channel) const;
    bool _field2Lut();
    void _lut2Fields();
    void _removeLut(int table);
    void _insertLut(int table);
    void _changeCurrentLut(int step);
    void _followFields();

    // SoGlintChannelEditorPanel.cpp
    void _createControls();
    void _createButtons();
    void _drawCurves();
    void _drawAxes(const gnColor4f& color) const;
    void _drawFactorBar() const;
    void _drawColorBar() const;
    void _click(float x, float y);
    bool _handleSelectorListChanges(float x, float y, const SbVec2f& pixel);
    bool _removePoint(gn2DSelector* point);
    gn2DSelector* _insertPoint(float x, float y);
    void _grabPoint(float x, float y);
    gn2DSelector* _dragPoint(float x, float y, const SbVec2f& pixel);

    std::array<gn2DSelectorList, numChannels> _curves;
    int _currentChannel = 0;
    gnColor4f _multColor{1, 1, 1, 1};
    gn2DSelector* _lastMovedPoint = nullptr;
    int _lastMovedChannel = -1;
    bool _areFieldsNewer = false; ///< somebody has set the stored tables and not had them loaded

    gn2DSelector _curveArea;
    std::vector<Control> _controls;
    gn2DSelectorList _channelButtons;
    gnColorSelector _colorSelector;
    SoGlint2DTextInput _nameField;
};
