#pragma once

#include "ORVAWidgetsExport.h"

#include <QToolButton>

/// A tool button that is no larger than its icon and text.
class ORVAWIDGETS_EXPORT ORVAToolButton : public QToolButton
{
    Q_OBJECT
public:
    explicit ORVAToolButton(QWidget* parent);
    QSize sizeHint() const override;
};
