#include "ORVALineNumberWidget.h"

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QScrollBar>
#include <QTextBlock>

ORVALineNumberWidget::ORVALineNumberWidget(QWidget* parent) : QWidget(parent)
{
    updateFixedSize();
}

void ORVALineNumberWidget::setEditor(QTextEdit* edit)
{
    if (_editor) {
        _editor->document()->documentLayout()->disconnect(this);
        _editor->verticalScrollBar()->disconnect(this);
    }
    _editor = edit;
    connect(
        edit->document()->documentLayout(), &QAbstractTextDocumentLayout::update, this,
        &ORVALineNumberWidget::editorChanged);
    connect(edit->verticalScrollBar(), &QScrollBar::valueChanged, this, &ORVALineNumberWidget::editorChanged);
    editorChanged();
}

void ORVALineNumberWidget::editorChanged()
{
    const int digits = _editor ? QString::number(_editor->document()->blockCount()).size() : 0;
    if (std::exchange(_digits, digits) != digits) {
        updateFixedSize();
    }
    update();
}

void ORVALineNumberWidget::updateFixedSize()
{
    setFixedWidth(fontMetrics().horizontalAdvance(QString(_digits, QLatin1Char('0'))) + 10);
}

void ORVALineNumberWidget::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange) {
        updateFixedSize();
    }
    QWidget::changeEvent(event);
}

void ORVALineNumberWidget::paintEvent(QPaintEvent*)
{
    if (!_editor) {
        return;
    }
    const int top = _editor->verticalScrollBar()->value();
    const int bottom = top + _editor->viewport()->height();
    const QFontMetrics metrics = fontMetrics();
    const int baseline = metrics.ascent() + _editor->frameWidth() - top;
    QPainter painter(this);
    painter.setOpacity(0.5);

    const QAbstractTextDocumentLayout* const layout = _editor->document()->documentLayout();
    // A point in the margin above the first line is looked for in all of them.
    const int belowMargin = std::max(int(_editor->document()->documentMargin()) + 1 - top, 0);
    QTextBlock block = _editor->cursorForPosition(QPoint(0, belowMargin)).block();
    for (int number = block.blockNumber() + 1; block.isValid(); block = block.next(), ++number) {
        const qreal y = layout->blockBoundingRect(block).top();
        if (y > bottom) {
            break;
        }
        const QString text = QString::number(number);
        painter.drawText(width() - metrics.horizontalAdvance(text), qRound(y) + baseline, text);
    }
}

#include "moc_ORVALineNumberWidget.cpp"
