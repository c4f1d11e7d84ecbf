#include "ORVAFloatFieldSlider.h"

#include "ORVAField.h"
#include "ORVAFlagGuard.h"

#include <QRegularExpression>

ORVAFloatFieldSlider::ORVAFloatFieldSlider(QWidget* parent) : QSlider(Qt::Horizontal, parent)
{
    setRange(0, 1000);
    setSingleStep(10);
    setPageStep(100);
    connect(this, &QSlider::valueChanged, this, &ORVAFloatFieldSlider::sliderChanged);
}

void ORVAFloatFieldSlider::setField(ORVAField* field)
{
    _observer.clear();
    _field = field;
    _observer.observe(field, [this] { fieldChanged(); });
    fieldChanged();
}

void ORVAFloatFieldSlider::fieldChanged()
{
    static const QRegularExpression firstWord(QStringLiteral(R"([^\s,\[\]]+)"));

    if (_field) {
        const double number = firstWord.match(_field->stringValue()).captured().toFloat();
        const ORVAFlagGuard updating(this, _updating);
        setValue(int(maximum() * qBound(0.0, number, 1.0)));
    }
}

void ORVAFloatFieldSlider::sliderChanged()
{
    if (!_updating && _field) {
        _field->setStringValue(QString::number(double(value()) / maximum(), 'g', 6));
    }
}

#include "moc_ORVAFloatFieldSlider.cpp"
