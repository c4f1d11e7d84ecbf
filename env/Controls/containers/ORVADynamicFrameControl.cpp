#include "ORVADynamicFrameControl.h"

#include "ORVAFlagGuard.h"
#include "ORVAGLWidgets.h"
#include "ORVAMessage.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAWidgetControlFactory.h"
#include "ORVAWindowControl.h"

#include <memory>
#include <QDir>
#include <QScrollArea>
#include <QVBoxLayout>

void ORVADynamicFrameControl::setup(QWidget* parent)
{
    _container = new ORVAAccessibleSizeHintWidget(parent);
    auto* layout = new QVBoxLayout(_container);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(2);
    _widget = _container;
}

void ORVADynamicFrameControl::setupChildren()
{
    static const QString* const fileTag = ORVATree::constString("contentFile");
    _contentContext = *_contextInfo;
    _building = true;
    if (ORVATree* file = constFindLocal(fileTag)) {
        setContentFile(file->getValue());
    }
    _building = false;
}

void ORVADynamicFrameControl::setSizeHint(const QSize& size)
{
    if (_container) {
        _container->setSizeHint(size);
        _container->updateGeometry();
    }
}

void ORVADynamicFrameControl::setContentFile(const QString& file)
{
    setContent({file, QString()});
}

void ORVADynamicFrameControl::setContentString(const QString& string)
{
    setContent({QString(), string});
}

void ORVADynamicFrameControl::setContent(const Source& source)
{
    _next = source;
    if (_isExchanging) {
        return;
    }
    constexpr int mostExchanges = 100;
    const ORVAFlagGuard exchanging(this, _isExchanging);
    ORVAWindowControl::applyTyped(_container);
    if (!exchanging.ownerLives()) {
        return;
    }
    _next = source; // also if a script that heard of a text has asked for another
    for (int count = 0; _next && _module; ++count) {
        const Source next = *std::exchange(_next, std::nullopt);
        if (count == mostExchanges) {
            orvaSemanticError(_tree) << "The contents replace one another without end";
            return;
        }
        showContent(next);
    }
}

void ORVADynamicFrameControl::showContent(const Source& source)
{
    // A file whose own frame shows that file again would never end.
    static QStringList filesBeingShown;
    const QString path = QDir::cleanPath(source.file);
    if (!path.isEmpty() && filesBeingShown.contains(path)) {
        orvaSemanticError(_tree).escaped(QStringLiteral("A content file cannot contain itself: ") + source.file);
        return;
    }
    removeContent();
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    const bool isParsed = path.isEmpty() ? parser->parseORVAODLString(source.text) : parser->parseORVAODL(source.file);
    if (!isParsed || parser->getTree()->count() == 0) {
        return;
    }
    _contentTree = parser->getTree()->getChild(0);
    const QObjectList before = _container->children();
    filesBeingShown.append(path);
    buildContent();
    filesBeingShown.removeLast();
    for (QObject* child : _container->children()) {
        if (!before.contains(child)) {
            _content.append(child);
        }
    }
}

void ORVADynamicFrameControl::removeContent()
{
    _contentTree = nullptr;
    // The button whose script exchanges the content may be part of it, so it goes later. Its names are free at once,
    // and of its commands only the farewell is still to run.
    for (const QPointer<QObject>& part : std::exchange(_content, {})) {
        if (!part) {
            continue;
        }
        const QObjectList objects = part->findChildren<QObject*>() << part;
        for (QObject* object : objects) {
            if (auto* control = qobject_cast<ORVAWidgetControl*>(object)) {
                control->deregisterControl();
            } else if (auto* handler = qobject_cast<ORVAScriptSignalHandler*>(object)) {
                handler->blockSignals(handler->commandTag() != QLatin1String("destroyedCommand"));
            }
        }
        if (auto* widget = qobject_cast<QWidget*>(part)) {
            _container->layout()->removeWidget(widget);
            ORVAWindowControl::hideForGood(widget);
        }
        part->deleteLater();
    }
}

void ORVADynamicFrameControl::buildContent()
{
    orvaPrefs->runValidatorOnTree(_contentTree);
    ORVAWidgetControlContextInfo contextInfo(_contentContext);
    ORVAStyle::push(_style);
    QWidget* content =
        ORVAWidgetControlFactory::createSubPanel(this, _container, _contentTree, QString(), _module, &contextInfo);
    ORVAStyle::pop();

    if (!content) {
        return;
    }
    _container->layout()->addWidget(content);
    if (qobject_cast<QScrollArea*>(content)) {
        content->setFocusProxy(orvaFindGLWidget(content));
    }
    if (!_building) {
        content->show();
        _container->updateGeometry();
    }
}

#include "moc_ORVADynamicFrameControl.cpp"
