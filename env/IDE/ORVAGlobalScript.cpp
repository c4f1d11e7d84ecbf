#include "ORVAGlobalScript.h"

#include "ORVACoreServices.h"
#include "ORVACrypto.h"
#include "ORVAFieldList.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAMain.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAWidgetControl.h"

#include <QSettings>

namespace {
const QString scriptSettings = QStringLiteral("Scripts/");
}

ORVAGlobalScript::ORVAGlobalScript(QObject* parent) : QObject(parent)
{
    setObjectName(QStringLiteral("ORVA"));
    const ORVAGlobalEventFilter* const filter = ORVAGlobalEventFilter::self();
    connect(filter, &ORVAGlobalEventFilter::userBecameInactive, this, &ORVAGlobalScript::userBecameInactive);
    connect(filter, &ORVAGlobalEventFilter::userBecameActive, this, &ORVAGlobalScript::userBecameActive);
}

void ORVAGlobalScript::log(const QString& text)
{
    orvaInfo().escaped(text);
}

void ORVAGlobalScript::logHTML(const QString& text)
{
    orvaInfo() << text;
}

void ORVAGlobalScript::logError(const QString& text)
{
    orvaError("ORVA").escaped(text);
}

void ORVAGlobalScript::exit(int exitCode)
{
    ORVAMain::self()->exitApplication(exitCode);
}

void ORVAGlobalScript::processEvents()
{
    ORVAGlobalEventFilter::processEventsNoDelete();
}

bool ORVAGlobalScript::shouldStop()
{
    return ORVAGlobalEventFilter::self()->breakCheck(nullptr) != 0;
}

ORVAField* ORVAGlobalScript::field(const QString& name)
{
    return ORVAFieldList::findGlobalField(name);
}

QString ORVAGlobalScript::variable(const QString& name) const
{
    return orvaPrefs->variable(name);
}

void ORVAGlobalScript::setVariable(const QString& name, const QString& value)
{
    orvaPrefs->setVariable(name, value);
}

QString ORVAGlobalScript::storedValue(const QString& key) const
{
    return QSettings().value(scriptSettings + key).toString();
}

void ORVAGlobalScript::setStoredValue(const QString& key, const QString& value)
{
    QSettings().setValue(scriptSettings + key, value);
}

bool ORVAGlobalScript::openFile(const QString& file)
{
    return orvaPrefs->openFileAtPath(file);
}

void ORVAGlobalScript::showStatusMessage(const QString& text)
{
    ORVACoreServices::IDE()->showStatusMessage(text);
}

void ORVAGlobalScript::setUserActivityThreshold(int seconds)
{
    ORVAGlobalEventFilter::self()->setUserActivityThreshold(seconds);
}

void ORVAGlobalScript::resetUserActivity()
{
    ORVAGlobalEventFilter::self()->resetUserActivity();
}

bool ORVAGlobalScript::isUserActive() const
{
    return ORVAGlobalEventFilter::self()->isUserActive();
}

ORVAWidgetControl* ORVAGlobalScript::grabClick()
{
    return ORVAWidgetControl::findControlForWidgetUpwards(ORVAGlobalEventFilter::self()->enterModalClickLoop());
}

QString ORVAGlobalScript::encrypt(const QString& text, const QString& passphrase)
{
    return ORVACrypto::cryptString(text, passphrase);
}

QString ORVAGlobalScript::decrypt(const QString& text, const QString& passphrase)
{
    try {
        return ORVACrypto::decryptString(text, passphrase);
    } catch (const std::exception& error) {
        orvaError("ORVA").escaped(QString::fromLocal8Bit(error.what()));
        return {};
    }
}

QString ORVAGlobalScript::md5(const QString& text)
{
    return ORVACrypto::hashStringMD5(text);
}

#include "moc_ORVAGlobalScript.cpp"
