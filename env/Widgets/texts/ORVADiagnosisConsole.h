#pragma once

#include "ORVAActiveTextBrowser.h"

#include <QStringList>
#include <QTimer>

class QShortcut;

/// Shows the messages of the diagnosis as they arrive, with a menu and single keys to copy, delete, load and save them.
///
/// The oldest lines go when there are too many. A flood is shown in batches from the event loop, so whoever causes it
/// does not wait for the layout of every line.
class ORVAWIDGETS_EXPORT ORVADiagnosisConsole : public ORVAActiveTextBrowser
{
    Q_OBJECT
public:
    /// The newest lines that are always kept.
    static constexpr int keptLines = 20'000;

    ORVADiagnosisConsole(QWidget* parent, bool appendExistingMessages);

    /// Also drops the messages that wait to be shown.
    void clear();
    /// Both ask for the file.
    void saveText();
    void loadText();
    /// HTML in UTF-8. A failure is reported and leaves an earlier file as it was.
    bool saveText(const QString& fileName);
    /// UTF-8, or Latin-1 when it is none. A failure is reported and leaves the text as it was.
    bool loadText(const QString& fileName);

public slots:
    void appendMessage(const QString& name);
    void showPopupMenu();
    /// What the diagnosis says while this is off is not shown later.
    void enableOutput(bool flag);

protected slots:
    virtual void customContextMenuRequested(const QPoint& position);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void appendInitialMessages();
    void showWaitingMessages();
    void endBatch();
    /// False for a key that is no command.
    bool runCommand(int key);

    QShortcut* _menuKey;
    bool _outputEnabled = false;
    QStringList _waiting;
    /// Messages since the last quiet moment.
    int _recentMessages = 0;
    QTimer _batchTimer;
};
