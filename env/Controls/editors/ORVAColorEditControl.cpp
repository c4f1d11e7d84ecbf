#include "ORVAColorEditControl.h"

#include "ORVAColorField.h"
#include "ORVAColorWidget.h"
#include "QtColorTriangle.h"

ORVAColorEditControl::ORVAColorEditControl()
{
    _controlType = ColorEditType;
    _expandX = true;
}

ORVAColorEditControl::~ORVAColorEditControl()
{
    if (_triangle && _field) {
        _field->removeObserver(this);
    }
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
        _field->addObserver(this, fieldChangedCB);
        connect(_triangle, &QtColorTriangle::colorChanged, this, &ORVAColorEditControl::colorChanged);
        fieldChanged();
    } else {
        _widget = new ORVAColorWidget(_field, QString(), parent);
    }
    if (const ORVATree* edit = _tree->findLocalNoCase(QStringLiteral("edit"))) {
        _widget->setEnabled(edit->boolValue());
    }
}

void ORVAColorEditControl::fieldChangedCB(void* control, ORVAField*)
{
    static_cast<ORVAColorEditControl*>(control)->fieldChanged();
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
