/*
 * Keeps a list of lookup tables in two forms and carries changes between them: the fields hold all
 * tables end to end, the curves hold the current one as points to drag. _field2Lut checks the
 * fields and rebuilds the curves from them; _lut2Fields goes the other way, taking the current
 * table out of the fields and inserting the curves in its place. A change from outside only raises
 * a flag in notify, and the next render or event loads the tables before it goes on. Curve points
 * are window positions, while stored points are fractions of the curve area.
 */
#include "SoGlintChannelEditor.h"

#include "gnTools.h"
#include "SoGlintLookUpTableElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/misc/SoNotification.h>

#include <numeric>

namespace {

template <class Field, class Value> void insertValue(Field& field, int index, const Value& value)
{
    field.insertSpace(index, 1);
    field.set1Value(index, value);
}

// Looks at the vectors as one run of floats: three SbVec2f make 3 * 8 / 4 = 6 numbers. An empty
// field passes.
template <class Field> bool holdsFiniteVectors(const Field& field)
{
    const auto* numbers = reinterpret_cast<const float*>(field.getValues(0));
    const size_t count = field.getNum() * sizeof *field.getValues(0) / sizeof(float);
    return std::all_of(numbers, numbers + count, [](float number) { return std::isfinite(number); });
}

} // namespace

SO_NODE_SOURCE(SoGlintChannelEditor)

void SoGlintChannelEditor::initClass()
{
    SO_NODE_INIT_CLASS(SoGlintChannelEditor, SoGlint2DActionArea, "SoGlint2DActionArea");
    SO_ENABLE(SoGLRenderAction, SoGlintLookUpTableElement);
    SO_ENABLE(SoCallbackAction, SoGlintLookUpTableElement);
    SO_ENABLE(SoHandleEventAction, SoGlintLookUpTableElement);
    SO_ENABLE(SoRayPickAction, SoGlintLookUpTableElement);
}

SoGlintChannelEditor::SoGlintChannelEditor() : SoGlint2DActionArea(0, 1, 0, 1, -1000, 1000)
{
    SOGLINT_TRACE(SoGlintChannelEditor::SoGlintChannelEditor);
    SO_NODE_CONSTRUCTOR(SoGlintChannelEditor);
    resetStoredTables();
    SO_NODE_ADD_FIELD(lowerLeft, (0, 0));
    SO_NODE_ADD_FIELD(upperRight, (1, 1));
    SO_NODE_ADD_FIELD(sensitive, (TRUE));
    SO_NODE_ADD_FIELD(selectorPos, (0, 0));
    SO_NODE_ADD_FIELD(_numLuts, (1));
    SO_NODE_ADD_FIELD(_currentLut, (0));
    SO_NODE_ADD_EMPTY_MFIELD(_lutNames);
    SO_NODE_ADD_EMPTY_MFIELD(_multColors);
    SO_NODE_ADD_EMPTY_MFIELD(_currentChannels);
    // The field macros take the name from their argument, so array elements are added by hand
    // under names built here, such as _channelSizes3.
    const auto addNumbered = [this](auto& fields, const char* name) {
        for (int channel = 0; channel < numChannels; ++channel) {
            fields[channel].setContainer(this);
            fieldData->addField(this, (name + std::to_string(channel)).c_str(), &fields[channel]);
        }
    };
    addNumbered(_channelSizes, "_channelSizes");
    addNumbered(_channelData, "_channelData");

    _resetCurrentChannels();
    _createControls();
    _nameField.setString(_lutNames[0].getString());
}

SoGlintChannelEditor::~SoGlintChannelEditor() = default;

// Curves

gnColor4f SoGlintChannelEditor::_channelColor(int channel, float brightness)
{
    static constexpr float hues[numChannels][3] = {{1, 1, 1}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 0}};
    return {hues[channel][0] * brightness, hues[channel][1] * brightness, hues[channel][2] * brightness, 1};
}

void SoGlintChannelEditor::_toDomain(float& x, float& y) const
{
    // With a domain from 2 to 6 in x, window position 0.555 is (0.555 - 0.15) / 0.81 = 0.5 of the
    // way and gives 4.
    const SbVec2f origin = lowerLeft.getValue(), span = upperRight.getValue() - origin;
    x = (x - areaLeft) / areaWidth * span[0] + origin[0];
    y = (y - areaBottom) / areaHeight * span[1] + origin[1];
}

void SoGlintChannelEditor::_toLocal(float& x, float& y) const
{
    // Equal corners make a span of zero and the result infinite or NaN; on NaN _moveSelector
    // leaves the point where it is.
    const SbVec2f origin = lowerLeft.getValue(), span = upperRight.getValue() - origin;
    x = (x - origin[0]) / span[0] * areaWidth + areaLeft;
    y = (y - origin[1]) / span[1] * areaHeight + areaBottom;
}

gn2DSelector* SoGlintChannelEditor::_addPoint(int channel, float x, float y, bool isNormalized)
{
    return _curves[channel].addSelector(
        true, isNormalized, true, x, y, 0.02f, 0.02f, areaLeft, areaRight, areaBottom, areaTop, gn2DSelector::NO_MARKER,
        _channelColor(channel), {0.3f, 0.3f, 0.3f, 1}, {1, 0.15f, 0.15f, 1}, {0.8f, 0.8f, 0.8f, 1},
        {0.15f, 0.15f, 0.15f, 1});
}

/// Every curve, which has two points at least, is sorted and spans the area.
void SoGlintChannelEditor::_correct()
{
    // Sorting has to come first, as it decides which points are the ends. A stored curve that runs
    // from 0.1 to 0.9 has its outer points pulled to the edges.
    for (gn2DSelectorList& curve : _curves) {
        curve.sortSelectors();
        curve.getSelector(0)->setPosX(areaLeft);
        curve.getSelector(curve.getNumSelectors() - 1)->setPosX(areaRight);
    }
}

void SoGlintChannelEditor::_forgetPointsOf(int channel)
{
    // _lastMovedPoint points into the curve and would dangle once the points are gone.
    if (channel == _lastMovedChannel) {
        _lastMovedPoint = nullptr;
        _lastMovedChannel = -1;
    }
    _curves[channel].removeAll();
}

void SoGlintChannelEditor::_resetChannel(int channel)
{
    _forgetPointsOf(channel);
    _curves[channel].setLineColor(_channelColor(channel));
    _addPoint(channel, areaLeft, areaBottom, false);
    _addPoint(channel, areaRight, areaTop, false);
    _curves[channel].sortSelectors();
}

void SoGlintChannelEditor::_resetCurrentChannels()
{
    for (int channel = 0; channel < numChannels; ++channel) {
        _resetChannel(channel);
    }
}

void SoGlintChannelEditor::_assignChannel(int from, int to)
{
    // A copy onto itself must be skipped, because the target is emptied before it is filled. The
    // copied points bring the colours of their source.
    if (from != to) {
        _forgetPointsOf(to);
        _curves[to] = _curves[from];
        _curves[to].setLineColor(_channelColor(to));
        _curves[to].setSelectorColors(_channelColor(to));
    }
}

/// x and y are in the domain. The point stops short of its neighbours.
void SoGlintChannelEditor::_moveSelector(
    gn2DSelector* point, gn2DSelectorList& curve, float& x, float& y, const SbVec2f& pixel)
{
    // x and y go in as the wish and come out as the position the point really took.
    _toLocal(x, y);
    if (!std::isnan(x) && !std::isnan(y)) {
        const float gap = 0.0001f;
        // The two end points keep their x, so that the curve goes on spanning the area; only their
        // height follows.
        const int slot = curve.getSelector(point);
        if (slot > 0 && slot + 1 < curve.getNumSelectors()) {
            const float left = curve.getSelector(slot - 1)->getPosX(), right = curve.getSelector(slot + 1)->getPosX();
            // Between neighbours at 0.3 and 0.5, a wish of 0.6 becomes 0.4999 and one of 0.2
            // becomes 0.3001. If the neighbours are closer together than the gap, the result can
            // fall outside them, and the next line then keeps the old x.
            x = x <= left ? left + gap : x >= right ? right - gap : x;
            point->setPosX(x > left && x < right ? x : point->getPosX());
        }
        point->setPosY(y);
    }
    point->getPos(x, y);
    _toDomain(x, y);

    const SbVec2f span = upperRight.getValue() - lowerLeft.getValue();
    point->setAnnotation(
        SbString()
            .sprintf("(%1.*f,%1.*f)", gnTools::getNumDigits(span[0]), x, gnTools::getNumDigits(span[1]), y)
            .getString());
    point->setAnnotationPos(point->getPosX() < 0.5f ? gn2DSelector::RIGHT : gn2DSelector::LEFT, pixel[0], pixel[1]);
}

void SoGlintChannelEditor::moveSelector(float& x, float& y)
{
    SOGLINT_TRACE(SoGlintChannelEditor::moveSelector);
    if (_lastMovedPoint) {
        _moveSelector(_lastMovedPoint, _curves[_lastMovedChannel], x, y, {-1, -1});
        _lut2Fields();
        touch();
    }
}

// Stored tables

void SoGlintChannelEditor::resetStoredTables()
{
    const SoGlintQuiet quiet(this);
    _numLuts = 1;
    _currentLut = 0;
    // Setting a multiple field to one value drops the others, so a single table is left, with a
    // straight ramp from (0, 0) to (1, 1) in each channel.
    _lutNames = "Default";
    _multColors.setValue(1, 1, 1, 1);
    _currentChannels = 0;
    for (int channel = 0; channel < numChannels; ++channel) {
        _channelSizes[channel] = 2;
        _channelData[channel].setValue(0, 0);
        _channelData[channel].set1Value(1, 1, 1);
    }
}

bool SoGlintChannelEditor::_areStoredTablesSound() const
{
    // The per-table fields need exactly one value for each table before they are read by this
    // count. No tables at all, with empty fields, count as sound.
    const int count = _numLuts.getValue();
    if (_lutNames.getNum() != count || _multColors.getNum() != count || _currentChannels.getNum() != count ||
        !holdsFiniteVectors(_multColors)) {
        return false;
    }
    const int32_t* current = _currentChannels.getValues(0);
    for (int channel = 0; channel < numChannels; ++channel) {
        // The sizes are summed in 64 bits, since 4294967295 and 3 would wrap to 2 in 32 bits and
        // might match the number of points.
        const uint32_t* sizes = _channelSizes[channel].getValues(0);
        if (_channelSizes[channel].getNum() != count ||
            std::any_of(sizes, sizes + count, [](uint32_t size) { return size < 2; }) ||
            std::accumulate(sizes, sizes + count, int64_t(0)) != _channelData[channel].getNum() ||
            !holdsFiniteVectors(_channelData[channel])) {
            return false;
        }
    }
    return std::all_of(current, current + count, [](int channel) { return channel >= 0 && channel < numChannels; });
}

int SoGlintChannelEditor::_firstPointOf(int table, int channel) const
{
    // Sizes of 2, 3 and 4 put table 2 at point 5. A table equal to the number of tables gives the
    // end of the points.
    const uint32_t* sizes = _channelSizes[channel].getValues(0);
    return int(std::accumulate(sizes, sizes + table, 0u));
}

bool SoGlintChannelEditor::_field2Lut()
{
    SOGLINT_TRACE(SoGlintChannelEditor::_field2Lut);
    // Cleared before the checks, so that damaged fields are reported once per change and not at
    // every redraw.
    _areFieldsNewer = false;
    const int table = _currentLut.getValue();
    if (table < 0 || table >= _numLuts.getValue()) {
        SoDebugError::post("SoGlintChannelEditor::_field2Lut():", "Invalid LUT index. Ignoring call");
        return false;
    }
    if (!_areStoredTablesSound()) {
        SoDebugError::post("SoGlintChannelEditor::_field2Lut():", "The stored tables are damaged. Ignoring call");
        return false;
    }
    _nameField.setString(_lutNames[table].getString());
    _multColor.setVec(_multColors[table].getValue());
    _currentChannel = _currentChannels[table];
    for (int channel = 0; channel < numChannels; ++channel) {
        _forgetPointsOf(channel);
        const SbVec2f* points = _channelData[channel].getValues(_firstPointOf(table, channel));
        for (uint32_t i = 0; i < _channelSizes[channel][table]; ++i) {
            _addPoint(channel, points[i][0], points[i][1], true);
        }
    }
    _correct();
    return true;
}

void SoGlintChannelEditor::_lut2Fields()
{
    SOGLINT_TRACE(SoGlintChannelEditor::_lut2Fields);
    const SoGlintQuiet quiet(this);
    // Damaged fields are given up: the other tables are lost and the curves replace the default
    // one.
    if (!_areStoredTablesSound()) {
        resetStoredTables();
    }
    const int table = _currentLut.getValue();
    const bool exists = table >= 0 && table < _numLuts.getValue();
    // The table is taken out and put back because its curves may have gained or lost points.
    // Without a current table the curves go to the end.
    if (exists) {
        _removeLut(table);
    }
    _insertLut(exists ? table : _numLuts.getValue());
    _areFieldsNewer = false;
}

void SoGlintChannelEditor::_removeLut(int table)
{
    _lutNames.deleteValues(table, 1);
    _multColors.deleteValues(table, 1);
    _currentChannels.deleteValues(table, 1);
    for (int channel = 0; channel < numChannels; ++channel) {
        // The points go before the size, which tells where they start and how many they are. With
        // sizes 2 and 3, table 1 loses points 2 to 4.
        _channelData[channel].deleteValues(_firstPointOf(table, channel), int(_channelSizes[channel][table]));
        _channelSizes[channel].deleteValues(table, 1);
    }
    _numLuts = _numLuts.getValue() - 1;
}

void SoGlintChannelEditor::_insertLut(int table)
{
    insertValue(_lutNames, table, SbString(_nameField.getString().c_str()));
    insertValue(_multColors, table, SbVec4f(_multColor.data()));
    insertValue(_currentChannels, table, _currentChannel);
    for (int channel = 0; channel < numChannels; ++channel) {
        const gn2DSelectorList& curve = _curves[channel];
        std::vector<SbVec2f> points(curve.getNumSelectors());
        for (size_t i = 0; i < points.size(); ++i) {
            curve.getSelector(int(i))->getNormalizedPos(points[i][0], points[i][1]);
        }
        const int first = _firstPointOf(table, channel);
        insertValue(_channelSizes[channel], table, uint32_t(points.size()));
        _channelData[channel].insertSpace(first, int(points.size()));
        _channelData[channel].setValues(first, int(points.size()), points.data());
    }
    if (_lastMovedPoint) {
        float x = _lastMovedPoint->getPosX(), y = _lastMovedPoint->getPosY();
        _toDomain(x, y);
        selectorPos.setValue(x, y);
    }
    _numLuts = _numLuts.getValue() + 1;
}

/// A step beyond the last table makes a new one.
void SoGlintChannelEditor::_changeCurrentLut(int step)
{
    const SoGlintQuiet quiet(this);
    // Stores the edits of the table being left, and resets damaged fields, before the tables are
    // counted.
    _lut2Fields();
    const int count = _numLuts.getValue();
    // With three tables, a step up from table 2 gives 3, which is a new one, and a step down from
    // 0 stays at 0. The sum is made in 64 bits because _currentLut may hold any int.
    const int table = int(std::clamp<int64_t>(int64_t(_currentLut.getValue()) + step, 0, count));
    _currentLut = table;
    // A new table starts with ramps and a name such as Lut3, but takes over the colour and the
    // current channel of the table before.
    if (table == count) {
        _resetCurrentChannels();
        _nameField.setString("Lut" + std::to_string(table));
        _lut2Fields();
    }
    _field2Lut();
}

// Traversals

/// The editor's own writes are quiet. Those of a file or a network come one by one, and are loaded when all are there.
void SoGlintChannelEditor::notify(SoNotList* list)
{
    SbName name;
    // The leading underscore tells the stored tables from the other fields; a change of the domain
    // or of sensitive needs no reload.
    if (isNotifyEnabled() && list->getLastField() && getFieldName(list->getLastField(), name)) {
        _areFieldsNewer |= name.getString()[0] == '_';
    }
    inherited::notify(list);
}

void SoGlintChannelEditor::_followFields()
{
    if (_areFieldsNewer) {
        _field2Lut();
    }
}

void SoGlintChannelEditor::GLRender(SoGLRenderAction* action)
{
    _followFields();
    inherited::GLRender(action);
}

void SoGlintChannelEditor::handleEvent(SoHandleEventAction* action)
{
    // An edit would otherwise store the former curves over tables that were just set.
    _followFields();
    inherited::handleEvent(action);
}
