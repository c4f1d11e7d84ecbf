#pragma once

#include "ORVAFrameControl.h"

#include <QBrush>
#include <QSplitter>

/// A splitter whose handles look like buttons. Brush and shadow are those of handles made afterwards.
class ORVACONTROLS_EXPORT ORVASplitter : public QSplitter
{
    Q_OBJECT
public:
    ORVASplitter(Qt::Orientation orientation, QWidget* parent);
    void setBackgroundBrush(const QBrush& brush) { _brush = brush; }
    void setShadow(QFrame::Shadow shadow) { _shadow = shadow; }
    /// With the frame and its margin, which the base class leaves out.
    QSize sizeHint() const override { return QSplitter::sizeHint().grownBy(contentsMargins()); }
    QSize minimumSizeHint() const override { return QSplitter::minimumSizeHint().grownBy(contentsMargins()); }

protected:
    QSplitterHandle* createHandle() override;

private:
    QBrush _brush;
    QFrame::Shadow _shadow = QFrame::Raised;
};

/// The tag "Splitter": its children side by side, with handles between them.
class ORVACONTROLS_EXPORT ORVASplitterControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    ORVASplitterControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;

public slots:
    void setBackgroundBrush(const QBrush& brush);
    void setShadow(QFrame::Shadow shadow);

private:
    ORVASplitter* _splitter = nullptr;
};
