#include "ORVATextEditorFindReplaceDialog.h"

#include "ORVAIncrementalFindTool.h"
#include "ORVATextEditor.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSettings>

namespace {

constexpr int rememberedTexts = 20;
constexpr int statusTime = 2000; // ms
const auto dialogGeometryKey = QStringLiteral("geometry");

// Boxes and lists are stored under their object names.

QComboBox* createHistoryCombo(const char* name, QWidget* parent)
{
    auto* const combo = new QComboBox(parent);
    combo->setObjectName(QLatin1String(name));
    combo->setEditable(true);
    combo->setInsertPolicy(QComboBox::NoInsert);
    // It would change the letter case of what is typed.
    combo->setCompleter(nullptr);
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo->setMinimumWidth(150);
    return combo;
}

QCheckBox* createOption(const char* name, const QString& text, QWidget* parent)
{
    auto* const box = new QCheckBox(text, parent);
    box->setObjectName(QLatin1String(name));
    return box;
}

} // namespace

ORVATextEditorFindReplaceDialog::ORVATextEditorFindReplaceDialog(QWidget* parent)
    : QWidget(parent, Qt::Tool), _findCombo(createHistoryCombo("previousSearch", this)),
      _replaceCombo(createHistoryCombo("previousReplace", this)),
      _caseSensitive(createOption("casesensitive", tr("Case sensitive"), this)),
      _wholeWords(createOption("wholewords", tr("Whole words"), this)),
      _regularExpression(createOption("useregexp", tr("Use regular expression"), this)),
      _upwards(createOption("searchup", tr("Search upwards"), this))
{
    auto* const layout = new QHBoxLayout(this);
    auto* const left = new QVBoxLayout;
    auto* const texts = new QGridLayout;
    auto* const buttons = new QVBoxLayout;
    layout->setSpacing(4);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->addLayout(left, 1);
    layout->addLayout(buttons);

    auto* const replaceLabel = new QLabel(tr("Replace:"), this);
    left->addLayout(texts);
    texts->setContentsMargins(2, 2, 2, 2);
    texts->addWidget(new QLabel(tr("Find:"), this), 0, 0);
    texts->addWidget(_findCombo, 0, 1);
    texts->addWidget(replaceLabel, 1, 0);
    texts->addWidget(_replaceCombo, 1, 1);
    texts->setColumnStretch(1, 1);

    auto* const options = new QGroupBox(tr("Options"), this);
    auto* const optionRows = new QVBoxLayout(options);
    for (QCheckBox* option : {_caseSensitive, _wholeWords, _regularExpression, _upwards}) {
        optionRows->addWidget(option);
    }
    left->addWidget(options);
    left->addStretch();

    const auto addButton = [&](const QString& text, auto slot) {
        auto* const button = new QPushButton(text, this);
        connect(button, &QPushButton::clicked, this, slot);
        buttons->addWidget(button);
        return button;
    };
    buttons->setContentsMargins(4, 4, 4, 4);
    addButton(tr("Find Next"), &ORVATextEditorFindReplaceDialog::findNextOrPrev);
    _replaceWidgets = {
        replaceLabel, _replaceCombo, addButton(tr("Replace"), &ORVATextEditorFindReplaceDialog::replaceNext),
        addButton(tr("Replace All"), &ORVATextEditorFindReplaceDialog::replaceAll)};
    addButton(tr("Close"), &QWidget::close);
    buttons->addStretch();
    setReplaceMode(false);
}

QLineEdit* ORVATextEditorFindReplaceDialog::lineEdit() const
{
    return _findCombo->lineEdit();
}

void ORVATextEditorFindReplaceDialog::selectAll()
{
    lineEdit()->selectAll();
}

void ORVATextEditorFindReplaceDialog::setReplaceMode(bool on)
{
    for (QWidget* widget : qAsConst(_replaceWidgets)) {
        widget->setVisible(on);
    }
    setWindowTitle(on ? tr("Find and Replace") : tr("Find"));
}

void ORVATextEditorFindReplaceDialog::keyPressEvent(QKeyEvent* event)
{
    // Not by the line edit's signal, which a combo box makes it send twice.
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && focusWidget() == _findCombo) {
        findNext();
    } else if (event->key() == Qt::Key_Escape) {
        close();
    } else {
        QWidget::keyPressEvent(event);
    }
}

void ORVATextEditorFindReplaceDialog::putItemOnTop(QComboBox* combo, const QString& text)
{
    if (text.isEmpty()) {
        return;
    }
    combo->removeItem(combo->findText(text));
    combo->insertItem(0, text);
    combo->removeItem(rememberedTexts);
    combo->setCurrentIndex(0);
}

QStringList ORVATextEditorFindReplaceDialog::comboItemsToList(const QComboBox* combo)
{
    QStringList items;
    for (int i = 0; i < combo->count(); ++i) {
        items += combo->itemText(i);
    }
    return items;
}

void ORVATextEditorFindReplaceDialog::storeToSettings(QSettings* settings) const
{
    if (testAttribute(Qt::WA_WState_ExplicitShowHide)) {
        settings->setValue(dialogGeometryKey, saveGeometry());
    }
    for (const QCheckBox* option : {_caseSensitive, _wholeWords, _regularExpression, _upwards}) {
        settings->setValue(option->objectName(), option->isChecked());
    }
    for (const QComboBox* combo : {_findCombo, _replaceCombo}) {
        settings->setValue(combo->objectName(), comboItemsToList(combo));
    }
}

void ORVATextEditorFindReplaceDialog::restoreFromSettings(QSettings* settings)
{
    restoreGeometry(settings->value(dialogGeometryKey).toByteArray());
    for (QCheckBox* option : {_caseSensitive, _wholeWords, _regularExpression, _upwards}) {
        option->setChecked(settings->value(option->objectName(), option->isChecked()).toBool());
    }
    for (QComboBox* combo : {_findCombo, _replaceCombo}) {
        combo->clear();
        combo->addItems(settings->value(combo->objectName()).toStringList());
    }
}

// --- finding ---------------------------------------------------------------------------------------------------------

QTextCursor ORVATextEditorFindReplaceDialog::search(const QString& text, int position, bool backward) const
{
    const QTextDocument* const document = _edit->document();
    if (text.isEmpty() || position < 0 || position >= document->characterCount()) {
        return {};
    }
    QTextDocument::FindFlags flags;
    flags.setFlag(QTextDocument::FindBackward, backward);
    flags.setFlag(QTextDocument::FindCaseSensitively, _caseSensitive->isChecked());
    flags.setFlag(QTextDocument::FindWholeWords, _wholeWords->isChecked());
    if (!_regularExpression->isChecked()) {
        return document->find(text, position, flags);
    }
    const QRegularExpression pattern(
        text,
        _caseSensitive->isChecked() ? QRegularExpression::NoPatternOption : QRegularExpression::CaseInsensitiveOption);
    return document->find(pattern, position, flags);
}

ORVATextEditorFindReplaceDialog::FindResult ORVATextEditorFindReplaceDialog::find(
    const QString& searchString, bool forward, bool backward, QTextCursor& c, bool keepcursor)
{
    putItemOnTop(_findCombo, searchString);
    if (!_edit) {
        return NotFound;
    }
    c.setPosition(forward ? c.selectionEnd() : c.selectionStart());
    QTextCursor match = search(searchString, c.position(), backward);
    // An empty match at the cursor would be found for ever.
    if (!match.isNull() && !match.hasSelection() && match.position() == c.position()) {
        match = search(searchString, c.position() + (backward ? -1 : 1), backward);
    }
    const FindResult result = match.isNull() ? Wrapped : Found;
    if (result == Wrapped) {
        match = search(searchString, backward ? _edit->document()->characterCount() - 1 : 0, backward);
    }
    if (match.isNull()) {
        return NotFound;
    }
    c = match;
    if (!keepcursor) {
        ORVAIncrementalFindTool::scrollToPosition(_edit, match.position());
        _edit->setTextCursor(match);
    }
    return result;
}

ORVATextEditorFindReplaceDialog::FindResult ORVATextEditorFindReplaceDialog::findAndReport(bool backward)
{
    if (!_edit) {
        return NotFound;
    }
    QTextCursor cursor = _edit->textCursor();
    const FindResult result = find(_findCombo->currentText(), !backward, backward, cursor);
    report(result);
    return result;
}

ORVATextEditorFindReplaceDialog::FindResult ORVATextEditorFindReplaceDialog::findNextOrPrev()
{
    return findAndReport(_upwards->isChecked());
}

void ORVATextEditorFindReplaceDialog::report(FindResult result)
{
    if (result == Found) {
        emit message(QString(), 1);
    } else if (result == Wrapped) {
        emit message(tr("Search wrapped to top of document."), statusTime);
    } else {
        QMessageBox::information(
            this, ORVATextEditor::title(),
            tr("The following text was not found:<p>%1").arg(_findCombo->currentText().toHtmlEscaped()));
        emit message(tr("Text not found."), statusTime);
    }
}

// --- replacing -------------------------------------------------------------------------------------------------------

void ORVATextEditorFindReplaceDialog::replaceNext()
{
    const QString replacement = _replaceCombo->currentText();
    putItemOnTop(_replaceCombo, replacement);
    if (!_edit) {
        return;
    }
    // So that a selected match is found again.
    const bool upwards = _upwards->isChecked();
    QTextCursor cursor = _edit->textCursor();
    cursor.setPosition(upwards ? cursor.selectionEnd() : cursor.selectionStart());
    _edit->setTextCursor(cursor);
    if (findNextOrPrev() == NotFound || !_edit->textCursor().hasSelection()) {
        emit message(tr("Nothing replaced."), statusTime);
        return;
    }
    cursor = _edit->textCursor();
    const int start = cursor.selectionStart();
    cursor.insertText(replacement);
    cursor.setPosition(upwards ? start : cursor.position());
    _edit->setTextCursor(cursor);
    findNextOrPrev();
    emit message(tr("Replaced text."), statusTime);
}

void ORVATextEditorFindReplaceDialog::replaceAll()
{
    const QString text = _findCombo->currentText();
    const QString replacement = _replaceCombo->currentText();
    putItemOnTop(_findCombo, text);
    putItemOnTop(_replaceCombo, replacement);
    if (!_edit) {
        return;
    }
    // All are found first: a replacement must not make new matches, nor take away what anchors others.
    std::vector<std::pair<int, int>> matches;
    for (QTextCursor match = search(text, 0, false); !match.isNull();) {
        matches.emplace_back(match.selectionStart(), match.selectionEnd());
        match = search(text, match.selectionEnd() + (match.hasSelection() ? 0 : 1), false);
    }
    if (matches.empty()) {
        report(NotFound);
        emit message(tr("Nothing replaced."), statusTime);
        return;
    }
    QTextCursor cursor(_edit->document());
    cursor.setPosition(matches.front().first);
    cursor.beginEditBlock();
    for (auto match = matches.rbegin(); match != matches.rend(); ++match) {
        cursor.setPosition(match->first);
        cursor.setPosition(match->second, QTextCursor::KeepAnchor);
        cursor.insertText(replacement);
    }
    cursor.endEditBlock();

    const QString summary =
        (matches.size() == 1 ? tr("Replaced %1 occurrence.") : tr("Replaced %1 occurrences.")).arg(matches.size());
    QMessageBox::information(this, ORVATextEditor::title(), summary);
    emit message(summary, statusTime);
}

#include "moc_ORVATextEditorFindReplaceDialog.cpp"
