#include "ORVADelayedErrorMessage.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVASecureTimer.h"

#include <cstdlib>
#include <QMessageBox>
#include <QWidget>

void ORVADelayedErrorMessage::postMessage(const QString& text, bool error, bool box, bool exit)
{
    new ORVADelayedErrorMessage(nullptr, text, error, box, exit); // deletes itself in printMessage
}

ORVADelayedErrorMessage::ORVADelayedErrorMessage(QObject* parent, const QString& text, bool error, bool box, bool exit)
    : QObject(parent), _text(text), _exit(exit), _box(box), _error(error)
{
    ORVASecureTimer::singleShot(1, this, SLOT(printMessage()));
}

void ORVADelayedErrorMessage::printMessage()
{
    if (_box && orvaCanShowMessageBox()) {
        if (QWidget* splashScreen = orvaGetSplashScreen()) {
            splashScreen->hide();
        }
        const auto icon = _error ? QMessageBox::Critical : QMessageBox::Information;
        QMessageBox(icon, QStringLiteral("Orvane"), _text, QMessageBox::Ok).exec();
    } else if (_error) {
        orvaError("") << _text;
    } else {
        orvaInfo() << _text;
    }
    if (_exit) {
        std::exit(_error ? EXIT_FAILURE : EXIT_SUCCESS);
    }
    deleteLater();
}

#include "moc_ORVADelayedErrorMessage.cpp"
