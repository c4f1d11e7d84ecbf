#include "ORVANumberWidget.h"

#include "ORVAFlagGuard.h"
#include "ORVALineEdit.h"
#include "ORVANumberField.h"
#include "ORVANumberText.h"
#include "ORVAStepButtons.h"

#include <cmath>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QScreen>

namespace {
constexpr int stepButtonsWidth = 17;
constexpr int automaticSteps = 100;
} // namespace

ORVANumberWidget::ORVANumberWidget(
    ORVANumberField* field, double step, double bigStep, bool wrap, Qt::Alignment alignment, const QString& format,
    int minimumLength, QWidget* parent, const QString& name, Qt::WindowFlags flags)
    : QFrame(parent, flags), _field(field), _step(step), _bigStep(bigStep), _wrap(wrap), _alignment(alignment),
      _format(format), _minimumLength(minimumLength)
{
    setObjectName(name);
    init();
}

void ORVANumberWidget::init()
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setFrameStyle(int(QFrame::StyledPanel) | int(QFrame::Sunken));
    if (_alignment != Qt::AlignLeft && !(_alignment & Qt::AlignHCenter)) {
        _alignment = Qt::AlignRight;
    }

    _lineEdit = new ORVALineEdit(this, _minimumLength, QStringLiteral("lineEdit"));
    _lineEdit->setShowLeftSide(true);
    _lineEdit->setFrame(false);
    _lineEdit->setAlignment(_alignment);
    _lineEdit->setMinimumSize(_lineEdit->minimumSizeHint());
    _lineEdit->setSizePolicy(_lineEdit->sizePolicy().horizontalPolicy(), QSizePolicy::Ignored);
    layout->addWidget(_lineEdit);
    setFocusPolicy(Qt::TabFocus); // for a title's letter; set later, it would be the edit's, too
    setFocusProxy(_lineEdit);

    if (_step != 0) {
        _stepButtons = addStepButtons(false);
        connect(_stepButtons, &ORVAStepButtons::stepUpClicked, this, &ORVANumberWidget::stepUp);
        connect(_stepButtons, &ORVAStepButtons::stepDownClicked, this, &ORVANumberWidget::stepDown);
    }
    if (_bigStep != 0) {
        _bigStepButtons = addStepButtons(true);
        connect(_bigStepButtons, &ORVAStepButtons::stepUpClicked, this, &ORVANumberWidget::bigStepUp);
        connect(_bigStepButtons, &ORVAStepButtons::stepDownClicked, this, &ORVANumberWidget::bigStepDown);
    }
    _lineEdit->installEventFilter(this);
    if (!_field) {
        return;
    }

    _integral = _field->isIntegral();
    _validator = new ORVANumberValidator(_integral, _format, this);
    _lineEdit->setValidator(_validator);
    _observer.observe(_field, [this] { fieldChanged(); });
    connect(_lineEdit, &QLineEdit::returnPressed, this, &ORVANumberWidget::updateFieldOnReturn);
    connect(_lineEdit, &ORVALineEdit::returnRefused, this, &ORVANumberWidget::updateField);
    connect(_lineEdit, &ORVALineEdit::lostFocus, this, &ORVANumberWidget::updateField);
    _lineEdit->setMarksChanges(true);
    if (_step == 0) {
        _step = _integral ? 1 : _field->calcAutomaticSnapValue(automaticSteps);
        _step = _step == 0 ? 1 : _step;
    }
    fieldChanged();
}

ORVAStepButtons* ORVANumberWidget::addStepButtons(bool big)
{
    auto* buttons =
        new ORVAStepButtons(big, this, big ? QStringLiteral("bigStepButtons") : QStringLiteral("stepButtons"));
    buttons->setMinimumWidth(stepButtonsWidth);
    buttons->setFocusProxy(_lineEdit);
    layout()->addWidget(buttons);
    return buttons;
}

// --- field and text --------------------------------------------------------------------------------------------------

void ORVANumberWidget::fieldChanged()
{
    if (_field) {
        _lineEdit->showNumber(orvaNumberText(*_field, _format), typedFor(_field->doubleValue()));
    }
}

/// "19" may become 1973 in a field that starts at 1900. "2100" becomes nothing that ends at 2030.
ORVALineEdit::Typed ORVANumberWidget::typedFor(double value) const
{
    double typed = 0;
    if (!_lineEdit->isInterrupted() || !_validator->read(_lineEdit->text(), &typed)) {
        return ORVALineEdit::Typed::Other;
    }
    // A Float field rounds its limits, too.
    const bool isLowest = _field->hasMinValue() && float(value) == float(_field->minValue());
    const bool isHighest = _field->hasMaxValue() && float(value) == float(_field->maxValue());
    const bool isHalf = (isLowest && typed >= 0 && typed < value) || (isHighest && typed <= 0 && typed > value);
    return _validator->says(_lineEdit->text(), value) ? ORVALineEdit::Typed::Same
           : isHalf                                   ? ORVALineEdit::Typed::Half
                                                      : ORVALineEdit::Typed::Other;
}

void ORVANumberWidget::updateField()
{
    if (_updating || !_field || !(_lineEdit->isModified() || _returnPressed)) {
        return;
    }
    // The text shows fewer digits than the field has; only while unedited does it stand for them all.
    double value = _field->doubleValue();
    if (!_lineEdit->showsNumber()) {
        const QString typed = _lineEdit->text();
        if (!_validator->read(typed, &value)) {
            fieldChanged();
            _validator->explainRefusal(_lineEdit, typed);
            return;
        }
        if (_field->hasMinValue() && _field->clampsValues()) {
            value = qMax(value, _field->minValue());
        }
        if (_field->hasMaxValue() && _field->clampsValues()) {
            value = qMin(value, _field->maxValue());
        }
    }
    write(value);
}

void ORVANumberWidget::updateFieldOnReturn()
{
    const ORVAFlagGuard returnPressed(this, _returnPressed);
    updateField();
}

void ORVANumberWidget::write(double value)
{
    const ORVAFlagGuard updating(this, _updating);
    _field->setChangedFromGUI(true);
    if (_integral) {
        _field->setIntValue(int(value));
    } else {
        _field->setDoubleValue(value);
    }
    if (updating.ownerLives()) {
        _lineEdit->setModified(false);
    }
}

// --- stepping --------------------------------------------------------------------------------------------------------

void ORVANumberWidget::stepUp()
{
    fieldStep(true, false);
}

void ORVANumberWidget::stepDown()
{
    fieldStep(false, false);
}

void ORVANumberWidget::bigStepUp()
{
    fieldStep(true, true);
}

void ORVANumberWidget::bigStepDown()
{
    fieldStep(false, true);
}

bool ORVANumberWidget::staysInRange() const
{
    const double value = _field->doubleValue();
    const bool isInside = value >= _field->minValue() && value <= _field->maxValue();
    return _field->hasMinValue() && _field->hasMaxValue() && (isInside || _field->clampsValues());
}

void ORVANumberWidget::fieldStep(bool up, bool big)
{
    const QPointer<ORVANumberWidget> alive(this);
    updateField();
    if (!alive || !_field) {
        return;
    }
    const double step = big ? _bigStep : _step;
    double value = _field->doubleValue() + (up ? 1 : -1) * (_integral ? std::trunc(step) : step);
    if (staysInRange()) {
        const double minimum = _field->minValue();
        const double maximum = _field->maxValue();
        if (up && value > maximum) {
            value = _wrap ? minimum + (value - maximum) : maximum;
        } else if (!up && value < minimum) {
            value = _wrap ? maximum - (minimum - value) : minimum;
        }
    }
    write(_integral ? qBound<double>(INT_MIN, value, INT_MAX) : value);
    if (alive) {
        _lineEdit->adjustView(); // at a limit the text stays
    }
}

void ORVANumberWidget::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Up && event->key() != Qt::Key_Down) {
        QFrame::keyPressEvent(event);
        return;
    }
    event->accept();
    fieldStep(event->key() == Qt::Key_Up, (event->modifiers() & ~Qt::KeypadModifier) == Qt::ShiftModifier);
}

void ORVANumberWidget::wheelEvent(QWheelEvent* event)
{
    event->accept();
    if (const int delta = event->angleDelta().y()) {
        fieldStep(delta > 0, false);
    }
}

// --- dragging over the text ------------------------------------------------------------------------------------------

bool ORVANumberWidget::eventFilter(QObject* watched, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease) {
        auto* const mouse = static_cast<QMouseEvent*>(event);
        if (mouse->button() == Qt::MiddleButton) {
            _dragging = type == QEvent::MouseButtonPress;
            _lastDragPosition = mouse->globalY();
            return true;
        }
    } else if (type == QEvent::MouseMove && _dragging) {
        dragTo(static_cast<QMouseEvent*>(event)->globalY());
        return true;
    }
    return QFrame::eventFilter(watched, event);
}

void ORVANumberWidget::dragTo(int y)
{
    const int distance = y - _lastDragPosition;
    if (!_field || distance == 0) {
        return;
    }
    const double value = _field->doubleValue();
    if (!_field->hasMinValue() || !_field->hasMaxValue()) {
        _lastDragPosition = y;
        write(value - (_integral ? distance : 0.1 * distance));
        return;
    }
    // The height of the screen sweeps twice the range.
    const double range = _field->maxValue() - _field->minValue();
    double wanted = value - 2 * range * distance / screen()->size().height();
    if (staysInRange()) {
        wanted = qBound(_field->minValue(), wanted, _field->maxValue());
    }
    const double stepped = std::floor(wanted / _step + 0.5) * _step;
    // Until the way makes a whole step, it adds up.
    if (wanted != value && stepped != value) {
        _lastDragPosition = y;
        write(stepped);
    }
}

// --- the widget ------------------------------------------------------------------------------------------------------

void ORVANumberWidget::setFocus()
{
    _lineEdit->setFocus(Qt::OtherFocusReason);
}

void ORVANumberWidget::changeEvent(QEvent* event)
{
    QFrame::changeEvent(event);
    if (event->type() == QEvent::FontChange) {
        _lineEdit->setMinimumSize(_lineEdit->minimumSizeHint());
    }
}

void ORVANumberWidget::resizeEvent(QResizeEvent* event)
{
    QFrame::resizeEvent(event);
    if (event->size().height() != event->oldSize().height()) {
        resizeStepButtons();
    }
}

void ORVANumberWidget::resizeStepButtons()
{
    for (ORVAStepButtons* buttons : {_stepButtons, _bigStepButtons}) {
        if (buttons) {
            buttons->setMinimumWidth(4 * height() / 7);
        }
    }
}

#include "moc_ORVANumberWidget.cpp"
