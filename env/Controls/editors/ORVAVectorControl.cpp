#include "ORVAVectorControl.h"

#include "ORVAEnumResolve.h"
#include "ORVANumberText.h"
#include "ORVAVectorField.h"
#include "ORVAVectorWidget.h"

#include <QLayout>

namespace {
constexpr int componentColumns = 4;
}

ORVAVectorControl::ORVAVectorControl()
{
    _alignsWith = AlignsWith::Vectors;
    _isContainer = true;
}

void ORVAVectorControl::setup(QWidget* parent)
{
    static const QString* const formatTag = ORVATree::constString("format");
    static const QString* const editTag = ORVATree::constString("edit");
    static const QString* const spacingTag = ORVATree::constString("spacing");
    static const QString* const sunkenTag = ORVATree::constString("sunkenVectorLabels");
    static const QString* const minLengthTag = ORVATree::constString("minLength");
    static const QString* const alignTag = ORVATree::constString("editAlign");
    static const QString* const applyButtonTag = ORVATree::constString("applyButton");

    if (_tree->getValue().isEmpty()) {
        return;
    }
    auto* const field = static_cast<ORVAVectorField*>(lookupField(_tree, "ORVAVectorField"));
    const auto flag = [this](const QString* tag, bool otherwise) {
        ORVATree* found = constFindLocal(tag);
        return found ? found->boolValue() : otherwise;
    };
    if (ORVATree* spacing = constFindLocal(spacingTag)) {
        _spacing = spacing->scaledIntValue(_scaleFactor);
    }
    ORVATree* const minLength = constFindLocal(minLengthTag);
    _vector = new ORVAVectorWidget(
        _scaleFactor, field, flag(applyButtonTag, field && field->inherits("ORVARotationField")), flag(editTag, true),
        ORVAEnumResolve::alignmentFlags(constFindLocal(alignTag), true, Qt::AlignRight),
        minLength ? minLength->intValue() : 5, orvaNumberFormat(constFindLocal(formatTag), false),
        flag(sunkenTag, true), parent);
    _vector->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    _widget = _vector;
    setSpacing(_spacing);
    _maxColIndex = _vector->countWidgets() - 1;
}

int ORVAVectorControl::colSizeHint(int column)
{
    const QWidget* const widget = _vector ? _vector->getWidget(column) : nullptr;
    return widget ? widget->sizeHint().width() : 0;
}

/// All components get the width of the widest.
bool ORVAVectorControl::setColSize(int, int size)
{
    const int count = _vector ? qMin(componentColumns, _vector->countWidgets()) : 0;
    int width = qMax(1, size);
    for (int i = 0; i < count; ++i) {
        width = qMax(width, _vector->getWidget(i)->minimumWidth());
    }
    for (int i = 0; i < count; ++i) {
        _vector->getWidget(i)->setMinimumWidth(width);
    }
    return false;
}

void ORVAVectorControl::setSpacing(int spacing)
{
    if (_vector) {
        _spacing = spacing;
        _vector->layout()->setSpacing(spacing);
    }
}

void ORVAVectorControl::setMargin(int margin)
{
    if (_vector) {
        _margin = margin;
    }
}

#include "moc_ORVAVectorControl.cpp"
