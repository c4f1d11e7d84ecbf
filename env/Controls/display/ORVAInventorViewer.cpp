#include "ORVAInventorViewer.h"

#include "ORVAAccessibleSizeHint.h"
#include "ORVAGLWidgets.h"
#include "ORVAInventorModule.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVASecureTimer.h"
#include "ORVASoNodeField.h"
#include "sceneBridge.h"
#include "sceneBridgeGUI.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QHBoxLayout>

/// Holds the viewer node's viewer. A right click in the viewer is none of the panel's.
class ORVAInventorViewerDummy : public ORVAAccessibleSizeHintWidget
{
public:
    using ORVAAccessibleSizeHintWidget::ORVAAccessibleSizeHintWidget;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override { event->accept(); }
};

ORVAInventorViewer::ORVAInventorViewer(QWidget* parent, const QString& name, Qt::WindowFlags flags)
    : QFrame(parent, flags), _container(new ORVAInventorViewerDummy(this)), _timer(new ORVASecureTimer(this))
{
    setObjectName(name);
    setProperty(orvaSceneViewerProperty, true);
    for (QWidget* widget : {static_cast<QWidget*>(this), static_cast<QWidget*>(_container)}) {
        auto* const layout = new QHBoxLayout(widget);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
    }
    _container->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    _container->hide();
    layout()->addWidget(_container);
    _timer->setSingleShot(true);
    connect(_timer, &QTimer::timeout, this, &ORVAInventorViewer::delayedShow);
}

ORVAInventorViewer::~ORVAInventorViewer()
{
    releaseViewer();
}

void ORVAInventorViewer::releaseViewer()
{
    if (!_viewerNode) {
        return;
    }
    InvViewerNodeSetHandleEventCB(_viewerNode, nullptr, nullptr);
    if (_viewer) {
        InvViewerNodeDeleteViewer(_viewerNode, _viewer);
        qDeleteAll(_container->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly));
    }
    // Not before: a viewer that records hands over its movie when it goes.
    InvViewerNodeSetGenerateMovieCB(_viewerNode, nullptr, nullptr);
    InvNodeUnref(_viewerNode);
    _viewer = nullptr;
    _viewerNode = nullptr;
}

void ORVAInventorViewer::setHandleEventCB(HandleEventCB* callback, void* userData)
{
    _handleEventCB = callback;
    _handleEventData = userData;
    if (_viewerNode) {
        InvViewerNodeSetHandleEventCB(_viewerNode, callback, userData);
    }
}

void ORVAInventorViewer::setMovieCB(MovieCB* callback, void* userData)
{
    _movieCB = callback;
    _movieData = userData;
    if (_viewerNode) {
        InvViewerNodeSetGenerateMovieCB(_viewerNode, callback, userData);
    }
}

// --- the viewer ------------------------------------------------------------------------------------------------------

void ORVAInventorViewer::createViewer(ORVASoNodeField* field)
{
    createViewer(field, false, QString());
}

void ORVAInventorViewer::createViewer(ORVASoNodeField* field, bool clone)
{
    createViewer(field, clone, QString());
}

void ORVAInventorViewer::createViewer(ORVASoNodeField* field, bool clone, const QString& type)
{
    if (!field) {
        return;
    }
    void* const scene = field->value();
    void* node = nullptr;
    if ((type.isEmpty() || type == field->nodeType()) && field->isNodeDerivedFrom(QStringLiteral("SoViewerNode"))) {
        node = scene;
    } else {
        const bool isSceneType = type.isEmpty() || type == field->nodeType();
        node = createViewerNodeForType(isSceneType ? QStringLiteral("SoExaminerViewer") : type);
        if (!node) {
            return;
        }
        if (scene) {
            InvGroupAddChild(node, scene);
        }
        clone = false;
    }

    const bool isShown = InvViewerNodeIsViewerCreated(node);
    if (isShown && !clone) {
        orvaWarning(metaObject()->className())
            << "cloning viewer even if cloning was not wanted because viewer is shown twice";
    }
    if (isShown || clone) {
        node = cloneViewerNode(node);
    }

    // A new viewer would take the keyboard from whoever types elsewhere in the window.
    const QWidget* const focus = window()->focusWidget();
    const bool isElsewhere =
        focus && focus->isVisible() && !focus->isAncestorOf(_container) && !_container->isAncestorOf(focus);
    _container->setEnabled(!isElsewhere || window()->property("keyboardPassesOn").toBool());
    InvNodeRef(node);
    releaseViewer();
    _viewerNode = node;
    setHandleEventCB(_handleEventCB, _handleEventData);
    setMovieCB(_movieCB, _movieData);
    _viewer = InvViewerNodeCreateViewer(_viewerNode, static_cast<QWidget*>(_container), scene);
    _container->setEnabled(true);
    if (!_viewer) {
        orvaError(metaObject()->className()) << "failed to create viewer";
    }
}

void* ORVAInventorViewer::createViewerNodeForType(const QString& type)
{
    ORVATree* const definition = ORVAModuleDatabase::self()->findUpdatedModule(type);
    if (!definition) {
        orvaError(metaObject()->className()).escaped(QStringLiteral("Could not find viewer of type ") + type);
        return nullptr;
    }
    void* const node = ORVAInventorModule::createInventorNode(definition);
    if (!node || !InvNodeIsDerivedFrom(node, "SoViewerNode")) {
        orvaError(metaObject()->className()).escaped(QStringLiteral("Could not create viewer of type ") + type);
        if (node) {
            InvNodeRef(node);
            InvNodeUnref(node);
        }
        return nullptr;
    }
    return node;
}

void* ORVAInventorViewer::cloneViewerNode(void* node)
{
    void* const copy = InvNodeCopy(node);
    if (!copy) {
        return node;
    }
    InvViewerNodeSyncFromViewerNode(copy, node);
    InvGroupAddChild(copy, node);
    return copy;
}

void ORVAInventorViewer::setFieldValues(const QString& values)
{
    if (_viewerNode) {
        InvNodeSetValues(_viewerNode, values.toLatin1().constData());
    }
}

void ORVAInventorViewer::disableMenu()
{
    if (_viewerNode && InvNodeIsDerivedFrom(_viewerNode, "SoExaminerViewer")) {
        InvNodeSetFieldValue(_viewerNode, "popupMenuEnabled", "FALSE");
    }
}

// --- showing ---------------------------------------------------------------------------------------------------------

void ORVAInventorViewer::showViewer()
{
    if (!_showDelayed) {
        _container->show();
    } else {
        _showPending = true;
        _timer->start(0);
    }
}

void ORVAInventorViewer::delayedShow()
{
    if (_showPending) {
        _showPending = false;
        _container->show();
    }
}

void ORVAInventorViewer::hideViewer()
{
    _showPending = false;
    _container->hide();
}

void ORVAInventorViewer::showEvent(QShowEvent* event)
{
    showViewer();
    QFrame::showEvent(event);
}

void ORVAInventorViewer::hideEvent(QHideEvent* event)
{
    hideViewer();
    // That of a minimised window comes back for a picture.
    _showPending = event->spontaneous();
    QFrame::hideEvent(event);
}

void ORVAInventorViewer::setSizeHint(const QSize& size)
{
    _container->setSizeHint(size);
    if (isVisible()) {
        updateGeometry();
    } else if (parentWidget()) {
        QApplication::postEvent(parentWidget(), new QEvent(QEvent::LayoutRequest));
        QApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    }
}

QSize ORVAInventorViewer::sizeHint() const
{
    return _container->sizeHint();
}

#include "moc_ORVAInventorViewer.cpp"
