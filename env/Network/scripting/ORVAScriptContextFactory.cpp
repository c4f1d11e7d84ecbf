#include "ORVAScriptContextFactory.h"

#include "kxHost.h"
#include "ORVABasics.h"
#include "ORVAFieldFactory.h"
#include "ORVAFieldListener.h"
#include "ORVAInventorModule.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAScriptWrapperFactory.h"
#include "ORVASecureTimer.h"
#include "ScriptClass.h"
#include "ScriptWatch.h"

#include <QFrame>

ORVAScriptContextFactory* ORVAScriptContextFactory::_self = nullptr;
QList<const QMetaObject*> ORVAScriptContextFactory::_scriptableMetaObjects;

namespace {
const char* const referenceCount = "orva_refcount";
constexpr int deletionDelay = 1; // ms

/// Invalid for the objects that scripts don't own: nearly all, and scripts take and drop them all the time.
QVariant referencesOf(const QObject* object)
{
    return object->dynamicPropertyNames().isEmpty() ? QVariant() : object->property(referenceCount);
}

/// What scripts get for a pointer to a class that is no QObject; they own it.
QObject* wrapPointer(const QString& className, void* pointer)
{
    ORVAScriptWrapperFactory* const factory = ORVAScriptWrapperFactory::self();
    QObject* const wrapper = factory ? factory->create(className, pointer) : nullptr;
    return wrapper ? ORVAScriptContextFactory::markObjectDisposable(wrapper) : nullptr;
}

} // namespace

// --- languages on demand ---------------------------------------------------------------------------------------------

ORVAScriptContextCreatorProxy::ORVAScriptContextCreatorProxy(const QString& extension, const QString& library)
    : _extension(extension), _library(library)
{
}

ORVAAbstractScriptContext* ORVAScriptContextCreatorProxy::create(
    QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
    const QStringList& importPaths)
{
    // Loading replaces this proxy in the factory, which deletes it while this function runs.
    const QString extension = _extension;
    const QString library = _library;
    const ORVAScriptContextCreatorBase* const self = this;
    const char* const className = "ORVAScriptContextCreatorProxy";

    if (!orvaPrefs->isLibraryLoaded(library) && !orvaPrefs->loadLibrary(library)) {
        orvaError(className) << "Failed to load " << library.toHtmlEscaped();
    }
    ORVAScriptContextCreatorBase* const creator = ORVAScriptContextFactory::self()->getCreator(extension);
    if (creator == self) {
        orvaError(className) << "Failed to resolve extension" << extension.toHtmlEscaped() << " via dll "
                             << library.toHtmlEscaped();
        return nullptr;
    }
    return creator ? creator->create(parent, globalObjects, wrapperFactory, importPaths) : nullptr;
}

// --- the registry ----------------------------------------------------------------------------------------------------

ORVAScriptContextFactory::ORVAScriptContextFactory(QObject* parent) : QObject(parent) {}

ORVAScriptContextFactory::~ORVAScriptContextFactory()
{
    _self = nullptr;
}

void ORVAScriptContextFactory::init()
{
    ORVAScriptWrapperFactory::init();
    if (_self) {
        return;
    }
    _self = new ORVAScriptContextFactory(orvaGlobalParent());
    _scriptableMetaObjects = {&ORVAInventorModule::staticMetaObject, &ORVAMacroModule::staticMetaObject,
                              &ORVAKXModule::staticMetaObject,       &ORVAModule::staticMetaObject,
                              &ORVANetwork::staticMetaObject,        &ORVAFieldListener::staticMetaObject,
                              &ORVAFieldOwner::staticMetaObject};
    _scriptableMetaObjects += ORVAFieldFactory::fieldClasses();
    for (const QMetaObject* metaObject : qAsConst(_scriptableMetaObjects)) {
        ScriptClass::registerClass(metaObject);
    }
    // Controls have slots for its enumerations.
    ScriptClass::registerClass(&QFrame::staticMetaObject);
    ScriptClass::setCallbacks(wrapPointer, objectReferencedCB, objectDereferencedCB);
    ScriptWatch::setStopCheck([] { return kx::Host::getDefaultHost().isStopAsked(); });
}

void ORVAScriptContextFactory::cleanup()
{
    ORVAScriptWrapperFactory::cleanup();
    delete _self;
}

void ORVAScriptContextFactory::addScriptLanguage(const QString& extension, ORVAScriptContextCreatorBase* creator)
{
    _languages[extension].reset(creator);
}

ORVAScriptContextCreatorBase* ORVAScriptContextFactory::getCreator(const QString& extension) const
{
    return _languages.value(extension).get();
}

bool ORVAScriptContextFactory::hasScriptLanguage(const QString& extension) const
{
    return getCreator(extension) != nullptr;
}

QStringList ORVAScriptContextFactory::availableScriptLanguages() const
{
    return _languages.keys();
}

ORVAAbstractScriptContext* ORVAScriptContextFactory::createScriptContext(
    const QString& extension, QObject* parent, const QList<QObject*>* globalObjects,
    ORVAScriptWrapperFactory* wrapperFactory, const QStringList& importPaths)
{
    ORVAScriptContextCreatorBase* const creator = getCreator(extension);
    return creator ? creator->create(parent, globalObjects, wrapperFactory, importPaths) : nullptr;
}

void ORVAScriptContextFactory::addScriptLanguagesFromGlobalTree()
{
    if (!orvaPrefs->globalTree()) {
        return;
    }
    for (ORVATree* entry : orvaPrefs->globalTree()->children()) {
        if (entry->getName() != QLatin1String("ScriptLanguage")) {
            continue;
        }
        ORVATree* const extensions = entry->findLocalNoCase(QStringLiteral("extensions"));
        ORVATree* const library = entry->findLocalNoCase(QStringLiteral("DLL"));
        if (!extensions) {
            orvaSemanticError(entry) << "no extensions tag specified, ignoring language";
            continue;
        }
        if (!library) {
            orvaSemanticError(entry) << "no DLL tag specified, ignoring language";
            continue;
        }
        const QStringList names = extensions->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts);
        for (const QString& extension : names) {
            addScriptLanguage(extension, new ORVAScriptContextCreatorProxy(extension, library->getValue()));
        }
    }
}

void ORVAScriptContextFactory::addScriptExtensionsFromGlobalTree()
{
    if (!orvaPrefs->globalTree()) {
        return;
    }
    for (ORVATree* entry : orvaPrefs->globalTree()->children()) {
        if (entry->getName() != QLatin1String("ScriptExtension")) {
            continue;
        }
        if (ORVATree* library = entry->findLocalNoCase(QStringLiteral("DLL"))) {
            _extensionLibraries.insert(entry->getValue(), library->getValue());
        } else {
            orvaSemanticError(entry) << "no DLL tag specified, ignoring extension";
        }
    }
}

void ORVAScriptContextFactory::setScriptExtension(const QString& name, QObject* object)
{
    _extensionObjects.insert(name, object);
}

QObject* ORVAScriptContextFactory::getScriptExtension(const QString& name)
{
    const char* const className = "ORVAScriptContextFactory";
    if (QObject* object = _extensionObjects.value(name)) {
        return object;
    }
    if (!_extensionLibraries.contains(name)) {
        orvaError(className) << "unknown script extension " << name.toHtmlEscaped();
        return nullptr;
    }
    const QString library = _extensionLibraries.value(name);
    if (orvaPrefs->isLibraryLoaded(library)) {
        return nullptr;
    }
    if (!orvaPrefs->loadLibrary(library)) {
        orvaError(className) << "Failed to load " << library.toHtmlEscaped();
        return nullptr;
    }
    QObject* const object = _extensionObjects.value(name);
    if (!object) {
        orvaError(className) << "could not find script extension " << name.toHtmlEscaped() << " via "
                             << library.toHtmlEscaped();
    }
    return object;
}

void ORVAScriptContextFactory::addGlobalObject(QObject* object)
{
    _globalObjects.append(object);
}

void ORVAScriptContextFactory::addScriptableMetaObject(const QMetaObject* metaObject)
{
    _scriptableMetaObjects.append(metaObject);
    ScriptClass::registerClass(metaObject);
}

// --- objects that scripts own ----------------------------------------------------------------------------------------

QObject* ORVAScriptContextFactory::markObjectDisposable(QObject* object)
{
    if (object->parent()) {
        orvaError("ORVAScriptContextFactory")
            << "markObjectDisposable: only objects with NULL parent are currently supported, passed "
            << object->metaObject()->className() << " parent " << object->parent()->metaObject()->className();
    } else {
        object->setProperty(referenceCount, 0);
    }
    return object;
}

void ORVAScriptContextFactory::objectReferenced(QObject* object)
{
    const QVariant count = referencesOf(object);
    if (count.isValid()) {
        object->setProperty(referenceCount, count.toInt() + 1);
    }
}

void ORVAScriptContextFactory::objectDereferenced(QObject* object)
{
    const QVariant count = referencesOf(object);
    if (!count.isValid()) {
        return;
    }
    object->setProperty(referenceCount, count.toInt() - 1);
    if (count.toInt() == 1) {
        if (_deletionQueue.isEmpty()) {
            ORVASecureTimer::singleShot(deletionDelay, this, SLOT(processDeletionQueue()));
        }
        _deletionQueue.append(object);
    }
}

void ORVAScriptContextFactory::objectReferencedCB(QObject* object)
{
    if (_self && object) {
        _self->objectReferenced(object);
    }
}

void ORVAScriptContextFactory::objectDereferencedCB(QObject* object)
{
    if (_self && object) {
        _self->objectDereferenced(object);
    }
}

void ORVAScriptContextFactory::processDeletionQueue()
{
    const auto queue = std::exchange(_deletionQueue, {});
    for (const auto& object : queue) {
        if (object && object->property(referenceCount).toInt() == 0) {
            delete object;
        }
    }
}

#include "moc_ORVAScriptContextFactory.cpp"
