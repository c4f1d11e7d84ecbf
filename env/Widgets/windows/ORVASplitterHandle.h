#pragma once

#include "ORVAWidgetsExport.h"

#include <QFrame>
#include <QSplitterHandle>

/// A splitter handle that looks like a button, raised or sunken; with the plain shadow it looks like Qt's own.
class ORVAWIDGETS_EXPORT ORVASplitterHandle : public QSplitterHandle
{
    Q_OBJECT
public:
    ORVASplitterHandle(Qt::Orientation orientation, QSplitter* splitter);

    void setBackgroundBrush(const QBrush& brush);
    void setShadow(QFrame::Shadow shadow) { _shadow = shadow; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QFrame::Shadow _shadow = QFrame::Raised;
};
