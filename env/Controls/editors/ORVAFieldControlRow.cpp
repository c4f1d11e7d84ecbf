// Builds the label and the editors of a field control.

#include "ORVAColorWidget.h"
#include "ORVAComboBox.h"
#include "ORVAEnumField.h"
#include "ORVAEnumItem.h"
#include "ORVAFieldControl.h"
#include "ORVALabel.h"
#include "ORVALabelWidget.h"
#include "ORVALineEditWidget.h"
#include "ORVANumberField.h"
#include "ORVANumberWidget.h"
#include "ORVAPushButton.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVASliderWidget.h"
#include "ORVAVectorField.h"
#include "ORVAVectorWidget.h"
#include "ORVAWidgetControlContextInfo.h"

#include <QCheckBox>
#include <QHBoxLayout>

namespace {

constexpr int pagesPerRange = 10;

void setPolicy(QWidget* widget, QSizePolicy::Policy horizontal, QSizePolicy::Policy vertical, int stretch)
{
    QSizePolicy policy(horizontal, vertical);
    policy.setHorizontalStretch(uchar(stretch));
    widget->setSizePolicy(policy);
}

} // namespace

void ORVAFieldControl::setupFieldGUI(const Options& options)
{
    _widget->setSizePolicy(_expandX ? QSizePolicy::Expanding : QSizePolicy::Maximum, QSizePolicy::Fixed);
    addLabel(options);
    if (options.editField || _kind == Kind::Other) {
        addEditor(options);
    }
    if (_kind == Kind::String && options.browseButton) {
        addBrowseButton();
    } else if (_kind == Kind::Number && options.slider) {
        addSlider(options);
    }
    _label->setBuddy(getWidget(1));
    _maxRowIndex = 0;
    _maxColIndex = countWidgets() - 1;
}

void ORVAFieldControl::addEditor(const Options& options)
{
    switch (_kind) {
    case Kind::String:
        addStringEditor(options);
        break;
    case Kind::Bool:
        _checkBox = new QCheckBox(_widget);
        _checkBox->setFocusPolicy(Qt::StrongFocus);
        _checkBox->setEnabled(_edit);
        connect(_checkBox, &QCheckBox::clicked, this, &ORVAFieldControl::updateField);
        addToRow(_checkBox);
        break;
    case Kind::Number:
        addNumberEditor(options);
        break;
    case Kind::Enum:
        addEnumEditor(options);
        break;
    case Kind::Trigger:
        _button = new ORVAPushButton(_scaleFactor, _title, _widget);
        connect(_button, &QPushButton::clicked, this, &ORVAFieldControl::touchField);
        addToRow(_button);
        break;
    case Kind::Color:
        addToRow(new ORVAColorWidget(_field, QString(), _widget));
        _widgets.last()->setEnabled(_edit);
        break;
    case Kind::Vector:
        addVectorEditor(options);
        break;
    case Kind::Other:
        if (_field) {
            _valueLabel = new ORVALabel(_field->shortClassName(), _widget);
            _valueLabel->setAlignment(options.editAlign | Qt::AlignVCenter);
            setPolicy(_valueLabel, QSizePolicy::Preferred, QSizePolicy::Fixed, 1);
            addToRow(_valueLabel);
        }
        break;
    }
}

void ORVAFieldControl::addLabel(const Options& options)
{
    QString text = _title;
    const QString stripped = _title.trimmed();
    if (!_explicitTitle && !stripped.isEmpty() && !stripped.endsWith(QLatin1Char(':'))) {
        text += QLatin1Char(':');
    }
    const bool showsConnections = _contextInfo->windowFlags() & ORVAModule::WindowShowsConnections;
    _label = new ORVALabelWidget(text, _widget, showsConnections ? _field.data() : nullptr);
    if (_titleField) {
        // A value has no markup.
        _label->label()->setTextFormat(Qt::PlainText);
    }
    _label->setAlignment(int(options.textAlign | Qt::AlignVCenter));
    _label->label()->setMargin(2);
    _label->setEditable(_edit);
    _label->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    _label->connectionChanged();
    _widgets.append(_label);
    _layout->addWidget(_label, 0, Qt::AlignLeft);
}

void ORVAFieldControl::addToRow(QWidget* widget)
{
    _widgets.append(widget);
    _layout->addWidget(widget, 0, _expandX ? Qt::Alignment() : Qt::AlignLeft);
}

QSizePolicy::Policy ORVAFieldControl::editorPolicy() const
{
    return _expandX ? QSizePolicy::Expanding : QSizePolicy::Preferred;
}

void ORVAFieldControl::addStringEditor(const Options& options)
{
    if (options.comboBox) {
        addTextComboBox(options);
    } else if (_edit) {
        _lineEdit = new ORVALineEditWidget(_field, QString(), options.minLength, _widget);
        if (options.editAlign) {
            _lineEdit->setAlignment(options.editAlign);
        }
        _lineEdit->setTrimMode(_trimMode);
        if (options.browseButton) {
            _lineEdit->showEnd();
            // A file that exists is no place to save to, unless its owner is asked.
            _lineEdit->setTakesFiles(_browseMode != BrowseMode::Save);
            connect(_lineEdit, &ORVALineEditWidget::fileGiven, this, &ORVAFieldControl::takeFile);
        }
        setPolicy(_lineEdit, editorPolicy(), QSizePolicy::Fixed, _expandX);
        addToRow(_lineEdit);
    } else {
        addReadOnlyText(_field, options);
    }
}

void ORVAFieldControl::addTextComboBox(const Options& options)
{
    static const QString* const itemsTag = ORVATree::constString("items");

    _comboBox = new ORVAComboBox(_widget);
    _comboBox->setTextEditable(true, true);
    if (!options.comboCompletes) {
        _comboBox->setCompleter(nullptr);
    }
    if (_comboField) {
        _comboBox->addTexts(_comboField->stringValue(), _comboSeparator);
    } else if (ORVATree* items = constFindLocal(itemsTag)) {
        _comboBox->addItems(items, _module, [this](ORVATree* image) { return readPixmap(image); });
    }
    connect(_comboBox, &ORVAComboBox::textChosen, this, &ORVAFieldControl::updateField);
    setPolicy(_comboBox, editorPolicy(), QSizePolicy::Preferred, _expandX);
    addToRow(_comboBox);
}

void ORVAFieldControl::addBrowseButton()
{
    static const QString* const browseTitleTag = ORVATree::constString("browseTitle");
    static const QMap<QString, QString> commands = {
        {QStringLiteral("browseSelectedCommand"), QStringLiteral("fileSelected ( const QString & )")}};

    ORVATree* const title = constFindLocal(browseTitleTag);
    _button = new ORVAPushButton(_scaleFactor, title ? _module->translate(title) : tr("Browse..."), _widget);
    _button->setSizePolicy(QSizePolicy::Fixed, _button->sizePolicy().verticalPolicy());
    connect(_button, &QPushButton::clicked, this, &ORVAFieldControl::showBrowseDialog);
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, commands);
    addToRow(_button);
}

/// Text without a frame on the panel's own background. A line edit lets users copy it.
void ORVAFieldControl::addReadOnlyText(ORVAField* shownField, const Options& options)
{
    const Qt::Alignment alignment = options.editAlign | Qt::AlignVCenter;
    if (options.plainLabel) {
        _valueLabel = new ORVALabel(QString(), _widget);
        _valueLabel->setTextFormat(Qt::PlainText);
        _valueLabel->setTrimMode(_trimMode);
        _valueLabel->setAlignment(alignment);
        _valueLabel->setMinimumWidth(
            _valueLabel->fontMetrics().horizontalAdvance(QLatin1Char('X')) * options.minLength + 8);
        setPolicy(_valueLabel, QSizePolicy::Preferred, QSizePolicy::Preferred, 1);
        addToRow(_valueLabel);
        return;
    }
    _lineEdit = new ORVALineEditWidget(shownField, QString(), options.minLength, _widget);
    _lineEdit->setReadOnly(true);
    _lineEdit->setAlignment(alignment);
    _lineEdit->setTrimMode(_trimMode);
    _lineEdit->setFrame(false);
    _lineEdit->setFocusPolicy(_label->focusPolicy());
    QPalette palette = _lineEdit->palette();
    palette.setBrush(QPalette::Base, Qt::NoBrush);
    _lineEdit->setPalette(palette);
    setPolicy(_lineEdit, editorPolicy(), QSizePolicy::Preferred, _expandX);
    addToRow(_lineEdit);
}

void ORVAFieldControl::addNumberEditor(const Options& options)
{
    if (!_edit) {
        addReadOnlyText(nullptr, options);
        return;
    }
    _numberWidget = new ORVANumberWidget(
        numberField(), options.step, options.bigStep, options.wrap, options.editAlign, _format, options.minLength,
        _widget);
    setPolicy(_numberWidget, QSizePolicy::Preferred, QSizePolicy::Fixed, _expandX);
    addToRow(_numberWidget);
}

void ORVAFieldControl::addSlider(const Options& options)
{
    _slider = new ORVASliderWidget(numberField(), Qt::Horizontal, _format, _widget);
    if (options.sliderSnap == 0) {
        _slider->setAutomaticSnapValue(true);
    } else {
        _slider->setSnapValue(options.sliderSnap);
    }
    if (options.bigStep == 0) {
        _slider->dsetAutoPageStep(pagesPerRange);
    } else {
        _slider->dsetPageStep(options.bigStep);
    }
    if (_expandX && _numberWidget) {
        setPolicy(_numberWidget, QSizePolicy::Preferred, QSizePolicy::Fixed, 0);
        setPolicy(_slider, QSizePolicy::MinimumExpanding, _slider->sizePolicy().verticalPolicy(), 1);
    }
    if (readIndicatorField()) {
        connect(_slider, &QSlider::sliderPressed, this, &ORVAFieldControl::setIndicatorField);
        connect(_slider, &QSlider::sliderReleased, this, &ORVAFieldControl::unsetIndicatorField);
    }
    if (_numberWidget) {
        _slider->setFocusPolicy(Qt::ClickFocus); // Tab leads to the next value
    }
    addToRow(_slider);
}

void ORVAFieldControl::addEnumEditor(const Options& options)
{
    if (!_edit) {
        addReadOnlyText(nullptr, options);
        return;
    }
    _comboBox = new ORVAComboBox(_widget);
    _comboBox->setPlaceholderText(tr("Invalid"));
    const QList<ORVAEnumItem*> items = static_cast<ORVAEnumField*>(_field.data())->enums();
    for (const ORVAEnumItem* item : items) {
        _comboBox->addItem(textOf(item), item->name());
    }
    connect(_comboBox, &ORVAComboBox::textChosen, this, &ORVAFieldControl::updateField);
    addToRow(_comboBox);
}

void ORVAFieldControl::addVectorEditor(const Options& options)
{
    _vectorWidget = new ORVAVectorWidget(
        _scaleFactor, static_cast<ORVAVectorField*>(_field.data()), options.applyButton, _edit, options.editAlign,
        options.minLength, _format, options.sunkenVectorLabels, _widget);
    _vectorWidget->layout()->setSpacing(_spacing);
    addToRow(_vectorWidget);
}
