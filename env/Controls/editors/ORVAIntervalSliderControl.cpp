#include "ORVAIntervalSliderControl.h"

#include "ORVAFlagGuard.h"
#include "ORVAFloatField.h"
#include "ORVAIntervalSlider.h"
#include "ORVAMessage.h"

QPointer<ORVANumberField> ORVAIntervalSliderControl::numberField(const QString* tag)
{
    return static_cast<ORVANumberField*>(lookupField(constFindLocal(tag), "ORVANumberField"));
}

void ORVAIntervalSliderControl::setup(QWidget* parent)
{
    static const QString* const directionTag = ORVATree::constString("direction");
    static const QString* const stepTag = ORVATree::constString("step");
    static const QString* const trackingTag = ORVATree::constString("tracking");
    static const QString* const lowerTag = ORVATree::constString("lowerField");
    static const QString* const upperTag = ORVATree::constString("upperField");
    static const QString* const widthTag = ORVATree::constString("widthField");
    static const QString* const centerTag = ORVATree::constString("centerField");
    static const QString* const snapTag = ORVATree::constString("snap");

    ORVATree* const direction = constFindLocal(directionTag);
    const bool vertical = direction && direction->getValue().compare("vertical", Qt::CaseInsensitive) == 0;
    _expandX = direction;
    _expandY = !direction;
    _slider = new ORVAIntervalSlider(parent);
    _slider->setOrientation(vertical ? Qt::Vertical : Qt::Horizontal);
    _widget = _slider;
    if (ORVATree* step = constFindLocal(stepTag)) {
        _slider->setStep(step->doubleValue());
    }
    ORVATree* const tracking = constFindLocal(trackingTag);
    _slider->setTracking(!tracking || tracking->boolValue());

    _lowerField = numberField(lowerTag);
    _upperField = numberField(upperTag);
    _widthField = numberField(widthTag);
    _centerField = numberField(centerTag);
    if (ORVATree* snap = constFindLocal(snapTag)) {
        _slider->setSnap(snap->doubleValue());
    }
    bindFields();
    connect(_slider, &ORVAIntervalSlider::intervalChanged, this, &ORVAIntervalSliderControl::sliderIntervalChanged);

    if (readIndicatorField()) {
        connect(_slider, &ORVAIntervalSlider::activated, this, &ORVAIntervalSliderControl::setIndicatorField);
        connect(_slider, &ORVAIntervalSlider::deactivated, this, &ORVAIntervalSliderControl::unsetIndicatorField);
    }
}

void ORVAIntervalSliderControl::bindFields()
{
    const char* const onlyOnePair = "Given lower/upper and width/center fields, you can only use one of these";
    if (_lowerField && _upperField) {
        if (_widthField || _centerField) {
            orvaSemanticWarning(_tree) << onlyOnePair;
        }
        bindPair(_lowerField, _upperField);
        connect(_lowerField, &ORVAField::minMaxValueChanged, this, &ORVAIntervalSliderControl::lowerMinMaxChanged);
        connect(_upperField, &ORVAField::minMaxValueChanged, this, &ORVAIntervalSliderControl::upperMinMaxChanged);
        lowerMinMaxChanged();
        upperMinMaxChanged();
        lowerChanged();
        upperChanged();
    } else if (_widthField && _centerField) {
        if (_lowerField || _upperField) {
            orvaSemanticWarning(_tree) << onlyOnePair;
        }
        _widthCenterMode = true;
        bindPair(_widthField, _centerField);
        connect(_widthField, &ORVAField::minMaxValueChanged, this, &ORVAIntervalSliderControl::widthMinMaxChanged);
        connect(_centerField, &ORVAField::minMaxValueChanged, this, &ORVAIntervalSliderControl::centerMinMaxChanged);
        _slider->setEnforceMinMax(false);
        centerMinMaxChanged();
        widthCenterChanged();
    } else {
        orvaSemanticWarning(_tree) << "You must give a lower/upper or width/center field pair";
    }
}

void ORVAIntervalSliderControl::bindPair(ORVANumberField* first, ORVANumberField* second)
{
    _slider->setIntegral(first->isIntegral() && second->isIntegral());
    _observer.observe(first, [this, first] { boundFieldChanged(first); });
    _observer.observe(second, [this, second] { boundFieldChanged(second); });
}

void ORVAIntervalSliderControl::boundFieldChanged(ORVAField* field)
{
    if (_widthCenterMode) {
        widthCenterChanged();
    } else if (field == _lowerField) {
        lowerChanged();
    } else {
        upperChanged();
    }
}

void ORVAIntervalSliderControl::lowerChanged()
{
    if (_lowerField) {
        const ORVAFlagGuard updating(this, _updating);
        _slider->setLower(_lowerField->doubleValue());
        _slider->update();
    }
}

void ORVAIntervalSliderControl::upperChanged()
{
    if (_upperField) {
        const ORVAFlagGuard updating(this, _updating);
        _slider->setUpper(_upperField->doubleValue());
        _slider->update();
    }
}

void ORVAIntervalSliderControl::widthCenterChanged()
{
    if (!_updating && _widthField && _centerField) {
        const ORVAFlagGuard updating(this, _updating);
        const double center = _centerField->doubleValue();
        const double half = _widthField->doubleValue() / 2;
        _slider->setInterval(center - half, center + half);
        _slider->update();
    }
}

void ORVAIntervalSliderControl::lowerMinMaxChanged()
{
    if (_lowerField && _lowerField->hasMinValue()) {
        _slider->setMin(_lowerField->minValue());
        _slider->update();
    }
}

void ORVAIntervalSliderControl::upperMinMaxChanged()
{
    if (_upperField && _upperField->hasMaxValue()) {
        _slider->setMax(_upperField->maxValue());
        _slider->update();
    }
}

void ORVAIntervalSliderControl::widthMinMaxChanged() {}

void ORVAIntervalSliderControl::centerMinMaxChanged()
{
    if (_centerField && _centerField->hasMinValue()) {
        _slider->setMin(_centerField->minValue());
    }
    if (_centerField && _centerField->hasMaxValue()) {
        _slider->setMax(_centerField->maxValue());
    }
    _slider->update();
}

void ORVAIntervalSliderControl::write(ORVANumberField* field, double value)
{
    // A float field does not hold every double: what it made of the last value is no difference.
    const bool isSame = qobject_cast<ORVAFloatField*>(field) ? float(field->doubleValue()) == float(value)
                                                             : field && field->doubleValue() == value;
    if (field && !isSame) {
        asUser(field)->setDoubleValue(value);
    }
}

void ORVAIntervalSliderControl::sliderIntervalChanged(double lower, double upper)
{
    if (_updating) {
        return;
    }
    // Any write may delete this control.
    const QPointer<ORVAIntervalSliderControl> alive(this);
    if (_widthCenterMode) {
        const ORVAFlagGuard updating(this, _updating);
        write(_widthField, upper - lower);
        if (alive) {
            write(_centerField, (upper + lower) / 2);
        }
        return;
    }
    // Where the upper value limits the lower one, it has to move first.
    if (_lowerField && _lowerField->hasMaxValue() && _lowerField->maxValue() < lower) {
        write(_upperField, upper);
    }
    if (alive) {
        write(_lowerField, lower);
    }
    if (alive) {
        write(_upperField, upper);
    }
}

#include "moc_ORVAIntervalSliderControl.cpp"
