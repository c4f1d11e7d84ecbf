#pragma once

#include "ORVAKXModule.h"

class ORVASoNodeField;

/// A module that wraps one scene-graph node or engine and mirrors its fields.
///
/// The inputs of a group node alternate between free entries and children: child k is input 2k + 1 and the entries
/// around it are free, so a connection to a free entry inserts a child there. A node that carries a kernel module shows
/// that module's fields too; the kernel module then belongs to the node.
class ORVANETWORK_EXPORT ORVAInventorModule : public ORVAKXModule
{
    Q_OBJECT

public:
    explicit ORVAInventorModule(ORVANetwork* network);
    ~ORVAInventorModule() override;

    /// The node or engine that a definition names, unreferenced; null with a message when there is none.
    static void* createInventorNode(ORVATree* tree);

    bool connectUndoable(ORVAField* field, ORVAField* source) override;
    void disconnectUndoable(ORVAField* field, ORVAField* source) override;
    void fieldDisconnecting(ORVAField* field) override;
    void fieldConnected(ORVAField* field) override;
    void createVisual() override;
    bool setup(const QString& type, ORVATree* stored) override;
    void setName(const QString& name) override;
    void setupFinished() override;
    void storeToTree(ORVATree* root) override;
    void storeConnectionsToTree(ORVATree* connections, bool onlySelected) override;
    void restoreFieldConnection(
        const QString& fieldName, const QString& source, const ORVAModuleNameTable* nameTable, ORVATree* tree) override;
    /// The scene-graph node or engine.
    void* internalModule() override;
    ORVATreePtr findWindowTreeWithName(const QString& name) override;
    QMenu* createContextMenu() override;
    void storeInternalsToTreeDelegate(ORVATree* internal) override;
    void restoreInternalsFromTreeDelegate(ORVATree* internal) override;

    int getIndexOfInputField(ORVAField* field) const;
    int getIndexOfInputField(ORVAField* field, int& childIndex) const;

public slots:
    bool isGroup() const { return _hasGroupInputs; }
    void sonodeChanged(ORVAField* field);
    void showViewerWindow();
    void showMaterialEditorWindow();
    bool isOverride();
    void setOverride(bool flag);
    void toggleOverride();
    int getNumChildren() const override;
    ORVASoNodeField* childAtIndex(int idx);
    void addChild(ORVAField* field);
    void addChildAtIndex(ORVAField* field, int idx);
    void removeChild(ORVAField* field);
    void removeChildAtIndex(int idx);
    void removeChildren();
    /// These remove the module that supplied the child as well.
    void deleteChild(ORVAField* field);
    void deleteChildAtIndex(int idx);
    void deleteChildren();

public:
    void doubleClickAction() override;

protected:
    ORVAField* connectionTarget(const QString& name, int place) override;

private:
    void createInventorNode();
    void createInventorFields();
    void createInventorEngineOutputs();
    void createCameraWrapper();
    void setupIsGroup();
    void createInventorSelfField();
    void setupHybridKXPointer();
    ORVASoNodeField* createSoNodeField();
    bool hasMaterialEditor();
    /// Position in the row of free entries and children; -1 for any other field.
    int entryOf(ORVAField* field) const;
    /// All children of a VRML group, as the text of the field that lists them, but for those that the inputs show.
    QString childrenBesideInputs(const char* listField);
    void removeCopiesOf(void* node);
    static void sonodeChangedCB(void* module, ORVAField* field);

    void* _object = nullptr;
    /// A group around a camera: what other nodes get as the module's "self".
    void* _cameraWrapper = nullptr;
    bool _hasGroupInputs = false;
    bool _hasViewer = false;
    bool _isMaterial = false;
    bool _restoringConnection = false;
    bool _isNode = false;
    /// Where the row begins among the inputs.
    int _firstEntry = 0;
    int _childCount = 0;
};
