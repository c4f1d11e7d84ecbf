#include "ORVAHBoxControl.h"

#include "ORVAAccessibleSizeHint.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlFactory.h"

#include <QBoxLayout>

ORVAHBoxControl::ORVAHBoxControl() : ORVAHBoxControl(true) {}

ORVAHBoxControl::ORVAHBoxControl(bool horizontal) : _horizontal(horizontal)
{
    _alignsWith = AlignsWith::OwnClass;
    _isContainer = true;
    _expandX = true;
    _expandY = !horizontal;
}

void ORVAHBoxControl::setup(QWidget* parent)
{
    static const QString* const marginTag = ORVATree::constString("margin");
    static const QString* const spacingTag = ORVATree::constString("spacing");

    auto* frame = new ORVAAccessibleSizeHintFrame(parent);
    frame->setCompareMinimumSizeHint(true);
    _layout = new QBoxLayout(_horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, frame);
    _layout->setSpacing(0);
    _layout->setContentsMargins(0, 0, 0, 0);
    _frame = frame;
    _widget = frame;
    if (ORVATree* margin = constFindLocal(marginTag)) {
        setMargin(margin->scaledIntValue(_scaleFactor));
    }
    if (ORVATree* spacing = constFindLocal(spacingTag)) {
        setSpacing(spacing->scaledIntValue(_scaleFactor));
    }
    handleFrameTags();
}

void ORVAHBoxControl::setupChildren()
{
    const QString none = QStringLiteral("_none");
    const QString ownGroup = QStringLiteral("_%1.HVBox");
    QString groupX = _childAlignGroupX;
    if (groupX.isEmpty()) {
        groupX = _horizontal ? none : ownGroup.arg(_alignGroupX);
    }
    QString groupLabels = _alignGroupLabels;
    if (!_horizontal && groupLabels.isEmpty()) {
        groupLabels = QStringLiteral("_%1Label").arg(uniqueGroupString());
    }

    const bool isOuterRow = _contextInfo->isInRow();
    _contextInfo->setInRow(_horizontal);
    _contextInfo->childAlignGroupsLabels.append(groupLabels);
    _contextInfo->childAlignGroupsY.append(
        _childAlignGroupY.isEmpty() ? ownGroup.arg(_alignGroupY) : _childAlignGroupY);
    _contextInfo->childAlignGroupsX.append(groupX);

    // By index: a script that runs while a child is built may add nodes.
    for (int i = 0; i < _tree->count(); ++i) {
        if (_horizontal && _children.size() == 1) {
            // Only the first child's label stands at the left edge, below those of other boxes.
            _contextInfo->childAlignGroupsLabels.last() = none;
        }
        ORVAWidgetControl* child = nullptr;
        QWidget* widget = ORVAWidgetControlFactory::createWidget(
            this, _frame, _tree->getChild(i), QString(), _module, _contextInfo, &child);
        if (widget) {
            addChild(widget, child->getAlignmentFlags());
        }
    }

    _contextInfo->childAlignGroupsX.removeLast();
    _contextInfo->childAlignGroupsY.removeLast();
    _contextInfo->childAlignGroupsLabels.removeLast();
    _contextInfo->setInRow(isOuterRow);
    _maxColIndex = _horizontal ? countWidgets() - 1 : 0;
    _maxRowIndex = _horizontal ? 0 : countWidgets() - 1;
}

void ORVAHBoxControl::addChild(QWidget* widget, Qt::Alignment alignment)
{
    // Some controls put themselves into their parent's layout.
    if (QLayout* layout = widget->parentWidget() ? widget->parentWidget()->layout() : nullptr) {
        layout->removeWidget(widget);
    }
    _layout->addWidget(widget, 0, alignment);
    _children.append(widget);
}

void ORVAHBoxControl::setSpacing(int spacing)
{
    if (_layout) {
        _spacing = spacing;
        _layout->setSpacing(spacing);
    }
}

void ORVAHBoxControl::setMargin(int margin)
{
    if (_layout) {
        _margin = margin;
        _layout->setContentsMargins(margin, margin, margin, margin);
    }
}

QWidget* ORVAHBoxControl::widgetOfColumn(int column) const
{
    return _horizontal || column == 0 ? getWidget(column) : nullptr;
}

QWidget* ORVAHBoxControl::widgetOfRow(int row) const
{
    return !_horizontal || row == 0 ? getWidget(row) : nullptr;
}

int ORVAHBoxControl::colSizeHint(int column)
{
    const QWidget* widget = widgetOfColumn(column);
    return widget ? qMax(widget->sizeHint().width(), widget->minimumWidth()) : 0;
}

int ORVAHBoxControl::rowSizeHint(int row)
{
    const QWidget* widget = widgetOfRow(row);
    return widget ? qMax(widget->sizeHint().height(), widget->minimumHeight()) : 0;
}

bool ORVAHBoxControl::setColSize(int column, int size)
{
    QWidget* widget = widgetOfColumn(column);
    if (!widget || widget->minimumWidth() >= qMax(1, size)) {
        return false;
    }
    widget->setMinimumWidth(qMax(1, size));
    return true;
}

bool ORVAHBoxControl::setRowSize(int row, int size)
{
    QWidget* widget = widgetOfRow(row);
    if (!widget || widget->minimumHeight() >= qMax(1, size)) {
        return false;
    }
    widget->setMinimumHeight(qMax(1, size));
    return true;
}

#include "moc_ORVAHBoxControl.cpp"
