#pragma once

#include <QAbstractButton>

/// The flat button beside the tabs of a workspace, as high as they are.
class ORVATabbedWidgetCloseButton : public QAbstractButton
{
public:
    explicit ORVATabbedWidgetCloseButton(QWidget* parent);

    void setHeight(int height);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QSize smallIconSize() const;

    int _height = 21;
};
