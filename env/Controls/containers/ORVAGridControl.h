#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

#include <QMap>
#include <QPair>

class QGridLayout;

/// The tag "Grid": each child names its cell.
class ORVACONTROLS_EXPORT ORVAGridControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAGridControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;
    int colSizeHint(int column) override;
    int rowSizeHint(int row) override;
    bool setColSize(int column, int size) override;
    bool setRowSize(int row, int size) override;
    void setSpacing(int spacing) override;
    int spacing() override { return _spacing; }
    void setMargin(int margin) override;
    int margin() override { return _margin; }

    /// The child that begins in that cell, or null.
    QWidget* getWidget(int column, int row) const { return _cells.value({column, row}); }

protected:
    explicit ORVAGridControl(bool placesByTags);

private:
    struct Cell
    {
        int column = 0;
        int row = 0;
        int columns = 1;
        int rows = 1;
    };
    /// The cell gives the names of the alignment groups that the child joins.
    ORVAWidgetControl* createControl(ORVATree* tree, const Cell& cell, bool joinsColumn);
    void setupChildrenGrid();
    void setupChildrenTable();
    void place(ORVAWidgetControl* child, const Cell& cell);

    QGridLayout* _layout = nullptr;
    int _spacing = 0;
    int _margin = 0;
    bool _placesByTags;
    /// Keyed by column and row.
    QMap<QPair<int, int>, QWidget*> _cells;
};

/// The tag "Table": each "Row" holds the cells of one row. Scripts see the same class.
class ORVACONTROLS_EXPORT ORVATableControl : public ORVAGridControl
{
public:
    ORVATableControl() : ORVAGridControl(false) {}
};
