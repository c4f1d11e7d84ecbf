#include "ORVAGridControl.h"

#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlFactory.h"

#include <algorithm>
#include <QGridLayout>

ORVAGridControl::ORVAGridControl() : ORVAGridControl(true) {}

ORVAGridControl::ORVAGridControl(bool placesByTags) : _placesByTags(placesByTags)
{
    _alignsWith = AlignsWith::OwnClass;
    _isContainer = true;
    _expandX = true;
    _expandY = true;
}

void ORVAGridControl::setup(QWidget* parent)
{
    static const QString* const layoutTag = ORVATree::constString("layout");
    static const QString* const marginTag = ORVATree::constString("margin");
    static const QString* const spacingTag = ORVATree::constString("spacing");

    _widget = new QWidget(parent);
    _layout = new QGridLayout(_widget);
    if (ORVATree* layout = constFindLocal(layoutTag)) {
        if (layout->getValue() == QLatin1String("Grid")) {
            _placesByTags = true;
        } else if (layout->getValue() == QLatin1String("Table")) {
            _placesByTags = false;
        }
    }
    ORVATree* margin = constFindLocal(marginTag);
    setMargin(margin ? margin->scaledIntValue(_scaleFactor) : 0);
    ORVATree* spacing = constFindLocal(spacingTag);
    setSpacing(spacing ? spacing->scaledIntValue(_scaleFactor) : 0);
}

void ORVAGridControl::setupChildren()
{
    if (_placesByTags) {
        setupChildrenGrid();
    } else {
        setupChildrenTable();
    }
}

ORVAWidgetControl* ORVAGridControl::createControl(ORVATree* tree, const Cell& cell, bool joinsColumn)
{
    QString groupX = _childAlignGroupX;
    if (groupX.isEmpty()) {
        groupX =
            joinsColumn ? QStringLiteral("_%1%2-0.Grid").arg(_alignGroupX).arg(cell.column) : QStringLiteral("_none");
    }
    QString groupY = _childAlignGroupY;
    if (groupY.isEmpty()) {
        groupY = QStringLiteral("_%1%2-0.Grid").arg(_alignGroupY).arg(cell.row);
    }

    const bool isOuterRow = _contextInfo->isInRow();
    _contextInfo->setInRow(false);
    _contextInfo->childAlignGroupsX.append(groupX);
    _contextInfo->childAlignGroupsY.append(groupY);
    const bool ownLabels = _alignGroupLabels.isEmpty();
    if (ownLabels) {
        _contextInfo->childAlignGroupsLabels.append(QStringLiteral("_%1%2Label").arg(_alignGroupX).arg(cell.column));
    }

    ORVAWidgetControl* child = nullptr;
    ORVAWidgetControlFactory::createWidget(this, _widget, tree, QString(), _module, _contextInfo, &child);

    if (ownLabels) {
        _contextInfo->childAlignGroupsLabels.removeLast();
    }
    _contextInfo->childAlignGroupsX.removeLast();
    _contextInfo->childAlignGroupsY.removeLast();
    _contextInfo->setInRow(isOuterRow);
    return child && child->widget() ? child : nullptr;
}

void ORVAGridControl::setupChildrenGrid()
{
    static const QString* const xTag = ORVATree::constString("x");
    static const QString* const x2Tag = ORVATree::constString("x2");
    static const QString* const yTag = ORVATree::constString("y");
    static const QString* const y2Tag = ORVATree::constString("y2");

    for (int i = 0; i < _tree->count(); ++i) {
        ORVAWidgetControl* child = createControl(_tree->getChild(i), Cell(), true);
        if (!child) {
            continue;
        }
        const auto position = [child](const QString* tag, int defaultValue) {
            ORVATree* found = child->constFindLocal(tag);
            return found ? found->intValue() : defaultValue;
        };
        Cell cell;
        cell.column = qMax(0, position(xTag, 0));
        cell.row = qMax(0, position(yTag, 0));
        cell.columns = qMax(1, position(x2Tag, cell.column) - cell.column + 1);
        cell.rows = qMax(1, position(y2Tag, cell.row) - cell.row + 1);
        place(child, cell);
    }
}

void ORVAGridControl::setupChildrenTable()
{
    static const QString* const colspanTag = ORVATree::constString("colspan");

    for (int row = 0; row < _tree->count(); ++row) {
        ORVATree* const rowTree = _tree->getChild(row);
        if (rowTree->getName() != QLatin1String("Row")) {
            continue;
        }
        int column = 0;
        for (int i = 0; i < rowTree->count(); ++i) {
            ORVATree* const tree = rowTree->getChild(i);
            ORVATree* span = tree->constFindLocal(colspanTag);
            Cell cell;
            cell.column = column;
            cell.row = row;
            if (ORVAWidgetControl* child = createControl(tree, cell, !span || span->intValue() <= 1)) {
                span = child->constFindLocal(colspanTag);
                cell.columns = span ? qMax(1, span->intValue()) : 1;
                place(child, cell);
            }
            column += cell.columns;
        }
    }
}

void ORVAGridControl::place(ORVAWidgetControl* child, const Cell& cell)
{
    QWidget* const widget = child->widget();
    // Some controls put themselves into their parent's layout.
    if (QLayout* layout = widget->parentWidget() ? widget->parentWidget()->layout() : nullptr) {
        layout->removeWidget(widget);
    }
    _layout->addWidget(widget, cell.row, cell.column, cell.rows, cell.columns, child->getAlignmentFlags());
    _cells[{cell.column, cell.row}] = widget;
    _maxColIndex = qMax(_maxColIndex, cell.column);
    _maxRowIndex = qMax(_maxRowIndex, cell.row);
}

void ORVAGridControl::setSpacing(int spacing)
{
    if (_layout) {
        _spacing = spacing;
        _layout->setSpacing(spacing);
    }
}

void ORVAGridControl::setMargin(int margin)
{
    if (_layout) {
        _margin = margin;
        _layout->setContentsMargins(margin, margin, margin, margin);
    }
}

int ORVAGridControl::colSizeHint(int column)
{
    int size = 0;
    for (auto cell = _cells.lowerBound({column, 0}); cell != _cells.end() && cell.key().first == column; ++cell) {
        size = std::max({size, cell.value()->sizeHint().width(), cell.value()->minimumWidth()});
    }
    return size;
}

int ORVAGridControl::rowSizeHint(int row)
{
    int size = 0;
    for (auto cell = _cells.begin(); cell != _cells.end(); ++cell) {
        if (cell.key().second == row) {
            size = std::max({size, cell.value()->sizeHint().height(), cell.value()->minimumHeight()});
        }
    }
    return size;
}

bool ORVAGridControl::setColSize(int column, int size)
{
    bool grown = false;
    size = qMax(1, size);
    for (auto cell = _cells.lowerBound({column, 0}); cell != _cells.end() && cell.key().first == column; ++cell) {
        grown |= cell.value()->minimumWidth() < size;
        cell.value()->setMinimumWidth(size);
    }
    return grown;
}

bool ORVAGridControl::setRowSize(int row, int size)
{
    size = qMax(1, size);
    for (auto cell = _cells.begin(); cell != _cells.end(); ++cell) {
        if (cell.key().second == row && cell.value()->minimumHeight() < size) {
            cell.value()->setMinimumHeight(size);
        }
    }
    return false;
}

#include "moc_ORVAGridControl.cpp"
