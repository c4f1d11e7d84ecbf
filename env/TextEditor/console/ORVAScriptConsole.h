#pragma once

#include "ORVAPlainTextEdit.h"
#include "ORVAScriptLanguageCompletion.h"

#include <QPointer>

class ORVAModule;

/// A command line for the scripts of one module. Results and all messages of an evaluation appear below the input;
/// what stands above the prompt can't be edited.
class ORVATEXTEDITOR_EXPORT ORVAScriptConsole : public ORVAPlainTextEdit
{
    Q_OBJECT
public:
    /// Without a module it is disabled.
    ORVAScriptConsole(QWidget* parent, ORVAModule* module, Qt::WindowFlags flags = {});

public slots:
    /// With storeOnly the input waits to be evaluated together with the next one.
    void executeLine(bool storeOnly);
    void handleAutoCompletion();
    void showContextHelp();
    /// The extension of its files; empty for the default. Clears the console.
    void setLanguage(const QString& lang);
    QString language() const { return _language; }
    void setLanguageFromMenu(int index);
    void keyPressEvent(QKeyEvent* e) override;
    /// HTML.
    void consoleMessage(const QString& message);
    /// Oldest first.
    QStringList history() const { return _history; }
    void setHistory(const QStringList& h);
    /// Loads the history from that key of the user's settings, where each input is kept from now on.
    void setHistoryStorage(const QString& key);
    void storeHistory();
    void clear();
    virtual void cut();
    void setModule(ORVAModule* m);
    void showTextEditSearchDialog();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    void insertFromMimeData(const QMimeData* source) override;

    static QStringList availableLanguages();
    /// Where the input begins.
    int commandPromptPosition() const { return _inputStart; }
    /// Shows the entry at the history's index as the input.
    void changeHistory();
    /// False, with a beep, when all that is selected lies above the prompt. A selection that only begins there ends.
    bool verifySelectionBeforeDeletion();

private:
    /// False for a key that the edit is to handle.
    bool handleConsoleKey(const QKeyEvent* event);
    bool handleDeletionKey(const QKeyEvent* event);
    /// Makes the cursor one that may insert.
    void moveIntoInput();
    QTextCursor inputCursor() const;
    void appendCommandPrompt(bool continued);
    /// The code may delete the console.
    void executeCode(const QString& code);
    ORVAScriptCompletionContext analyseUpTo(int position);

    QPointer<ORVAModule> _module;
    QString _language;
    QStringList _history;
    int _historyIndex = 0;
    QString _historyKey;
    QString _pendingInput;
    QString _pressedAnchor;
    int _inputStart = 0;
    bool _evaluating = false;
};
