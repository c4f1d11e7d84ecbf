#include "ORVAToolButton.h"

#include <QProxyStyle>
#include <QStyleOptionToolButton>

namespace {
constexpr int textGap = 4;

/// Qt asks the style alone for the delay.
class PopupDelayStyle : public QProxyStyle
{
public:
    PopupDelayStyle(const QString& base, int milliseconds) : QProxyStyle(base), _delay(milliseconds) {}

    int styleHint(
        StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* returnData) const override
    {
        return hint == SH_ToolButton_PopupDelay ? _delay : QProxyStyle::styleHint(hint, option, widget, returnData);
    }

private:
    int _delay;
};

} // namespace

ORVAToolButton::ORVAToolButton(QWidget* parent) : QToolButton(parent) {}

void ORVAToolButton::setPopupDelay(int milliseconds)
{
    auto* delayed = new PopupDelayStyle(style()->objectName(), milliseconds);
    delayed->setParent(this);
    setStyle(delayed);
}

QSize ORVAToolButton::sizeHint() const
{
    const QFontMetrics metrics = fontMetrics();
    const bool iconOnly = toolButtonStyle() == Qt::ToolButtonIconOnly;
    QSize content(0, 0);
    if (icon().isNull() && !text().isEmpty() && iconOnly) {
        content = QSize(metrics.horizontalAdvance(text()), metrics.height());
    } else {
        if (!icon().isNull()) {
            content = icon().actualSize(iconSize());
        }
        if (!iconOnly) {
            QSize label = metrics.size(Qt::TextShowMnemonic, text());
            label.rwidth() += 2 * metrics.horizontalAdvance(QLatin1Char(' '));
            if (toolButtonStyle() == Qt::ToolButtonTextUnderIcon) {
                content = QSize(qMax(content.width(), label.width()), content.height() + label.height() + textGap);
            } else {
                content = QSize(content.width() + label.width() + textGap, qMax(content.height(), label.height()));
            }
        }
    }

    QStyleOptionToolButton option;
    initStyleOption(&option);
    const bool isDelayed =
        popupMode() == DelayedPopup && style()->styleHint(QStyle::SH_ToolButton_PopupDelay, &option, this) > 0;
    if (menu() && !isDelayed) {
        content.rwidth() += style()->pixelMetric(QStyle::PM_MenuButtonIndicator, &option, this);
    }
    return style()->sizeFromContents(QStyle::CT_ToolButton, &option, content, this);
}

#include "moc_ORVAToolButton.cpp"
