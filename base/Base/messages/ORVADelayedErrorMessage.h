#pragma once

#include "ORVABaseExport.h"

#include <QObject>

/// Shows a message from the event loop instead of from the code that found the problem. Deletes itself.
class ORVABASE_EXPORT ORVADelayedErrorMessage : public QObject
{
    Q_OBJECT

public:
    /// box: a message box instead of a printed message. exit: end the program afterwards, with code 1 for an error.
    static void postMessage(const QString& text, bool error, bool box, bool exit);

    ORVADelayedErrorMessage(QObject* parent, const QString& text, bool error, bool box, bool exit);

public slots:
    void printMessage();

private:
    QString _text;
    bool _exit;
    bool _box;
    bool _error;
};
