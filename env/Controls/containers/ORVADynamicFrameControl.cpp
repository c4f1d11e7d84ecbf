#include "ORVADynamicFrameControl.h"

#include "ORVAGLWidgets.h"
#include "ORVAMessage.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAWidgetControlFactory.h"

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
    // A file whose own frame shows that file again would never end.
    static QStringList filesBeingShown;
    const QString path = QDir::cleanPath(file);
    if (filesBeingShown.contains(path)) {
        orvaSemanticError(_tree).escaped(QStringLiteral("A content file cannot contain itself: ") + file);
        return;
    }
    filesBeingShown.append(path);
    setContent([&file](ORVAODLParser& parser) { parser.parseORVAODL(file); });
    filesBeingShown.removeLast();
}

void ORVADynamicFrameControl::setContentString(const QString& string)
{
    setContent([&string](ORVAODLParser& parser) { parser.parseORVAODLString(string); });
}

template <class Parse> void ORVADynamicFrameControl::setContent(Parse parse)
{
    if (!_module) {
        return;
    }
    removeContent();
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parse(*parser);
    ORVATree* const root = parser->getTree();
    if (root && root->count() > 0) {
        _contentTree = root->getChild(0);
        buildContent();
    }
}

void ORVADynamicFrameControl::removeContent()
{
    _contentTree = nullptr;
    if (!_content) {
        return;
    }
    // The button whose script exchanges the content may be part of it, so it goes later; its names are free at once.
    const auto controls = _content->findChildren<ORVAWidgetControl*>();
    for (ORVAWidgetControl* control : controls) {
        control->deregisterControl();
    }
    _container->layout()->removeWidget(_content);
    _content->hide();
    _content->deleteLater();
    _content = nullptr;
}

void ORVADynamicFrameControl::buildContent()
{
    orvaPrefs->runValidatorOnTree(_contentTree);
    ORVAWidgetControlContextInfo contextInfo(_contentContext);
    ORVAStyle::push(_style);
    QWidget* content =
        ORVAWidgetControlFactory::createSubPanel(this, _container, _contentTree, QString(), _module, &contextInfo);
    ORVAStyle::pop();
    _content = content;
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
