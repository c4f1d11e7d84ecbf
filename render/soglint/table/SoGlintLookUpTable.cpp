#include "SoGlintLookUpTable.h"

#include "gnFailure.h"
#include "SoGlintChannelEditor.h"
#include "SoGlintLookUpTableElement.h"
#include "SoKXLUT.h"
#include "SoKXLUTElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/errors/SoDebugError.h>

#include <cmath>
#include <utility>

namespace {

unsigned char checkedLutWidth(unsigned char bits, const char* operation)
{
    if (bits >= 2 && bits <= 17) {
        return bits;
    }
    std::fprintf(
        stderr, "Error in SoGlintLookUpTable::%s: Invalid lut width. Setting it to 8 (=256 entries.)", operation);
    return 8;
}

} // namespace

SO_NODE_SOURCE(SoGlintLookUpTable)

void SoGlintLookUpTable::initClass()
{
    SO_NODE_INIT_CLASS(SoGlintLookUpTable, SoNode, "Node");
    // The channel editor and SoKXLUT have enabled the two elements in the other actions.
    SO_ENABLE(SoHandleEventAction, SoKXLUTElement);
}

SoGlintLookUpTable::SoGlintLookUpTable() : _channelEditor(new SoGlintChannelEditor), _lutNode(new SoKXLUT)
{
    SOGLINT_TRACE(SoGlintLookUpTable::SoGlintLookUpTable);
    _channelEditor->ref();
    _channelEditor->sensitive = FALSE;
    _lutNode->ref();
    _lutNode->inLUT.setValue(static_cast<kx::Base*>(&_lutConverter));

    SO_NODE_CONSTRUCTOR(SoGlintLookUpTable);
    SO_NODE_ADD_FIELD(outputChannelEditor, (_channelEditor));
    SO_NODE_ADD_FIELD(outputLUT, (_lutNode->inLUT.getValue()));
    SO_NODE_ADD_FIELD(_channelEditorState, (""));
    SO_NODE_ADD_FIELD(alphaCenter, (0.5f));
    SO_NODE_ADD_FIELD(alphaWidth, (1));
    SO_NODE_ADD_FIELD(greyCenter, (0.5f));
    SO_NODE_ADD_FIELD(greyWidth, (1));
    SO_NODE_ADD_FIELD(redCenter, (0.5f));
    SO_NODE_ADD_FIELD(redWidth, (1));
    SO_NODE_ADD_FIELD(blueCenter, (0.5f));
    SO_NODE_ADD_FIELD(blueWidth, (1));
    SO_NODE_ADD_FIELD(useColorRamps, (FALSE));
    SO_NODE_ADD_FIELD(invertGrey, (FALSE));
    SO_NODE_ADD_FIELD(invertAlpha, (FALSE));
    SO_NODE_ADD_FIELD(colorFactor, (1, 1, 1));
    SO_NODE_ADD_FIELD(alphaFactor, (1));
    SO_NODE_ADD_FIELD(setDefaultRamp, ());
    SO_NODE_ADD_FIELD(autoSetDefaultRamp, (TRUE));
    SO_NODE_ADD_FIELD(setDefaultRampOnce, (TRUE));
    SO_NODE_ADD_FIELD(inputImageValid, (FALSE));
    SO_NODE_ADD_FIELD(rangeMin, (0));
    SO_NODE_ADD_FIELD(rangeMax, (1));
    SO_NODE_ADD_FIELD(widthMin, (0));
    SO_NODE_ADD_FIELD(enableNegWidth, (FALSE));
    SO_NODE_ADD_FIELD(widthMax, (1));
    SO_NODE_ADD_FIELD(rangeStep, (0.005f));
    SO_NODE_ADD_FIELD(rangeStepStep, (0.05f));
    SO_NODE_ADD_FIELD(selectorX, (0));
    SO_NODE_ADD_FIELD(selectorY, (0));
    SO_NODE_ADD_FIELD(inputImage, ());
    SO_NODE_ADD_FIELD(setInputMinMax, (TRUE));
    SO_NODE_ADD_FIELD(useEditor, (FALSE));
    SO_NODE_ADD_FIELD(useTraceColors, (FALSE));
    _addTraceColorFields();
    _watchFields();
}

SoGlintLookUpTable::~SoGlintLookUpTable()
{
    _nodeSensor.detach();
    _editorSensor.detach();
    // Nobody may be left with the converter. The node itself must not hear of it any more.
    enableNotify(FALSE);
    outputLUT.setValue(nullptr);
    _lutNode->inLUT.setValue(nullptr);
    _lutNode->unref();
    _channelEditor->unref();
}

void SoGlintLookUpTable::_addTraceColorFields()
{
    for (int i = 0; i < numTraceColors; ++i) {
        _resetTraceColor(i);
        trColName[i] = trace_color_name_table[i];
        const std::pair<SoField*, const char*> fields[] = {
            {&trCol[i], ""}, {&trColName[i], "Name"}, {&trColReset[i], "Reset"}, {&trColAlpha[i], "Alpha"}};
        for (const auto& [field, suffix] : fields) {
            field->setContainer(this);
            fieldData->addField(this, SbString().sprintf("trCol%X%s", i, suffix).getString(), field);
        }
    }
}

void SoGlintLookUpTable::_resetTraceColor(int index)
{
    float red, green, blue, alpha;
    unpackColor(trace_rgba_index_table[index], &red, &green, &blue, &alpha);
    trCol[index].setValue(red, green, blue);
    trColAlpha[index] = alpha;
}

// Traversals

void SoGlintLookUpTable::doAction(SoAction* action)
{
    SoGlintLookUpTableElement::set(action->getState(), this, this);
    SoKXLUTElement::set(action->getState(), _lutNode, _lutNode);
}

void SoGlintLookUpTable::GLRender(SoGLRenderAction* action)
{
    doAction(action);
}

void SoGlintLookUpTable::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoGlintLookUpTable::handleEvent(SoHandleEventAction* action)
{
    doAction(action);
}

void SoGlintLookUpTable::pick(SoPickAction* action)
{
    doAction(action);
}

// Tables

gnLookUpCore* SoGlintLookUpTable::_tableOfWidth(unsigned char bits)
{
    Table& table = _luts[bits];
    if (!table.entries) {
        table = {gnOrNothing([bits] { return std::make_unique<gnLookUpCore>(0, bits); })};
    }
    return table.entries.get();
}

const gnLookUpCore* SoGlintLookUpTable::getLut(unsigned char bits)
{
    SOGLINT_TRACE(SoGlintLookUpTable::getLut);
    if (_modifiedLutWidth >= 0) {
        return nullptr;
    }
    bits = checkedLutWidth(bits, "getLut");
    gnLookUpCore* const table = _tableOfWidth(bits);
    if (!table) {
        SoDebugError::post("SoGlintLookUpTable::getLut:", " Could not allocate memory for LUT, returning NULL");
    } else if (std::exchange(_luts[bits].isDirty, false)) {
        _updateLut(table);
    }
    return table;
}

gnLookUpCore* SoGlintLookUpTable::getModifiableLut(unsigned char bits)
{
    bits = checkedLutWidth(bits, "getModifiableLut");
    for (size_t width = 0; _modifiedLutWidth < 0 && width < _luts.size(); ++width) {
        if (width != bits) {
            _luts[width] = {};
        }
    }
    _modifiedLutWidth = bits;
    gnLookUpCore* const table = _tableOfWidth(bits);
    if (!table) {
        std::fputs("Could not allocate memory in SoGlintLookUpTable::getModifiableLut()!\n", stderr);
    }
    return table;
}

const gnLookUpCore* SoGlintLookUpTable::getLastModifiedLut() const
{
    return _modifiedLutWidth < 0 ? nullptr : _luts[_modifiedLutWidth].entries.get();
}

void SoGlintLookUpTable::resetModifiableLuts()
{
    _modifiedLutWidth = -1;
    for (Table& table : _luts) {
        table.isDirty = true;
    }
}

const gnLookUpCore* SoGlintLookUpTable::getAutoLut(unsigned char bits)
{
    bits = checkedLutWidth(bits, "getAutoLut");
    if (_modifiedLutWidth < 0) {
        return getLut(bits);
    }
    if (_luts[bits].entries) {
        return _luts[bits].entries.get();
    }
    const auto widest = std::find_if(_luts.rbegin(), _luts.rend(), [](const Table& table) { return !!table.entries; });
    if (widest == _luts.rend()) {
        SoDebugError::post("SoGlintLookUpTable::getAutoLut:", "Externally set lut is active but no lut found");
        return nullptr;
    }
    return widest->entries.get();
}

const gnLookUpCore* SoGlintLookUpTable::getLutOfWidth(unsigned char bits)
{
    const gnLookUpCore* table = getAutoLut(bits);
    return table && table->getBitWidth() == bits ? table : nullptr;
}

void SoGlintLookUpTable::_updateLut(gnLookUpCore* table) const
{
    if (useEditor.getValue()) {
        _updateProfilesFromEditor(table);
    } else {
        fillWithRamps(*table, rangeMin.getValue(), rangeMax.getValue());
    }
    for (int i = 0; useTraceColors.getValue() && i < numTraceColors; ++i) {
        const SbColor& color = trCol[i].getValue();
        table->setTraceColor(i, color[0], color[1], color[2], trColAlpha[i].getValue());
        table->setTraceColorRange(i, color[0], color[1], color[2], trColAlpha[i].getValue());
    }
}

bool SoGlintLookUpTable::hasWideRamps() const
{
    const auto isWide = [this](const SoSFFloat& center, const SoSFFloat& width) {
        const float half = std::abs(width.getValue()) / 2;
        return center.getValue() - half < rangeMin.getValue() || center.getValue() + half > rangeMax.getValue();
    };
    return _modifiedLutWidth < 0 && !useEditor.getValue() && !useTraceColors.getValue() &&
           (isWide(greyCenter, greyWidth) || isWide(alphaCenter, alphaWidth) ||
            (useColorRamps.getValue() && (isWide(redCenter, redWidth) || isWide(blueCenter, blueWidth))));
}

void SoGlintLookUpTable::fillWithRamps(gnLookUpCore& table, float lowest, float highest) const
{
    const auto setRamp = [&](short channel, const SoSFFloat& center, const SoSFFloat& width, const SoSFBool& invert) {
        table.setWindow(channel, lowest, highest, center.getValue(), width.getValue(), short(invert.getValue()));
    };
    const bool hasColors = useColorRamps.getValue();
    setRamp(0, hasColors ? redCenter : greyCenter, hasColors ? redWidth : greyWidth, invertGrey);
    setRamp(1, greyCenter, greyWidth, invertGrey);
    setRamp(2, hasColors ? blueCenter : greyCenter, hasColors ? blueWidth : greyWidth, invertGrey);
    setRamp(3, alphaCenter, alphaWidth, invertAlpha);
    const SbColor& factor = colorFactor.getValue();
    table.multChannel(factor[0], factor[1], factor[2], alphaFactor.getValue());
}

void SoGlintLookUpTable::_updateProfilesFromEditor(gnLookUpCore* table) const
{
    for (int channel = 0; channel < 4; ++channel) {
        _channelEditor->getSelectorLists()[SoGlintChannelEditor::redChannel + channel].getIntensityProfile(
            table->getLutDataPtr() + channel, int(table->getNumElems()), _channelEditor->getMultColor()[channel], 4);
    }
    table->makeRGBACopy();
}
