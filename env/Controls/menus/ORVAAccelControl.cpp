#include "ORVAAccelControl.h"

#include "ORVAMessage.h"
#include "ORVAScriptSignalHandler.h"

#include <QShortcut>

ORVAAccelControl::ORVAAccelControl()
{
    _needsPostLayout = false;
    _ignoreAutoLayout = true;
}

void ORVAAccelControl::setup(QWidget* parent)
{
    static const QString* const keyTag = ORVATree::constString("key");
    static const QString* const fieldTag = ORVATree::constString("field");
    static const QString* const commandTag = ORVATree::constString("command");

    if (!parent) {
        orvaError(metaObject()->className()) << "ORVAAccelControl called with parent == NULL";
        return;
    }
    setParent(parent);
    if (ORVATree* key = constFindLocal(keyTag)) {
        auto* shortcut = new QShortcut(key->getKeySequence(), parent);
        connect(shortcut, &QShortcut::activated, this, &ORVAAccelControl::accelTriggered);
    } else {
        orvaSemanticError(_tree) << "Accelerator needs a key tag";
    }
    if (ORVATree* field = constFindLocal(fieldTag)) {
        _field = lookupField(field, "ORVATriggerField");
    }
    if (ORVATree* command = constFindLocal(commandTag)) {
        ORVAScriptSignalHandler::setupSignalHandler(
            this, _module, _windowID, QStringLiteral("triggerScript()"), command, _tree);
    }
}

void ORVAAccelControl::accelTriggered()
{
    const QPointer<ORVAAccelControl> alive(this);
    emit triggerScript();
    if (alive && _field) {
        asUser(_field)->touch();
    }
}

#include "moc_ORVAAccelControl.cpp"
