#include "ORVAProgressBarControl.h"

#include "ORVAMessage.h"
#include "ORVARealField.h"

#include <QLabel>
#include <QProgressBar>

#include <cmath>

ORVAProgressBarControl::ORVAProgressBarControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
}

void ORVAProgressBarControl::setup(QWidget* parent)
{
    if (_tree->getValue().isEmpty()) {
        orvaSemanticError(_tree) << "missing field after \"ProgressBar\"";
        _widget = new QLabel(QStringLiteral("ProgressBar: No Field"), parent);
        return;
    }
    ORVAField* const field = lookupField(_tree);
    if (!field) {
        orvaSemanticError(_tree) << "unknown field after \"ProgressBar\"";
        _widget = new QLabel(QStringLiteral("ProgressBar: No such Field"), parent);
        return;
    }
    if (!qobject_cast<ORVARealField*>(field)) {
        orvaSemanticError(_tree) << "field is not a Float/Double Field";
        return;
    }
    _progressBar = new QProgressBar(parent);
    _widget = _progressBar;
    _field = field;
    _observer.observe(_field, [this] { fieldChanged(); });
    fieldChanged();
}

void ORVAProgressBarControl::setupTypicalTags()
{
    static const QString* const textVisibleTag = ORVATree::constString("textVisible");

    const ORVATree* const textVisible = constFindLocal(textVisibleTag);
    if (_progressBar && textVisible) {
        _progressBar->setTextVisible(textVisible->boolValue());
    }
}

void ORVAProgressBarControl::fieldChanged()
{
    if (!_field) {
        return;
    }
    const double value = static_cast<ORVANumberField*>(_field.data())->doubleValue();
    if (value > 0) {
        // 0.29 * 100 is a little less than 29.
        _progressBar->setValue(int(std::floor(qMin(value, 1.0) * 100 + 1e-5)));
    } else {
        _progressBar->reset();
    }
}

#include "moc_ORVAProgressBarControl.cpp"
