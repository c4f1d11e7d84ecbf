#include "ORVAFieldControl.h"

#include "ORVABoolField.h"
#include "ORVAComboBox.h"
#include "ORVAEnumField.h"
#include "ORVAEnumItem.h"
#include "ORVAEnumResolve.h"
#include "ORVAFlagGuard.h"
#include "ORVALabel.h"
#include "ORVALabelWidget.h"
#include "ORVALineEditWidget.h"
#include "ORVAMessage.h"
#include "ORVANumberField.h"
#include "ORVANumberText.h"
#include "ORVANumberWidget.h"
#include "ORVAUtils.h"
#include "ORVAVectorWidget.h"

#include <QCheckBox>
#include <QDir>
#include <QFileDialog>
#include <QHBoxLayout>

ORVAFieldControl::ORVAFieldControl()
{
    _alignsWith = AlignsWith::Fields;
    _isContainer = true;
}

// --- set-up ----------------------------------------------------------------------------------------------------------

void ORVAFieldControl::setup(QWidget* parent)
{
    if (_tree->getValue().isEmpty()) {
        orvaSemanticError(_tree) << "No Field given in Field Control";
    } else {
        _field = lookupField(_tree);
    }
    if (_field) {
        _observer.observe(_field, [this] { fieldChanged(); });
        decideKind();
    }
    _widget = new QWidget(parent);
    _layout = new QHBoxLayout(_widget);
    _layout->setSpacing(0);
    setMargin(_margin);
}

void ORVAFieldControl::decideKind()
{
    // A colour field is a vector field too.
    static const struct
    {
        const char* className;
        Kind kind;
    } kinds[] = {{"ORVAStringField", Kind::String},   {"ORVABoolField", Kind::Bool},
                 {"ORVANumberField", Kind::Number},   {"ORVAEnumField", Kind::Enum},
                 {"ORVATriggerField", Kind::Trigger}, {"ORVAColorField", Kind::Color},
                 {"ORVAVectorField", Kind::Vector}};

    _kind = _field->isInOut() ? Kind::String : Kind::Other;
    for (const auto& entry : kinds) {
        if (_field->inherits(entry.className)) {
            _kind = entry.kind;
            break;
        }
    }
    _expandX = _kind == Kind::String;
    if (_kind == Kind::Vector) {
        _alignsWith = AlignsWith::VectorFields;
    }
}

bool ORVAFieldControl::flag(const QString* tag, bool otherwise) const
{
    ORVATree* const found = constFindLocal(tag);
    return found ? found->boolValue() : otherwise;
}

ORVANumberField* ORVAFieldControl::numberField() const
{
    return static_cast<ORVANumberField*>(_field.data());
}

void ORVAFieldControl::setupTypicalTags()
{
    static const QString* const trimTag = ORVATree::constString("trim");
    static const QString* const spacingTag = ORVATree::constString("spacing");
    static const QString* const editTag = ORVATree::constString("edit");
    static const QString* const formatTag = ORVATree::constString("format");
    static const QString* const enumAutoFormatTag = ORVATree::constString("enumAutoFormat");
    static const QString* const comboFieldTag = ORVATree::constString("comboField");
    static const QString* const comboSeparatorTag = ORVATree::constString("comboSeparator");
    static const QString* const browseModeTag = ORVATree::constString("browseMode");
    static const QString* const expandXTag = ORVATree::constString("expandX");

    _trimMode = ORVAEnumResolve::trimFlags(constFindLocal(trimTag), TrimNone);
    setupTitle();
    if (ORVATree* spacing = constFindLocal(spacingTag)) {
        setSpacing(spacing->scaledIntValue(_scaleFactor));
    }
    _edit = flag(editTag, true);
    if (_kind == Kind::Number || _kind == Kind::Vector) {
        const bool isIntegral = _kind == Kind::Number && numberField()->isIntegral();
        _format = orvaNumberFormat(constFindLocal(formatTag), isIntegral);
    }
    _enumAutoFormat = flag(enumAutoFormatTag, true);
    if (ORVATree* comboField = constFindLocal(comboFieldTag)) {
        _comboField = lookupField(comboField);
        if (_comboField) {
            _observer.observe(_comboField, [this] { comboFieldChanged(); });
        }
    }
    if (ORVATree* separator = constFindLocal(comboSeparatorTag)) {
        _comboSeparator = separator->getValue();
    }
    if (ORVATree* mode = constFindLocal(browseModeTag)) {
        const QString name = mode->getValue().toLower();
        _browseMode = name == QLatin1String("save")        ? BrowseMode::Save
                      : name == QLatin1String("directory") ? BrowseMode::Directory
                                                           : BrowseMode::Open;
    }
    if (ORVATree* expand = constFindLocal(expandXTag)) {
        _expandX = shouldExpandCheck(expand);
    }
    setupFieldGUI(readOptions());
    fieldChanged();
}

void ORVAFieldControl::setupTitle()
{
    static const QString* const titleTag = ORVATree::constString("title");
    static const QString* const titleFieldTag = ORVATree::constString("titleField");

    if (ORVATree* title = constFindLocal(titleTag)) {
        _title = _module->translate(title);
        _explicitTitle = true;
    } else if (_field) {
        _title = _module->translate(ORVAUtils::getAutomaticFieldTitle(_field->objectName(), true));
    } else {
        _title = _tree->getValue();
    }
    if (ORVATree* titleField = constFindLocal(titleFieldTag)) {
        _titleField = lookupField(titleField);
        if (_titleField) {
            _observer.observe(_titleField, [this] { titleFieldChanged(); });
            titleFieldChanged();
        }
    }
}

ORVAFieldControl::Options ORVAFieldControl::readOptions()
{
    static const QString* const stepTag = ORVATree::constString("step");
    static const QString* const bigStepTag = ORVATree::constString("stepstep");
    static const QString* const sliderSnapTag = ORVATree::constString("sliderSnap");
    static const QString* const plainLabelTag = ORVATree::constString("crashAt5OClock");
    static const QString* const sunkenTag = ORVATree::constString("sunkenVectorLabels");
    static const QString* const wrapTag = ORVATree::constString("wrap");
    static const QString* const sliderTag = ORVATree::constString("slider");
    static const QString* const editFieldTag = ORVATree::constString("editField");
    static const QString* const minLengthTag = ORVATree::constString("minLength");
    static const QString* const editAlignTag = ORVATree::constString("editAlign");
    static const QString* const textAlignTag = ORVATree::constString("textAlign");
    static const QString* const comboBoxTag = ORVATree::constString("comboBox");
    static const QString* const comboCompletesTag = ORVATree::constString("comboCompletes");
    static const QString* const applyButtonTag = ORVATree::constString("applyButton");
    static const QString* const browseButtonTag = ORVATree::constString("browseButton");

    const auto number = [this](const QString* tag) {
        ORVATree* found = constFindLocal(tag);
        return found ? found->doubleValue() : 0.0;
    };
    const Qt::Alignment defaultAlign = _kind == Kind::Number ? Qt::AlignRight : Qt::Alignment();
    // Only a line edit hides what it holds.
    const bool isSecret = _field && _field->isSecret();
    Options options;
    options.step = number(stepTag);
    options.bigStep = number(bigStepTag);
    options.sliderSnap = number(sliderSnapTag);
    options.plainLabel = !isSecret && flag(plainLabelTag, false);
    options.sunkenVectorLabels = flag(sunkenTag, true);
    options.wrap = flag(wrapTag, false);
    options.slider = flag(sliderTag, false);
    options.editField = flag(editFieldTag, true);
    if (ORVATree* minLength = constFindLocal(minLengthTag)) {
        options.minLength = minLength->intValue();
    }
    options.editAlign = ORVAEnumResolve::alignmentFlags(constFindLocal(editAlignTag), true, defaultAlign);
    options.textAlign = ORVAEnumResolve::alignmentFlags(constFindLocal(textAlignTag), true, {});
    options.comboBox = _edit && !isSecret && flag(comboBoxTag, false);
    options.comboCompletes = flag(comboCompletesTag, true);
    options.applyButton = flag(applyButtonTag, _field && _field->inherits("ORVARotationField"));
    options.browseButton = flag(browseButtonTag, false);
    return options;
}

// --- the field's value -----------------------------------------------------------------------------------------------

void ORVAFieldControl::fieldChanged()
{
    if (!_field) {
        return;
    }
    if (_checkBox) {
        _checkBox->setChecked(static_cast<ORVABoolField*>(_field.data())->value());
    } else if (_kind == Kind::Enum && _comboBox) {
        const ORVAEnumItem* const current = static_cast<ORVAEnumField*>(_field.data())->currentEnum();
        _comboBox->setCurrentIndex(current ? _comboBox->findData(current->name()) : -1);
    } else if (_kind == Kind::Enum) {
        showText(textOf(static_cast<ORVAEnumField*>(_field.data())->currentEnum()));
    } else if (_kind == Kind::Number && !_edit) {
        showText(orvaNumberText(*numberField(), _format));
    } else if (_kind == Kind::String && (_comboBox || _valueLabel)) {
        showText(_field->stringValue());
    }
}

void ORVAFieldControl::showText(const QString& text)
{
    if (_comboBox) {
        _comboBox->showText(text);
    } else if (_valueLabel) {
        _valueLabel->setFullText(text);
    } else if (_lineEdit && _kind == Kind::Number) {
        _lineEdit->showNumber(text);
    } else if (_lineEdit) {
        _lineEdit->setText(text);
    }
}

QString ORVAFieldControl::textOf(const ORVAEnumItem* item) const
{
    if (!item) {
        return tr("Invalid");
    }
    return !_enumAutoFormat && item->hasAutomaticTitle() ? item->name() : item->title();
}

void ORVAFieldControl::updateField()
{
    if (!_field || _updating) {
        return;
    }
    const ORVAFlagGuard updating(this, _updating);
    if (_checkBox) {
        _field->setChangedFromGUI(true);
        static_cast<ORVABoolField*>(_field.data())->setValue(_checkBox->isChecked());
    } else if (_kind == Kind::Enum && _comboBox && _comboBox->currentIndex() >= 0) {
        asUser(_field)->setStringValue(_comboBox->currentData().toString());
    } else if (_kind == Kind::String && _comboBox) {
        asUser(_field)->setStringValue(_comboBox->currentText());
    } else if (_kind == Kind::String && _lineEdit) {
        _lineEdit->updateFieldOnReturn();
    }
}

void ORVAFieldControl::touchField()
{
    if (_field) {
        asUser(_field)->touch();
    }
}

// --- companion fields ------------------------------------------------------------------------------------------------

void ORVAFieldControl::titleFieldChanged()
{
    if (_field && _titleField) {
        _title = _titleField->stringValue();
        _explicitTitle = true;
        setTitle(_title);
    }
}

void ORVAFieldControl::comboFieldChanged()
{
    if (_field && _comboField && _comboBox) {
        _comboBox->clear();
        _comboBox->addTexts(_comboField->stringValue(), _comboSeparator);
        fieldChanged();
    }
}

void ORVAFieldControl::showBrowseDialog()
{
    if (!_field) {
        return;
    }
    ORVATree* const filterTree = findLocalNoCase(QStringLiteral("browseFilter"));
    const QString filter = filterTree ? filterTree->getValue() : QString();
    QString start = _field->stringValue();
    start = start.isEmpty() ? QDir::currentPath() : start.replace(QLatin1Char('<'), QLatin1Char('_'));

    const QPointer<ORVAFieldControl> alive(this);
    QWidget* const window = _widget->window();
    QString chosen;
    if (_browseMode == BrowseMode::Directory) {
        chosen = QFileDialog::getExistingDirectory(window, QString(), start);
    } else if (_browseMode == BrowseMode::Save) {
        chosen = QFileDialog::getSaveFileName(window, QString(), start, filter);
    } else {
        chosen = QFileDialog::getOpenFileName(window, QString(), start, filter);
    }
    if (!chosen.isEmpty() && alive) {
        QDir::setCurrent(_browseMode == BrowseMode::Directory ? chosen : QFileInfo(chosen).absolutePath());
        takeFile(chosen);
    }
}

void ORVAFieldControl::takeFile(const QString& file)
{
    if (!_field) {
        return;
    }
    const QPointer<ORVAFieldControl> alive(this);
    asUser(_field)->setStringValue(file);
    if (alive) {
        emit fileSelected(file);
    }
}

// --- columns and looks -----------------------------------------------------------------------------------------------

int ORVAFieldControl::countWidgets() const
{
    return _vectorWidget ? _widgets.size() - 1 + _vectorWidget->countWidgets() : _widgets.size();
}

QWidget* ORVAFieldControl::getWidget(int index) const
{
    return _vectorWidget && index > 0 ? _vectorWidget->getWidget(index - 1) : _widgets.value(index);
}

int ORVAFieldControl::colSizeHint(int column)
{
    const QWidget* const widget = getWidget(column);
    return widget ? qMax(widget->sizeHint().width(), widget->minimumWidth()) : 0;
}

bool ORVAFieldControl::setColSize(int column, int size)
{
    QWidget* const widget = getWidget(column);
    if (!widget || qMax(1, size) <= widget->minimumWidth()) {
        return false;
    }
    widget->setMinimumWidth(qMax(1, size));
    return true;
}

void ORVAFieldControl::setSpacing(int spacing)
{
    _spacing = spacing;
    if (_layout) {
        _layout->setSpacing(spacing);
    }
}

void ORVAFieldControl::setMargin(int margin)
{
    _margin = margin;
    if (_layout) {
        _layout->setContentsMargins(margin, margin, margin, margin);
    }
}

QLabel* ORVAFieldControl::label() const
{
    return _label ? _label->label() : nullptr;
}

int ORVAFieldControl::labelIndent()
{
    return _label ? _label->label()->indent() : 0;
}

void ORVAFieldControl::setLabelIndent(int indent)
{
    if (_label) {
        _label->label()->setIndent(indent);
    }
}

void ORVAFieldControl::setTitle(const QString& title)
{
    if (_label) {
        _label->setText(title);
    }
}

void ORVAFieldControl::applyStyle()
{
    if (!_widget) {
        return;
    }
    applyPalette(_widget, _style->defaultPalette());
    // The label, buttons and boxes take it from here.
    _widget->setFont(_style->titleFont(_scaleFactor));
    const QFont editFont = _style->editFont(_scaleFactor);
    if (_numberWidget) {
        _numberWidget->setFont(editFont);
    }
    if (_lineEdit && _edit) {
        _lineEdit->setFont(editFont);
    }
    if (_vectorWidget && _edit) {
        _vectorWidget->setWidgetFonts(editFont);
    }
}

#include "moc_ORVAFieldControl.cpp"
