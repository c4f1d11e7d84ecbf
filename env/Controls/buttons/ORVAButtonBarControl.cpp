#include "ORVAButtonBarControl.h"

#include "ORVAAccessibleSizeHint.h"
#include "ORVAEnumField.h"
#include "ORVAEnumResolve.h"
#include "ORVAFlagGuard.h"
#include "ORVAIntegerField.h"
#include "ORVAMessage.h"
#include "ORVAPushButton.h"
#include "ORVAToolButton.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QRadioButton>

namespace {
const QSize firstToolIconSize(32, 32);
}

ORVAButtonBarControl::ORVAButtonBarControl()
{
    _alignsWith = AlignsWith::OwnClass;
    _isContainer = true;
    _expandX = true;
    _expandY = true;
}

void ORVAButtonBarControl::setup(QWidget* parent)
{
    static const QString* const itemsTag = ORVATree::constString("items");

    if (_tree->getValue().isEmpty()) {
        return;
    }
    ORVAField* const field = lookupField(_tree);
    if (auto* enumField = qobject_cast<ORVAEnumField*>(field)) {
        _isEnum = true;
        _strips = enumField->enums().size();
    } else if (qobject_cast<ORVAIntegerField*>(field)) {
        const ORVATree* const items = constFindLocal(itemsTag);
        _strips = items ? items->count() : 1;
    } else {
        if (field) {
            orvaSemanticError(_tree) << "field must be Int or Enum field";
        }
        return;
    }
    _field = field;
    _observer.observe(_field, [this] { fieldChanged(); });
    readTags();
    if (_show == Show::ComboBox) {
        _comboBox = new ORVAAccessibleSizeHintComboBox(parent);
        _comboBox->setFocusPolicy(Qt::StrongFocus); // not by the wheel, which may scroll the panel
        // Where nothing scrolls, the wheel chooses. Commands then need what was typed elsewhere.
        connect(_comboBox, QOverload<int>::of(&QComboBox::activated), _comboBox, qOverload<>(&QWidget::setFocus));
        connect(_comboBox, QOverload<int>::of(&QComboBox::activated), this, &ORVAButtonBarControl::updateField);
        _widget = _comboBox;
    } else {
        createGrid(parent);
    }
}

void ORVAButtonBarControl::readTags()
{
    static const QString* const borderTag = ORVATree::constString("border");
    static const QString* const spacingTag = ORVATree::constString("spacing");
    static const QString* const titleTag = ORVATree::constString("title");
    static const QString* const enumAutoFormatTag = ORVATree::constString("enumAutoFormat");
    static const QString* const directionTag = ORVATree::constString("direction");
    static const QString* const stripsTag = ORVATree::constString("strips");
    static const QString* const showItemInternalsTag = ORVATree::constString("showItemInternals");
    static const QString* const showTag = ORVATree::constString("show");
    static const QHash<QString, Show> shows = {
        {QStringLiteral("one"), Show::ComboBox},
        {QStringLiteral("radio"), Show::RadioButtons},
        {QStringLiteral("toolbuttons"), Show::ToolButtons},
    };
    const auto readFlag = [this](const QString* tag, bool& flag) {
        if (const ORVATree* node = constFindLocal(tag)) {
            flag = node->boolValue();
        }
    };

    readFlag(borderTag, _border);
    readFlag(enumAutoFormatTag, _enumAutoFormat);
    readFlag(showItemInternalsTag, _showItemInternals);
    if (ORVATree* spacing = constFindLocal(spacingTag)) {
        _spacing = spacing->scaledIntValue(_scaleFactor);
    }
    if (const ORVATree* title = constFindLocal(titleTag)) {
        _title = title->getValue();
    }
    _direction = ORVAEnumResolve::orientation(constFindLocal(directionTag), Qt::Horizontal);
    if (const ORVATree* strips = constFindLocal(stripsTag)) {
        _strips = strips->intValue();
    }
    if (const ORVATree* show = constFindLocal(showTag)) {
        _show = shows.value(show->getValue().toLower(), Show::PushButtons);
    }
}

void ORVAButtonBarControl::createGrid(QWidget* parent)
{
    if (_title.isEmpty()) {
        _widget = new ORVAAccessibleSizeHintWidget(parent);
    } else {
        auto* const box = new ORVAAccessibleSizeHintGroupBox(parent);
        box->setTitle(_title);
        _widget = box;
    }
    auto* const grid = new QGridLayout(_widget);
    grid->setContentsMargins(_margin, _margin, _margin, _margin);
    grid->setSpacing(_spacing);
    _group = new QButtonGroup(_widget);
    _group->setExclusive(false);
    // A press that ends outside of the button is taken back.
    connect(_group, &QButtonGroup::idClicked, this, &ORVAButtonBarControl::updateField);
}

// --- items -----------------------------------------------------------------------------------------------------------

void ORVAButtonBarControl::setupTypicalTags()
{
    static const QString* const autoScaleTag = ORVATree::constString("autoScale");
    static const QString* const itemsTag = ORVATree::constString("items");

    if (!_field) {
        return;
    }
    const ORVATree* const autoScale = constFindLocal(autoScaleTag);
    _autoScale = autoScale && autoScale->boolValue();
    if (const ORVATree* items = constFindLocal(itemsTag)) {
        for (ORVATree* item : items->children()) {
            if (item->getName() == QLatin1String("item")) {
                addItem(item);
            }
        }
    } else if (_isEnum) {
        const auto entries = static_cast<ORVAEnumField*>(_field.data())->enums();
        for (const ORVAEnumItem* entry : entries) {
            addItem(entry);
        }
    }
    fieldChanged();
}

void ORVAButtonBarControl::addItem(ORVATree* definition)
{
    Item item;
    item.name = definition->getValue();
    QString text = item.name;
    const ORVAEnumItem* entry = nullptr;
    if (_isEnum) {
        const auto entries = static_cast<ORVAEnumField*>(_field.data())->enums();
        const auto found = std::find_if(
            entries.begin(), entries.end(), [&item](const ORVAEnumItem* e) { return e->name() == item.name; });
        if (found == entries.end()) {
            return;
        }
        entry = *found;
        item.value = entry->value();
        text = entry->title();
    } else {
        bool isNumber = false;
        item.value = item.name.trimmed().toInt(&isNumber);
        if (!isNumber) {
            return;
        }
    }
    if (ORVATree* title = definition->findLocal(QStringLiteral("title"))) {
        text = _module->translate(title);
    }
    item.title = titleOf(entry, text, item.name);
    createButton(item, definition);
}

void ORVAButtonBarControl::addItem(const ORVAEnumItem* entry)
{
    Item item;
    item.name = entry->name();
    item.value = entry->value();
    item.title = titleOf(entry, entry->title(), item.name);
    createButton(item, nullptr);
}

QString ORVAButtonBarControl::titleOf(const ORVAEnumItem* entry, const QString& text, const QString& name) const
{
    const bool hasTitle = _enumAutoFormat || (entry && !entry->hasAutomaticTitle());
    const QString title = hasTitle ? text : name;
    return _showItemInternals ? title + QLatin1Char(':') + name : title;
}

void ORVAButtonBarControl::createButton(Item& item, ORVATree* definition)
{
    const auto tag = [definition](const char* name) {
        return definition ? definition->findLocal(QString::fromLatin1(name)) : nullptr;
    };
    const auto translated = [this](ORVATree* text) { return text ? _module->translate(text) : QString(); };
    ORVATree* const image = tag("image");
    const QPixmap pixmap = image ? readPixmap(image) : QPixmap();

    if (_comboBox) {
        _comboBox->addItem(pixmap, item.title);
        _items.push_back(item);
        return;
    }
    if (_show == Show::RadioButtons) {
        item.button = new QRadioButton(item.title, _widget);
        item.button->setIcon(pixmap);
        if (!pixmap.isNull()) {
            item.button->setIconSize(pixmap.size());
        }
    } else if (_show == Show::ToolButtons) {
        auto* const button = new ORVAToolButton(_widget);
        button->setIconSize(firstToolIconSize);
        if (!pixmap.isNull()) {
            const QSize size = _autoScale ? defaultIconSize() : pixmap.size();
            button->setIcon(pixmap);
            button->setIconSize(size);
            button->setMinimumSize(size);
        }
        if (!item.title.isEmpty()) {
            button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
            button->setText(item.title);
        }
        button->setAutoRaise(!_border);
        item.button = button;
    } else {
        auto* const button = new ORVAPushButton(_scaleFactor, pixmap, item.title, _widget);
        if (!pixmap.isNull()) {
            button->setIconSize(pixmap.size());
        }
        button->setFlat(!_border);
        item.button = button;
    }

    if (definition && _show != Show::RadioButtons) {
        // The icon set's images are those of the item.
        const ORVATreePtr own = _tree;
        _tree = definition;
        QIcon icon;
        if (createIconSet(icon, item.button, _autoScale)) {
            item.button->setIcon(icon);
        }
        _tree = own;
        item.button->setToolTip(translated(tag("tooltip")));
        item.button->setWhatsThis(translated(tag("whatsThis")));
    }
    if (ORVATree* accel = tag("accel")) {
        item.button->setShortcut(accel->getKeySequence());
    }
    place(item.button, int(_items.size()));
    _items.push_back(item);
}

void ORVAButtonBarControl::place(QAbstractButton* button, int id)
{
    button->setCheckable(true);
    static_cast<QGridLayout*>(_widget->layout())->addWidget(button, _nextRow, _nextColumn);
    _group->addButton(button, id);

    int& along = _direction == Qt::Horizontal ? _nextColumn : _nextRow;
    int& across = _direction == Qt::Horizontal ? _nextRow : _nextColumn;
    if (along < _strips) {
        ++along;
    } else {
        along = 0;
        ++across;
    }
}

// --- the field -------------------------------------------------------------------------------------------------------

int ORVAButtonBarControl::value() const
{
    return _isEnum ? static_cast<ORVAEnumField*>(_field.data())->intValue(false)
                   : static_cast<ORVAIntegerField*>(_field.data())->value();
}

void ORVAButtonBarControl::fieldChanged()
{
    if (!_field) {
        return;
    }
    const int current = value();
    for (size_t i = 0; i < _items.size(); ++i) {
        if (_items[i].button) {
            _items[i].button->setChecked(_items[i].value == current);
        } else if (_items[i].value == current) {
            _comboBox->setCurrentIndex(int(i));
        }
    }
}

void ORVAButtonBarControl::updateField(int id)
{
    if (_updating || !_field || id < 0 || size_t(id) >= _items.size()) {
        return;
    }
    const ORVAFlagGuard updating(this, _updating);
    const Item& item = _items[size_t(id)];
    _field->setChangedFromGUI(true);
    if (_isEnum) {
        _field->setStringValue(item.name);
    } else {
        static_cast<ORVAIntegerField*>(_field.data())->setIntValue(item.value);
    }
    if (updating.ownerLives()) {
        fieldChanged();
    }
}

// --- layout ----------------------------------------------------------------------------------------------------------

void ORVAButtonBarControl::postLayoutCall()
{
    ORVAWidgetControl::postLayoutCall();
    if (!_widget) {
        return;
    }
    const auto buttons = _widget->findChildren<QAbstractButton*>(QString(), Qt::FindDirectChildrenOnly);
    for (QAbstractButton* button : buttons) {
        const QSize size = button->minimumSizeHint();
        if (size.isValid()) {
            button->setMinimumSize(size);
            button->resize(size);
        }
    }
    const QSize size = _widget->minimumSizeHint();
    dynamic_cast<ORVAAccessibleSizeHint*>(_widget)->setSizeHint(size);
    _widget->resize(size);
}

void ORVAButtonBarControl::setSpacing(int spacing)
{
    if (_group) {
        _spacing = spacing;
        _widget->layout()->setSpacing(spacing);
    }
}

void ORVAButtonBarControl::setMargin(int margin)
{
    if (_group) {
        _margin = margin;
        _widget->layout()->setContentsMargins(margin, margin, margin, margin);
    }
}

void ORVAButtonBarControl::applyStyle()
{
    if (_comboBox) {
        _comboBox->setPalette(_style->defaultPalette());
        _comboBox->setFont(_style->titleFont(_scaleFactor));
    } else if (_widget) {
        _widget->setPalette(_style->boxPalette());
        _widget->setFont(_style->boxFont(_scaleFactor));
        const auto buttons = _group->buttons();
        for (QAbstractButton* button : buttons) {
            button->setPalette(_style->defaultPalette());
            button->setFont(_style->titleFont(_scaleFactor));
        }
    }
}

#include "moc_ORVAButtonBarControl.cpp"
