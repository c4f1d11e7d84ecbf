#include "ORVAColorWidget.h"

#include "ORVAColorField.h"
#include "ORVAFlagGuard.h"
#include "ORVATree.h"

#include <cmath>

namespace {

/// Missing components are 0. Invalid for a text that holds anything but numbers, or numbers outside 0 to 1.
QColor colorOfText(const QString& text)
{
    int channels[3] = {0, 0, 0};
    const QStringList numbers = text.split(ORVATree::listSeparator(), Qt::SkipEmptyParts);
    if (numbers.isEmpty()) {
        return {};
    }
    for (int i = 0; i < qMin(3, numbers.size()); ++i) {
        bool isNumber = false;
        const double channel = std::floor(numbers[i].toDouble(&isNumber) * 255 + 0.5);
        if (!isNumber || !(channel >= 0 && channel <= 255)) {
            return {};
        }
        channels[i] = int(channel);
    }
    return {channels[0], channels[1], channels[2]};
}

bool isColorField(const ORVAField* field)
{
    return field->metaObject() == &ORVAColorField::staticMetaObject;
}

} // namespace

ORVAColorWidget::ORVAColorWidget(QWidget* parent) : ORVAColorWidget(QColor(), nullptr, QString(), parent) {}

ORVAColorWidget::ORVAColorWidget(ORVAField* field, const QString& text, QWidget* parent, const QString& name)
    : ORVAColorWidget(
          (parent ? parent->palette() : QPalette()).color(QPalette::Active, QPalette::Window), field, text, parent,
          name)
{
}

ORVAColorWidget::ORVAColorWidget(
    const QColor& color, ORVAField* field, const QString& text, QWidget* parent, const QString& name)
    : ORVAColorEditButton(parent)
{
    setObjectName(name);
    setText(text);
    setColor(color, false);
    connect(this, &ORVAColorEditButton::colorChanged, this, &ORVAColorWidget::writeField);
    setField(field);
}

void ORVAColorWidget::setField(ORVAField* field)
{
    if (field == _field) {
        return;
    }
    _observer.clear();
    _field = field;
    if (_field) {
        _observer.observe(_field, [this] { fieldChanged(); });
        fieldChanged();
    }
}

void ORVAColorWidget::setColor(const QColor& color, bool write)
{
    if (!color.isValid()) {
        return;
    }
    if (write) {
        ORVAColorEditButton::setColor(color);
    } else {
        showColor(color);
    }
}

void ORVAColorWidget::showColor(const QColor& color)
{
    const ORVAFlagGuard displaying(this, _displaying);
    ORVAColorEditButton::setColor(color);
}

void ORVAColorWidget::fieldChanged()
{
    if (_field) {
        showColor(
            isColorField(_field) ? static_cast<ORVAColorField*>(_field.data())->colorValue()
                                 : colorOfText(_field->stringValue()));
    }
}

void ORVAColorWidget::writeField(const QColor& color)
{
    if (_displaying || !_field) {
        return;
    }
    _field->setChangedFromGUI(true);
    if (isColorField(_field)) {
        static_cast<ORVAColorField*>(_field.data())->setColorValue(color);
    } else {
        _field->setStringValue(QString::asprintf("%f %f %f", color.redF(), color.greenF(), color.blueF()));
    }
}

#include "moc_ORVAColorWidget.cpp"
