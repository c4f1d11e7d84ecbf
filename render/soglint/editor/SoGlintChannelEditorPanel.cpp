// What SoGlintChannelEditor shows, and how it answers mouse and keys. Positions run from 0 to 1 across the window.

#include "gnTools.h"
#include "SoGlintChannelEditor.h"

#include <Inventor/actions/SoHandleEventAction.h>

namespace {

constexpr float buttonEdge = 0.0363636f;
constexpr float buttonColumns[] = {0.0175f, 0.0575f, 0.0975f};
constexpr float buttonRows[] = {0.5539818f, 0.5939817f, 0.6339817f, 0.6739817f, 0.7139816f};

gn2DSelector makeSelector(float x, float y, float width, float height, gn2DSelector::MTYPE marker)
{
    gn2DSelector selector;
    selector.setPos(x, y);
    selector.setSize(width, height);
    selector.setMarkerType(marker);
    return selector;
}

void greyOutWindow()
{
    std::array<uint32_t, 32> pattern;
    for (size_t row = 0; row < pattern.size(); ++row) {
        // Rows 0 and 1 take one pattern, rows 2 and 3 the other, shifted by two bits. That makes a
        // checker of 2 by 2 pixels, which blackens half of the window.
        pattern[row] = row & 2 ? 0x33333333 : 0xcccccccc;
    }
    // glPolygonStipple reads its pattern through the current unpacking state, so this has to come
    // first.
    const gnTightUnpacking unpacking;
    glPolygonStipple(reinterpret_cast<const GLubyte*>(pattern.data()));
    glEnable(GL_POLYGON_STIPPLE);
    glColor4f(0, 0, 0, 1);
    gnDrawRectangle(GL_QUADS, 0, 0, 1, 1);
}

} // namespace

// Layout

void SoGlintChannelEditor::_createControls()
{
    const gnColor4f white(1, 1, 1, 1);
    _curveArea = makeSelector(areaLeft, areaBottom, areaWidth, areaHeight, gn2DSelector::NO_MARKER);
    _curveArea.setOnColor({0.06f, 0.06f, 0.06f, 0.5f});
    _curveArea.setOffColor(_curveArea.getOnColor());

    // drawScene draws each entry, and _click runs those that have a function. The down triangle
    // below the name steps to the next table and, past the last, makes one; the up triangle above
    // it steps back.
    _controls = {
        {makeSelector(0.13f, 0.1f, 0.015f, 0.03f, gn2DSelector::TRIANGLE_RIGHT),
         [this] { _multColor = getCurrentColor(); }},
        {makeSelector(0.0175f, 0.002f, 0.096f, 0.016f, gn2DSelector::TRIANGLE_DOWN), [this] { _changeCurrentLut(1); }},
        {makeSelector(0.0175f, 0.072f, 0.096f, 0.016f, gn2DSelector::TRIANGLE_UP), [this] { _changeCurrentLut(-1); }}};
    // Curves x colour = table
    for (gn2DSelector sign :
         {makeSelector(0.555f, 0.13f, 0.02f, 0.02f, gn2DSelector::CROSS),
          makeSelector(0.555f, 0.075f, 0.02f, 0.02f, gn2DSelector::EQUALS)}) {
        sign.background(false);
        sign.outline(false);
        sign.setMarkerColor(white);
        _controls.push_back({sign, {}});
    }
    _createButtons();

    for (int channel = 0; channel < numChannels; ++channel) {
        // Added in channel order, because drawScene and _click use the index in this list as the
        // channel. The buttons fill two columns of three from below: channel 4 stands in the
        // second column at 0.795 + 0.06 = 0.855.
        _channelButtons.addSelector(
            channel == 0, false, false, channel < 3 ? 0.0175f : 0.0775f, 0.795f + 0.06f * float(channel % 3), 0.054f,
            0.054f, -FLT_MAX, FLT_MAX, -FLT_MAX, FLT_MAX, gn2DSelector::NO_MARKER, _channelColor(channel),
            _channelColor(channel, 0.25f), white, {0.8f, 0.8f, 0.8f, 1}, {0.15f, 0.15f, 0.15f, 1});
    }

    _colorSelector.setCenter(0.0655f, 0.183f);
    _colorSelector.setRadius(0.048f);
    _colorSelector.setFieldOrig(0.0175f, 0.1062f);
    _colorSelector.setFieldSize(0.096f, 0.024f);
    _colorSelector.setCFAreaOrig(0.0175f, 0.2358f);
    _colorSelector.setCFAreaSize(0.12f, 0.3f);
    _colorSelector.setNumCFPerRow(4);
    _colorSelector.createColorFields();
    _nameField.setPos(0.0175f, 0.02f);
    _nameField.setSize(0.096f, 0.05f);
}

/// The block of square buttons, which work on the current curve.
void SoGlintChannelEditor::_createButtons()
{
    using List = gn2DSelectorList;
    using Click = std::function<void()>;
    // The current channel is read at the click and not here, so one button serves whichever curve
    // is current then.
    const auto modify = [this](List::ListModifiers modifier) -> Click {
        return [this, modifier] { _curves[_currentChannel].manipulateSelectors(modifier); };
    };
    const auto copyTo = [this](int channel) -> Click {
        return [this, channel] { _assignChannel(_currentChannel, channel); };
    };
    // From below.
    const std::pair<gn2DSelector::MTYPE, Click> buttons[5][3] = {
        {{gn2DSelector::TRIANGLE_LEFT, modify(List::POWER_DOWN)},
         {gn2DSelector::HALF_DISC, {}},
         {gn2DSelector::TRIANGLE_RIGHT, modify(List::POWER_UP)}},
        {{gn2DSelector::TRIANGLE_LEFT, modify(List::SCALE_DOWN)},
         {gn2DSelector::COGWHEEL, {}},
         {gn2DSelector::TRIANGLE_RIGHT, modify(List::SCALE_UP)}},
        {{gn2DSelector::LETTERS_MIN, modify(List::TO_MINIMUM)},
         {gn2DSelector::INVERSION, modify(List::INVERT)},
         {gn2DSelector::LETTERS_MAX, modify(List::TO_MAXIMUM)}},
        {{gn2DSelector::LETTERS_CLR, [this] { _resetChannel(_currentChannel); }},
         {gn2DSelector::TO_GREY, copyTo(0)},
         {gn2DSelector::TO_ALPHA, copyTo(4)}},
        {{gn2DSelector::TO_RED, copyTo(1)}, {gn2DSelector::TO_GREEN, copyTo(2)}, {gn2DSelector::TO_BLUE, copyTo(3)}}};
    // i = 7 is row 2, column 1: the inversion button. The half disc and the cogwheel have no
    // function and only label the arrows beside them.
    for (int i = 0; i < 15; ++i) {
        const auto& [marker, click] = buttons[i / 3][i % 3];
        gn2DSelector button = makeSelector(buttonColumns[i % 3], buttonRows[i / 3], buttonEdge, buttonEdge, marker);
        button.enable(false);
        if (marker != gn2DSelector::TRIANGLE_LEFT && marker != gn2DSelector::TRIANGLE_RIGHT) {
            button.setMarkerColor({1, 1, 1, 1});
        }
        _controls.push_back({button, click});
    }
}

// Drawing

void SoGlintChannelEditor::drawScene(SoGLRenderAction* action)
{
    SOGLINT_TRACE(SoGlintChannelEditor::drawScene);
    glEnable(GL_LINE_SMOOTH);
    glHint(GL_LINE_SMOOTH_HINT, GL_NICEST);
    // Without the depth test a later drawing covers an earlier one, so the order of the calls
    // below decides what is seen.
    glDisable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);

    // First, so that no number of the axes runs across a button.
    _drawCurves();
    for (const Control& control : _controls) {
        control.selector.draw();
    }
    // The buttons are set from _currentChannel at every redraw, so code that switches the channel
    // need not touch them.
    for (int channel = 0; channel < numChannels; ++channel) {
        gn2DSelector* const button = _channelButtons.getSelector(channel);
        button->enable(channel == _currentChannel);
        button->setMarkerType(channel == _currentChannel ? gn2DSelector::DOT : gn2DSelector::NO_MARKER);
    }
    _channelButtons.drawSelectors(false, nullptr);
    _colorSelector.draw();
    _drawFactorBar();
    _nameField.draw(action);
    _drawColorBar();
    if (!sensitive.getValue()) {
        greyOutWindow();
    }
}

/// The translucent area dims all curves but the current one.
void SoGlintChannelEditor::_drawCurves()
{
    for (int channel = 0; channel < numChannels; ++channel) {
        if (channel != _currentChannel) {
            _curves[channel].drawSelectors(true, _lastMovedPoint);
        }
    }
    _curveArea.draw();
    _drawAxes({1, 1, 1, 1});
    _curves[_currentChannel].drawSelectors(true, _lastMovedPoint);
}

void SoGlintChannelEditor::_drawAxes(const gnColor4f& color) const
{
    const SbVec2f origin = lowerLeft.getValue(), span = upperRight.getValue() - origin;
    const gnColor4f white(1, 1, 1, 1), faint(1, 1, 1, 0.3f);
    const float sample = 0;
    gnTools::draw(
        {areaLeft, areaBottom}, {areaWidth, areaHeight}, {origin[0], origin[1]}, {span[0], span[1]}, &sample, 1,
        gnTools::FLOAT, nullptr, 0, gnTools::PACKED_COLORS, gnTools::AXES, {0.005f, 0.005f}, {1, 1}, white, color,
        white, white, faint, faint, white);
}

/// The colour that multiplies the curves. It covers the numbers of the x axis, which are written on it again.
void SoGlintChannelEditor::_drawFactorBar() const
{
    const float bottom = 0.1f, top = 0.13f;
    // Takes three components only: the bar is opaque whatever the alpha of the factor.
    glColor3fv(_multColor.data());
    gnDrawRectangle(GL_QUADS, areaLeft, bottom, areaRight, top);

    float viewport[4];
    glGetFloatv(GL_VIEWPORT, viewport);
    const auto [x, y, width, height] = viewport;
    const gnAttribGuard scissor(GL_SCISSOR_BIT);
    glEnable(GL_SCISSOR_TEST);
    // glScissor wants pixels. In a viewport of 800 by 600 at the origin the box starts at pixel
    // 120, 60 and is 648 wide.
    glScissor(
        GLint(x + areaLeft * width), GLint(y + bottom * height), GLsizei(std::ceil(areaWidth * width)),
        GLsizei((top - bottom) * height));
    // Light bars get black numbers and dark ones white: yellow gives 0.3 + 0.6 = 0.9 and black,
    // blue gives 0.1 and white.
    const float ink = 0.3f * _multColor[0] + 0.6f * _multColor[1] + 0.1f * _multColor[2] > 0.5f ? 0 : 1;
    // This draws the axes as a whole; the scissor box lets through only what falls on the bar.
    _drawAxes({ink, ink, ink, 1});
}

/// The resulting table, over black above and over a checker below.
void SoGlintChannelEditor::_drawColorBar() const
{
    const float bottom = 0.02f, middle = 0.045f, top = 0.07f;
    glColor4f(0, 0, 0, 1);
    gnDrawRectangle(GL_QUADS, areaLeft, bottom, areaRight, top);
    glColor4f(1, 1, 1, 1);
    const int squares = 32;
    const float squareWidth = areaWidth / squares, squareHeight = (middle - bottom) / 2;
    // White squares alternate between the lower and the upper of two rows, and the black beneath
    // makes the dark squares. Each is 0.81 / 32, about 0.025, wide.
    for (int i = 0; i < squares; ++i) {
        const float x = areaLeft + float(i) * squareWidth, y = bottom + float(i % 2) * squareHeight;
        gnDrawRectangle(GL_QUADS, x, y, x + squareWidth, y + squareHeight);
    }
    gnDrawFlat(GL_LINES, {{areaLeft, middle}, {areaRight, middle}});
    glColor4f(0.3f, 0.3f, 0.3f, 1);
    gnDrawRectangle(GL_LINE_LOOP, areaLeft, bottom, areaRight, top);

    constexpr int segments = 256;
    // 257 samples bound 256 segments, so the last one falls on areaRight.
    float colors[4 * (segments + 1)];
    for (int channel = 0; channel < 4; ++channel) {
        // Each channel fills every fourth float from its own offset, so that colors + 4 * i is a
        // complete RGBA value. Channels 0 to 3 take curves 1 to 4; the spare curves 0 and 5 stay
        // out.
        _curves[redChannel + channel].getIntensityProfile(colors + channel, segments + 1, _multColor[channel], 4);
    }
    // Drawn with the blending set in drawScene: where the table's alpha is low, the black and the
    // checker show through.
    glBegin(GL_QUAD_STRIP);
    for (int i = 0; i <= segments; ++i) {
        const float x = areaLeft + areaWidth * float(i) / segments;
        glColor4fv(colors + 4 * i);
        glVertex2f(x, bottom);
        glVertex2f(x, top);
    }
    glEnd();
}

// Events

void SoGlintChannelEditor::evaluateEvent(SoHandleEventAction* action, const SoEvent* event)
{
    SOGLINT_TRACE(SoGlintChannelEditor::evaluateEvent);
    if (!sensitive.getValue()) {
        return;
    }
    const SbVec2s window = action->getViewportRegion().getWindowSize();
    const SbVec2f pixel(1.0f / window[0], 1.0f / window[1]);
    const float x = float(getX()) * pixel[0], y = float(getY()) * pixel[1];
    if (isKeyPressed()) {
        _nameField.notePress(static_cast<const SoKeyboardEvent*>(event));
    }
    const bool isRenamed =
        isKeyReleased() && _nameField.evaluateEvent(x, y, static_cast<const SoKeyboardEvent*>(event));
    // Has to run before _handleSelectorListChanges, which clears the current selector on release:
    // _click needs it to tell the end of a drag from a click.
    if (isRelease() && getButton() == 1) {
        _click(x, y);
    }
    // The selector lists come first because that call does the editing and must run even when the
    // name has changed. The fields are stored quietly, so touch gives the one notification.
    if (_handleSelectorListChanges(x, y, pixel) || isRenamed) {
        _lut2Fields();
        touch();
    }
}

void SoGlintChannelEditor::_click(float x, float y)
{
    // A point that is dropped beside the curve area presses no button.
    if (_curves[_currentChannel].getCurrentSelector()) {
        return;
    }
    _colorSelector.evaluateSelection(x, y);
    // A click may change curves, tables and colour, but must not add to or remove from _controls
    // while this loop runs over it.
    for (const Control& control : _controls) {
        if (control.click && control.selector.isHitBy(x, y)) {
            control.click();
        }
    }
    if (const gn2DSelector* button = _channelButtons.findSelectorAt(x, y, true)) {
        _currentChannel = _channelButtons.getSelector(button);
    }
}

/// Button 2 inserts a point, button 1 drags one, and D, delete or backspace remove the one under the pointer.
bool SoGlintChannelEditor::_handleSelectorListChanges(float x, float y, const SbVec2f& pixel)
{
    if (!isKeyReleased() && !isButton1Pressed() && !isButton2Pressed()) {
        return false;
    }
    gn2DSelector* point = _curves[_currentChannel].findSelectorAt(x, y, false);
    const bool isDeleteKey = getKey() == SoKeyboardEvent::D || getKey() == SoKeyboardEvent::KEY_DELETE ||
                             getKey() == SoKeyboardEvent::BACKSPACE;
    if (point && isKeyReleased() && isDeleteKey) {
        return _removePoint(point);
    }
    // Only at the press, or moving with the button held would insert more. Over an existing point
    // nothing is inserted, but that point becomes the last moved one.
    if (!point && isPress() && getButton() == 2) {
        point = _insertPoint(x, y);
    }
    if (isButton1Pressed()) {
        point = _dragPoint(x, y, pixel);
    }
    // Compared after _dragPoint, which may have switched _currentChannel to the curve of the
    // grabbed point.
    const bool isAnotherPoint = point && point != _lastMovedPoint;
    if (isAnotherPoint) {
        _lastMovedPoint = point;
        _lastMovedChannel = _currentChannel;
    }
    // Dragging the same point again is not another point, so the pressed button also counts as a
    // change.
    return isAnotherPoint || isButton1Pressed();
}

/// The ends stay.
bool SoGlintChannelEditor::_removePoint(gn2DSelector* point)
{
    gn2DSelectorList& curve = _curves[_currentChannel];
    const int slot = curve.getSelector(point);
    // In a curve of two points both are ends, so removal never leaves fewer than the two that
    // _correct and the stored tables need.
    if (slot == 0 || slot == curve.getNumSelectors() - 1) {
        return false;
    }
    if (point == _lastMovedPoint) {
        _lastMovedPoint = nullptr;
        _lastMovedChannel = -1;
    }
    curve.removeSelector(point);
    curve.sortSelectors();
    return true;
}

gn2DSelector* SoGlintChannelEditor::_insertPoint(float x, float y)
{
    gn2DSelectorList& curve = _curves[_currentChannel];
    gn2DSelector *left = nullptr, *right = nullptr;
    curve.findNextSelectors(x, &left, &right, false);
    const auto isTooNear = [x](const gn2DSelector* other) { return other && std::abs(other->getPosX() - x) < 0.001f; };
    // A point at 0.4 refuses a new one at 0.4005. A side without a neighbour gives a null pointer,
    // which refuses nothing.
    if (isTooNear(left) || isTooNear(right) || !_curveArea.isHitBy(x, y)) {
        return nullptr;
    }
    gn2DSelector* const point = _addPoint(_currentChannel, x, y, false);
    // No point stays current, so the next press of button 1 can grab afresh. Sorting then gives
    // the new point its slot between its neighbours; it must not move selectors in memory, as the
    // pointer is used afterwards.
    curve.setCurrentSelector(nullptr);
    curve.sortSelectors();
    return point;
}

/// A point of the current curve comes first; one of another curve makes that the current.
void SoGlintChannelEditor::_grabPoint(float x, float y)
{
    // Curves are drawn from 0 up to 5, so searching down from 5 finds the one on top. The current
    // one comes up twice, which only repeats a failed search.
    for (int channel : {_currentChannel, 5, 4, 3, 2, 1, 0}) {
        if (gn2DSelector* const point = _curves[channel].findSelectorAt(x, y, false)) {
            _currentChannel = channel;
            _curves[channel].setCurrentSelector(point);
            return;
        }
    }
}

gn2DSelector* SoGlintChannelEditor::_dragPoint(float x, float y, const SbVec2f& pixel)
{
    // Grabbing happens only at the press: a pointer that runs over a point with the button already
    // down picks up nothing.
    if (isPress() && getButton() == 1 && !_curves[_currentChannel].getCurrentSelector()) {
        _grabPoint(x, y);
    }
    gn2DSelectorList& curve = _curves[_currentChannel];
    gn2DSelector* const point = curve.getCurrentSelector();
    // The release does not move the point, which stays where the last drag left it.
    if (point && isRelease() && getButton() == 1) {
        point->setAnnotation(nullptr);
        curve.setCurrentSelector(nullptr);
    } else if (point) {
        // _moveSelector expects the domain and converts back to the window itself.
        _toDomain(x, y);
        _moveSelector(point, curve, x, y, pixel);
    }
    return point;
}
