#pragma once

#include "gn2DSelector.h"
#include "SoGlintSupport.h"

#include <map>

class SoKeyboardEvent;

/// A line of text to be edited inside a flat area. It is no node: its owner has it drawn and hands it the keys.
/// Positions run from 0 to 1 across the window.
class SOGLINT_EXPORT SoGlint2DTextInput : public gn2DSelector
{
public:
    SoGlint2DTextInput() { enable(false); }

    void setString(const std::string& text);
    const std::string& getString() const { return _text; }
    void setCursorPos(int position) { _cursor = std::clamp(position, 0, int(_text.size())); }
    int getCursorPos() const { return _cursor; }

    /// A key writes the character of its press: Shift may be up before it is released.
    void notePress(const SoKeyboardEvent* event);
    /// Takes the released key if the pointer at x and y is over the field.
    virtual bool evaluateEvent(float x, float y, const SoKeyboardEvent* event);
    using gn2DSelector::draw;
    virtual void draw(SoGLRenderAction* action) const;

private:
    std::string _text;
    int _cursor = 0;
    std::map<int, char> _pressedCharacters; ///< by key
};
