#include "ORVATabbedWidgetCloseButton.h"

#include "ORVADarkColors.h"

#include <QStyleOption>
#include <QStylePainter>

namespace {
constexpr int iconMargin = 2;
}

ORVATabbedWidgetCloseButton::ORVATabbedWidgetCloseButton(QWidget* parent) : QAbstractButton(parent)
{
    setIcon(orvaIcon(style()->standardIcon(QStyle::SP_TitleBarCloseButton).pixmap(16)));
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // Repaints when the mouse comes and goes.
    setAttribute(Qt::WA_Hover);
}

void ORVATabbedWidgetCloseButton::setHeight(int height)
{
    _height = height;
    updateGeometry();
}

QSize ORVATabbedWidgetCloseButton::smallIconSize() const
{
    const int side = style()->pixelMetric(QStyle::PM_SmallIconSize);
    return icon().actualSize(QSize(side, side));
}

QSize ORVATabbedWidgetCloseButton::sizeHint() const
{
    return {qMax(0, smallIconSize().width()) + 2 * iconMargin, _height};
}

void ORVATabbedWidgetCloseButton::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOption option;
    option.initFrom(this);
    option.state |= QStyle::State_AutoRaise;
    option.state.setFlag(QStyle::State_Raised, isEnabled() && underMouse() && !isChecked() && !isDown());
    option.state.setFlag(QStyle::State_On, isChecked());
    option.state.setFlag(QStyle::State_Sunken, isDown());
    painter.drawPrimitive(QStyle::PE_PanelButtonTool, option);

    QRect place = QStyle::alignedRect(layoutDirection(), Qt::AlignCenter, smallIconSize(), rect());
    if (isDown()) {
        place.translate(
            style()->pixelMetric(QStyle::PM_ButtonShiftHorizontal, &option, this),
            style()->pixelMetric(QStyle::PM_ButtonShiftVertical, &option, this));
    }
    const QIcon::Mode mode = !isEnabled() ? QIcon::Disabled : underMouse() ? QIcon::Active : QIcon::Normal;
    icon().paint(&painter, place, Qt::AlignCenter, mode, isDown() ? QIcon::On : QIcon::Off);
}
