/*
 * Turns the two tables of the global trace buffer into text, one for the functions entered and one
 * for the stack. Each update reads both again, and it happens on construction, on activation, on
 * the trigger and when a depth or clip field changes. Nothing follows the buffer by itself, so the
 * fields keep the last snapshot.
 */
#include "kxTraceView.h"

#include "kxHandlingOff.h"
#include "kxTraceBuffer.h"

#include <cstdio>

namespace kx {

KX_CLASS_SOURCE(TraceView)

namespace {

std::string traceText(const TraceBuffer<uint16_t>::Table& table, uint16_t next, KXint64 depth, bool isClipped)
{
    std::string text = "Index@Function\n";
    // Steps back from the slot before next and wraps at 16 bits: with next 0, the first entry read
    // is 65535. A depth of 0 or less gives the heading only, and larger ones stop at 65535
    // entries.
    for (int i = 0; i < std::min<KXint64>(depth, UINT16_MAX); ++i) {
        // Empty slots are left out but still counted, so the printed numbers can have gaps.
        if (const char* entry = table[uint16_t(next - 1 - i)]) {
            char number[16];
            std::snprintf(number, sizeof number, "%5d@", i);
            text += number;
            text += isClipped ? TraceView::getRestAfterColon(entry) : entry;
            text += '\n';
        }
    }
    return text;
}

} // namespace

TraceView::TraceView() : BaseOp(0, 0)
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _list = fields.addString("traceList");
    _listDepth = fields.addInt("traceListDepth");
    _stack = fields.addString("traceStack");
    _stackDepth = fields.addInt("traceStackDepth");
    _clipList = fields.addBool("clipListPathes");
    _clipStack = fields.addBool("clipStackPathes");
    _updateTrigger = fields.addNotify("update");
    // With handling off, these four defaults cause no updates of their own; the one below sees
    // them all.
    _listDepth->setIntValue(256);
    _stackDepth->setIntValue(256);
    _clipList->setBoolValue(true);
    _clipStack->setBoolValue(true);
    _update();
}

void TraceView::activateAttachments()
{
    BaseOp::activateAttachments();
    _update();
}

void TraceView::handleNotification(Field* field)
{
    if (field == _updateTrigger || field == _listDepth || field == _stackDepth || field == _clipList ||
        field == _clipStack) {
        _update();
    }
}

const char* TraceView::getRestAfterColon(const char* text)
{
    if (!text) {
        return nullptr;
    }
    // The first colon counts, so "a:b:c" gives "b:c". The result points into text and lives no
    // longer than it.
    const char* const colon = std::strchr(text, ':');
    return colon ? colon + 1 : text + std::strlen(text);
}

void TraceView::_update()
{
    KX_TRACE("TraceView::_update( )");
    const auto& buffer = KXGlobalTraceBuffer;
    _list->setStringValue(traceText(
        buffer.getTraceList(), buffer.getTraceListIndex(), _listDepth->getIntValue(), _clipList->getBoolValue()));
    _stack->setStringValue(traceText(
        buffer.getTraceStack(), buffer.getTraceStackIndex(), _stackDepth->getIntValue(), _clipStack->getBoolValue()));
}

} // namespace kx
