#include "ORVATextViewControl.h"

#include "ORVAEnumResolve.h"
#include "ORVAGLSLSyntaxHighlighter.h"
#include "ORVALineNumberWidget.h"
#include "ORVAMessage.h"
#include "ORVAODLSyntaxHighlighter.h"
#include "ORVAParenthesisMatcher.h"
#include "ORVAPushButton.h"
#include "ORVAPythonSyntaxHighlighter.h"
#include "ORVAQSASyntaxHighlighter.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControlContextInfo.h"

#include <QLabel>
#include <QTextBlock>

namespace {

template <class Highlighter> QSyntaxHighlighter* attachHighlighter(QTextDocument* document)
{
    return new Highlighter(document);
}

const QMap<QString, QSyntaxHighlighter* (*)(QTextDocument*)> highlighters = {
    {QStringLiteral("qsa"), attachHighlighter<ORVAQSASyntaxHighlighter>},
    {QStringLiteral("python"), attachHighlighter<ORVAPythonSyntaxHighlighter>},
    {QStringLiteral("odl"), attachHighlighter<ORVAODLSyntaxHighlighter>},
    {QStringLiteral("glsl"), attachHighlighter<ORVAGLSLSyntaxHighlighter>},
};

} // namespace

ORVATextViewControl::ORVATextViewControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

bool ORVATextViewControl::isOn(const char* tag, bool defaultValue) const
{
    const ORVATree* const node = findLocal(QLatin1String(tag));
    return node ? node->boolValue() : defaultValue;
}

QString ORVATextViewControl::word(const char* tag) const
{
    const ORVATree* const node = findLocal(QLatin1String(tag));
    return node ? node->getValue().toLower() : QString();
}

void ORVATextViewControl::setup(QWidget* parent)
{
    if (!_tree->getValue().isEmpty()) {
        _field = lookupField(_tree);
    }
    QString title;
    if (ORVATree* given = findLocal(QStringLiteral("title"))) {
        title = _module->translate(given);
    } else if (_field) {
        title = _module->translate(ORVAUtils::getAutomaticFieldTitle(_field->getName())) + QLatin1Char(':');
    }
    const bool autoApply = isOn("autoApply", false);
    _view = new ORVAWithSizeHint<ORVATextViewWidget>(
        _scaleFactor, _field, isOn("edit", true), title, !autoApply,
        _contextInfo->windowFlags() & ORVAModule::WindowShowsConnections, word("visibleRows").toInt(), parent);
    _widget = _view;
    _view->setShowLineNumbers(isOn("showLineNumbers", false));

    // The text may come from any file: it only has markup where the panel asks for it.
    const int format = ORVAEnumResolve::textFormat(findLocal(QStringLiteral("textFormat")), Qt::PlainText);
    if (setupHighlighter()) {
        _view->setTextFormat(Qt::PlainText);
    } else if (format != ORVAEnumResolve::LogText) {
        _view->setTextFormat(Qt::TextFormat(format));
    }
    _view->scrollToEnd(isOn("console", false));
    _view->fieldChanged();
    _view->setAutoApply(autoApply);
}

bool ORVATextViewControl::setupHighlighter()
{
    const auto attach = highlighters.value(word("syntaxHighlighting"));
    if (!attach) {
        return false;
    }
    attach(_view->textEdit()->document());
    _matcher = new ORVAParenthesisMatcher(this);
    connect(
        _view->textEdit(), &QTextEdit::cursorPositionChanged, this, &ORVATextViewControl::slotCursorPositionChanged);
    return true;
}

void ORVATextViewControl::setupTypicalTags()
{
    if (const ORVATree* initial = findLocal(QStringLiteral("text")); initial && !_field) {
        setText(initial->getValue());
    }
    setupWrapping();
    _view->textEdit()->setHorizontalScrollBarPolicy(
        ORVAEnumResolve::scrollBarMode(findLocal(QStringLiteral("hscroller")), Qt::ScrollBarAsNeeded));
    _view->textEdit()->setVerticalScrollBarPolicy(
        ORVAEnumResolve::scrollBarMode(findLocal(QStringLiteral("vscroller")), Qt::ScrollBarAsNeeded));
}

void ORVATextViewControl::setupWrapping()
{
    static const QMap<QString, QTextEdit::LineWrapMode> modes = {
        {QStringLiteral("widget"), QTextEdit::WidgetWidth},
        {QStringLiteral("column"), QTextEdit::FixedColumnWidth},
        {QStringLiteral("off"), QTextEdit::NoWrap}};
    constexpr int defaultColumn = 80;

    QTextEdit* const edit = _view->textEdit();
    const QTextEdit::LineWrapMode mode = modes.value(word("wrap"), edit->lineWrapMode());
    const ORVATree* const column = findLocal(QStringLiteral("wrapColumn"));
    if (column && mode != QTextEdit::FixedColumnWidth) {
        orvaWarning("ORVATextViewControl") << "wrapColumn should only be used with \"wrap = column\"!";
    }
    edit->setWordWrapMode(QTextOption::WordWrap);
    edit->setLineWrapColumnOrWidth(column && mode == QTextEdit::FixedColumnWidth ? column->intValue() : defaultColumn);
    edit->setLineWrapMode(mode);
}

void ORVATextViewControl::applyStyle()
{
    if (!_view) {
        return;
    }
    _view->setPalette(_style->defaultPalette());
    _view->setEditFont(_style->editFont(_scaleFactor));
    for (QWidget* titled : std::initializer_list<QWidget*>{_view->applyButton(), _view->label()}) {
        if (titled) {
            titled->setFont(_style->titleFont(_scaleFactor));
        }
    }
}

void ORVATextViewControl::setSizeHint(const QSize& size)
{
    _view->setSizeHint(size);
}

void ORVATextViewControl::slotCursorPositionChanged()
{
    _matcher->match(_view->textEdit());
}

void ORVATextViewControl::setText(const QString& text)
{
    _view->setText(text);
}

void ORVATextViewControl::appendText(const QString& text)
{
    _view->appendText(text);
}

QString ORVATextViewControl::text() const
{
    return _view->text();
}

void ORVATextViewControl::setCursorPosition(int para, int index)
{
    const QTextDocument* const document = _view->textEdit()->document();
    const QTextBlock block = document->findBlockByNumber(qBound(0, para, document->blockCount() - 1));
    QTextCursor cursor(block);
    cursor.setPosition(block.position() + qBound(0, index, block.length() - 1));
    _view->textEdit()->setTextCursor(cursor);
}

QPoint ORVATextViewControl::getCursorPosition() const
{
    const QTextCursor cursor = _view->textEdit()->textCursor();
    return {cursor.blockNumber(), cursor.positionInBlock()};
}

void ORVATextViewControl::insert(const QString& text)
{
    _view->textEdit()->insertPlainText(text);
}

#include "moc_ORVATextViewControl.cpp"
