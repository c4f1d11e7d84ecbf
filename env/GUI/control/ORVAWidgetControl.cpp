#include "ORVAWidgetControl.h"

#include "ORVABackgroundImageHandler.h"
#include "ORVACoreServices.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAWidgetControlContextInfo.h"

#include <array>
#include <cmath>
#include <limits>
#include <QApplication>
#include <QWhatsThis>
#include <QWidget>

int ORVAWidgetControl::_uniqAlignGroupCounter = 0;

ORVAWidgetControl::ORVAWidgetControl()
{
    const QString group = uniqueGroupString();
    _alignGroupX = group + QLatin1Char('X');
    _alignGroupY = group + QLatin1Char('Y');
}

ORVAWidgetControl::~ORVAWidgetControl()
{
    emit destroyedCommand(this);
    // Not the virtual call: subclasses are gone by now.
    ORVAWidgetControl::deregisterControl();
}

QString ORVAWidgetControl::uniqueGroupString()
{
    return QString::number(++_uniqAlignGroupCounter);
}

QWidget* ORVAWidgetControl::createWidget(
    ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, ORVAModule* module,
    ORVAWidgetControlContextInfo* contextInfo)
{
    static const QString* const styleTag = ORVATree::constString("style");

    _contextInfo = contextInfo;
    _tree = tree;
    _module = module;
    _windowID = contextInfo->windowID();
    _isSecondRun = contextInfo->isSecondRun();
    const float outerScale = contextInfo->scale();
    setupScaleFactor();
    contextInfo->setScale(_scaleFactor);
    inheritAlignGroups();

    ORVASmartPtr<ORVAStyle> ownStyle;
    if (ORVATree* definition = constFindLocal(styleTag)) {
        ownStyle =
            ORVAStyle::createStyle(definition, contextInfo->stylePrefix(), contextInfo->styleFallbackPrefix(), true);
        if (ownStyle) {
            ORVAStyle::push(ownStyle);
        }
    }

    setup(parent);
    if (_widget) {
        _widget->setFont(_widget->font());
        setParent(_widget);
        if (parent && !parent->isEnabled()) {
            _widget->setAttribute(Qt::WA_Disabled);
        }
        setupControlTags();
    }
    setupTypicalTags();
    setStyle(ORVAStyle::top());

    registerControl();
    contextInfo->pushWidgetControlAlignGroups(_alignGroupX, _alignGroupY);
    setupChildren();
    contextInfo->popWidgetControlAlignGroups();
    if (_widget) {
        setupExplicitSizeTags();
    }
    if (!_isSecondRun) {
        emit initCommand(this);
    }

    if (ownStyle) {
        ORVAStyle::pop();
        const bool looksLikeParent =
            parentControl && parentControl->style() &&
            ORVAStyle::areBrushesEqual(parentControl->style(), _style, QPalette::Window, QPalette::Active);
        if (_widget && !looksLikeParent) {
            _widget->setAutoFillBackground(true);
        }
    }
    contextInfo->setScale(outerScale);
    _contextInfo = nullptr;
    return _widget;
}

// Groups that begin with "_" are private to the container that made them, so containers inside don't join them.
void ORVAWidgetControl::inheritAlignGroups()
{
    const auto inherited = [](const QStringList& groups) {
        const QString group = groups.isEmpty() ? QString() : groups.last();
        return group.startsWith(QLatin1Char('_')) ? QString() : group;
    };
    const bool isField = _alignsWith == AlignsWith::Fields;
    const auto& groupsX = _contextInfo->childAlignGroupsX;
    const auto& groupsY = _contextInfo->childAlignGroupsY;
    const auto& groupsLabels = _contextInfo->childAlignGroupsLabels;

    if (_isContainer) {
        _childAlignGroupX = inherited(groupsX);
        _childAlignGroupY = inherited(groupsY);
    }
    if (!groupsX.isEmpty() && (!_isContainer || (isField && !_contextInfo->isInRow()))) {
        _alignGroupX = groupsX.last();
    }
    if (!groupsY.isEmpty() && (!_isContainer || isField)) {
        _alignGroupY = groupsY.last();
    }
    if (!groupsLabels.isEmpty() && _isContainer && !_alignGroupLabels.startsWith(QLatin1String("_none"))) {
        const bool takesPrivateGroups = isField || _alignsWith == AlignsWith::VectorFields;
        _alignGroupLabels = takesPrivateGroups ? groupsLabels.last() : inherited(groupsLabels);
    }
}

void ORVAWidgetControl::setupScaleFactor()
{
    static const QString* const scaleTag = ORVATree::constString("scale");
    static const auto factors = [] {
        std::array<float, 64> result{};
        for (size_t i = 0; i < result.size(); ++i) {
            result[i] = static_cast<float>(std::pow(1.2, static_cast<int>(i) - 32));
        }
        return result;
    }();

    _scaleFactor = _contextInfo->scale();
    if (ORVATree* scale = constFindLocal(scaleTag); scale && !_isSecondRun) {
        _scaleFactor *= factors[static_cast<size_t>(qBound(-32, scale->intValue(), 31) + 32)];
    }
}

void ORVAWidgetControl::setup(QWidget*)
{
    orvaWarning(metaObject()->className()) << "Not implemented";
}

void ORVAWidgetControl::setupTypicalTags() {}

void ORVAWidgetControl::setupChildren() {}

void ORVAWidgetControl::registerControl()
{
    static const QString* const nameTag = ORVATree::constString("name");
    if (ORVATree* name = constFindLocal(nameTag)) {
        setObjectName(_isSecondRun ? name->getValue() + QStringLiteral("Layout") : name->getValue());
        if (_module) {
            _module->registerControl(objectName(), this, _windowID);
            _registered = true;
        }
    }
    // Controls of menus are registered without a build.
    if (_contextInfo) {
        _contextInfo->setSecondRun(false);
    }
}

void ORVAWidgetControl::deregisterControl()
{
    if (!_registered) {
        return;
    }
    _registered = false;
    if (_module) {
        _module->deregisterControl(objectName(), this, _windowID);
    }
}

int ORVAWidgetControl::colSizeHint(int)
{
    return 1;
}

int ORVAWidgetControl::rowSizeHint(int)
{
    return 1;
}

bool ORVAWidgetControl::setColSize(int, int)
{
    return false;
}

bool ORVAWidgetControl::setRowSize(int, int)
{
    return false;
}

ORVAWidgetControl* ORVAWidgetControl::childControl(int, int)
{
    return nullptr;
}

void ORVAWidgetControl::postLayoutCall()
{
    static const struct
    {
        const QString* tag;
        QPalette::ColorRole role;
    } backgrounds[] = {
        {ORVATree::constString("bgMode"), QPalette::Window},
        {ORVATree::constString("editBgMode"), QPalette::Base},
        {ORVATree::constString("buttonBgMode"), QPalette::Button},
    };
    if (!_widget) {
        return;
    }
    for (const auto& background : backgrounds) {
        if (ORVATree* mode = constFindLocal(background.tag)) {
            new ORVABackgroundImageHandler(this, _widget, mode, background.role, 16, 16);
        }
    }
}

void ORVAWidgetControl::setSpacing(int) {}

int ORVAWidgetControl::spacing()
{
    return 0;
}

void ORVAWidgetControl::setMargin(int) {}

int ORVAWidgetControl::margin()
{
    return 0;
}

void ORVAWidgetControl::setSizeHint(const QSize&) {}

void ORVAWidgetControl::postWakeupCommand()
{
    emit wakeupCommand();
}

int ORVAWidgetControl::labelIndent()
{
    return 0;
}

void ORVAWidgetControl::setLabelIndent(int) {}

bool ORVAWidgetControl::verifyThatParentsHaveDifferentAlignGroups(const QString& groupX, const QString& groupY)
{
    const auto& enclosing = _contextInfo->widgetControlAlignGroupsStack();
    for (int i = enclosing.size() - 1; i >= 0; --i) {
        if (enclosing[i].first == groupX) {
            (orvaSemanticError(_tree) << "Control cannot have the same alignGroupX as its parent: ").escaped(groupX);
            return false;
        }
        if (enclosing[i].second == groupY) {
            (orvaSemanticError(_tree) << "Control cannot have the same alignGroupY as its parent: ").escaped(groupY);
            return false;
        }
    }
    return true;
}

void ORVAWidgetControl::setStyle(ORVAStyle* style)
{
    if (style == _style.get()) {
        return;
    }
    _style = style;
    if (_style) {
        applyStyle();
        applyQtStyle();
    }
}

void ORVAWidgetControl::applyQtStyle()
{
    QStyle* const qtStyle = _style->qtStyle();
    if (!_widget || qtStyle == QApplication::style()) {
        return;
    }
    // Qt hands it on to no widget within. A button whose menu opens late has a style of its own.
    QList<QWidget*> widgets = _widget->findChildren<QWidget*>();
    widgets.prepend(_widget);
    for (QWidget* widget : qAsConst(widgets)) {
        if (!widget->testAttribute(Qt::WA_SetStyle)) {
            widget->setStyle(qtStyle);
        }
    }
}

void ORVAWidgetControl::applyStyle()
{
    if (_widget && _style) {
        _widget->setFont(_style->titleFont(_scaleFactor));
        applyPalette(_widget, _style->defaultPalette());
    }
}

void ORVAWidgetControl::applyPalette(QWidget* widget, const QPalette& palette)
{
    // Most look like what is around them, and setting a palette tells all widgets below.
    if (widget->palette() != palette) {
        widget->setPalette(palette);
    }
}

void ORVAWidgetControl::applyEditStyle()
{
    if (_widget && _style) {
        _widget->setFont(_style->editFont(_scaleFactor));
        applyPalette(_widget, _style->defaultPalette());
    }
}

ORVATree* ORVAWidgetControl::findLocal(const QString& name) const
{
    return constFindLocal(ORVATree::constStringLookup(name));
}

ORVATree* ORVAWidgetControl::findLocalNoCase(const QString& name) const
{
    ORVATree* found = _tree ? _tree->findLocalNoCase(name) : nullptr;
    return found || !_prototype ? found : _prototype->findLocalNoCase(name);
}

ORVATree* ORVAWidgetControl::constFindLocal(const QString* constName) const
{
    ORVATree* found = _tree ? _tree->constFindLocal(constName) : nullptr;
    return found || !_prototype ? found : _prototype->constFindLocal(constName);
}

ORVAField* ORVAWidgetControl::lookupField(ORVATree* tree, const char* className, bool reportTypeErrors)
{
    return tree ? lookupField(tree->getValue(), tree, className, reportTypeErrors) : nullptr;
}

ORVAField*
ORVAWidgetControl::lookupField(const QString& name, ORVATree* tree, const char* className, bool reportTypeErrors)
{
    ORVAField* field = _module ? _module->lookupField(name, tree) : nullptr;
    if (!field) {
        orvaSemanticError(tree) << "Field not found";
        return nullptr;
    }
    if (className && !field->inherits(className)) {
        if (reportTypeErrors) {
            orvaSemanticError(tree) << "Field is not a " << className;
        }
        return nullptr;
    }
    return field;
}

ORVAWidgetControl* ORVAWidgetControl::findControlForWidget(const QWidget* widget)
{
    if (widget) {
        for (QObject* child : widget->children()) {
            if (auto* control = qobject_cast<ORVAWidgetControl*>(child)) {
                return control;
            }
        }
    }
    return nullptr;
}

ORVAWidgetControl* ORVAWidgetControl::findControlForWidgetUpwards(const QWidget* widget)
{
    for (; widget; widget = widget->parentWidget()) {
        if (ORVAWidgetControl* control = findControlForWidget(widget)) {
            return control;
        }
    }
    return nullptr;
}

void ORVAWidgetControl::adjustSize()
{
    if (!_widget) {
        orvaError(metaObject()->className()) << "Cannot adjust the size: the widget is NULL";
        return;
    }
    settleLayouts();
    _widget->adjustSize();
}

void ORVAWidgetControl::settleLayouts()
{
    // Each layout asks the one around it by a further event, and a call sends only those that wait already.
    constexpr int mostNested = 50;
    for (int i = 0; i < mostNested; ++i) {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    }
}

void ORVAWidgetControl::setEnabled(bool on)
{
    if (!_widget) {
        return;
    }
    _widget->setEnabled(on);
}

void ORVAWidgetControl::setVisible(bool on)
{
    if (!_widget) {
        return;
    }
    if (_widget->parentWidget() && _widget->isVisibleTo(_widget->parentWidget()) == on) {
        return;
    }
    _widget->setVisible(on);
}

bool ORVAWidgetControl::isVisible()
{
    return _widget && _widget->isVisibleTo(_widget->parentWidget()) && _widget->isVisible();
}

void ORVAWidgetControl::setFocus()
{
    if (_widget) {
        _widget->setFocus(Qt::OtherFocusReason);
    }
}

bool ORVAWidgetControl::hasFocus()
{
    return _widget && _widget->hasFocus();
}

void ORVAWidgetControl::setToolTip(const QString& text)
{
    if (_widget) {
        _widget->setToolTip(text);
    }
}

void ORVAWidgetControl::setWhatsThis(const QString& text)
{
    if (_widget) {
        _widget->setWhatsThis(text);
    }
}

void ORVAWidgetControl::setTitle(const QString&) {}

QString ORVAWidgetControl::windowHandle()
{
    return QStringLiteral("%1").arg(_widget ? _widget->winId() : 0, 8, 16, QLatin1Char('0'));
}

void ORVAWidgetControl::displayWhatsThis()
{
    displayWhatsThis(QString());
}

void ORVAWidgetControl::displayWhatsThis(const QString& text)
{
    if (!_widget) {
        return;
    }
    const QString shown = text.isEmpty() ? _widget->whatsThis() : text;
    if (!shown.isEmpty()) {
        QWhatsThis::showText(_widget->mapToGlobal(QPoint(_widget->width(), _widget->height())), shown, _widget);
    }
}

QString ORVAWidgetControl::applicationName()
{
    ORVAMacroModule* application = _module ? _module->applicationMacro() : nullptr;
    return application ? application->type() : QString();
}

QSize ORVAWidgetControl::size() const
{
    return _widget ? _widget->size() : QSize(-1, -1);
}

int ORVAWidgetControl::width() const
{
    return size().width();
}

int ORVAWidgetControl::height() const
{
    return size().height();
}

int ORVAWidgetControl::minWidth() const
{
    return minSize().width();
}

int ORVAWidgetControl::minHeight() const
{
    return minSize().height();
}

int ORVAWidgetControl::maxWidth() const
{
    return maxSize().width();
}

int ORVAWidgetControl::maxHeight() const
{
    return maxSize().height();
}

void ORVAWidgetControl::setMinWidth(int width)
{
    if (_widget) {
        _widget->setMinimumWidth(width);
    }
}

void ORVAWidgetControl::setMinHeight(int height)
{
    if (_widget) {
        _widget->setMinimumHeight(height);
    }
}

void ORVAWidgetControl::setMaxWidth(int width)
{
    if (_widget) {
        _widget->setMaximumWidth(width);
    }
}

void ORVAWidgetControl::setMaxHeight(int height)
{
    if (_widget) {
        _widget->setMaximumHeight(height);
    }
}

QSize ORVAWidgetControl::sizeHint() const
{
    return _widget ? _widget->sizeHint() : QSize(-1, -1);
}

QSize ORVAWidgetControl::minSize() const
{
    return _widget ? _widget->minimumSize() : QSize(-1, -1);
}

QSize ORVAWidgetControl::maxSize() const
{
    return _widget ? _widget->maximumSize() : QSize(-1, -1);
}

void ORVAWidgetControl::setMinSize(const QSize& size)
{
    if (_widget) {
        _widget->setMinimumSize(size);
    }
}

void ORVAWidgetControl::setMaxSize(const QSize& size)
{
    if (_widget) {
        _widget->setMaximumSize(size);
    }
}

void ORVAWidgetControl::updateLayout()
{
    if (!_widget) {
        return;
    }
    const auto controls = _widget->findChildren<ORVAWidgetControl*>();
    for (ORVAWidgetControl* control : controls) {
        if (control->_widget) {
            control->_widget->updateGeometry();
        }
    }
}

void ORVAWidgetControl::debugLayout()
{
    if (!_widget) {
        return;
    }
    const auto controls = _widget->findChildren<ORVAWidgetControl*>();
    for (ORVAWidgetControl* control : controls) {
        if (control->_widget) {
            const QSize minimum = control->_widget->minimumSizeHint();
            qDebug(
                "%s %s %s min %d %d", control->metaObject()->className(), qPrintable(control->objectName()),
                control->_widget->metaObject()->className(), minimum.width(), minimum.height());
        }
    }
}

ORVAWidgetControl* ORVAWidgetControl::control(const QString& name)
{
    return _module ? _module->controlForWindowID(name, _windowID) : nullptr;
}

QString ORVAWidgetControl::getType() const
{
    return QString::fromLatin1(metaObject()->className());
}

bool ORVAWidgetControl::acceptDrops() const
{
    return _widget && _widget->acceptDrops();
}

void ORVAWidgetControl::setAcceptDrops(bool on)
{
    if (_widget) {
        _widget->setAcceptDrops(on);
    }
}

void ORVAWidgetControl::raiseWidget()
{
    if (_widget) {
        _widget->raise();
    }
}

void ORVAWidgetControl::updateMaxSize()
{
    updateMaxSize(true);
}

void ORVAWidgetControl::updateMaxSize(bool force)
{
    if (!_widget) {
        return;
    }
    constexpr int unlimited = std::numeric_limits<int>::max();
    const auto limit = [force](int hint, int maximum) {
        hint = hint > 0 ? hint : unlimited;
        maximum = maximum > 0 ? maximum : unlimited;
        return force ? hint : qMin(hint, maximum);
    };
    const QSize hint = _widget->sizeHint();
    const int maximumWidth = limit(hint.width(), _widget->maximumWidth());
    const int maximumHeight = limit(hint.height(), _widget->maximumHeight());
    if (!_expandX && maximumWidth != unlimited) {
        _widget->setMaximumWidth(maximumWidth);
    }
    if (!_expandY && maximumHeight != unlimited) {
        _widget->setMaximumHeight(maximumHeight);
    }
}

bool ORVAWidgetControl::showODLFileForWidget(QWidget* widget)
{
    ORVAWidgetControl* control = findControlForWidgetUpwards(widget);
    if (!control || !control->_tree) {
        return false;
    }
    orvaPrefs->openFileAtPath(control->_tree->getFile(), control->_tree->getLine(), control->_module);
    return true;
}

bool ORVAWidgetControl::showHelpContextMenuForWidget(QWidget* widget)
{
    ORVAWidgetControl* control = findControlForWidgetUpwards(widget);
    if (!control) {
        return false;
    }
    ORVACoreServices::IDE()->showPopupMenu(control->_tree, control->_module);
    return true;
}

#include "moc_ORVAWidgetControl.cpp"
