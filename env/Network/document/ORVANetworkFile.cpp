// How a network is written to a file and read back.

#include "ORVABasics.h"
#include "ORVAField.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAUndoManager.h"

#include <QFileInfo>
#include <QScopedValueRollback>
#include <QTextStream>

ORVATreePtr ORVANetwork::storeToTree(bool onlySelected)
{
    const ORVATreePtr root = new ORVATree(QStringLiteral("root"));
    ORVATree* watchList = root->addTree(QStringLiteral("network"))->addTree(QStringLiteral("watchlist"));
    cleanupWatchList();
    for (const QPointer<ORVAField>& field : qAsConst(_watchList)) {
        watchList->addTree(QStringLiteral("field"), field->fullName());
    }
    for (const ORVALostState::Field& lost : qAsConst(_lostWatchFields)) {
        const QString name = lost.storedName(false);
        if (!name.isEmpty()) {
            watchList->addTree(QStringLiteral("field"), name);
        }
    }
    ORVAModuleList stored;
    for (ORVAModule* module : qAsConst(_modules)) {
        if (module->isPersistent() && (!onlySelected || module->isSelected())) {
            stored.append(module);
        }
    }
    for (ORVAModule* module : qAsConst(stored)) {
        module->storeToTree(root);
    }
    ORVATree* connections = root->addTree(QStringLiteral("connections"));
    for (ORVAModule* module : qAsConst(stored)) {
        module->storeConnectionsToTree(connections, onlySelected);
    }
    return root;
}

bool ORVANetwork::saveToFile(const QString& filename, ORVATree* metadata)
{
    ORVASaveFile file(filename);
    if (!file.open(QIODevice::WriteOnly)) {
        _saveError = file.errorString();
        return false;
    }
    const ORVATreePtr root = storeToTree(false);
    if (const ORVATree* stored = metadata ? metadata : _metadata.get()) {
        root->addTree(QStringLiteral("metadata"))->mergeTree(stored);
    }
    QTextStream stream(&file);
    root->writeToTextStream(ORVATree::Utf8, stream, true);
    stream.flush();
    if (stream.status() != QTextStream::Ok || !file.commit()) {
        _saveError = file.errorString();
        return false;
    }
    if (!_filename.isEmpty() && QFileInfo(filename) == QFileInfo(_filename)) {
        _fileTime = ORVAFile::modificationTime(_filename);
        _isFragment = false;
    }
    return true;
}

bool ORVANetwork::hasFileChanged() const
{
    const std::optional<qint64> time = _filename.isEmpty() ? std::nullopt : ORVAFile::modificationTime(_filename);
    return time && time != _fileTime;
}

bool ORVANetwork::loadFromFile(const QString& filename, ORVATreePtr* metadata)
{
    const bool complete = loadText(filename, filename);
    if (metadata && _metadata) {
        *metadata = _metadata->treeCopy();
    }
    return complete;
}

bool ORVANetwork::loadCopy(const QString& copy, const QString& filename, qint64 fileTime)
{
    const bool complete = loadText(copy, filename);
    _fileTime = fileTime;
    return complete;
}

/// The name is that of the network, wherever its text lies: what is beside it is found by that.
bool ORVANetwork::loadText(const QString& file, const QString& filename)
{
    if (!ORVAFile::exists(file)) {
        orvaError("ORVANetwork").escaped(QStringLiteral("The network file does not exist: ") + file);
        return false;
    }
    ORVAODLParser parser(ORVAODLParser::KeepVariables);
    bool complete = parser.parseORVAODL(file);
    const ORVATreePtr root = parser.getTree();
    // What was written whole ends with its connections, so a file cut between two modules shows, too. By hand, modules
    // are enough. What has neither may be a definition, which saving must not replace.
    const bool isByHand = !root->findLocal(QStringLiteral("network")) && root->findLocal(QStringLiteral("module"));
    complete = complete && (root->count() == 0 || isByHand || root->findLocal(QStringLiteral("connections")));
    if (!complete) {
        orvaError("ORVANetwork")
            .escaped(QStringLiteral("The network file is damaged or incomplete: %1. What could be read was loaded; "
                                    "save it under a new name. ")
                         .arg(file))
            .escaped(parser.getError());
    }
    setFilename(filename);
    if (_undoManager) {
        _undoManager->setEnabled(false);
    }
    loadFromTree(root);
    if (!complete) {
        // Saving must not replace a damaged file by the part of it that could be read. The name was needed to find the
        // macro modules beside it.
        setFilename(QString());
    }
    const ORVATree* metadata = root->findLocal(QStringLiteral("metadata"));
    _metadata = metadata ? metadata->treeCopy() : nullptr;
    if (_undoManager) {
        _undoManager->setEnabled(true);
        if (complete) {
            _undoManager->clearChanged();
        } else {
            _undoManager->setHasChanged();
        }
    }
    deselectAll();
    return complete;
}

void ORVANetwork::loadFromTree(ORVATree* tree)
{
    if (!tree) {
        return;
    }
    const ORVATreePtr keepAlive = tree;
    const ORVAModuleNameTable nameTable = addStoredModules(tree, true);
    const ORVATree* network = tree->findLocal(QStringLiteral("network"));
    const ORVATree* watchList = network ? network->findLocal(QStringLiteral("watchlist")) : nullptr;
    if (!watchList) {
        return;
    }
    for (const ORVATree* entry : watchList->children()) {
        bool caseWarning = false;
        bool deprecated = false;
        if (ORVAField* field = internalLookupField(entry->getValue(), caseWarning, deprecated, &nameTable)) {
            insertWatchField(field);
        } else if (ORVAModule* module = moduleOfField(entry->getValue(), &nameTable)) {
            _lostWatchFields.append({module, entry->getValue().section(QLatin1Char('.'), 1)});
        }
    }
}

void ORVANetwork::addFromTree(ORVATree* tree, bool append)
{
    if (const ORVATreePtr keepAlive = tree) {
        addStoredModules(tree, append);
    }
}

ORVAModuleNameTable ORVANetwork::addStoredModules(ORVATree* tree, bool append)
{
    // The network around an inner one may still be loading, and names modules that its scripts have removed.
    if (creationStackDepth() == 0) {
        freeRemovedModules();
    }
    const QScopedValueRollback<bool> redrawLock(_redrawLocked, true);
    ORVAUndoManager* grouped = isRecording() ? _undoManager : nullptr;
    if (grouped) {
        grouped->openGroup();
    }
    deselectAll();

    ORVAModuleNameTable nameTable;
    QList<QPointer<ORVAModule>> created;
    {
        // Keeps the wait cursor from changing with every module; they are woken below.
        const CreationScope creating;
        for (ORVATree* entry : tree->children()) {
            if (entry->getName() != QLatin1String("module")) {
                continue;
            }
            if (ORVAModule* module = internalAddModule(entry->getValue(), entry, &nameTable, true, nullptr, append)) {
                module->setSelected(true);
                created.append(module);
            }
        }
        if (const ORVATree* connections = tree->findLocal(QStringLiteral("connections"))) {
            for (ORVATree* entry : connections->children()) {
                const QString& target = entry->getName();
                if (ORVAModule* module = moduleOfField(target, &nameTable)) {
                    module->restoreFieldConnection(
                        target.mid(target.indexOf(QLatin1Char('.')) + 1), entry->getValue(), &nameTable, entry);
                }
            }
        }
    }
    if (!append) {
        // Each went to the front, so this is the order of the list.
        std::reverse(created.begin(), created.end());
    }
    for (const QPointer<ORVAModule>& module : qAsConst(created)) {
        if (module && module->_inNetwork) {
            module->setupFinished();
        }
    }

    if (grouped) {
        grouped->closeGroup();
    }
    emitSelectionChanged();
    return nameTable;
}
