#include "ORVATextDocumentView.h"

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAGlobalResources.h"
#include "ORVALanguageViews.h"
#include "ORVAPlainText.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditor.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const auto modifiedMarker = QStringLiteral("[*]");

// A document may be deleted while it waits for an answer, so the boxes are children of the editor's window.

QMessageBox::StandardButton
askAboutDocument(const QString& text, QMessageBox::StandardButtons buttons, QMessageBox::StandardButton preset)
{
    return QMessageBox::warning(ORVATextEditor::self(), ORVATextEditor::title(), text, buttons, preset);
}

void reportFileFailure(const QString& text)
{
    QMessageBox::warning(ORVATextEditor::self(), QStringLiteral("Orvane"), text);
}

} // namespace

ORVATextDocumentView::ORVATextDocumentView()
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(modifiedMarker);
    (new QVBoxLayout(this))->setContentsMargins(1, 1, 1, 1);
}

ORVATextDocumentView::~ORVATextDocumentView()
{
    // A highlighter that goes changes its document once more.
    if (_view) {
        editor()->document()->blockSignals(true);
        editor()->blockSignals(true);
    }
}

ORVATextEditBase* ORVATextDocumentView::editor() const
{
    return _view ? _view->editor() : nullptr;
}

void ORVATextDocumentView::createViewForFile(const QString& name)
{
    if (_view) {
        _view->setAssociatedModule(nullptr);
        for (QObject* sender : std::initializer_list<QObject*>{_view, editor(), editor()->document()}) {
            sender->blockSignals(true);
        }
        _view->hide();
        _view->deleteLater();
    }
    const ORVALanguageView& language = orvaLanguageViewFor(name);
    _type = language.type;
    _view = language.create(this, name);
    setWindowIcon(ORVAGlobalResources::pixmap(QLatin1String(language.icon)));
    layout()->addWidget(_view);
    setFocusProxy(_view);
    _view->show();

    connect(editor(), &QTextEdit::undoAvailable, this, &ORVATextDocumentView::undoAvailable);
    connect(editor(), &QTextEdit::redoAvailable, this, &ORVATextDocumentView::redoAvailable);
    connect(editor(), &QTextEdit::copyAvailable, this, &ORVATextDocumentView::copyAvailable);
    connect(editor()->document(), &QTextDocument::contentsChanged, this, &ORVATextDocumentView::documentWasModified);
    connect(
        _view, &ORVATextDocumentViewGUI::associatedModuleChanged, this, &ORVATextDocumentView::associatedModuleChanged);
}

void ORVATextDocumentView::gotoLine(int line)
{
    if (const QTextBlock block = editor()->document()->findBlockByNumber(std::max(line, 1) - 1); block.isValid()) {
        editor()->setCursorPosition(block.position());
    }
    setFocus();
}

void ORVATextDocumentView::updateOutline()
{
    if (_view) {
        _view->updateOutline();
    }
}

bool ORVATextDocumentView::isUndoAvailable() const
{
    return editor()->document()->isUndoAvailable();
}

bool ORVATextDocumentView::isRedoAvailable() const
{
    return editor()->document()->isRedoAvailable();
}

bool ORVATextDocumentView::hasSelection() const
{
    return editor()->textCursor().hasSelection();
}

// --- titles ----------------------------------------------------------------------------------------------------------

QString ORVATextDocumentView::titleText(bool withMarker) const
{
    const QString marker = withMarker ? modifiedMarker : QString();
    if (_untitled) {
        return marker + _currentFile;
    }
    return marker + orvaStringLastPathComponent(_currentFile) + QLatin1String(" - ") +
           orvaStringRemoveLastPathComponent(_currentFile);
}

void ORVATextDocumentView::emitWindowTitleChanged()
{
    const QString star = isWindowModified() ? QStringLiteral("*") : QString();
    emit windowTitleChanged(this, orvaStringLastPathComponent(_currentFile) + star, star + titleText(false));
}

void ORVATextDocumentView::documentWasModified()
{
    if (const bool modified = editor()->document()->isModified(); modified != isWindowModified()) {
        setWindowModified(modified);
        emitWindowTitleChanged();
    }
    if (ORVATextEditor::self()->activeDocumentView() == this) {
        ORVATextEditor::self()->scheduleDelayedUpdate();
    }
}

void ORVATextDocumentView::setCurrentFile(const QString& name)
{
    const QString canonical = QFileInfo(name).canonicalFilePath();
    _currentFile = canonical.isEmpty() ? name : canonical;
    _untitled = false;
    setWindowTitle(titleText(true));
    editor()->document()->setModified(false);
    setWindowModified(false);
    emitWindowTitleChanged();
}

// --- reading ---------------------------------------------------------------------------------------------------------

void ORVATextDocumentView::newFile()
{
    static int number = 0;
    _currentFile = tr("document%1.txt").arg(++number);
    setWindowTitle(_currentFile + modifiedMarker);
    createViewForFile(_currentFile);
    emitWindowTitleChanged();
}

ORVATextDocumentView::Stamp ORVATextDocumentView::stampOf(const QString& name)
{
    const std::optional<qint64> time = ORVAFile::modificationTime(name);
    return time ? Stamp({*time, ORVAFile::fileSize(name)}) : std::nullopt;
}

std::optional<QString> ORVATextDocumentView::readFile(const QString& name)
{
    const Stamp stamp = stampOf(name);
    ORVATextFile format;
    const std::optional<QString> text = format.read(name);
    if (!text) {
        reportFileFailure(tr("Cannot read file %1:\n%2.").arg(name, format.error()));
        return std::nullopt;
    }
    _format = format;
    _stamp = _stampAskedAbout = stamp;
    return text;
}

bool ORVATextDocumentView::loadFile(const QString& name)
{
    const std::optional<QString> text = ORVAFile::exists(name) ? readFile(name) : QString();
    if (!text) {
        return false;
    }
    createViewForFile(name);
    _view->setEditorText(*text);
    setCurrentFile(name);
    ORVATextEditor::self()->addRecentlyOpened(name);
    return true;
}

QDateTime ORVATextDocumentView::lastModified() const
{
    return _stamp ? QDateTime::fromMSecsSinceEpoch(_stamp->first / 1'000'000) : QDateTime();
}

bool ORVATextDocumentView::hasChangedOnDisk() const
{
    const Stamp stamp = _untitled ? Stamp() : stampOf(_currentFile);
    return stamp && stamp != _stampAskedAbout;
}

void ORVATextDocumentView::askToReload()
{
    _stampAskedAbout = stampOf(_currentFile);
    const bool hasEdits = editor()->document()->isModified();
    const QString question =
        tr("'%1' has been modified on disk.\nDo you want to reload the file?").arg(titleText(false)) +
        (hasEdits ? tr("\nYour edits will be lost.") : QString());
    const QPointer<ORVATextDocumentView> alive(this);
    const auto answer = askAboutDocument(
        question, QMessageBox::Ok | QMessageBox::Cancel, hasEdits ? QMessageBox::Cancel : QMessageBox::Ok);
    if (!alive || answer != QMessageBox::Ok) {
        return;
    }
    if (const std::optional<QString> text = readFile(_currentFile)) {
        const int line = editor()->textCursor().blockNumber();
        _view->setEditorText(*text);
        setCurrentFile(_currentFile);
        // The focus stays, perhaps in another document.
        editor()->setCursorPosition(editor()->document()->findBlockByNumber(line).position());
    }
}

// --- writing ---------------------------------------------------------------------------------------------------------

bool ORVATextDocumentView::askAboutEncoding(ORVATextFile& format)
{
    QMessageBox box(
        QMessageBox::Warning, ORVATextEditor::title(),
        tr("'%1' is written as Latin-1, which lacks some of its characters.\nDo you want to save it as UTF-8?")
            .arg(titleText(false)),
        QMessageBox::Cancel, ORVATextEditor::self());
    QPushButton* const utf8 = box.addButton(tr("Save as UTF-8"), QMessageBox::AcceptRole);
    const QPushButton* const lossy = box.addButton(tr("Lose Characters"), QMessageBox::DestructiveRole);
    box.setDefaultButton(utf8);
    const QPointer<ORVATextDocumentView> alive(this);
    box.exec();
    if (!alive || box.clickedButton() != utf8) {
        return alive && box.clickedButton() == lossy;
    }
    format.useUtf8();
    QTextDocument* const document = editor()->document();
    if (const int word = ORVATextFile::findLatin1Header(document->firstBlock().text()); word >= 0) {
        orvaSelectRange(document, word, word + int(qstrlen("latin1"))).insertText(QStringLiteral("utf8"));
    }
    return true;
}

bool ORVATextDocumentView::mayWrite(const QString& name, ORVATextFile& format)
{
    const QPointer<ORVATextDocumentView> alive(this);
    const auto confirm = [&alive](const QString& text) {
        return askAboutDocument(text, QMessageBox::Save | QMessageBox::Cancel, QMessageBox::Cancel) ==
                   QMessageBox::Save &&
               alive;
    };
    const Stamp stamp = stampOf(name);
    if (!_untitled && name == _currentFile && stamp && stamp != _stamp) {
        _stampAskedAbout = stamp;
        if (!confirm(tr("'%1' has been modified on disk.\nDo you want to overwrite it?").arg(titleText(false)))) {
            return false;
        }
    }
    if (format.hasMixedLineEnds() &&
        !confirm(tr("'%1' has line ends of several kinds.\nSaving makes them all alike.").arg(titleText(false)))) {
        return false;
    }
    return !format.losesCharacters(orvaPlainText(editor()->document())) || askAboutEncoding(format);
}

bool ORVATextDocumentView::saveFile(const QString& name)
{
    ORVATextFile format = _format;
    if (!mayWrite(name, format)) {
        return false;
    }
    const QString text = orvaPlainText(editor()->document());
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const bool isWritten = format.write(name, text);
    if (isWritten) {
        _stamp = _stampAskedAbout = stampOf(name);
        // Only now: what others change meanwhile is theirs.
        ORVAFile::flushSaved(name);
    }
    QApplication::restoreOverrideCursor();
    if (!isWritten) {
        reportFileFailure(tr("Cannot write file %1:\n%2.").arg(name, format.error()));
        return false;
    }
    _format = format;

    if (name != _currentFile && QFileInfo(name).canonicalFilePath() != _currentFile) {
        const int position = editor()->textCursor().position();
        createViewForFile(name);
        _view->setEditorText(text);
        editor()->setCursorPosition(position);
        setFocus();
        ORVATextEditor::self()->slotWindowActivated();
    }
    setCurrentFile(name);
    ORVATextEditor::self()->addRecentlyOpened(name);
    return true;
}

bool ORVATextDocumentView::save()
{
    return _untitled ? saveAs() : saveFile(_currentFile);
}

bool ORVATextDocumentView::saveAs()
{
    const QPointer<ORVATextDocumentView> alive(this);
    const QString name = QFileDialog::getSaveFileName(
        ORVATextEditor::self(), tr("Save As"),
        _currentFile.isEmpty() ? ORVATextEditor::self()->recentFilePath() : _currentFile, ORVATextEditor::fileFilters);
    return alive && !name.isEmpty() && saveFile(name);
}

bool ORVATextDocumentView::maybeSave(bool mayCancel)
{
    const QPointer<ORVATextDocumentView> alive(this);
    while (alive && _view && editor()->document()->isModified()) {
        const auto answer = askAboutDocument(
            tr("'%1' has been modified.\nDo you want to save your changes?").arg(titleText(false)),
            QMessageBox::Save | QMessageBox::Discard | (mayCancel ? QMessageBox::Cancel : QMessageBox::NoButton),
            QMessageBox::Save);
        if (!alive || answer == QMessageBox::Discard || (answer == QMessageBox::Save && save())) {
            return true;
        }
        // No box can be shown once the program has been told to end.
        if (mayCancel || answer == QMessageBox::NoButton) {
            return false;
        }
    }
    return true;
}

void ORVATextDocumentView::closeNow()
{
    _closed = true;
    parentWidget()->close();
}

void ORVATextDocumentView::closeEvent(QCloseEvent* event)
{
    const QPointer<ORVATextDocumentView> alive(this);
    event->setAccepted(_closed || maybeSave());
    if (alive) {
        _closed = event->isAccepted();
    }
}

#include "moc_ORVATextDocumentView.cpp"
