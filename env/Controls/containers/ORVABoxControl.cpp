#include "ORVABoxControl.h"

#include "ORVAEnumResolve.h"
#include "ORVALayoutOfNode.h"
#include "ORVAMessage.h"
#include "ORVAWidgetControlContextInfo.h"

#include <QGridLayout>
#include <QGroupBox>

namespace {
constexpr int groupBoxMargin = 2;
}

ORVABoxControl::ORVABoxControl()
{
    _isContainer = true;
    _expandX = true;
    _expandY = true;
}

void ORVABoxControl::setup(QWidget* parent)
{
    static const QString* const titleTag = ORVATree::constString("title");
    static const QString* const alignTitleTag = ORVATree::constString("alignTitle");
    static const QString* const checkedTag = ORVATree::constString("boxCheckedField");
    static const QString* const marginTag = ORVATree::constString("margin");

    _frame = new QFrame(parent);
    auto* outer = new QGridLayout(_frame);
    outer->setSpacing(0);
    outer->setContentsMargins(0, 0, 0, 0);

    ORVATree* title = constFindLocal(titleTag);
    _groupBox = new QGroupBox(_module->translate(title ? title : _tree.get()), _frame);
    int margin = groupBoxMargin;
    if (_prototype && !_tree->constFindLocal(marginTag)) {
        if (ORVATree* prototypeMargin = _prototype->constFindLocal(marginTag)) {
            margin = prototypeMargin->scaledIntValue(_scaleFactor);
        }
    }
    (new QHBoxLayout(_groupBox))->setContentsMargins(margin, margin, margin, margin);
    outer->addWidget(_groupBox);

    if (ORVATree* align = constFindLocal(alignTitleTag)) {
        _groupBox->setAlignment(ORVAEnumResolve::alignmentFlags(align, true, Qt::AlignLeft));
    }
    if (ORVATree* checked = constFindLocal(checkedTag)) {
        _groupBox->setCheckable(checked->boolValue());
    }
    _widget = _frame;
    handleFrameTags();
}

void ORVABoxControl::setupChildren()
{
    QString layoutName;
    if (QWidget* inner = orvaCreateLayoutOfNode(this, _isSecondRun, _groupBox, _contextInfo, layoutName)) {
        _groupBox->layout()->addWidget(inner);
    }
}

void ORVABoxControl::setBoxCheckedFieldChecked(bool checked)
{
    if (!_groupBox->isCheckable()) {
        orvaError(metaObject()->className()) << "the box is not checkable";
        return;
    }
    _groupBox->setChecked(checked);
}

bool ORVABoxControl::isBoxCheckedFieldChecked()
{
    if (!_groupBox->isCheckable()) {
        orvaError(metaObject()->className()) << "the box is not checkable";
        return false;
    }
    return _groupBox->isChecked();
}

void ORVABoxControl::setBoxCheckedFieldCheckable(bool checkable)
{
    _groupBox->setCheckable(checkable);
}

bool ORVABoxControl::isBoxCheckedFieldCheckable()
{
    return _groupBox->isCheckable();
}

void ORVABoxControl::setTitle(const QString& title)
{
    if (_groupBox) {
        _groupBox->setTitle(title);
    }
}

void ORVABoxControl::applyStyle()
{
    _frame->setAutoFillBackground(false);
    applyPalette(_frame, _style->boxPalette());
    applyPalette(_groupBox, _style->boxPalette());
    _groupBox->setFont(_style->boxFont(_scaleFactor));
    _groupBox->update();
}

#include "moc_ORVABoxControl.cpp"
