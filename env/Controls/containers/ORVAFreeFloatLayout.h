#pragma once

#include "ORVAControlsExport.h"

#include <QFrame>
#include <QLayout>
#include <QList>

/// Leaves its items where they were put; its size is that of the box around them.
class ORVACONTROLS_EXPORT ORVAFreeFloatLayout : public QLayout
{
    Q_OBJECT
public:
    ORVAFreeFloatLayout();
    ~ORVAFreeFloatLayout() override;

    /// Negative coordinates become 0. The layout owns the item.
    void addItemAt(QLayoutItem* item, const QPoint& position);
    /// False when no item has that widget.
    bool setFrame(QWidget* widget, const QRect& frame);
    /// A null rectangle when no item has that widget.
    QRect frame(const QWidget* widget) const;

    QSize sizeHint() const override { return _size; }
    QSize minimumSize() const override { return _size; }
    void setGeometry(const QRect& geometry) override;
    void invalidate() override { _sizeIsValid = false; }
    void addItem(QLayoutItem* item) override { addItemAt(item, QPoint(0, 0)); }
    QLayoutItem* itemAt(int index) const override { return _items.value(index); }
    QLayoutItem* takeAt(int index) override;
    int count() const override { return _items.size(); }

private:
    QList<QLayoutItem*> _items;
    QRect _boundingRect;
    QSize _size;
    bool _sizeIsValid = false;
};

class ORVACONTROLS_EXPORT ORVAFreeFloatLayoutFrame : public QFrame
{
    Q_OBJECT
public:
    explicit ORVAFreeFloatLayoutFrame(QWidget* parent);
    ORVAFreeFloatLayout* freeFloatLayout() const { return _layout; }

private:
    ORVAFreeFloatLayout* _layout;
};
