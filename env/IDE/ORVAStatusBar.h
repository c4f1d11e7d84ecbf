#pragma once

#include "ORVAFieldObserver.h"

#include <QStatusBar>

class ORVANetwork;
class QLabel;
class QToolButton;

/// The main window's last line: what can be done next, whether errors wait to be read, and how full the image cache is.
/// During a long computation it has a button that stops it.
class ORVAStatusBar : public QStatusBar
{
    Q_OBJECT
public:
    explicit ORVAStatusBar(QWidget* parent);
    static QToolButton* makeErrorButton(QWidget* parent);

    /// Null when no network is shown.
    void showHintFor(const ORVANetwork* network);
    /// While the messages are on the screen, errors need no announcing.
    void setMessagesVisible(bool visible);

signals:
    void messagesWanted();

private:
    void addStopButton();
    void updateCache();

    QLabel* _hint;
    QToolButton* _errors;
    QLabel* _cache;
    bool _areMessagesVisible = false;
    ORVAFieldObserver _observer;
};
