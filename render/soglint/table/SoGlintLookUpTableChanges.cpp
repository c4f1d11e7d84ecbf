// How SoGlintLookUpTable keeps its fields, its image and its editor in step.

#include "kxDicomTree.h"
#include "SoGlintChannelEditor.h"
#include "SoGlintLookUpTable.h"
#include "SoKXLUT.h"
#include "TagwoodException.h"
#include "TagwoodTag.h"

#include <Inventor/SoInput.h>

#include <cfloat>
#include <cmath>
#include <iostream>
#include <utility>

namespace {

/// The logarithm is a float's: a power of ten counts to the decade below.
double decadeOf(double value)
{
    const double ln10 = 2.3025851249694824;
    return std::exp(std::floor(std::log(std::abs(value)) / ln10) * ln10);
}

/// Down to 1, 2 or 5 times a power of ten.
double setMinMaxFromInput_help_loground(double value)
{
    const double decade = decadeOf(value);
    return decade * (value / decade > 5 ? 5 : value / decade > 2 ? 2 : 1);
}

double _roundInput(double value, int digits)
{
    const double decade = decadeOf(value), scale = std::pow(10, digits - 1);
    return std::floor(scale * value / decade + 0.5) * decade / scale;
}

void roundRampField(SoSFFloat& field)
{
    const double value = field.getValue();
    if (!std::isnormal(field.getValue())) {
        return;
    }
    if (const double rounded = _roundInput(value, 4); std::abs((value - rounded) / value) > 1e-6) {
        field = float(rounded);
    }
}

float justAbove(float value)
{
    return std::max(value + 0.01f, std::nextafter(value, FLT_MAX));
}

float justBelow(float value)
{
    return -justAbove(-value);
}

struct RampWindow
{
    double center;
    double width;
};

/// What the scanner recommends, in stored values.
std::optional<RampWindow> dicomWindowOf(const SoSFKXImage& image)
{
    const auto tree = kx::getDicomTreeFromImagePropertyExtension(
        image.getImagePropertyExtensionByType(kx::DicomTreeImagePropertyExtension::getClassTypeId()->getName()));
    const auto number = [&](const char* keyword) -> std::optional<double> {
        const auto tag = tree ? tree->getTag(keyword, Tagwood::ALL_TAGS) : nullptr;
        if (!tag || !Tagwood::isType(tag->info().vr(), Tagwood::VRC_DOUBLE)) {
            return {};
        }
        return tag->toDouble(0);
    };
    std::optional<RampWindow> window;
    try {
        const std::optional<double> center = number("WindowCenter");
        const std::optional<double> width = center ? number("WindowWidth") : std::nullopt;
        if (!width) {
            return {};
        }
        window = {*center, *width};
        window->center -= number("RescaleIntercept").value_or(0);
        if (const double slope = number("RescaleSlope").value_or(0); slope != 0) {
            window = {window->center / slope, window->width / std::abs(slope)};
        }
    } catch (const Tagwood::Exception& exception) {
        std::cerr << exception.toString() << " (in " << __FILE_NAME__ << ' ' << __LINE__ << ')' << std::endl;
    }
    return window;
}

/// Reading the list of fields that leads the text would add every damaged name in it to the editor's class.
SbString withoutFieldList(const SbString& state)
{
    std::string text = state.getString();
    const size_t start = text.find_first_not_of(" \t\r\n");
    if (start != std::string::npos && text.compare(start, 6, "fields") == 0) {
        const size_t end = text.find(']');
        text = end == std::string::npos ? "]" : text.substr(end + 1);
    }
    return text.c_str();
}

} // namespace

void SoGlintLookUpTable::_watchFields()
{
    for (SoSFFloat* field :
         {&alphaCenter, &alphaWidth, &greyCenter, &greyWidth, &redCenter, &redWidth, &blueCenter, &blueWidth}) {
        _watcher.watch({field}, [field] { roundRampField(*field); });
    }
    _watcher.watch({&rangeMin, &rangeMax}, [this] { _rangeChanged(); });
    _watcher.watch({&widthMin}, [this] {
        float least = widthMax.getValue() <= widthMin.getValue() ? justBelow(widthMax.getValue()) : widthMin.getValue();
        least = std::isnan(least) || (least < 0 && !enableNegWidth.getValue()) ? 0 : least;
        setIfChanged(widthMin, least);
    });
    _watcher.watch({&widthMax}, [this] {
        if (widthMax.getValue() <= widthMin.getValue()) {
            setIfChanged(widthMax, justAbove(widthMin.getValue()));
        }
    });
    _watcher.watch({&enableNegWidth}, [this] { widthMin = enableNegWidth.getValue() ? -widthMax.getValue() : 0; });
    _watcher.watch({&inputImage}, [this] { _inputImageChanged(); });
    _watcher.watch({&setInputMinMax}, [this] { _setMinMaxFromInput(); });
    _watcher.watch({&setDefaultRamp}, [this] { _setDefaultRamp(true); });
    _watcher.watch({&useEditor}, [this] { _configureEditor(); });
    _watcher.watch({&_channelEditorState}, [this] { _restoreState(); });
    _watcher.watch({&selectorX, &selectorY}, [this] {
        SbVec2f wanted(selectorX.getValue(), selectorY.getValue());
        if (std::exchange(_settledSelector, wanted) != wanted) {
            _channelEditor->moveSelector(wanted[0], wanted[1]);
        }
    });
    for (int i = 0; i < numTraceColors; ++i) {
        _watcher.watch({&trColReset[i]}, [this, i] { _resetTraceColor(i); });
    }

    const auto follow = [this](SoNodeSensor& sensor, SoNode* node, SoSensorCB* reaction) {
        sensor.setFunction(reaction);
        sensor.setData(this);
        sensor.setPriority(0);
        sensor.attach(node);
    };
    follow(_nodeSensor, this, [](void* self, SoSensor*) { static_cast<SoGlintLookUpTable*>(self)->_update(); });
    follow(_editorSensor, _channelEditor, [](void* self, SoSensor*) {
        static_cast<SoGlintLookUpTable*>(self)->_editorChanged();
    });
}

void SoGlintLookUpTable::_update()
{
    SOGLINT_TRACE(SoGlintLookUpTable::_update);
    for (Table& table : _luts) {
        table.isDirty = true;
    }
    _lutConverter.changed();
    _lutNode->touch();
    _nodeSensor.detach();
    _publishOutputs();
    _nodeSensor.attach(this);
}

/// A copy has been given the outputs of its original. As defaults they stay out of files.
void SoGlintLookUpTable::_publishOutputs()
{
    setIfChanged(outputChannelEditor, static_cast<SoNode*>(_channelEditor));
    outputChannelEditor.setDefault(TRUE);
    outputLUT.setValue(_lutNode->inLUT.getValue());
    outputLUT.setDefault(TRUE);
}

// The range

void SoGlintLookUpTable::_rangeChanged()
{
    float min = std::isfinite(rangeMin.getValue()) ? rangeMin.getValue() : _settledRange[0];
    const float max = std::isfinite(rangeMax.getValue()) ? rangeMax.getValue() : _settledRange[1];
    if (SbVec2f(rangeMin.getValue(), rangeMax.getValue()) == _settledRange) {
        return;
    }
    const std::optional<float> refused = std::exchange(_refusedMin, std::nullopt);
    if (min == _settledRange[0] && refused && max > *refused) {
        min = *refused;
    } else if (max == _settledRange[1] && min >= max) {
        _setRange(justBelow(max), max);
        _refusedMin = min;
        return;
    }
    _setRange(min, max);
}

void SoGlintLookUpTable::_setRange(float min, float max)
{
    _refusedMin.reset();
    _settledRange.setValue(min, max > min ? max : justAbove(min));
    setIfChanged(rangeMin, _settledRange[0]);
    setIfChanged(rangeMax, _settledRange[1]);
    _adjustWidth();
    _configureEditor();
}

void SoGlintLookUpTable::_adjustWidth()
{
    const float span = rangeMax.getValue() - rangeMin.getValue();
    widthMax = span;
    widthMin = enableNegWidth.getValue() ? -span : 0;
    rangeStep = float(setMinMaxFromInput_help_loground(span) / 200);
    rangeStepStep = float(setMinMaxFromInput_help_loground(span) / 20);
}

// The image

void SoGlintLookUpTable::_setMinMaxFromInput()
{
    if (setInputMinMax.getValue() && inputImage.isValid() && inputImage.getMinValue() < inputImage.getMaxValue()) {
        _setRange(kx::valueCast<float>(inputImage.getMinValue()), kx::valueCast<float>(inputImage.getMaxValue()));
    }
}

bool SoGlintLookUpTable::isRelative() const
{
    const bool isFromImage =
        setInputMinMax.getValue() && inputImage.isValid() && inputImage.getMinValue() < inputImage.getMaxValue();
    return !isFromImage && rangeMin.getValue() == 0 && rangeMax.getValue() == 1;
}

void SoGlintLookUpTable::_inputImageChanged()
{
    _setMinMaxFromInput();
    setIfChanged(inputImageValid, SbBool(inputImage.isValid()));
    if (autoSetDefaultRamp.getValue()) {
        // What a network or a script has set ahead of the first image stays.
        _setDefaultRamp(!setDefaultRampOnce.getValue());
    }
}

void SoGlintLookUpTable::_setDefaultRamp(bool replacesOthers)
{
    SOGLINT_TRACE(SoGlintLookUpTable::_setDefaultRamp);
    if (!inputImage.isValid()) {
        return;
    }
    _setMinMaxFromInput();
    const double lowest = inputImage.getMinValue(), highest = inputImage.getMaxValue();
    RampWindow window{0.5, 1};
    if (lowest < highest) {
        const std::optional<RampWindow> recommended = dicomWindowOf(inputImage);
        window = recommended && recommended->center >= lowest && recommended->center <= highest
                     ? *recommended
                     : RampWindow{(lowest + highest) / 2, highest - lowest};
        if (isRelative()) {
            window = {(window.center - lowest) / (highest - lowest), window.width / (highest - lowest)};
        }
    } else {
        _setRange(0, 1);
    }
    if (!replacesOthers || window.center != greyCenter.getValue() || window.width != greyWidth.getValue()) {
        // Windows within 0 and 1 were shares of whatever was coloured, and mean nothing among such values.
        const bool hasWideValues = !isRelative() && highest - lowest > 1;
        const auto set = [&](SoSFFloat& center, SoSFFloat& width) {
            const bool wereShares =
                hasWideValues && center.getValue() >= 0 && center.getValue() <= 1 && std::abs(width.getValue()) <= 1;
            if (replacesOthers || wereShares || center.getValue() == 0.5f) {
                center = float(window.center);
            }
            if (replacesOthers || wereShares || width.getValue() == 1) {
                width = float(window.width);
            }
        };
        set(greyCenter, greyWidth);
        set(alphaCenter, alphaWidth);
        set(redCenter, redWidth);
        set(blueCenter, blueWidth);
    }
    if (setDefaultRampOnce.getValue()) {
        setIfChanged(autoSetDefaultRamp, FALSE);
    }
}

// The editor

/// Its viewers draw it anew, but this is no edit.
void SoGlintLookUpTable::_configureEditor()
{
    const bool isEditPending = _editorSensor.isScheduled();
    _editorSensor.detach();
    _channelEditor->sensitive = useEditor.getValue();
    _channelEditor->lowerLeft.setValue(rangeMin.getValue(), 0);
    _channelEditor->upperRight.setValue(rangeMax.getValue(), 1);
    _editorSensor.attach(_channelEditor);
    if (isEditPending) {
        _editorSensor.schedule();
    }
}

void SoGlintLookUpTable::_editorChanged()
{
    _saveState();
    _settledSelector = _channelEditor->selectorPos.getValue();
    setIfChanged(selectorX, _settledSelector[0]);
    setIfChanged(selectorY, _settledSelector[1]);
}

void SoGlintLookUpTable::_saveState()
{
    _channelEditor->updateFields();
    SbString state;
    _channelEditor->get(state);
    _settledState = withoutFieldList(state);
    setIfChanged(_channelEditorState, _settledState);
}

/// The scene graph leaves fields with default values out of the text.
bool SoGlintLookUpTable::_applyState(const SbString& state)
{
    const SoGlintQuiet quiet(_channelEditor);
    _channelEditor->resetStoredTables();
    // SoFieldContainer::set would stop at the first damaged name, and call that a success.
    const SbString text = withoutFieldList(state);
    SoInput input;
    input.setBuffer(text.getString(), text.getLength());
    SoFieldContainer* const editor = _channelEditor;
    SbBool hasFieldList;
    char rest;
    return text.getLength() == 0 ||
           (editor->getFieldData()->read(&input, editor, TRUE, hasFieldList) && !input.read(rest));
}

void SoGlintLookUpTable::_restoreState()
{
    SOGLINT_TRACE(SoGlintLookUpTable::_restoreState);
    const SbString state = _channelEditorState.getValue();
    if (state == _settledState) {
        return;
    }
    if (_applyState(state) && _channelEditor->loadFieldState()) {
        _settledState = state;
    } else {
        std::fprintf(stderr, "Could not restore channeleditor state (%s)\n", state.getString());
        _applyState(_settledState);
        _saveState();
    }
    _configureEditor();
}
