#pragma once

#include <QObject>
#include <QString>

#include <memory>

class QPlainTextEdit;

/// The companion of the global object, "ORVA.priv()": for the program's own scripts, and free to change.
class ORVAGlobalScriptPrivate : public QObject
{
    Q_OBJECT
public:
    explicit ORVAGlobalScriptPrivate(QObject* parent);
    ~ORVAGlobalScriptPrivate() override;

public slots:
    /// Plain text, in one window for all calls; without a display, in the messages.
    void showScriptingDocBrowser(const QString& title, const QString& text);

private:
    std::unique_ptr<QPlainTextEdit> _docBrowser;
};
