#pragma once

#include "ORVAFrameControl.h"

#include <QList>

class QBoxLayout;

/// The tag "Horizontal": its children from left to right. It also decides which alignment groups they join.
class ORVACONTROLS_EXPORT ORVAHBoxControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    ORVAHBoxControl();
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

    int countWidgets() const { return _children.size(); }
    /// Null for an index outside the children.
    QWidget* getWidget(int index) const { return _children.value(index); }

protected:
    explicit ORVAHBoxControl(bool horizontal);

private:
    QWidget* widgetOfColumn(int column) const;
    QWidget* widgetOfRow(int row) const;
    void addChild(QWidget* widget, Qt::Alignment alignment);

    QBoxLayout* _layout = nullptr;
    bool _horizontal;
    int _spacing = 0;
    int _margin = 0;
    QList<QWidget*> _children;
};

/// The tags "Vertical", "Category" and "TabViewItem": its children from top to bottom. Scripts see the same class.
class ORVACONTROLS_EXPORT ORVAVBoxControl : public ORVAHBoxControl
{
public:
    ORVAVBoxControl() : ORVAHBoxControl(false) {}
};
