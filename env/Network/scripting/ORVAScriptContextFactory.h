#pragma once

#include "ORVANetworkExport.h"
#include "ORVAScriptContextCreator.h"

#include <QHash>
#include <QList>
#include <QMap>
#include <QObject>
#include <QPointer>
#include <QStringList>

#include <memory>

/// The script languages, extensions, global objects and scriptable classes of the process.
///
/// Languages are keyed by their file extension. Libraries of languages and extensions are loaded on first use.
class ORVANETWORK_EXPORT ORVAScriptContextFactory : public QObject
{
    Q_OBJECT

public:
    static void init();
    static void cleanup();
    static ORVAScriptContextFactory* self() { return _self; }

    /// Takes the creator; one registered before for the extension is deleted.
    void addScriptLanguage(const QString& extension, ORVAScriptContextCreatorBase* creator);
    ORVAScriptContextCreatorBase* getCreator(const QString& extension) const;
    bool hasScriptLanguage(const QString& extension) const;
    QStringList availableScriptLanguages() const;
    ORVAAbstractScriptContext* createScriptContext(
        const QString& extension, QObject* parent, const QList<QObject*>* globalObjects,
        ORVAScriptWrapperFactory* wrapperFactory, const QStringList& importPaths);
    void addScriptLanguagesFromGlobalTree();

    void addScriptExtensionsFromGlobalTree();
    void setScriptExtension(const QString& name, QObject* object);
    /// Null, with a message, when the extension is unknown or its library does not provide it.
    QObject* getScriptExtension(const QString& name);

    void addGlobalObject(QObject* object);
    const QList<QObject*>* globalObjects() const { return &_globalObjects; }

    static void addScriptableMetaObject(const QMetaObject* metaObject);
    static const QList<const QMetaObject*>& scriptableMetaObjects() { return _scriptableMetaObjects; }

    /// From now on the object dies shortly after the last script reference to it. It must have no parent.
    static QObject* markObjectDisposable(QObject* object);
    void objectReferenced(QObject* object);
    void objectDereferenced(QObject* object);
    /// What languages call when an object gets its script wrapper and loses it.
    static void objectReferencedCB(QObject* object);
    static void objectDereferencedCB(QObject* object);

signals:
    /// A batch job has done its work: languages that have threads wait for them here.
    void scriptsEnding();

public slots:
    void processDeletionQueue();

private:
    explicit ORVAScriptContextFactory(QObject* parent);
    ~ORVAScriptContextFactory() override;

    static ORVAScriptContextFactory* _self;
    static QList<const QMetaObject*> _scriptableMetaObjects;

    QHash<QString, QString> _extensionLibraries;
    QHash<QString, QObject*> _extensionObjects;
    QMap<QString, std::shared_ptr<ORVAScriptContextCreatorBase>> _languages;
    QList<QObject*> _globalObjects;
    QList<QPointer<QObject>> _deletionQueue;
};
