#include "ORVACompleterItem.h"

namespace {

const QLatin1String cursorMarker("[*]");
const QLatin1String againMarker("[+]");

} // namespace

ORVACompleterItem::ORVACompleterItem(CompletionType type, const QString& completion, const QString& displayText)
    : _completion(completion), _type(type)
{
    setText(displayText.isEmpty() ? insertedText() : displayText);
}

QString ORVACompleterItem::insertedText() const
{
    return QString(_completion).remove(cursorMarker).remove(againMarker);
}

int ORVACompleterItem::cursorPosition() const
{
    const int position = QString(_completion).remove(againMarker).indexOf(cursorMarker);
    return position >= 0 ? position : _completion.indexOf(againMarker);
}

bool ORVACompleterItem::completesAgain() const
{
    return _completeAgain || _completion.endsWith(QLatin1Char('.')) ||
           (_completion.contains(againMarker) && !_completion.contains(cursorMarker));
}
