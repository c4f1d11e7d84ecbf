#include "kxConsole.h"

#include "kxHandlingOff.h"

#include <cstdint>
#include <utility>

namespace kx {

KX_CLASS_SOURCE(Console)

namespace {

void cutToLimit(std::string& text, size_t limit)
{
    if (text.size() <= limit) {
        return;
    }
    size_t cut = text.size() - limit - 1;
    const auto isInsideCharacter = [&text](size_t at) { return (text[at] & 0xc0) == 0x80; };
    while (isInsideCharacter(cut)) {
        ++cut;
    }
    text.replace(0, cut, "...");
}

/// Whoever watches the console learns of new text, also while all other fields are silent.
struct NotificationsOn
{
    NotificationsOn() { Field::enableNotifications(); }
    ~NotificationsOn()
    {
        if (!wereOn) {
            Field::disableNotifications();
        }
    }
    const bool wereOn = Field::isEnabledNotifications();
};

} // namespace

Console::Console()
{
    const HandlingOff quiet(*this);
    _maxConsoleSize = getFieldContainer().addInt("maxConsoleSize");
    _consoleString = getFieldContainer().addString("consoleString");
    _maxConsoleSize->setIntValue(3);
    _startLogging();
}

Console::~Console()
{
    _stopLogging();
}

void Console::activateAttachments()
{
    _clearOutput();
    LoggerBase::activateAttachments();
}

void Console::_copyOutputSettings()
{
    const KXint64 size = _maxConsoleSize->getIntValue();
    _limit = size < 0 || size > INT32_MAX ? SIZE_MAX : size_t(size) * 1024;
}

void Console::_appendStringToOutput(const std::string& text)
{
    _waitingText += text;
    if (_waitingText.size() / 2 > _limit) {
        cutToLimit(_waitingText, _limit);
    }
}

std::string Console::_takeWaitingText()
{
    const std::lock_guard<std::mutex> lock(_mutex);
    return std::exchange(_waitingText, std::string());
}

void Console::_showOutput()
{
    std::string text = _consoleString->getStringValue() + _takeWaitingText();
    cutToLimit(text, _limit);
    const NotificationsOn heard;
    _consoleString->setStringValue(text);
}

void Console::_clearOutput()
{
    const HandlingOff quiet(*this);
    _takeWaitingText();
    _consoleString->setStringValue("");
}

} // namespace kx
