#include "ORVASliderControl.h"

#include "ORVAMessage.h"
#include "ORVANumberField.h"
#include "ORVANumberText.h"
#include "ORVASliderWidget.h"

ORVASliderControl::ORVASliderControl()
{
    _alignsWith = AlignsWith::Lines;
}

void ORVASliderControl::setup(QWidget* parent)
{
    static const QString* const directionTag = ORVATree::constString("direction");
    static const QString* const formatTag = ORVATree::constString("format");

    ORVANumberField* field = nullptr;
    if (_tree->getValue().isEmpty()) {
        orvaSemanticError(_tree) << "No Field given in Slider Control";
    } else {
        field = static_cast<ORVANumberField*>(lookupField(_tree, "ORVANumberField"));
    }
    ORVATree* const direction = constFindLocal(directionTag);
    const bool vertical = direction && direction->getValue().compare("vertical", Qt::CaseInsensitive) == 0;
    _expandX = direction;
    _expandY = !direction;
    _slider = new ORVASliderWidget(
        field, vertical ? Qt::Vertical : Qt::Horizontal,
        orvaNumberFormat(constFindLocal(formatTag), field && field->isIntegral()), parent);
    _widget = _slider;
}

void ORVASliderControl::setEnabled(bool on)
{
    _slider->setUsable(on);
}

void ORVASliderControl::setupTypicalTags()
{
    static const QString* const autoPageStepTag = ORVATree::constString("autoPageStep");
    static const QString* const pageStepTag = ORVATree::constString("pageStep");
    static const QString* const snapTag = ORVATree::constString("snap");
    static const QString* const trackingTag = ORVATree::constString("tracking");
    static const QString* const tickmarksTag = ORVATree::constString("tickmarks");

    if (ORVATree* percent = constFindLocal(autoPageStepTag)) {
        _slider->dsetAutoPageStep(percent->doubleValue());
    }
    if (ORVATree* step = constFindLocal(pageStepTag)) {
        _slider->dsetPageStep(step->doubleValue());
    }
    if (ORVATree* snap = constFindLocal(snapTag)) {
        _slider->setSnapValue(snap->doubleValue());
    } else {
        _slider->setAutomaticSnapValue(true);
    }
    if (ORVATree* tracking = constFindLocal(trackingTag)) {
        _slider->setTracking(tracking->boolValue());
    }
    if (readIndicatorField()) {
        connect(_slider, &QSlider::sliderPressed, this, &ORVASliderControl::setIndicatorField);
        connect(_slider, &QSlider::sliderReleased, this, &ORVASliderControl::unsetIndicatorField);
    }
    if (ORVATree* tickmarks = constFindLocal(tickmarksTag)) {
        _slider->setAutoTickInterval();
        _slider->setTickPosition(tickmarks->boolValue() ? QSlider::TicksBothSides : QSlider::NoTicks);
    }
}

#include "moc_ORVASliderControl.cpp"
