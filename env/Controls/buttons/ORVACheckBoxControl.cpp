#include "ORVACheckBoxControl.h"

#include "ORVABoolField.h"
#include "ORVAIntegerField.h"
#include "ORVALabelWidget.h"
#include "ORVAMessage.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControlContextInfo.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>

ORVACheckBoxControl::ORVACheckBoxControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
}

void ORVACheckBoxControl::bindField()
{
    if (_tree->getValue().isEmpty()) {
        return;
    }
    ORVAField* const field = lookupField(_tree);
    if (qobject_cast<ORVABoolField*>(field) || qobject_cast<ORVAIntegerField*>(field)) {
        _field = field;
    } else if (field) {
        orvaSemanticError(_tree) << "Field is not a Bool or Int Field";
    }
}

void ORVACheckBoxControl::setup(QWidget* parent)
{
    static const QString* const titleTag = ORVATree::constString("title");

    ORVATree* const title = constFindLocal(titleTag);
    const QString text =
        title ? _module->translate(title) : _module->translate(ORVAUtils::getAutomaticFieldTitle(_tree->getValue()));
    bindField();
    if (_field && (_contextInfo->windowFlags() & ORVAModule::WindowShowsConnections)) {
        setupWithLabel(text, parent);
    } else {
        _checkBox = new QCheckBox(text, parent);
        _widget = _checkBox;
    }
    _checkBox->setFocusPolicy(Qt::StrongFocus);
    if (_field) {
        _observer.observe(_field, [this] { fieldChanged(); });
        connect(_checkBox, &QCheckBox::clicked, this, &ORVACheckBoxControl::updateField);
        fieldChanged();
    }
}

void ORVACheckBoxControl::setupWithLabel(const QString& text, QWidget* parent)
{
    auto* container = new QWidget(parent);
    container->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto* layout = new QHBoxLayout(container);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->setSpacing(0);
    _checkBox = new QCheckBox(container);
    _label = new ORVALabelWidget(true, _checkBox, text, container, _field);
    _label->setAlignment(int(Qt::AlignLeft | Qt::AlignVCenter));
    _label->label()->setMargin(2);
    _label->label()->setTextFormat(Qt::PlainText);
    _label->connectionChanged();
    _label->setIntegerToggle(true);
    _label->setBuddy(_checkBox);
    layout->addWidget(_checkBox);
    layout->addWidget(_label);
    container->setSizePolicy(_checkBox->sizePolicy());
    _label->setSizePolicy(_checkBox->sizePolicy());
    _checkBox->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    _widget = container;
}

void ORVACheckBoxControl::setupTypicalTags()
{
    static const QString* const imageTag = ORVATree::constString("image");
    static const QString* const editTag = ORVATree::constString("edit");

    if (ORVATree* image = constFindLocal(imageTag)) {
        const QPixmap pixmap = readPixmap(image);
        _checkBox->setIcon(pixmap);
        _checkBox->setIconSize(pixmap.size());
    }
    if (ORVATree* edit = constFindLocal(editTag)) {
        _checkBox->setEnabled(edit->boolValue());
        if (_label) {
            _label->setEditable(edit->boolValue());
        }
    }
}

void ORVACheckBoxControl::fieldChanged()
{
    if (auto* boolean = qobject_cast<ORVABoolField*>(_field)) {
        _checkBox->setChecked(boolean->value());
    } else if (auto* integer = qobject_cast<ORVAIntegerField*>(_field)) {
        _checkBox->setChecked(integer->value() != 0);
    }
}

void ORVACheckBoxControl::updateField()
{
    if (!_field) {
        return;
    }
    const bool checked = _checkBox->isChecked();
    _field->setChangedFromGUI(true);
    if (auto* boolean = qobject_cast<ORVABoolField*>(_field)) {
        boolean->setValue(checked);
    } else {
        static_cast<ORVAIntegerField*>(_field.data())->setValue(checked ? 1 : 0);
    }
}

void ORVACheckBoxControl::setTitle(const QString& title)
{
    _checkBox->setText(title);
}

#include "moc_ORVACheckBoxControl.cpp"
