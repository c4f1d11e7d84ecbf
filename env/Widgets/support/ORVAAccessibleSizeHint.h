#pragma once

#include "ORVAWidgetsExport.h"

#include <QComboBox>
#include <QFrame>
#include <QGroupBox>
#include <QSize>
#include <QWidget>

/// Lets others set the size hints of a widget. A hint counts when both its sides are set, that is not negative.
class ORVAWIDGETS_EXPORT ORVAAccessibleSizeHint
{
public:
    virtual ~ORVAAccessibleSizeHint();
    virtual QSize sizeHint() const = 0;
    virtual QSize minimumSizeHint() const = 0;

    void setSizeHint(const QSize& size) { _hint = size; }
    void setSizeHint(int width, int height) { _hint = QSize(width, height); }
    void setMinimumSizeHint(const QSize& size) { _minimumHint = size; }
    void setMinimumSizeHint(int width, int height) { _minimumHint = QSize(width, height); }
    void setPreferredWidth(int width) { _hint.setWidth(width); }
    void setPreferredHeight(int height) { _hint.setHeight(height); }
    void setPreferredMinimumWidth(int width) { _minimumHint.setWidth(width); }
    void setPreferredMinimumHeight(int height) { _minimumHint.setHeight(height); }

protected:
    QSize _hint;
    QSize _minimumHint;
};

/// A Qt widget with settable size hints.
template <class Widget> class ORVAWithSizeHint : public Widget, public ORVAAccessibleSizeHint
{
public:
    using Widget::Widget;
    QSize sizeHint() const override { return _hint.isValid() ? _hint : Widget::sizeHint(); }
    QSize minimumSizeHint() const override { return _minimumHint.isValid() ? _minimumHint : Widget::minimumSizeHint(); }
};

using ORVAAccessibleSizeHintComboBox = ORVAWithSizeHint<QComboBox>;
using ORVAAccessibleSizeHintGroupBox = ORVAWithSizeHint<QGroupBox>;
using ORVAAccessibleSizeHintWidget = ORVAWithSizeHint<QWidget>;

class ORVAWIDGETS_EXPORT ORVAAccessibleSizeHintFrame : public QFrame, public ORVAAccessibleSizeHint
{
    Q_OBJECT
public:
    explicit ORVAAccessibleSizeHintFrame(QWidget* parent);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    /// The minimum size hint then never exceeds the size hint.
    void setCompareMinimumSizeHint(bool on) { _compare = on; }

private:
    bool _compare = false;
};
