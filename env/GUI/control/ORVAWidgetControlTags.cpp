// The tags that every control understands.

#include "ORVAEnumResolve.h"
#include "ORVAFieldExpressionEvaluator.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAWidgetControl.h"
#include "ORVAWidgetControlDropHandler.h"
#include "ORVAWidgetControlResizeHandler.h"

#include <algorithm>
#include <QWidget>

namespace {

const QString& noAlignGroup()
{
    static const QString text = QStringLiteral("__invalid__align__group__");
    return text;
}

/// The tags of one group, interned once: the fields stand in the order in which they are read.
struct ControlTags
{
    const QString* visible = ORVATree::constString("visible");
    const QString* enabled = ORVATree::constString("enabled");
    const QString* tooltip = ORVATree::constString("tooltip");
    const QString* whatsThis = ORVATree::constString("whatsThis");
    const QString* expandX = ORVATree::constString("expandX");
    const QString* expandY = ORVATree::constString("expandY");
    const QString* stretchX = ORVATree::constString("stretchX");
    const QString* stretchY = ORVATree::constString("stretchY");
    const QString* alignGroupX = ORVATree::constString("alignGroupX");
    const QString* alignGroupY = ORVATree::constString("alignGroupY");
    const QString* labelAlignGroup = ORVATree::constString("labelAlignGroup");
    const QString* childAlignGroup = ORVATree::constString("childAlignGroup");
    const QString* childAlignGroupX = ORVATree::constString("childAlignGroupX");
    const QString* childAlignGroupY = ORVATree::constString("childAlignGroupY");
};

struct CommandTags
{
    const QString* droppedFileCommand = ORVATree::constString("droppedFileCommand");
    const QString* droppedObjectCommand = ORVATree::constString("droppedObjectCommand");
    const QString* resizeCommand = ORVATree::constString("resizeCommand");
};

struct SizeTags
{
    const QString* acceptDrops = ORVATree::constString("acceptDrops");
    const QString* mw = ORVATree::constString("mw");
    const QString* mh = ORVATree::constString("mh");
    const QString* maxw = ORVATree::constString("maxw");
    const QString* maxh = ORVATree::constString("maxh");
    const QString* fw = ORVATree::constString("fw");
    const QString* fh = ORVATree::constString("fh");
    const QString* w = ORVATree::constString("w");
    const QString* h = ORVATree::constString("h");
    const QString* pw = ORVATree::constString("pw");
    const QString* ph = ORVATree::constString("ph");
};

} // namespace

void ORVAWidgetControl::setupControlTags()
{
    static const ControlTags tags;

    if (!_isSecondRun) {
        if (ORVATree* visible = constFindLocal(tags.visible); visible && !visible->boolValue()) {
            _widget->hide();
        }
        if (ORVATree* enabled = constFindLocal(tags.enabled)) {
            setEnabled(enabled->boolValue());
        }
    }
    const auto translated = [this](ORVATree* text) { return _module ? _module->translate(text) : text->getValue(); };
    if (ORVATree* tooltip = constFindLocal(tags.tooltip)) {
        _widget->setToolTip(translated(tooltip));
    }
    if (ORVATree* whatsThis = constFindLocal(tags.whatsThis)) {
        _widget->setWhatsThis(translated(whatsThis));
    }

    QSizePolicy policy = _widget->sizePolicy();
    if (ORVATree* expand = constFindLocal(tags.expandX)) {
        policy.setHorizontalPolicy(ORVAEnumResolve::sizePolicy(expand, QSizePolicy::Fixed, &_expandX));
    }
    if (ORVATree* expand = constFindLocal(tags.expandY)) {
        policy.setVerticalPolicy(ORVAEnumResolve::sizePolicy(expand, QSizePolicy::Fixed, &_expandY));
    }
    if (ORVATree* stretch = constFindLocal(tags.stretchX)) {
        policy.setHorizontalStretch(stretch->scaledIntValue(_scaleFactor) & 0xff);
    }
    if (ORVATree* stretch = constFindLocal(tags.stretchY)) {
        policy.setVerticalStretch(stretch->scaledIntValue(_scaleFactor) & 0xff);
    }
    _widget->setSizePolicy(policy);

    if (!_isSecondRun) {
        setupFieldExpression("dependsOn", SLOT(setEnabled(bool)));
        setupFieldExpression("visibleOn", SLOT(setVisible(bool)));
    }

    const auto group = [this](const QString* tag, const QString& otherwise) {
        ORVATree* found = constFindLocal(tag);
        return found ? found->getValue() : otherwise;
    };
    const QString groupX = group(tags.alignGroupX, noAlignGroup());
    const QString groupY = group(tags.alignGroupY, noAlignGroup());
    if (!_isSecondRun && verifyThatParentsHaveDifferentAlignGroups(groupX, groupY)) {
        _alignGroupX = groupX == noAlignGroup() ? _alignGroupX : groupX;
        _alignGroupY = groupY == noAlignGroup() ? _alignGroupY : groupY;
    }
    _alignGroupLabels = group(tags.labelAlignGroup, _alignGroupLabels);
    _childAlignGroupX = group(tags.childAlignGroupX, group(tags.childAlignGroup, _childAlignGroupX));
    _childAlignGroupY = group(tags.childAlignGroupY, _childAlignGroupY);
}

void ORVAWidgetControl::setupFieldExpression(const char* tag, const char* slot)
{
    ORVATree* expression = constFindLocal(ORVATree::constString(tag));
    if (!expression || !_module) {
        return;
    }
    auto* evaluator = new ORVAFieldExpressionEvaluator(this, expression, _module);
    connect(evaluator, SIGNAL(resultChanged(bool)), this, slot);
    evaluator->evaluate();
}

void ORVAWidgetControl::setupCommandTags()
{
    static const CommandTags tags;
    static const QMap<QString, QString> commands = {
        {QStringLiteral("droppedFileCommand"), QStringLiteral("droppedFileCommand(const QString&)")},
        {QStringLiteral("droppedObjectCommand"), QStringLiteral("droppedObjectCommand(QObject*)")},
        {QStringLiteral("resizeCommand"), QStringLiteral("resizeCommand()")},
        {QStringLiteral("initCommand"), QStringLiteral("initCommand(ORVAWidgetControl*)")},
        {QStringLiteral("destroyedCommand"), QStringLiteral("destroyedCommand(ORVAWidgetControl*)")},
    };
    if (_module) {
        ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, commands);
    }

    if (constFindLocal(tags.droppedFileCommand) || constFindLocal(tags.droppedObjectCommand)) {
        _widget->setAcceptDrops(true);
        auto* handler = new ORVAWidgetControlDropHandler(this, _widget);
        connect(handler, &ORVAWidgetControlDropHandler::fileDropped, this, &ORVAWidgetControl::droppedFileCommand);
        connect(handler, &ORVAWidgetControlDropHandler::objectDropped, this, &ORVAWidgetControl::droppedObjectCommand);
        const auto parts = constFindLocal(tags.droppedFileCommand) ? _widget->findChildren<QWidget*>() : QWidgetList();
        for (QWidget* part : parts) {
            // A line would take the file as a text, and a list would refuse it.
            if (part->acceptDrops() && findControlForWidgetUpwards(part) == this) {
                part->installEventFilter(handler);
            }
        }
    }
    if (constFindLocal(tags.resizeCommand)) {
        auto* handler = new ORVAWidgetControlResizeHandler(this, _widget);
        connect(handler, &ORVAWidgetControlResizeHandler::resized, this, &ORVAWidgetControl::resizeCommand);
    }
}

void ORVAWidgetControl::setupExplicitSizeTags()
{
    static const SizeTags tags;
    if (_isSecondRun) {
        return;
    }
    setupCommandTags();
    if (ORVATree* accept = constFindLocal(tags.acceptDrops)) {
        _widget->setAcceptDrops(accept->boolValue());
    }

    const auto scaled = [this](const QString* tag, auto apply) {
        ORVATree* size = constFindLocal(tag);
        if (size) {
            apply(size->scaledIntValue(_scaleFactor));
        }
        return size;
    };
    scaled(tags.mw, [this](int size) { setMinWidth(size); });
    scaled(tags.mh, [this](int size) { setMinHeight(size); });
    scaled(tags.maxw, [this](int size) { _widget->setMaximumWidth(size); });
    scaled(tags.maxh, [this](int size) { _widget->setMaximumHeight(size); });
    scaled(tags.fw, [this](int size) { _widget->setFixedWidth(size); });
    scaled(tags.fh, [this](int size) { _widget->setFixedHeight(size); });

    // Asking a container for its size hint takes as long as laying it out.
    const QString* const preferredTags[] = {tags.w, tags.h, tags.pw, tags.ph};
    if (std::none_of(
            std::begin(preferredTags), std::end(preferredTags), [this](auto tag) { return constFindLocal(tag); })) {
        return;
    }
    QSize preferred = _widget->sizeHint();
    bool isNumber = false;
    ORVATree* width = scaled(tags.w, [&](int size) { preferred.setWidth(size); });
    if (width && (width->intValue(&isNumber), isNumber)) {
        setMinWidth(preferred.width());
    }
    ORVATree* height = scaled(tags.h, [&](int size) { preferred.setHeight(size); });
    if (height && (height->intValue(&isNumber), isNumber)) {
        setMinHeight(preferred.height());
    }
    scaled(tags.pw, [&](int size) { preferred.setWidth(size); });
    scaled(tags.ph, [&](int size) { preferred.setHeight(size); });
    setSizeHint(preferred);
}

bool ORVAWidgetControl::shouldExpandCheck(ORVATree* tree)
{
    bool expand = false;
    ORVAEnumResolve::sizePolicy(tree, QSizePolicy::Fixed, &expand);
    return expand;
}

Qt::Alignment ORVAWidgetControl::getAlignmentFlags() const
{
    static const QString* const alignX = ORVATree::constString("alignX");
    static const QString* const alignY = ORVATree::constString("alignY");
    return ORVAEnumResolve::alignmentFlags(constFindLocal(alignY), constFindLocal(alignX), {}, {});
}
