#include "ORVAInventorModule.h"

#include "kxCAPI.h"
#include "ORVABasics.h"
#include "ORVAFieldFactory.h"
#include "ORVAKXBaseField.h"
#include "ORVAMessage.h"
#include "ORVAModuleVisual.h"
#include "ORVAModuleWindowController.h"
#include "ORVANetwork.h"
#include "ORVANetworkCommands.h"
#include "ORVASoNodeField.h"
#include "ORVAStringField.h"
#include "ORVAUndoManager.h"
#include "sceneBridge.h"

#include <QAction>
#include <QMenu>
#include <QScopedValueRollback>

namespace {

/// The node types whose children people connect. Other groups manage theirs themselves.
const QStringList groupTypes = {QStringLiteral("SoGroup"),      QStringLiteral("SoSelection"),
                                QStringLiteral("SoSeparator"),  QStringLiteral("SoBlinker"),
                                QStringLiteral("SoToggle"),     QStringLiteral("SoSwitch"),
                                QStringLiteral("SoLOD"),        QStringLiteral("SoLevelOfDetail"),
                                QStringLiteral("SoAnnotation"), QStringLiteral("SoTransformSeparator")};

/// VRML groups list their children in a field, too.
constexpr std::pair<const char*, const char*> listFields[] = {
    {"SoVRMLParent", "children"}, {"SoVRMLSwitch", "choice"}, {"SoVRMLLOD", "level"}};

const QString viewerWindow = QStringLiteral("_viewer");
const QString materialEditorWindow = QStringLiteral("_materialeditor");
constexpr int overrideActionId = 4712;

/// The node behind a source field; a placeholder keeps the order of the children when it has none.
void* nodeOf(ORVAField* source)
{
    auto* field = qobject_cast<ORVASoNodeField*>(source);
    void* node = field ? field->value() : nullptr;
    return node ? node : InvCreateNodeFromName("SoDummy");
}

} // namespace

ORVAInventorModule::ORVAInventorModule(ORVANetwork* network) : ORVAKXModule(network) {}

ORVAInventorModule::~ORVAInventorModule()
{
    cleanupModule();
    // It belongs to the node.
    _kxModule = nullptr;
    if (_object) {
        InvNodeUnref(_object);
    }
    if (_cameraWrapper) {
        InvNodeUnref(_cameraWrapper);
    }
}

// --- setup -----------------------------------------------------------------------------------------------------------

bool ORVAInventorModule::setup(const QString& type, ORVATree* stored)
{
    setupInternalName(stored);
    _type = type;
    setupTree();
    _type = _tree->getValue();
    createInventorNode();
    if (_object) {
        createInventorFields();
        createCameraWrapper();
        setupIsGroup();
        createInventorSelfField();
        setupHybridKXPointer();
    }
    setupWithKXFields(stored);
    if (_object) {
        InvBaseSetName(_object, name().toLatin1().constData());
    }
    return _object != nullptr;
}

void* ORVAInventorModule::createInventorNode(ORVATree* tree)
{
    const ORVATree* classTag = tree->findLocal(QStringLiteral("class"));
    const QString typeName = classTag ? classTag->getValue() : tree->getValue();
    loadLibrary(tree, false);
    void* object = InvCreateNodeFromName(typeName.toLatin1().constData());
    if (!object) {
        orvaSemanticError(tree).escaped(QStringLiteral("Could not create Inventor Node ") + typeName);
    }
    return object;
}

void ORVAInventorModule::createInventorNode()
{
    _object = createInventorNode(_tree);
    _valid = _object != nullptr;
    if (_object) {
        InvNodeRef(_object);
        _isNode = InvNodeIsDerivedFrom(_object, "SoNode");
    }
}

void ORVAInventorModule::createInventorFields()
{
    const bool isDragger = InvNodeIsDerivedFrom(_object, "SoDragger");
    const bool isMoved = InvNodeIsDerivedFrom(_object, "SoCamera") || InvNodeIsDerivedFrom(_object, "SoViewerNode") ||
                         InvNodeIsDerivedFrom(_object, "SoRotor");
    const int count = InvNodeGetNumFields(_object);
    for (int i = 0; i < count; ++i) {
        void* inventorField = InvNodeGetIndexedField(_object, i);
        int kind = 0;
        ORVAField* field = createField(QString::fromLatin1(InvFieldGetType(inventorField)), kind);
        if (!field) {
            continue;
        }
        const QString name = QString::fromLatin1(InvNodeGetFieldName(_object, inventorField));
        field->setObjectName(name);
        field->setOwner(this);
        if (kind == ORVAFieldCreatorBase::SceneKernelConnector) {
            void* kxField = InvSFKXConnectorGetPtr(inventorField);
            field->setKXField(kxField);
            addConnector(field, !kxField || qstrcmp(KXFieldGetType(kxField), "InputConnectorField") != 0);
            continue;
        }
        field->setInventorField(static_cast<SoField*>(inventorField));
        if (kind == ORVAFieldCreatorBase::SceneNode && isDragger) {
            // The parts of a dragger are its own business.
            delete field;
            continue;
        }
        addWrappingField(field, kind, inventorField, {InvFieldGetNumEnums, InvFieldGetEnumName});
    }
    for (ORVAField* field : parameterFields()) {
        // Other nodes that run connect their fields with engines of their own.
        if (field->isInventorField() && (isMoved || InvFieldIsConnected(field->inventorField()))) {
            field->setMovedByScene();
        }
    }
    if (InvNodeIsDerivedFrom(_object, "SoEngine")) {
        createInventorEngineOutputs();
    }
}

void ORVAInventorModule::createInventorEngineOutputs()
{
    const int count = InvEngineGetNumOutputs(_object);
    for (int i = 0; i < count; ++i) {
        int kind = 0;
        ORVAField* field = createField(QStringLiteral("engineoutput"), kind);
        field->setObjectName(QString::fromLatin1(InvEngineGetIndexedOutputName(_object, i)));
        field->setOwner(this);
        field->setInventorField(static_cast<SoField*>(InvEngineGetIndexedOutput(_object, i)));
        addInOutParameter(field);
    }
}

void ORVAInventorModule::createCameraWrapper()
{
    if (_type == QLatin1String("SoOrthographicCamera") || _type == QLatin1String("SoPerspectiveCamera")) {
        _cameraWrapper = InvCreateNodeFromName("SoGroup");
        InvNodeRef(_cameraWrapper);
        InvGroupAddChild(_cameraWrapper, _object);
    }
}

void ORVAInventorModule::setupIsGroup()
{
    _hasGroupInputs = InvNodeIsDerivedFrom(_object, "SoGroup") &&
                      (groupTypes.contains(_type) || InvNodeIsDerivedFrom(_object, "SoViewerNode"));
    _hasViewer = _hasGroupInputs;
    if (const ORVATree* tag = _tree->findLocal(QStringLiteral("hasGroupInputs"))) {
        _hasGroupInputs = tag->boolValue();
    }
    if (const ORVATree* tag = _tree->findLocal(QStringLiteral("hasViewer"))) {
        _hasViewer = tag->boolValue();
    }
    _isMaterial = InvNodeIsDerivedFrom(_object, "SoMaterial");
}

void ORVAInventorModule::createInventorSelfField()
{
    int kind = 0;
    auto* self = qobject_cast<ORVASoNodeField*>(createField(QStringLiteral("sonode"), kind));
    self->setObjectName(QStringLiteral("self"));
    self->setOwner(this);
    self->setOutput();
    self->setValue(static_cast<SoNode*>(_cameraWrapper ? _cameraWrapper : _object));
    if (_isNode && !InvNodeIsDerivedFrom(_object, "SoViewerNode")) {
        _outputs.append(self);
    } else {
        _parameters.append(self);
    }
    if (_hasGroupInputs) {
        _firstEntry = _inputs.size();
        _inputs.append(createSoNodeField());
    }
}

void ORVAInventorModule::setupHybridKXPointer()
{
    const ORVATree* hybrid = _tree->findLocal(QStringLiteral("hybridKXModule"));
    if (!hybrid || !hybrid->boolValue()) {
        return;
    }
    bool caseWarning = false;
    ORVAField* pointer = _outputs.findFieldByName(QStringLiteral("outputKXModule"), caseWarning);
    if (auto* base = qobject_cast<ORVAKXBaseField*>(pointer)) {
        base->setHidden(true);
        _kxModule = base->value();
    }
}

ORVASoNodeField* ORVAInventorModule::createSoNodeField()
{
    int kind = 0;
    auto* field = qobject_cast<ORVASoNodeField*>(createField(QStringLiteral("sonode"), kind));
    field->setObjectName(QStringLiteral("child"));
    field->setOwner(this);
    field->setInput();
    field->addObserver(this, sonodeChangedCB);
    return field;
}

void ORVAInventorModule::setupFinished()
{
    if (_hasGroupInputs) {
        updateLayout();
    }
    ORVAKXModule::setupFinished();
}

void ORVAInventorModule::setName(const QString& name)
{
    ORVAKXModule::setName(name);
    if (_object) {
        InvBaseSetName(_object, objectName().toLatin1().constData());
    }
}

void ORVAInventorModule::createVisual()
{
    ORVAKXModule::createVisual();
    if (_hasGroupInputs && _visual) {
        _visual->setMultiInputs();
    }
}

void* ORVAInventorModule::internalModule()
{
    return _object;
}

// --- the row of children ---------------------------------------------------------------------------------------------

int ORVAInventorModule::getIndexOfInputField(ORVAField* field) const
{
    // From the end: that is where children are added one after the other.
    return _inputs.lastIndexOf(field);
}

int ORVAInventorModule::getIndexOfInputField(ORVAField* field, int& childIndex) const
{
    const int index = getIndexOfInputField(field);
    childIndex = (index - _firstEntry - 1) / 2;
    return index;
}

int ORVAInventorModule::entryOf(ORVAField* field) const
{
    if (!_hasGroupInputs) {
        return -1;
    }
    const int entry = getIndexOfInputField(field) - _firstEntry;
    return entry <= 2 * _childCount ? entry : -1;
}

void ORVAInventorModule::fieldConnected(ORVAField* field)
{
    const int entry = entryOf(field);
    if (entry < 0) {
        ORVAKXModule::fieldConnected(field);
        return;
    }
    const int index = _firstEntry + entry;
    if (_visual) {
        _visual->setInputConnectorState(index, true);
    }
    for (const int at : {index + 1, index}) {
        ORVASoNodeField* free = createSoNodeField();
        _inputs.insert(at, free);
        if (_visual) {
            _visual->insertInputConnector(at, free);
        }
    }
    void* const node = nodeOf(field->connectedField());
    if (_restoringConnection) {
        removeCopiesOf(node);
    }
    ++_childCount;
    InvGroupInsertChild(_object, node, entry / 2);
    if (!_restoringConnection) {
        updateLayout();
    }
}

void ORVAInventorModule::fieldDisconnecting(ORVAField* field)
{
    const int entry = entryOf(field);
    if (entry < 0) {
        ORVAKXModule::fieldDisconnecting(field);
        return;
    }
    keepLostConnection(field, childrenRecord, entry / 2);
    const int index = _firstEntry + entry;
    if (_visual) {
        if (_childCount > 1) {
            _visual->setInputConnectorState(index, false);
        }
        _visual->removeInputConnector(index + 1);
        _visual->removeInputConnector(index - 1);
    }
    for (const int at : {index + 1, index - 1}) {
        _inputs.takeAt(at)->deleteLater();
    }
    --_childCount;
    InvGroupRemoveChildAtIndex(_object, (entry - 1) / 2);
    updateLayout();
}

bool ORVAInventorModule::connectUndoable(ORVAField* field, ORVAField* source)
{
    const int entry = entryOf(field);
    if (entry < 0) {
        return ORVAKXModule::connectUndoable(field, source);
    }
    if (!field->connectFrom(source)) {
        return false;
    }
    if (_owner && _owner->isRecording()) {
        _owner->undoManager()->addCommand(new ORVARemoveChildCmd(source, this, entry / 2));
    }
    return true;
}

void ORVAInventorModule::disconnectUndoable(ORVAField* field, ORVAField* source)
{
    const int entry = entryOf(field);
    if (entry < 0) {
        ORVAKXModule::disconnectUndoable(field, source);
        return;
    }
    if (_owner && _owner->isRecording()) {
        _owner->undoManager()->addCommand(new ORVAFieldConnectAtIndexCmd(source, this, _firstEntry + entry - 1));
    }
    field->disconnect();
}

void ORVAInventorModule::sonodeChangedCB(void* module, ORVAField* field)
{
    static_cast<ORVAInventorModule*>(module)->sonodeChanged(field);
}

void ORVAInventorModule::sonodeChanged(ORVAField* field)
{
    const int entry = field && field->isConnected() ? entryOf(field) : -1;
    if (entry < 0) {
        return;
    }
    const int child = entry / 2;
    auto* source = qobject_cast<ORVASoNodeField*>(field->connectedField());
    void* node = source ? source->value() : nullptr;
    void* current = InvGroupGetChildAtIndex(_object, child);
    const bool isPlaceholder = !node && InvNodeIsDerivedFrom(current, "SoDummy");
    if (node != current && !isPlaceholder) {
        InvGroupReplaceChild(_object, nodeOf(source), child);
    }
}

int ORVAInventorModule::getNumChildren() const
{
    return _childCount;
}

ORVASoNodeField* ORVAInventorModule::childAtIndex(int idx)
{
    if (idx < 0 || idx >= _childCount) {
        orvaWarning("ORVAInventorModule") << "childAtIndex out of range " << idx;
        return nullptr;
    }
    return static_cast<ORVASoNodeField*>(_inputs.at(_firstEntry + 2 * idx + 1));
}

void ORVAInventorModule::addChild(ORVAField* field)
{
    addChildAtIndex(field, _childCount);
}

void ORVAInventorModule::addChildAtIndex(ORVAField* field, int idx)
{
    if (!_hasGroupInputs || idx < 0 || idx > _childCount) {
        orvaWarning("ORVAInventorModule") << "addChildAtIndex out of range " << idx;
        return;
    }
    _inputs.at(_firstEntry + 2 * idx)->connectFromUndoable(field);
}

void ORVAInventorModule::removeChild(ORVAField* field)
{
    for (int idx = 0; field && idx < _childCount; ++idx) {
        if (childAtIndex(idx)->connectedField() == field) {
            removeChildAtIndex(idx);
            return;
        }
    }
}

void ORVAInventorModule::removeChildAtIndex(int idx)
{
    if (idx < 0 || idx >= _childCount) {
        orvaWarning("ORVAInventorModule") << "removeChildAtIndex out of range " << idx;
        return;
    }
    childAtIndex(idx)->disconnectUndoable();
}

void ORVAInventorModule::removeChildren()
{
    for (int count = _childCount; count > 0; --count) {
        removeChildAtIndex(0);
    }
}

void ORVAInventorModule::deleteChild(ORVAField* field)
{
    removeChild(field);
    if (auto* module = field ? qobject_cast<ORVAModule*>(field->owner()) : nullptr) {
        module->remove();
    }
}

void ORVAInventorModule::deleteChildAtIndex(int idx)
{
    if (ORVASoNodeField* child = childAtIndex(idx)) {
        auto* module = qobject_cast<ORVAModule*>(child->connectedField()->owner());
        removeChildAtIndex(idx);
        if (module) {
            module->remove();
        }
    }
}

void ORVAInventorModule::deleteChildren()
{
    // A module that supplied several children takes them all along.
    while (_childCount > 0) {
        const int before = _childCount;
        deleteChildAtIndex(0);
        if (_childCount == before) {
            return;
        }
    }
}

// --- network file ----------------------------------------------------------------------------------------------------

void ORVAInventorModule::storeToTree(ORVATree* root)
{
    ORVAKXModule::storeToTree(root);
    const ORVATree* const fields = root->getChild(root->count() - 1)->findLocal(QStringLiteral("fields"));
    for (const auto& [type, name] : listFields) {
        ORVATree* const list = _childCount > 0 ? fields->findLocal(QLatin1String(name)) : nullptr;
        if (list && InvNodeIsDerivedFrom(_object, type)) {
            list->setValue(childrenBesideInputs(name));
        }
    }
}

QString ORVAInventorModule::childrenBesideInputs(const char* listField)
{
    QSet<void*> shown;
    for (int i = 0; i < _childCount; ++i) {
        shown.insert(childAtIndex(i)->value());
    }
    void* const others = InvCreateNodeFromName(InvNodeGetType(_object));
    InvNodeRef(others);
    for (int i = 0; i < InvGroupGetNumChildren(_object); ++i) {
        void* const child = InvGroupGetChildAtIndex(_object, i);
        if (!shown.contains(child) && !InvNodeIsDerivedFrom(child, "SoDummy")) {
            InvGroupAddChild(others, child);
        }
    }
    ORVAStringField list(nullptr);
    list.setInventorField(static_cast<SoField*>(InvNodeGetField(others, listField)));
    const QString text = list.stringValue();
    InvNodeUnref(others);
    return text;
}

/// Older files hold them in the field that lists the children.
void ORVAInventorModule::removeCopiesOf(void* node)
{
    const char* const name = InvNodeGetName(node);
    for (int i = InvGroupGetNumChildren(_object) - 1; *name && i >= _childCount; --i) {
        void* const child = InvGroupGetChildAtIndex(_object, i);
        if (qstrcmp(InvNodeGetName(child), name) == 0 && qstrcmp(InvNodeGetType(child), InvNodeGetType(node)) == 0) {
            InvGroupRemoveChildAtIndex(_object, i);
        }
    }
}

void ORVAInventorModule::storeConnectionsToTree(ORVATree* connections, bool onlySelected)
{
    if (!_hasGroupInputs) {
        ORVAKXModule::storeConnectionsToTree(connections, onlySelected);
        return;
    }
    QStringList children;
    for (int i = 0; i < _inputs.size(); ++i) {
        ORVAField* source = _inputs.at(i)->connectedField();
        if (!isSourceStored(source, onlySelected)) {
            continue;
        }
        if (i >= _firstEntry && i <= _firstEntry + 2 * _childCount) {
            children.append(source->fullName());
        } else {
            storeConnection(connections, _inputs.at(i));
        }
    }
    for (ORVAField* field : _parameters) {
        if (isSourceStored(field->connectedField(), onlySelected)) {
            storeConnection(connections, field);
        }
    }
    connections->addTree(name() + QLatin1Char('.') + childrenRecord, children.join(QLatin1Char(' ')));
    _lost.storeConnections(connections, onlySelected);
}

void ORVAInventorModule::restoreFieldConnection(
    const QString& fieldName, const QString& source, const ORVAModuleNameTable* nameTable, ORVATree* tree)
{
    const QScopedValueRollback<bool> restoring(_restoringConnection, true);
    ORVAKXModule::restoreFieldConnection(fieldName, source, nameTable, tree);
}

ORVAField* ORVAInventorModule::connectionTarget(const QString& name, int place)
{
    return _hasGroupInputs && name == childrenRecord ? _inputs.at(_firstEntry + 2 * qMin(place, _childCount))
                                                     : ORVAKXModule::connectionTarget(name, place);
}

void ORVAInventorModule::storeInternalsToTreeDelegate(ORVATree* internal)
{
    if (isOverride()) {
        internal->addTree(QStringLiteral("override"), QStringLiteral("1"));
    }
}

void ORVAInventorModule::restoreInternalsFromTreeDelegate(ORVATree* internal)
{
    const ORVATree* stored = internal->findLocal(QStringLiteral("override"));
    if (stored && stored->boolValue()) {
        setOverride(true);
    }
}

// --- override flag, windows, menu ------------------------------------------------------------------------------------

bool ORVAInventorModule::isOverride()
{
    return _isNode && InvNodeIsOverride(_object);
}

void ORVAInventorModule::setOverride(bool flag)
{
    if (_isNode) {
        InvNodeSetOverride(_object, flag);
    }
}

void ORVAInventorModule::toggleOverride()
{
    setOverride(!isOverride());
}

ORVATreePtr ORVAInventorModule::findWindowTreeWithName(const QString& name)
{
    if (const ORVATreePtr window = ORVAKXModule::findWindowTreeWithName(name)) {
        return window;
    }
    const bool isViewer = name == viewerWindow;
    if (!isViewer && name != materialEditorWindow) {
        return nullptr;
    }
    ORVATreePtr window = new ORVATree(QStringLiteral("Window"), name);
    const QString tag = isViewer ? QStringLiteral("Viewer") : QStringLiteral("MaterialEditor");
    window->addTree(QStringLiteral("title"), tag);
    ORVATree* control = window->addTree(tag, QStringLiteral("self"));
    if (isViewer) {
        control->addTree(QStringLiteral("clone"), QStringLiteral("NO"));
        control->addTree(QStringLiteral("pw"), QStringLiteral("400"));
        control->addTree(QStringLiteral("ph"), QStringLiteral("400"));
    }
    return window;
}

void ORVAInventorModule::showViewerWindow()
{
    showWindow(viewerWindow, ParameterWindowFlags);
}

void ORVAInventorModule::showMaterialEditorWindow()
{
    showWindow(materialEditorWindow, ParameterWindowFlags);
}

bool ORVAInventorModule::hasMaterialEditor()
{
    ORVAModuleWindowController* controller = _isMaterial ? windowController() : nullptr;
    return controller && controller->knowsControl(QStringLiteral("MaterialEditor"));
}

void ORVAInventorModule::doubleClickAction()
{
    if (hasMaterialEditor()) {
        showMaterialEditorWindow();
    } else if (_hasViewer) {
        showViewerWindow();
    } else {
        ORVAKXModule::doubleClickAction();
    }
}

QMenu* ORVAInventorModule::createContextMenu()
{
    QMenu* menu = ORVAKXModule::createContextMenu();
    if (_hasViewer) {
        menu->addAction(tr("Show Viewer Panel"), this, &ORVAInventorModule::showViewerWindow);
    }
    if (hasMaterialEditor()) {
        menu->addAction(tr("Show Material Editor"), this, &ORVAInventorModule::showMaterialEditorWindow);
    }
    if (_isNode) {
        menu->addSeparator();
        QAction* action =
            menu->addAction(tr("Set Open Inventor Override Flag"), this, &ORVAInventorModule::toggleOverride);
        action->setData(overrideActionId);
        action->setCheckable(true);
        action->setChecked(isOverride());
    }
    return menu;
}

#include "moc_ORVAInventorModule.cpp"
