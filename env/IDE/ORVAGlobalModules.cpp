#include "ORVAGlobalModules.h"

#include "kxCAPI.h"
#include "ORVAField.h"
#include "ORVAFieldList.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"

#include <QAbstractEventDispatcher>

namespace {

const char* const stateDefinition = R"(
Interface {
  Inputs {}
  Outputs {}
  Parameters {
    Field globalStatus { type = String }
    Field globalCacheSize { type = Integer value = 0 }
    Field globalCacheMaxSize { type = Integer value = 0 }
    Field globalCacheStatus { type = String }
    Field globalProgress { type = Float value = 0 }
    Field globalScreenshotFileWritten { type = String }
    Field globalAviFileWritten { type = String }
  }
}
)";

const QString preferencesModule = QStringLiteral("ORVAGlobalModules");

} // namespace

ORVAGlobalModules::ORVAGlobalModules() : _network(std::make_unique<ORVANetwork>())
{
    _state = _network->createMacroModuleFromString(QString::fromLatin1(stateDefinition));
    if (_state) {
        ORVAFieldList::setGlobalFieldList(&_state->parameterFields());
    }
    if (ORVAModuleDatabase::self()->findModule(preferencesModule)) {
        _preferences = _network->createModule(preferencesModule);
    }
    connect(orvaPrefs, &ORVAPrefs::settingsChanged, this, &ORVAGlobalModules::syncPreferences);
    connect(orvaPrefs, &ORVAPrefs::globalScreenshotCreated, this, [this](const QString& file) {
        setField("globalScreenshotFileWritten", file);
    });
    connect(orvaPrefs, &ORVAPrefs::splashMessageChanged, this, [this](const QString&, float progress) {
        setField("globalProgress", QString::number(double(progress)));
    });
    connect(ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::message, this, [this](const QString& text) {
        setField("globalStatus", text);
    });
    // The cache changes only while the program is at work, so no timer has to wake it for a look.
    connect(
        QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
        &ORVAGlobalModules::updateCacheFields);
    updateCacheFields();
}

ORVAGlobalModules::~ORVAGlobalModules()
{
    ORVAFieldList::setGlobalFieldList(nullptr);
}

void ORVAGlobalModules::setField(const char* name, const QString& value)
{
    ORVAField* const field = _state ? _state->lookupField(QString::fromLatin1(name)) : nullptr;
    if (field && field->stringValue() != value) {
        field->setStringValue(value);
    }
}

void ORVAGlobalModules::updateCacheFields()
{
    const int size = KXCacheGetCurrentSizeKB();
    const int maximum = KXCacheGetMaxSizeKB();
    if (std::exchange(_shownCache, {size, maximum}) == std::pair(size, maximum)) {
        return;
    }
    setField("globalCacheSize", QString::number(size));
    setField("globalCacheMaxSize", QString::number(maximum));
    setField("globalCacheStatus", QStringLiteral("%1 of %2 MB").arg(size / 1024).arg(maximum / 1024));
}

void ORVAGlobalModules::syncPreferences()
{
    if (!_preferences) {
        return;
    }
    ORVAFieldList& fields = _preferences->parameterFields();
    for (int i = 1; i < fields.count(); ++i) {
        ORVAField* const field = fields.at(i);
        if (orvaPrefs->hasVariable(field->getName())) {
            field->setStringValue(orvaPrefs->variable(field->getName()));
        } else {
            orvaPrefs->setVariable(field->getName(), field->stringValue());
        }
    }
}

#include "moc_ORVAGlobalModules.cpp"
