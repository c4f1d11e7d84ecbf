#include "ORVAActiveLabel.h"

#include <QTextDocument>

#include <cmath>
#include <memory>

namespace {
constexpr int defaultWidth = 400;
constexpr int widthAroundText = 8;
} // namespace

ORVAActiveLabel::ORVAActiveLabel(QWidget* parent) : ORVAActiveTextBrowser(parent)
{
    init();
}

ORVAActiveLabel::ORVAActiveLabel(const QString& text, QWidget* parent) : ORVAActiveLabel(parent)
{
    setText(text);
}

void ORVAActiveLabel::init()
{
    setFrameStyle(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    document()->setDocumentMargin(0);
    connect(this, &QTextEdit::textChanged, this, &QWidget::updateGeometry);
}

QSize ORVAActiveLabel::minimumSizeHint() const
{
    const QSize minimum = minimumSize();
    if (minimum.width() > 0 && minimum.height() > 0) {
        return minimum;
    }
    const int frame = 2 * frameWidth();
    const int extra = frame + widthAroundText;
    const std::unique_ptr<QTextDocument> text(document()->clone());
    text->setDefaultFont(font());
    text->setTextWidth((minimum.width() > 0 ? minimum.width() : defaultWidth) - extra);
    return {
        qMax(int(std::ceil(text->idealWidth())) + extra, minimum.width()),
        qMax(int(std::ceil(text->size().height())) + frame, minimum.height())};
}

void ORVAActiveLabel::setPalette(const QPalette& palette)
{
    QPalette own = palette;
    own.setBrush(QPalette::Text, palette.color(QPalette::Active, QPalette::WindowText));
    own.setBrush(QPalette::Base, Qt::NoBrush);
    QWidget::setPalette(own);
}

#include "moc_ORVAActiveLabel.cpp"
