#include "ORVAFreeFloatControl.h"

#include "ORVAFreeFloatLayout.h"
#include "ORVAGLWidgets.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlFactory.h"

ORVAFreeFloatControl::ORVAFreeFloatControl()
{
    _isContainer = true;
    _expandX = true;
    _expandY = true;
}

void ORVAFreeFloatControl::setup(QWidget* parent)
{
    static const QString* const autoSizeTag = ORVATree::constString("autoSize");
    auto* frame = new ORVAFreeFloatLayoutFrame(parent);
    _layout = frame->freeFloatLayout();
    _widget = frame;
    if (ORVATree* autoSize = constFindLocal(autoSizeTag)) {
        _autoSize = autoSize->boolValue();
    }
}

void ORVAFreeFloatControl::setupChildren()
{
    static const QString* const xTag = ORVATree::constString("x");
    static const QString* const yTag = ORVATree::constString("y");

    _contextInfo->childAlignGroupsX.append(QStringLiteral("_none"));
    _contextInfo->childAlignGroupsY.append(QStringLiteral("_none"));
    for (int i = 0; i < _tree->count(); ++i) {
        ORVATree* const child = _tree->getChild(i);
        QWidget* widget =
            ORVAWidgetControlFactory::createWidget(this, _widget, child, QString(), _module, _contextInfo);
        if (!widget) {
            continue;
        }
        const auto position = [&](const QString* tag) {
            ORVATree* found = child->constFindLocal(tag);
            return found ? found->scaledIntValue(_scaleFactor) : 0;
        };
        _layout->addItemAt(new QWidgetItem(widget), QPoint(position(xTag), position(yTag)));
    }
    if (_autoSize) {
        _layout->setGeometry(_widget->geometry());
        _widget->setMinimumSize(_layout->sizeHint());
    }
    if (orvaFindGLWidget(_widget)) {
        const auto children = _widget->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly);
        for (QWidget* child : children) {
            child->setAutoFillBackground(true);
        }
    }
    _contextInfo->childAlignGroupsX.removeLast();
    _contextInfo->childAlignGroupsY.removeLast();
}

void ORVAFreeFloatControl::setMargin(int margin)
{
    if (_layout) {
        _margin = margin;
        _layout->setContentsMargins(margin, margin, margin, margin);
    }
}

bool ORVAFreeFloatControl::setControlFrame(ORVAWidgetControl* control, const QRect& r)
{
    return _layout && control && control->widget() && _layout->setFrame(control->widget(), r);
}

bool ORVAFreeFloatControl::setControlFrame(ORVAWidgetControl* control, int x, int y, int w, int h)
{
    return setControlFrame(control, QRect(x, y, w, h));
}

bool ORVAFreeFloatControl::setControlPos(ORVAWidgetControl* control, const QPoint& p)
{
    const QRect frame = getControlFrame(control);
    return !frame.isEmpty() && setControlFrame(control, QRect(p, frame.size()));
}

bool ORVAFreeFloatControl::setControlPos(ORVAWidgetControl* control, int x, int y)
{
    return setControlPos(control, QPoint(x, y));
}

bool ORVAFreeFloatControl::setControlSize(ORVAWidgetControl* control, const QSize& s)
{
    const QRect frame = getControlFrame(control);
    return !frame.isEmpty() && setControlFrame(control, QRect(frame.topLeft(), s));
}

bool ORVAFreeFloatControl::setControlSize(ORVAWidgetControl* control, int w, int h)
{
    return setControlSize(control, QSize(w, h));
}

QRect ORVAFreeFloatControl::getControlFrame(ORVAWidgetControl* control)
{
    return _layout && control && control->widget() ? _layout->frame(control->widget()) : QRect();
}

QPoint ORVAFreeFloatControl::getPos(ORVAWidgetControl* control)
{
    return getControlFrame(control).topLeft();
}

QSize ORVAFreeFloatControl::getSize(ORVAWidgetControl* control)
{
    return control && control->widget() ? getControlFrame(control).size() : QSize(-1, -1);
}

#include "moc_ORVAFreeFloatControl.cpp"
