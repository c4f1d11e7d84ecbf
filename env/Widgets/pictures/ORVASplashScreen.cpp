/*
 * Draws a splash screen: a picture with pictograms, three lines of text and a progress bar painted
 * over it. The frame passes what it is told to its label, which keeps it and draws everything anew
 * in paintEvent. Info, version and pictograms are just stored; showMessage and setVisible repaint
 * at once and then sync with the window system, so that the state shows while no event loop runs.
 */
#include "ORVASplashScreen.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QVBoxLayout>

namespace {

const QColor textColor(32, 54, 73);
constexpr int rightMargin = 35;
constexpr int pictogramSize = 56;
constexpr int pictogramDistance = 65;
constexpr int firstPictogramX = 281;
constexpr int pictogramY = 192;

void flush(QWidget* widget)
{
    widget->repaint();
    QGuiApplication::sync();
}

} // namespace

void ORVASplashScreenLabel::showMessage(const QString& message, float progress)
{
    _message = message;
    _progress = progress;
    repaint();
}

// An index of 4 or more is ignored.
void ORVASplashScreenLabel::setPictogram(uint index, const QPixmap& image)
{
    if (index < _pictograms.size()) {
        _pictograms[index] = image;
    }
}

void ORVASplashScreenLabel::paintEvent(QPaintEvent* event)
{
    QLabel::paintEvent(event);
    QPainter painter(this);
    for (size_t i = 0; i < _pictograms.size(); ++i) {
        if (!_pictograms[i].isNull()) {
            // Slot 2 starts at x 281 + 2 * 65 = 411. A larger pixmap isn't scaled: only its upper
            // left 56 x 56 pixels are drawn.
            painter.drawPixmap(
                firstPictogramX + pictogramDistance * static_cast<int>(i), pictogramY, _pictograms[i], 0, 0,
                pictogramSize, pictogramSize);
        }
    }

    painter.setPen(textColor);
    const QFontMetrics metrics = fontMetrics();
    int line = 0;
    // From the bottom up, each line flush right: with a line spacing of 16 the baselines lie 28,
    // 44 and 60 pixels above the lower edge.
    for (const QString& text : {_message, _info, _version}) {
        ++line;
        painter.drawText(
            width() - metrics.horizontalAdvance(text) - rightMargin, height() - line * metrics.lineSpacing() - 12,
            text);
    }
    if (_progress > 0) {
        // The full length is the wider of info and version, so it doesn't change with the message.
        // At 120 pixels and progress 0.5 the bar is 60 long, growing from the left.
        const int longest = qMax(metrics.horizontalAdvance(_info), metrics.horizontalAdvance(_version));
        const int length = static_cast<int>(static_cast<float>(longest) * _progress);
        painter.fillRect(width() - longest - rightMargin, height() - 16, length, 2, textColor);
    }
}

ORVASplashScreen::ORVASplashScreen(QWidget* parent, const QPixmap& picture)
    : QFrame(parent, Qt::SplashScreen | Qt::FramelessWindowHint), _label(new ORVASplashScreenLabel(this))
{
    // close() deletes the splash screen, so pointers to it end there.
    setAttribute(Qt::WA_DeleteOnClose);
    _label->setPixmap(picture);
    _label->setFrameStyle(0);
    _label->adjustSize();

    QFont font = this->font();
    font.setStyleHint(QFont::SansSerif, QFont::PreferAntialias);
    font.setPixelSize(13);
    setFont(font);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(_label);
    setFixedSize(sizeHint());
}

void ORVASplashScreen::setVisible(bool visible)
{
    if (visible) {
        const QRect screen = QGuiApplication::primaryScreen()->geometry();
        move((screen.left() + screen.right()) / 2 - width() / 2, (screen.top() + screen.bottom()) / 2 - height() / 2);
    }
    QFrame::setVisible(visible);
    if (visible) {
        // Only a visible widget is repainted, so this follows the base call.
        flush(this);
    }
}

void ORVASplashScreen::setPictogram(uint idx, const QPixmap& image)
{
    _label->setPictogram(idx, image);
}

void ORVASplashScreen::showMessage(const QString& message)
{
    showMessage(message, 0);
}

void ORVASplashScreen::showMessage(const QString& message, float progress)
{
    _label->showMessage(message, progress);
    QGuiApplication::sync();
}

void ORVASplashScreen::setInfoString(const QString& info)
{
    _label->setInfoString(info);
}

void ORVASplashScreen::setVersionString(const QString& version)
{
    _label->setVersionString(version);
}

#include "moc_ORVASplashScreen.cpp"
