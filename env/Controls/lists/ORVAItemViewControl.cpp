#include "ORVAItemViewControl.h"

#include "ORVAEnumResolve.h"
#include "ORVAMenuCreator.h"

#include <QMenu>

ORVAItemViewControl::ORVAItemViewControl()
{
    _expandX = true;
    _expandY = true;
}

bool ORVAItemViewControl::setupContextMenu()
{
    if (ORVATree* menu = findLocal(QStringLiteral("contextMenu"))) {
        _contextMenu = ORVAMenuCreator::createMenu(menu, _widget, this, nullptr, nullptr, nullptr, _module, _windowID);
    }
    if (ORVATree* onEmpty = findLocal(QStringLiteral("contextMenuOnEmptyList"))) {
        _contextMenuOnEmptyList = onEmpty->boolValue();
    }
    return _contextMenu;
}

void ORVAItemViewControl::showContextMenu(const QPoint& position, bool isListEmpty)
{
    if (_contextMenu && (!isListEmpty || _contextMenuOnEmptyList)) {
        _contextMenu->popup(position);
    }
}

void ORVAItemViewControl::lookupListField()
{
    if (!_tree->getValue().isEmpty()) {
        _field = lookupField(_tree);
    }
}

Q3ListView::SelectionMode ORVAItemViewControl::selectionModeOfTag() const
{
    return Q3ListView::SelectionMode(
        ORVAEnumResolve::selectionMode(findLocal(QStringLiteral("selectionMode")), Q3ListView::Single));
}

QString ORVAItemViewControl::separatorOfTag(const QString& tag, const QString& defaultValue) const
{
    ORVATree* const separator = findLocal(tag);
    return separator ? separator->getValueResolveEscapes() : defaultValue;
}

QString ORVAItemViewControl::initialText() const
{
    if (ORVATree* values = findLocal(QStringLiteral("values"))) {
        return values->getValue();
    }
    return _field ? _field->stringValue() : QString();
}

QStringList ORVAItemViewControl::splitRows(const QString& text, const QString& separator)
{
    return text.isEmpty() ? QStringList() : text.split(separator);
}
