#include "ORVATextEditSearchDialog.h"

#include "ORVACoreServices.h"
#include "ORVAMessage.h"
#include "textSearch.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTextEdit>

ORVATextEditSearchDialog::ORVATextEditSearchDialog()
    : _caseSensitive(new QCheckBox(tr("Match Case Sensitive"))), _wholeWords(new QCheckBox(tr("Match Whole Words"))),
      _label(new QLabel)
{
    // Left open, it does not keep the program running.
    setAttribute(Qt::WA_QuitOnClose, false);
    auto* const keyword = new QLineEdit;
    connect(keyword, &QLineEdit::textChanged, this, &ORVATextEditSearchDialog::updateSearchKeyword);
    auto* const keywordRow = new QHBoxLayout;
    keywordRow->addWidget(_label);
    keywordRow->addWidget(keyword);

    auto* const previous = new QPushButton(tr("Find Previous"));
    auto* const next = new QPushButton(tr("Find Next"));
    auto* const close = new QPushButton(tr("Close"));
    // Return in the line edit presses it.
    next->setDefault(true);
    connect(previous, &QPushButton::clicked, this, &ORVATextEditSearchDialog::searchPrevious);
    connect(next, &QPushButton::clicked, this, &ORVATextEditSearchDialog::searchNext);
    connect(close, &QPushButton::clicked, this, &QWidget::close);
    auto* const buttonRow = new QHBoxLayout;
    for (QPushButton* button : {previous, next, close}) {
        buttonRow->addWidget(button);
    }

    auto* const rows = new QVBoxLayout(this);
    rows->addLayout(keywordRow);
    rows->addWidget(_caseSensitive);
    rows->addWidget(_wholeWords);
    rows->addLayout(buttonRow);
}

void ORVATextEditSearchDialog::show(QTextEdit* textEdit, const QString& title, const QString& labelText)
{
    if (!textEdit) {
        orvaError("ORVATextEditSearchDialog")
            << "Attempt to show the text browser search dialog with a pointer to a NULL text edit ";
        return;
    }
    // As long as the program: it may outlive the application object.
    static ORVATextEditSearchDialog* const dialog = new ORVATextEditSearchDialog;
    dialog->_textEdit = textEdit;
    textEdit->moveCursor(QTextCursor::Start);
    dialog->setWindowTitle(title);
    dialog->_label->setText(labelText);
    dialog->setVisible(true);
    dialog->raise();
    dialog->activateWindow();
}

void ORVATextEditSearchDialog::updateSearchKeyword(const QString& theKeyword)
{
    _keyword = theKeyword;
}

void ORVATextEditSearchDialog::searchNext()
{
    search(false);
}

void ORVATextEditSearchDialog::searchPrevious()
{
    search(true);
}

void ORVATextEditSearchDialog::search(bool backward)
{
    if (_keyword.isEmpty() || !_textEdit) {
        return;
    }
    QTextDocument::FindFlags flags;
    flags.setFlag(QTextDocument::FindBackward, backward);
    flags.setFlag(QTextDocument::FindCaseSensitively, _caseSensitive->isChecked());
    flags.setFlag(QTextDocument::FindWholeWords, _wholeWords->isChecked());

    QTextCursor start = _textEdit->textCursor();
    if (!backward) {
        // The last match has the cursor at its beginning.
        start.setPosition(start.selectionEnd());
    }
    const auto [match, isWrapped] = findWrapping(_keyword, start, flags);
    if (match.isNull()) {
        ORVACoreServices::IDE()->showStatusMessage(
            tr("Keyword") + QStringLiteral(" \"") + _keyword + QLatin1Char('"') + tr("not found"));
        return;
    }
    if (isWrapped) {
        ORVACoreServices::IDE()->showStatusMessage(tr("Wrapped the Search"));
    }
    QTextCursor selection = match;
    selection.setPosition(match.selectionEnd());
    selection.setPosition(match.selectionStart(), QTextCursor::KeepAnchor);
    _textEdit->setTextCursor(selection);
}

void ORVATextEditSearchDialog::closeEvent(QCloseEvent* event)
{
    if (_textEdit) {
        QTextCursor cursor = _textEdit->textCursor();
        cursor.clearSelection();
        _textEdit->setTextCursor(cursor);
    }
    QDialog::closeEvent(event);
}

#include "moc_ORVATextEditSearchDialog.cpp"
