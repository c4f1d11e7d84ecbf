#include "ORVAGlobalScriptPrivate.h"

#include "ORVAMessage.h"

#include <QFontDatabase>
#include <QGuiApplication>
#include <QPlainTextEdit>

ORVAGlobalScriptPrivate::ORVAGlobalScriptPrivate(QObject* parent) : QObject(parent) {}

ORVAGlobalScriptPrivate::~ORVAGlobalScriptPrivate() = default;

void ORVAGlobalScriptPrivate::showScriptingDocBrowser(const QString& title, const QString& text)
{
    if (QGuiApplication::platformName() == QLatin1String("offscreen")) {
        for (const QString& line : text.split(QLatin1Char('\n'))) {
            orvaInfo().escaped(line);
        }
        return;
    }
    if (!_docBrowser) {
        _docBrowser = std::make_unique<QPlainTextEdit>();
        _docBrowser->setReadOnly(true);
        _docBrowser->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        _docBrowser->setAttribute(Qt::WA_QuitOnClose, false);
        _docBrowser->resize(720, 540);
    }
    _docBrowser->setWindowTitle(title);
    _docBrowser->setPlainText(text);
    _docBrowser->show();
    _docBrowser->raise();
}

#include "moc_ORVAGlobalScriptPrivate.cpp"
