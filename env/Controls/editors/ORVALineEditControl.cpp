#include "ORVALineEditControl.h"

#include "ORVAEnumResolve.h"
#include "ORVALineEditWidget.h"
#include "ORVAMessage.h"
#include "ORVAScriptSignalHandler.h"

#include <QRegularExpression>

ORVALineEditControl::ORVALineEditControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
}

void ORVALineEditControl::setup(QWidget* parent)
{
    static const QString* const validatorTag = ORVATree::constString("validator");
    static const QString* const minLengthTag = ORVATree::constString("minLength");
    static const QString* const trimTag = ORVATree::constString("trim");
    static const QString* const alignmentTag = ORVATree::constString("textAlignment");

    QString pattern;
    if (ORVATree* validator = constFindLocal(validatorTag)) {
        pattern = validator->getValue();
        if (const QRegularExpression expression(pattern); !expression.isValid()) {
            (orvaSemanticError(validator) << "No regular expression: ").escaped(expression.errorString());
            pattern.clear();
        }
    }
    if (!_tree->getValue().isEmpty()) {
        _field = lookupField(_tree);
    }
    ORVATree* const minLength = constFindLocal(minLengthTag);
    _lineEdit = new ORVALineEditWidget(_field, pattern, minLength ? minLength->intValue() : 10, parent);
    _lineEdit->setAlignment(ORVAEnumResolve::alignmentFlags(constFindLocal(alignmentTag), true, Qt::AlignLeft));
    _trimMode = ORVAEnumResolve::trimFlags(constFindLocal(trimTag), TrimNone);
    _lineEdit->setTrimMode(_trimMode);
    _widget = _lineEdit;
}

void ORVALineEditControl::setupTypicalTags()
{
    static const QString* const maxLengthTag = ORVATree::constString("maxLength");
    static const QString* const valueTag = ORVATree::constString("value");
    static const QString* const editModeTag = ORVATree::constString("editMode");
    static const QMap<QString, QString> commands = {
        {QStringLiteral("returnPressedCommand"), QStringLiteral("returnPressed()")},
        {QStringLiteral("textChangedCommand"), QStringLiteral("textChanged(const QString &)")},
        {QStringLiteral("lostFocusCommand"), QStringLiteral("lostFocus()")}};

    if (ORVATree* maxLength = constFindLocal(maxLengthTag); maxLength && maxLength->intValue() != 0) {
        _lineEdit->setMaxLength(maxLength->intValue());
    }
    if (ORVATree* value = constFindLocal(valueTag); value && !_field) {
        _lineEdit->setText(value->getValue());
    }
    ORVATree* const editMode = constFindLocal(editModeTag);
    if (editMode && editMode->getValue() == QLatin1String("password")) {
        _lineEdit->setEchoMode(QLineEdit::Password);
        if (_field) {
            _field->setSecret(true);
        }
    }
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, _lineEdit, _module, _windowID, commands);
}

void ORVALineEditControl::setText(const QString& text)
{
    if (_lineEdit) {
        _lineEdit->setText(text);
        _lineEdit->updateFieldOnReturn();
    }
}

QString ORVALineEditControl::text() const
{
    return _lineEdit ? _lineEdit->text() : QString();
}

bool ORVALineEditControl::isModified() const
{
    return _lineEdit && _lineEdit->isModified();
}

void ORVALineEditControl::clearModified()
{
    if (_lineEdit) {
        _lineEdit->setModified(false);
    }
}

#include "moc_ORVALineEditControl.cpp"
