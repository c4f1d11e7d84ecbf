#include "ORVANumberControl.h"

#include "ORVAEnumResolve.h"
#include "ORVANumberField.h"
#include "ORVANumberText.h"
#include "ORVANumberWidget.h"

ORVANumberControl::ORVANumberControl()
{
    _alignsWith = AlignsWith::Lines;
}

void ORVANumberControl::setup(QWidget* parent)
{
    static const QString* const stepTag = ORVATree::constString("step");
    static const QString* const bigStepTag = ORVATree::constString("stepstep");
    static const QString* const formatTag = ORVATree::constString("format");
    static const QString* const minLengthTag = ORVATree::constString("minLength");
    static const QString* const wrapTag = ORVATree::constString("wrap");
    static const QString* const alignTag = ORVATree::constString("editAlign");

    ORVANumberField* field = nullptr;
    if (!_tree->getValue().isEmpty()) {
        field = static_cast<ORVANumberField*>(lookupField(_tree, "ORVANumberField"));
    }
    const auto number = [this](const QString* tag) {
        ORVATree* found = constFindLocal(tag);
        return found ? found->doubleValue() : 0.0;
    };
    ORVATree* const minLength = constFindLocal(minLengthTag);
    ORVATree* const wrap = constFindLocal(wrapTag);
    _widget = new ORVANumberWidget(
        field, number(stepTag), number(bigStepTag), wrap && wrap->boolValue(),
        ORVAEnumResolve::alignmentFlags(constFindLocal(alignTag), true, Qt::AlignRight),
        orvaNumberFormat(constFindLocal(formatTag), field && field->isIntegral()),
        minLength ? minLength->intValue() : 5, parent);
}

#include "moc_ORVANumberControl.cpp"
