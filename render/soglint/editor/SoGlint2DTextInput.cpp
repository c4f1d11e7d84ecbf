/*
 * A one-line text field that is edited by key events and drawn in window coordinates from 0 to 1.
 * notePress() stores the character of a key, and evaluateEvent() later takes it out and inserts
 * it, so a press has to be noted first. The cursor is an index into the text, from 0 to its
 * length.
 */
#include "SoGlint2DTextInput.h"

#include "gnFontRaster.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/events/SoKeyboardEvent.h>

#include <utility>

namespace {

/// 0 for none, and for shortcuts. The scene graph answers "." for every key without a character.
char characterOf(const SoKeyboardEvent* event)
{
    const char character = event->getPrintableCharacter();
    const bool isPeriod = event->getKey() == SoKeyboardEvent::PERIOD || event->getKey() == SoKeyboardEvent::PAD_PERIOD;
    const bool isShortcut = event->wasCtrlDown() || event->wasAltDown();
    // A function key that answers "." is no period key and so gives 0.
    return character >= ' ' && character <= '~' && (character != '.' || isPeriod) && !isShortcut ? character : 0;
}

} // namespace

void SoGlint2DTextInput::setString(const std::string& text)
{
    _text = text;
    // The old cursor may lie past the end of a shorter text.
    setCursorPos(_cursor);
}

void SoGlint2DTextInput::notePress(const SoKeyboardEvent* event)
{
    // A 0 is stored as well and wipes what an earlier press of the key left.
    _pressedCharacters[event->getKey()] = characterOf(event);
}

bool SoGlint2DTextInput::evaluateEvent(float x, float y, const SoKeyboardEvent* event)
{
    if (event->getKey() == SoKeyboardEvent::ANY || !isHitBy(x, y)) {
        return false;
    }
    switch (event->getKey()) {
    case SoKeyboardEvent::LEFT_ARROW:
        setCursorPos(_cursor - 1);
        break;
    case SoKeyboardEvent::RIGHT_ARROW:
        setCursorPos(_cursor + 1);
        break;
    case SoKeyboardEvent::HOME:
        _cursor = 0;
        break;
    case SoKeyboardEvent::END:
        _cursor = int(_text.size());
        break;
    case SoKeyboardEvent::KEY_DELETE:
        // At the end of the text this removes nothing; a cursor beyond the end would make erase()
        // throw.
        _text.erase(_cursor, 1);
        break;
    case SoKeyboardEvent::BACKSPACE:
        if (_cursor > 0) {
            _text.erase(--_cursor, 1);
        }
        break;
    default:
        // Emptying the entry lets one noted press insert one character at most, however often the
        // key is evaluated.
        if (const char character = std::exchange(_pressedCharacters[event->getKey()], 0)) {
            _text.insert(_cursor++, 1, character);
        }
    }
    return true;
}

void SoGlint2DTextInput::draw(SoGLRenderAction* action) const
{
    gn2DSelector::draw();
    const SbVec2s window = action->getViewportRegion().getWindowSize();
    // One pixel is 1 / window in these coordinates, so a character cell measures 7 by 12 pixels.
    const float pixelHeight = 1.0f / window[1], cellWidth = 7.0f / window[0], cellHeight = 12 * pixelHeight;
    const float left = getPosX() - (isCentered() ? getSizeX() / 2 : 0) + cellWidth / 2;
    const float bottom = getPosY() - (isCentered() ? getSizeY() / 2 : 0) + (getSizeY() - cellHeight) / 2;

    const int visible = std::max(int(getSizeX() / cellWidth) - 1, 2), length = int(_text.size());
    // The cursor stays in sight, also at the start of a text that is less than twice as long as the field.
    const int first = _cursor < visible ? 0 : std::min(_cursor - visible / 2, length - visible);
    const gnAttribGuard color(GL_CURRENT_BIT);
    // Has to precede glRasterPos2f(), which fixes the colour of the bitmaps that follow.
    glColor4fv(getAnnotationColor().data());
    glRasterPos2f(left, bottom);
    // With 10 visible cells, 15 characters and the cursor at 12, first is min(12 - 5, 15 - 10) = 5
    // and the cursor stands in column 7.
    gnFontRaster::printString(_text.substr(first, visible).c_str(), 1);

    const float x = left + float(_cursor - first) * cellWidth, serif = cellWidth / 4;
    const float low = bottom - pixelHeight, high = low + cellHeight;
    gnDrawFlat(
        GL_LINES, {{x, low}, {x, high}, {x - serif, low}, {x + serif, low}, {x - serif, high}, {x + serif, high}});
}
