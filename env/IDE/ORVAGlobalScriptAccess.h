#pragma once

#include "ORVAIDEExport.h"

#include <QObject>
#include <QStringList>
#include <QVariant>

class ORVAField;
class ORVAModule;
class ORVAWidgetControl;

/// What scripts reach beyond their own module: the global object "ORVA".
class ORVAIDE_EXPORT ORVAGlobalScriptAccess : public QObject
{
    Q_OBJECT
public:
    explicit ORVAGlobalScriptAccess(QObject* parent);

signals:
    void userBecameInactive(int seconds);
    void userBecameActive(int seconds);

public slots:
    // --- messages ---
    void log(const QString& text);
    void logHTML(const QString& text);
    void logError(const QString& text);

    // --- the application ---
    /// Ends the program in order.
    void exit(int exitCode = 0);
    void processEvents();
    /// True when the user pressed a stop button.
    bool shouldStop();
    /// A field of the application's own, like "globalStatus"; null when there is none.
    ORVAField* field(const QString& name);
    QString variable(const QString& name) const;
    void setVariable(const QString& name, const QString& value);
    /// Kept for the user from one start to the next; empty when there is none.
    QString storedValue(const QString& key) const;
    void setStoredValue(const QString& key, const QString& value);
    bool openFile(const QString& file);
    /// Shows what the program writes in a window, whose closing ends it. No shell is involved. False when it can't
    /// start.
    bool runProcessInConsole(const QString& program, const QStringList& arguments = {});
    void showStatusMessage(const QString& text);

    // --- the user ---
    void setUserActivityThreshold(int seconds);
    void resetUserActivity();
    bool isUserActive() const;
    /// Waits for a click and returns the control under the mouse; null after Escape or beside every control.
    ORVAWidgetControl* grabClick();

    // --- strings ---
    QString encrypt(const QString& text, const QString& passphrase);
    QString decrypt(const QString& text, const QString& passphrase);
    /// Of the text's bytes in UTF-8, and in Latin-1.
    QString md5(const QString& text);
    QString md5Latin1(const QString& text);

    /// What the program's own scripts need beyond this.
    QObject* priv() const { return _private; }

private:
    QObject* _private;
};
