#include "ORVASplitterControl.h"

#include "ORVAEnumResolve.h"
#include "ORVAPrefs.h"
#include "ORVASplitterHandle.h"
#include "ORVAWidgetControlFactory.h"

ORVASplitter::ORVASplitter(Qt::Orientation orientation, QWidget* parent) : QSplitter(orientation, parent) {}

QSplitterHandle* ORVASplitter::createHandle()
{
    auto* handle = new ORVASplitterHandle(orientation(), this);
    if (_brush.style() != Qt::NoBrush) {
        handle->setBackgroundBrush(_brush);
    }
    handle->setShadow(_shadow);
    return handle;
}

ORVASplitterControl::ORVASplitterControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVASplitterControl::setup(QWidget* parent)
{
    static const QString* const directionTag = ORVATree::constString("direction");
    static const QString* const shadowTag = ORVATree::constString("shadow");
    static const QString* const colorTag = ORVATree::constString("color");

    _splitter = new ORVASplitter(ORVAEnumResolve::orientation(constFindLocal(directionTag), Qt::Horizontal), parent);
    _splitter->setOpaqueResize(true);
    _splitter->setShadow(ORVAEnumResolve::shadow(constFindLocal(shadowTag), QFrame::Raised));
    if (ORVATree* color = constFindLocal(colorTag)) {
        const QColor found = orvaPrefs->getColor(color->getValue());
        if (found.isValid()) {
            _splitter->setBackgroundBrush(found);
        }
    }
    _frame = _splitter;
    _widget = _splitter;
    handleFrameTags();
}

void ORVASplitterControl::setupChildren()
{
    for (int i = 0; i < _tree->count(); ++i) {
        QWidget* widget = ORVAWidgetControlFactory::createWidget(
            this, _splitter, _tree->getChild(i), QString(), _module, _contextInfo);
        if (widget) {
            _splitter->addWidget(widget);
        }
    }
}

void ORVASplitterControl::setBackgroundBrush(const QBrush& brush)
{
    _splitter->setBackgroundBrush(brush);
}

void ORVASplitterControl::setShadow(QFrame::Shadow shadow)
{
    _splitter->setShadow(shadow);
}

#include "moc_ORVASplitterControl.cpp"
