#include "ORVAFieldButton.h"

#include "ORVABoolField.h"
#include "ORVAMenuCreator.h"
#include "ORVAMessage.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVATriggerField.h"

#include <QAbstractButton>

void ORVAFieldButton::bindField(QAbstractButton* button)
{
    _abstractButton = button;
    if (_tree->getValue().isEmpty()) {
        return;
    }
    ORVAField* const field = lookupField(_tree);
    if (qobject_cast<ORVABoolField*>(field)) {
        _field = field;
        _observer.observe(_field, [this] { showBoolField(); });
        button->setCheckable(true);
        connect(button, &QAbstractButton::clicked, this, &ORVAFieldButton::writeBoolField);
        showBoolField();
    } else if (qobject_cast<ORVATriggerField*>(field)) {
        _field = field;
        connect(button, &QAbstractButton::clicked, this, &ORVAFieldButton::touchField);
    } else {
        orvaSemanticError(_tree) << "Field is neither an ORVABoolField nor an ORVATriggerField";
    }
}

void ORVAFieldButton::setupKeyTags()
{
    static const QString* const autoRepeatTag = ORVATree::constString("autoRepeat");
    static const QString* const accelTag = ORVATree::constString("accel");

    if (ORVATree* autoRepeat = constFindLocal(autoRepeatTag)) {
        _abstractButton->setAutoRepeat(autoRepeat->boolValue());
    }
    if (ORVATree* accel = constFindLocal(accelTag)) {
        _abstractButton->setShortcut(accel->getKeySequence());
    }
}

QMenu* ORVAFieldButton::createPopupMenu()
{
    static const QString* const popupMenuTag = ORVATree::constString("popupMenu");

    ORVATree* const definition = constFindLocal(popupMenuTag);
    return definition ? ORVAMenuCreator::createMenu(
                            definition, _abstractButton, this, nullptr, nullptr, nullptr, _module, _windowID)
                      : nullptr;
}

void ORVAFieldButton::setupCommandTags()
{
    static const QString* const globalStopTag = ORVATree::constString("globalStop");
    static const QMap<QString, QString> commands = {{QStringLiteral("command"), QStringLiteral("clicked()")}};

    if (ORVATree* stop = constFindLocal(globalStopTag); stop && stop->boolValue()) {
        // By this name the event filter lets clicks through while the kernel computes.
        _abstractButton->setObjectName(QStringLiteral("ORVANE_BREAK"));
    }
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, _abstractButton, _module, _windowID, commands);
}

void ORVAFieldButton::showBoolField()
{
    if (auto* field = qobject_cast<ORVABoolField*>(_field)) {
        _abstractButton->setChecked(field->value());
    }
}

void ORVAFieldButton::writeBoolField()
{
    if (auto* field = qobject_cast<ORVABoolField*>(_field)) {
        asUser(field)->setValue(_abstractButton->isChecked());
    }
}

void ORVAFieldButton::touchField()
{
    if (_field) {
        asUser(_field)->touch();
    }
}
