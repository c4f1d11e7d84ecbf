#pragma once

#include "ORVAModule.h"

#include <utility>
#include <vector>

class ORVAModuleTreeTimeStamps;

/// A module whose body is an inner network, with the scripts and panels of its definition.
///
/// It owns the inner network unless that was handed over with setInnerNetwork. Names of the form "module.field" reach
/// into the inner network, names that begin with "parent:" one level up.
class ORVANETWORK_EXPORT ORVAMacroModule : public ORVAModule
{
    Q_OBJECT

public:
    /// Where the definition comes from.
    enum ORVAMacroRole {
        DatabaseMacro,
        /// The inner network was handed over: the module stands for a network document.
        NetworkMacro,
        /// A script file beside the network.
        LocalMacro,
        /// A tree handed over by code; never reloaded.
        ExternalMacro
    };
    Q_ENUM(ORVAMacroRole)

    explicit ORVAMacroModule(ORVANetwork* network);
    ~ORVAMacroModule() override;

    using ORVAModule::lookupField;

    /// A reload leaves the inner network alone.
    bool keepsNetwork() const { return _networkHandedOver || _dontReloadNetwork; }

    ORVATreePtr findWindowTreeWithName(const QString& name) override;
    QMenu* createContextMenu() override;
    QString getNetworkName() const;
    /// The script file that defines the module, as resolvedFile() gives it; empty for a handed-over tree.
    QString definitionFile() const { return _definitionFile; }
    /// One text for all ways to write the path of a file.
    static QString resolvedFile(const QString& path);

signals:
    void reloadRequestForActiveX();

public slots:
    bool setup(const QString& name, ORVATree* stored = nullptr) override;
    void setInnerNetwork(ORVANetwork* network);
    void setExternalTree(ORVATree* tree);
    ORVAMacroModule::ORVAMacroRole role() const { return _role; }
    ORVANetwork* network() override;
    void reload() override;
    void forceReload() override;
    void showInternalNetwork();
    void closeInternalNetwork();
    void setupTree() override;
    void setupInnerNetwork();
    ORVAField* lookupField(const QString& name, bool& caseWarning, bool& deprecated) override;
    void openModuleScriptFile();
    void loadMacroModuleAsDocument();
    ORVAModule* module(const QString& name) override;
    void globalTreeUpdate();
    void removeInterfaceFields();
    void setNonPersistent();
    void setIsActiveXControl(bool flag) { _isActiveXControl = flag; }
    bool isActiveXControl() const { return _isActiveXControl; }
    void emitReloadRequestForActiveX();
    void willBeRemoved() override;
    void updateMacroType();
    void setDontReloadNetwork(bool flag) { _dontReloadNetwork = flag; }
    void emitParentWakeup() override;
    void storeMacroModulePersistentFields(ORVATree* tree) override;
    void restoreMacroModulePersistentFields(ORVATree* tree) override;

protected:
    void internalReload() override;
    QList<ORVAField*> storedInnerFields() override;
    bool shouldReload() override;

private:
    /// The fields within that are stored with the module, by their names in its definition.
    std::vector<std::pair<QString, ORVAField*>> persistentInnerFields();
    /// Sets tree, role and validity.
    void findDefinition();
    void deleteInnerNetwork();

    QPointer<ORVANetwork> _network;
    ORVAMacroRole _role = DatabaseMacro;
    std::unique_ptr<ORVAModuleTreeTimeStamps> _timeStamps;
    bool _ownsNetwork = true;
    bool _lookupInProgress = false;
    bool _scriptOnly = false;
    bool _networkHandedOver = false;
    bool _hasExternalTree = false;
    bool _dontReloadNetwork = false;
    bool _isActiveXControl = false;
    QString _localDirectory;
    QString _definitionFile;
    /// Its errors were reported.
    ORVATreePtr _checkedPersistence;
};
