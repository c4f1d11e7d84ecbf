#include "ORVAGlobalScriptAccess.h"

#include "ORVACoreServices.h"
#include "ORVACrypto.h"
#include "ORVAFieldList.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAGlobalScriptPrivate.h"
#include "ORVAMain.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAProcessConsole.h"
#include "ORVAWidgetControl.h"

#include <QSettings>

namespace {
const QString scriptSettings = QStringLiteral("Scripts/");
}

ORVAGlobalScriptAccess::ORVAGlobalScriptAccess(QObject* parent)
    : QObject(parent), _private(new ORVAGlobalScriptPrivate(this))
{
    setObjectName(QStringLiteral("ORVA"));
    const ORVAGlobalEventFilter* const filter = ORVAGlobalEventFilter::self();
    connect(filter, &ORVAGlobalEventFilter::userBecameInactive, this, &ORVAGlobalScriptAccess::userBecameInactive);
    connect(filter, &ORVAGlobalEventFilter::userBecameActive, this, &ORVAGlobalScriptAccess::userBecameActive);
}

void ORVAGlobalScriptAccess::log(const QString& text)
{
    orvaInfo().escaped(text);
}

void ORVAGlobalScriptAccess::logHTML(const QString& text)
{
    orvaInfo() << text;
}

void ORVAGlobalScriptAccess::logError(const QString& text)
{
    orvaError("ORVA").escaped(text);
}

void ORVAGlobalScriptAccess::exit(int exitCode)
{
    ORVAMain::self()->exitApplication(exitCode);
}

void ORVAGlobalScriptAccess::processEvents()
{
    ORVAGlobalEventFilter::processEventsNoDelete();
}

bool ORVAGlobalScriptAccess::shouldStop()
{
    return ORVAGlobalEventFilter::self()->breakCheck(nullptr) != 0;
}

ORVAField* ORVAGlobalScriptAccess::field(const QString& name)
{
    return ORVAFieldList::findGlobalField(name);
}

QString ORVAGlobalScriptAccess::variable(const QString& name) const
{
    return orvaPrefs->variable(name);
}

void ORVAGlobalScriptAccess::setVariable(const QString& name, const QString& value)
{
    orvaPrefs->setVariable(name, value);
}

QString ORVAGlobalScriptAccess::storedValue(const QString& key) const
{
    return QSettings().value(scriptSettings + key).toString();
}

void ORVAGlobalScriptAccess::setStoredValue(const QString& key, const QString& value)
{
    QSettings settings;
    settings.setValue(scriptSettings + key, value);
    settings.sync();
    if (settings.status() != QSettings::NoError) {
        orvaError("ORVAGlobalScriptAccess")
            .escaped(QStringLiteral("%1 could not be stored in %2").arg(key, settings.fileName()));
    }
}

bool ORVAGlobalScriptAccess::openFile(const QString& file)
{
    return orvaPrefs->openFileAtPath(file);
}

bool ORVAGlobalScriptAccess::runProcessInConsole(const QString& program, const QStringList& arguments)
{
    auto* const console = new ORVAProcessConsole(nullptr);
    console->setAttribute(Qt::WA_DeleteOnClose);
    console->setAttribute(Qt::WA_QuitOnClose, false);
    console->setWindowTitle(program);
    console->resize(720, 400);
    console->setProcess(new QProcess, true, true);
    connect(this, &QObject::destroyed, console, [console] { delete console; });
    return console->start(program, QString(), arguments);
}

void ORVAGlobalScriptAccess::showStatusMessage(const QString& text)
{
    ORVACoreServices::IDE()->showStatusMessage(text);
}

void ORVAGlobalScriptAccess::setUserActivityThreshold(int seconds)
{
    ORVAGlobalEventFilter::self()->setUserActivityThreshold(seconds);
}

void ORVAGlobalScriptAccess::resetUserActivity()
{
    ORVAGlobalEventFilter::self()->resetUserActivity();
}

bool ORVAGlobalScriptAccess::isUserActive() const
{
    return ORVAGlobalEventFilter::self()->isUserActive();
}

ORVAWidgetControl* ORVAGlobalScriptAccess::grabClick()
{
    return ORVAWidgetControl::findControlForWidgetUpwards(ORVAGlobalEventFilter::self()->enterModalClickLoop());
}

QString ORVAGlobalScriptAccess::encrypt(const QString& text, const QString& passphrase)
{
    return ORVACrypto::cryptString(text, passphrase);
}

QString ORVAGlobalScriptAccess::decrypt(const QString& text, const QString& passphrase)
{
    try {
        return ORVACrypto::decryptString(text, passphrase);
    } catch (const std::exception& error) {
        orvaError("ORVA").escaped(QString::fromLocal8Bit(error.what()));
        return {};
    }
}

QString ORVAGlobalScriptAccess::md5(const QString& text)
{
    return ORVACrypto::hashStringMD5(text);
}

QString ORVAGlobalScriptAccess::md5Latin1(const QString& text)
{
    return ORVACrypto::hashStringMD5Latin1(text);
}

#include "moc_ORVAGlobalScriptAccess.cpp"
