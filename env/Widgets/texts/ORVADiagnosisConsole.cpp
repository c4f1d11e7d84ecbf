#include "ORVADiagnosisConsole.h"

#include "ORVADiagnosis.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"

#include <QDir>
#include <QFileDialog>
#include <QKeyEvent>
#include <QMenu>
#include <QPointer>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QTextBlock>
#include <QTextCodec>

namespace {

/// More messages than this without a quiet moment are a flood.
constexpr int messagesShownAtOnce = 100;
constexpr int batchMilliseconds = 50;
/// Removing lines at the top moves all others, so it is done for many at a time.
constexpr int surplusLines = ORVADiagnosisConsole::keptLines / 10;

/// One for all consoles: showing a message may cause another one.
bool isShowingMessages = false;

struct ConsoleCommand
{
    /// Null for a separator.
    const char* text;
    int key;
};

const ConsoleCommand consoleMenu[] = {
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "Edit Debug Console"), 0},
    {nullptr, 0},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "Select &All"), Qt::Key_A},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "Select &None"), Qt::Key_N},
    {nullptr, 0},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "&Copy"), Qt::Key_C},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "C&ut"), Qt::Key_U},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "&Delete Selection"), Qt::Key_D},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "C&lear"), Qt::Key_L},
    {nullptr, 0},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "L&oad"), Qt::Key_O},
    {QT_TRANSLATE_NOOP("ORVADiagnosisConsole", "&Save"), Qt::Key_S},
};

QString fromUtf8OrLatin1(const QByteArray& bytes)
{
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    return state.invalidChars == 0 && state.remainingChars == 0 ? text : QString::fromLatin1(bytes);
}

} // namespace

ORVADiagnosisConsole::ORVADiagnosisConsole(QWidget* parent, bool appendExistingMessages)
    : ORVAActiveTextBrowser(parent), _menuKey(new QShortcut(QKeySequence(Qt::CTRL + Qt::Key_Plus), this))
{
    _batchTimer.setSingleShot(true);
    _batchTimer.setInterval(batchMilliseconds);
    connect(&_batchTimer, &QTimer::timeout, this, &ORVADiagnosisConsole::endBatch);

    // Asking for the messages signals those of other threads, which must not come twice.
    if (appendExistingMessages) {
        appendInitialMessages();
    }
    enableOutput(true);

    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QWidget::customContextMenuRequested, this, &ORVADiagnosisConsole::customContextMenuRequested);
    connect(_menuKey, &QShortcut::activated, this, &ORVADiagnosisConsole::showPopupMenu);
    connect(_menuKey, &QShortcut::activatedAmbiguously, this, &ORVADiagnosisConsole::showPopupMenu);
}

// --- messages --------------------------------------------------------------------------------------------------------

void ORVADiagnosisConsole::enableOutput(bool flag)
{
    if (flag == _outputEnabled) {
        return;
    }
    _outputEnabled = flag;
    if (flag) {
        connect(ORVADiagnosis::self(), &ORVADiagnosis::message, this, &ORVADiagnosisConsole::appendMessage);
    } else {
        disconnect(ORVADiagnosis::self(), &ORVADiagnosis::message, this, &ORVADiagnosisConsole::appendMessage);
    }
}

void ORVADiagnosisConsole::appendInitialMessages()
{
    if (ORVADiagnosis::self()->isDiagnosisGUIEnabled()) {
        _waiting = ORVADiagnosis::self()->messages();
        showWaitingMessages();
    }
}

void ORVADiagnosisConsole::appendMessage(const QString& name)
{
    if (isShowingMessages || !ORVADiagnosis::self()->isDiagnosisGUIEnabled()) {
        return;
    }
    _waiting.append(name);
    if (_waiting.size() > keptLines) {
        _waiting.removeFirst();
    }
    if (_recentMessages < messagesShownAtOnce) {
        ++_recentMessages;
        showWaitingMessages();
    }
    if (!_batchTimer.isActive()) {
        _batchTimer.start();
    }
}

void ORVADiagnosisConsole::endBatch()
{
    if (_waiting.isEmpty()) {
        _recentMessages = 0;
        return;
    }
    showWaitingMessages();
    _batchTimer.start();
}

void ORVADiagnosisConsole::showWaitingMessages()
{
    if (_waiting.isEmpty()) {
        return;
    }
    const QScopedValueRollback<bool> showing(isShowingMessages, true);
    QTextCursor cursor(document());
    const int surplus = document()->blockCount() + _waiting.size() - keptLines;
    if (surplus > surplusLines) {
        const QTextBlock firstKept = document()->findBlockByNumber(surplus);
        const int end = firstKept.isValid() ? firstKept.position() : document()->characterCount() - 1;
        cursor.setPosition(end, QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
    }

    cursor.movePosition(QTextCursor::End);
    cursor.beginEditBlock();
    for (const QString& message : std::exchange(_waiting, {})) {
        if (!cursor.atStart()) {
            cursor.insertBlock(QTextBlockFormat(), QTextCharFormat());
        }
        cursor.insertHtml(message);
    }
    cursor.endEditBlock();
    setTextCursor(cursor);
}

void ORVADiagnosisConsole::clear()
{
    _waiting.clear();
    ORVAActiveTextBrowser::clear();
}

// --- commands --------------------------------------------------------------------------------------------------------

void ORVADiagnosisConsole::showEvent(QShowEvent* event)
{
    // An action of the window keeps its key: of two shortcuts with one key, neither would work.
    const QWidget* top = this;
    while (top->parentWidget()) {
        top = top->parentWidget();
    }
    const QList<QAction*> actions = top->findChildren<QAction*>();
    _menuKey->setEnabled(std::none_of(actions.begin(), actions.end(), [this](const QAction* action) {
        return action->shortcuts().contains(_menuKey->key());
    }));
    ORVAActiveTextBrowser::showEvent(event);
}

void ORVADiagnosisConsole::showPopupMenu()
{
    customContextMenuRequested(mapFromGlobal(QCursor::pos()));
}

void ORVADiagnosisConsole::customContextMenuRequested(const QPoint& position)
{
    QMenu menu;
    for (const ConsoleCommand& command : consoleMenu) {
        (command.text ? menu.addAction(tr(command.text)) : menu.addSeparator())->setData(command.key);
    }
    const QPointer<ORVADiagnosisConsole> alive(this);
    const QAction* const chosen = menu.exec(mapToGlobal(position));
    if (!chosen || !alive) {
        return;
    }
    const int key = chosen->data().toInt();
    runCommand(key);
    if (key == Qt::Key_A) {
        copy();
    }
}

void ORVADiagnosisConsole::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Plus && event->modifiers().testFlag(Qt::ControlModifier)) {
        showPopupMenu();
    } else if (event->matches(QKeySequence::Cut)) {
        runCommand(Qt::Key_U);
    } else if (!runCommand(event->key())) {
        ORVAActiveTextBrowser::keyPressEvent(event);
        return;
    }
    event->accept();
}

bool ORVADiagnosisConsole::runCommand(int key)
{
    QTextCursor cursor = textCursor();
    switch (key) {
    case Qt::Key_A:
        showWaitingMessages();
        selectAll();
        break;
    case Qt::Key_N:
        cursor.clearSelection();
        setTextCursor(cursor);
        break;
    case Qt::Key_C:
        copy();
        break;
    case Qt::Key_U:
        // cut() leaves a read-only text alone.
        copy();
        cursor.removeSelectedText();
        break;
    case Qt::Key_D:
        cursor.removeSelectedText();
        break;
    case Qt::Key_L:
        clear();
        ORVADiagnosis::self()->clearErrorState();
        break;
    case Qt::Key_O:
        loadText();
        break;
    case Qt::Key_S:
        saveText();
        break;
    default:
        return false;
    }
    return true;
}

// --- files -----------------------------------------------------------------------------------------------------------

void ORVADiagnosisConsole::saveText()
{
    // The desktop's own dialog would go behind the window of another owner.
    const QString name =
        QFileDialog::getSaveFileName(window(), tr("Choose a filename to save under"), QDir::currentPath());
    if (!name.isEmpty()) {
        saveText(name);
    }
}

void ORVADiagnosisConsole::loadText()
{
    const QString name = QFileDialog::getOpenFileName(window(), tr("Choose a file"), QDir::currentPath());
    if (!name.isEmpty()) {
        loadText(name);
    }
}

bool ORVADiagnosisConsole::saveText(const QString& fileName)
{
    showWaitingMessages();
    ORVASaveFile file(fileName);
    if (!file.open(QIODevice::WriteOnly) || file.write(document()->toHtml("utf-8").toUtf8()) < 0 || !file.commit()) {
        orvaError("ORVADiagnosisConsole").escaped(tr("could not write %1: %2").arg(fileName, file.errorString()));
        return false;
    }
    document()->setModified(false);
    return true;
}

bool ORVADiagnosisConsole::loadText(const QString& fileName)
{
    QFile file(fileName);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (file.error() != QFile::NoError) {
        orvaError("ORVADiagnosisConsole").escaped(tr("could not read %1: %2").arg(fileName, file.errorString()));
        return false;
    }
    clear();
    setHtml(fromUtf8OrLatin1(bytes));
    return true;
}

#include "moc_ORVADiagnosisConsole.cpp"
