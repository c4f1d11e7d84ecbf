#include "ORVAColorEditControl.h"

#include "ORVAColorField.h"
#include "ORVAColorWidget.h"
#include "QtColorTriangle.h"

ORVAColorEditControl::ORVAColorEditControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
}

void ORVAColorEditControl::setup(QWidget* parent)
{
    _field = lookupField(_tree, "ORVAColorField");
    if (!_field) {
        return;
    }
    const ORVATree* const mode = _tree->findLocalNoCase(QStringLiteral("mode"));
    if (mode && mode->getValue() == QLatin1String("triangle")) {
        _triangle = new QtColorTriangle(parent);
        _widget = _triangle;
        _observer.observe(_field, [this] { fieldChanged(); });
        connect(_triangle, &QtColorTriangle::colorChanged, this, &ORVAColorEditControl::colorChanged);
        fieldChanged();
    } else {
        _widget = new ORVAColorWidget(_field, QString(), parent);
    }
    if (const ORVATree* edit = _tree->findLocalNoCase(QStringLiteral("edit"))) {
        _widget->setEnabled(edit->boolValue());
    }
}

void ORVAColorEditControl::fieldChanged()
{
    if (_field && _triangle) {
        _triangle->setColor(static_cast<ORVAColorField*>(_field.data())->colorValue());
    }
}

void ORVAColorEditControl::colorChanged(const QColor& color)
{
    if (_field) {
        static_cast<ORVAColorField*>(_field.data())->setColorValue(color);
    }
}

void ORVAColorEditControl::applyStyle()
{
    if (_widget) {
        _widget->setFont(_style->titleFont(_scaleFactor));
    }
}

#include "moc_ORVAColorEditControl.cpp"
