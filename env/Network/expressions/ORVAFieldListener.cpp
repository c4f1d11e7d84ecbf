#include "ORVAFieldListener.h"

#include "ORVAField.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVASecureTimer.h"

namespace {

const QString fieldChangedSignal = QStringLiteral("fieldChanged(ORVAField*)");
const QString commandTag = QStringLiteral("command");

bool isTrue(const ORVATree* tree, const QString& tag)
{
    const ORVATree* child = tree->findLocal(tag);
    return child && child->boolValue();
}

} // namespace

ORVAFieldListener::ORVAFieldListener(QObject* parent) : ORVASmallQObject(parent) {}

ORVAFieldListener::~ORVAFieldListener()
{
    if (_aliveInCommand) {
        *_aliveInCommand = false;
    }
    removeFields();
}

void ORVAFieldListener::setup(ORVATree* tree, ORVAModule* module, int windowId)
{
    _tree = tree;
    if (!tree->getValue().isEmpty()) {
        addFieldTree(tree, module);
    }
    for (ORVATree* entry : tree->children()) {
        if (entry->getName() == QLatin1String("listenField")) {
            addFieldTree(entry, module);
        }
    }
    ORVAScriptSignalHandler::setupSignalHandlers(tree, this, module, windowId, {{commandTag, fieldChangedSignal}});
    if (isTrue(tree, QStringLiteral("init")) && !_fields.isEmpty()) {
        internalFieldChanged(_fields.first());
    }
    _delayed = isTrue(tree, QStringLiteral("callLater"));
}

void ORVAFieldListener::setup(ORVAField* field, ORVAModule* module, int windowId, bool init, const QString& command)
{
    addField(field);
    _tree = new ORVATree(commandTag, command);
    ORVAScriptSignalHandler::setupSignalHandler(this, module, windowId, fieldChangedSignal, _tree, nullptr);
    if (init && field) {
        internalFieldChanged(field);
    }
}

void ORVAFieldListener::addFieldTree(ORVATree* tree, ORVAModule* module)
{
    if (ORVAField* field = module->lookupField(tree)) {
        addField(field);
    } else {
        orvaSemanticError(tree) << "Field not found";
    }
}

void ORVAFieldListener::addField(ORVAField* field)
{
    if (field) {
        _observer.observe(field, [this, field] { internalFieldChanged(field); });
        _fields.append(field);
    }
}

void ORVAFieldListener::removeFields()
{
    _observer.clear();
    _fields.clear();
}

void ORVAFieldListener::internalFieldChanged(ORVAField* field)
{
    if (!_delayed) {
        emitFieldChanged(field);
        return;
    }
    _lastChangedField = field;
    if (!_pending) {
        _pending = true;
        ORVASecureTimer::singleShot(0, this, &ORVAFieldListener::fieldChangedLater);
    }
}

void ORVAFieldListener::fieldChangedLater()
{
    _pending = false;
    if (!_fields.isEmpty()) {
        emitFieldChanged(_lastChangedField);
    }
}

void ORVAFieldListener::emitFieldChanged(ORVAField* field)
{
    if (isRunning()) {
        return;
    }
    bool isAlive = true;
    ++_callCount;
    _aliveInCommand = &isAlive;
    emit fieldChanged(field);
    if (isAlive) {
        _aliveInCommand = nullptr;
    }
}

#include "moc_ORVAFieldListener.cpp"
