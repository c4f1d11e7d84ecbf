#pragma once

#include "ORVAWidgetsExport.h"

#include <QToolButton>

/// A tool button that is no larger than its icon and text.
class ORVAWIDGETS_EXPORT ORVAToolButton : public QToolButton
{
    Q_OBJECT
public:
    explicit ORVAToolButton(QWidget* parent);
    /// How long the user holds the button until its menu opens; the style says so at first.
    void setPopupDelay(int milliseconds);
    QSize sizeHint() const override;
};
