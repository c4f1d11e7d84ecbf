#include "ORVAInstanceNameValidator.h"

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAField.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"
#include "ORVAScriptContext.h"

#include <QApplication>
#include <QInputDialog>

namespace {

bool isNameCharacter(QChar character)
{
    return character == QLatin1Char('_') || (character.unicode() < 128 && character.isLetterOrNumber());
}

bool hasValidCharacters(const QString& name)
{
    return !name.isEmpty() && std::all_of(name.begin(), name.end(), isNameCharacter);
}

QString withValidCharacters(QString name)
{
    for (QChar& character : name) {
        if (!isNameCharacter(character)) {
            character = QLatin1Char('_');
        }
    }
    return name;
}

/// A dialog would wait for ever in a batch run, and interrupt a script or a file that is being loaded.
bool canAskUser(const ORVAModule* module)
{
    return orvaCanShowMessageBox() && !module->isInSetup() && ORVANetwork::creationStackDepth() == 0 &&
           !ORVAScriptContext::isAnyRunning();
}

} // namespace

ORVAInstanceNameValidator::ORVAInstanceNameValidator(QObject* parent, ORVAModule* module)
    : ORVAFieldValidator(parent), _module(module)
{
}

QVariant ORVAInstanceNameValidator::validate(const QVariant& value, bool* changed)
{
    // A module that is read anew while the question is open replaces its validator.
    ORVAModule* const module = _module;
    ORVAField* const field = this->field();
    const QString wanted = value.toString();
    QString name = wanted;
    while (!hasValidCharacters(name) || module->isNameAlreadyUsed(name)) {
        if (!canAskUser(module)) {
            const QString stem = withValidCharacters(name.isEmpty() ? module->type() : name);
            name = module->uniqueName(stem, stem);
            orvaWarning("ORVAInstanceNameValidator")
                .escaped(QStringLiteral("The instance name \"%1\" is invalid or taken, it becomes \"%2\"")
                             .arg(wanted, name));
            break;
        }
        const QString question = hasValidCharacters(name)
                                     ? tr("Name %1 is already used, enter a unique name:")
                                     : tr("Name %1 contains invalid characters (only [a-zA-Z0-9_]+ is allowed)");
        bool ok = false;
        // The owner gets the keys back. No window is active just after another question was answered.
        QWidget* const active = QApplication::activeWindow();
        const QString answer = QInputDialog::getText(
            active ? active : ORVACoreServices::IDE()->mainWindow(), QStringLiteral("Orvane"), question.arg(name),
            QLineEdit::Normal, name, &ok);
        name = ok && !answer.isEmpty() ? answer : field->stringValue();
    }
    if (changed) {
        *changed = name != wanted;
    }
    return name;
}

#include "moc_ORVAInstanceNameValidator.cpp"
