#include "SoQtViewerProxy.h"

#include "kxApplicationProperties.h"

#include <QCoreApplication>
#include <QCursor>
#include <QDir>
#include <QPixmap>
#include <QWidget>

#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/Qt/SoQtRenderArea.h>

#include <map>

namespace {

std::map<int, QCursor> _cursors;
bool _arePredefinedCursorsLoaded = false;

struct PredefinedCursor
{
    int shape;
    const char* name;
    int hotSpotX;
    int hotSpotY;
};

/// The shapes 0 to 9 are those of the desktop.
constexpr std::pair<const char*, Qt::CursorShape> _desktopCursors[] = {
    {"defaultCursor", Qt::ArrowCursor},
    {"forbiddenCursor", Qt::ForbiddenCursor},
    {"pointingHandCursor", Qt::PointingHandCursor},
    {"openHandCursor", Qt::OpenHandCursor},
    {"closedHandCursor", Qt::ClosedHandCursor},
    {"moveAllCursor", Qt::SizeAllCursor},
    {"moveHoriCursor", Qt::SizeHorCursor},
    {"moveVertCursor", Qt::SizeVerCursor},
    {"moveFDiagCursor", Qt::SizeFDiagCursor},
    {"moveBDiagCursor", Qt::SizeBDiagCursor},
};

constexpr PredefinedCursor _imageCursors[] = {
    {SoViewerProxy::moveInOutCursor, "moveInOutCursor", 8, 7},
    {SoViewerProxy::rotateXCursor, "rotateXCursor", 10, 8},
    {SoViewerProxy::rotateYCursor, "rotateYCursor", 8, 10},
    {SoViewerProxy::rotateZCursor, "rotateZCursor", 8, 8},
    {SoViewerProxy::rotateXYCursor, "rotateXYCursor", 12, 12},
    {SoViewerProxy::zoomCursor, "zoomCursor", 7, 7},
    {SoViewerProxy::zoomInCursor, "zoomInCursor", 7, 7},
    {SoViewerProxy::zoomOutCursor, "zoomOutCursor", 7, 7},
    {SoViewerProxy::crossCursor, "crossCursor", 8, 8},
    {SoViewerProxy::crossPlusCursor, "crossPlusCursor", 8, 8},
    {SoViewerProxy::crossMinusCursor, "crossMinusCursor", 8, 8},
    {SoViewerProxy::crossMoveCursor, "crossMoveCursor", 8, 8},
    {SoViewerProxy::crossRotateCursor, "crossRotateCursor", 8, 8},
    {SoViewerProxy::crossRectCursor, "crossRectCursor", 8, 8},
    {SoViewerProxy::crossOvalCursor, "crossOvalCursor", 8, 8},
    {SoViewerProxy::crossVectorCursor, "crossVectorCursor", 8, 8},
    {SoViewerProxy::crossFreeFormCursor, "crossFreeFormCursor", 8, 8},
    {SoViewerProxy::crossPointCursor, "crossPointCursor", 8, 8},
    {SoViewerProxy::crossLineCursor, "crossLineCursor", 8, 8},
    {SoViewerProxy::crossCurveCursor, "crossCurveCursor", 8, 8},
    {SoViewerProxy::crossPolyLineCursor, "crossPolyLineCursor", 8, 8},
    {SoViewerProxy::crossPolygonCursor, "crossPolygonCursor", 8, 8},
    {SoViewerProxy::crossFillCursor, "crossFillCursor", 8, 8},
    {SoViewerProxy::crossLinkCursor, "crossLinkCursor", 8, 8},
    {SoViewerProxy::cross0Cursor, "cross0Cursor", 8, 8},
    {SoViewerProxy::cross1Cursor, "cross1Cursor", 8, 8},
    {SoViewerProxy::cross2Cursor, "cross2Cursor", 8, 8},
    {SoViewerProxy::cross3Cursor, "cross3Cursor", 8, 8},
    {SoViewerProxy::lutCursor, "lutCursor", 8, 8},
    {SoViewerProxy::slicingCursor, "slicingCursor", 8, 8},
};

/// Cursors hold pixmaps, which must not outlive the application.
void keepCursor(int shape, const QCursor& cursor)
{
    if (_cursors.empty()) {
        qAddPostRoutine([] {
            _cursors.clear();
            _arePredefinedCursorsLoaded = false;
        });
    }
    _cursors[shape] = cursor;
}

bool loadCursor(int shape, const QString& file, int hotSpotX, int hotSpotY)
{
    const QPixmap image(file);
    if (image.isNull()) {
        return false;
    }
    keepCursor(shape, QCursor(image, hotSpotX, hotSpotY));
    return true;
}

/// Takes the cursor from the application's own directory if it has one there.
bool overrideCursor(int shape, const char* name)
{
    static const QString directory =
        QString::fromUtf8(kx::ApplicationProperties::getString("OverrideCursorDirectory", nullptr));
    return !directory.isNull() &&
           loadCursor(shape, QDir(directory).absoluteFilePath(QLatin1String(name) + ".png"), -1, -1);
}

void loadPredefinedCursors()
{
    if (_arePredefinedCursorsLoaded) {
        return;
    }
    int shape = 0;
    for (const auto& [name, desktopShape] : _desktopCursors) {
        if (!overrideCursor(shape, name)) {
            keepCursor(shape, QCursor(desktopShape));
        }
        ++shape;
    }
    for (const PredefinedCursor& cursor : _imageCursors) {
        if (!overrideCursor(cursor.shape, cursor.name)) {
            const QString file = QStringLiteral(":/cursors/%1.png").arg(QLatin1String(cursor.name));
            loadCursor(cursor.shape, file, cursor.hotSpotX, cursor.hotSpotY);
        }
    }
    _arePredefinedCursorsLoaded = true;
}

} // namespace

SoQtViewerProxy::SoQtViewerProxy(SoQtRenderArea* renderArea) : _renderArea(renderArea) {}

int SoQtViewerProxy::getCursor() const
{
    return _cursor;
}

void SoQtViewerProxy::setCursor(int shape)
{
    if (shape >= 0) {
        _cursor = shape;
    }
}

bool SoQtViewerProxy::hasShape(int shape)
{
    return _cursors.count(shape) > 0;
}

int SoQtViewerProxy::defineCursor(const char* fileName, int hotSpotX, int hotSpotY, int shape)
{
    if (shape < 0) {
        shape = getNextFreeShapeID();
    }
    return hasShape(shape) || forceDefineCursor(shape, fileName, hotSpotX, hotSpotY) ? shape : -1;
}

bool SoQtViewerProxy::forceDefineCursor(int shape, const char* fileName, int hotSpotX, int hotSpotY)
{
    return loadCursor(shape, QString::fromLatin1(fileName), hotSpotX, hotSpotY);
}

void SoQtViewerProxy::resetCursorCB(void* proxy, SoAction* action)
{
    if (proxy && action->isOfType(SoHandleEventAction::getClassTypeId())) {
        static_cast<SoQtViewerProxy*>(proxy)->_cursor = -1;
    }
}

void SoQtViewerProxy::evaluateCursorCB(void* proxy, SoAction* action)
{
    if (!proxy || !action->isOfType(SoHandleEventAction::getClassTypeId())) {
        return;
    }
    const auto* self = static_cast<SoQtViewerProxy*>(proxy);
    if (!self->_renderArea || !self->_renderArea->getGLWidget()) {
        return;
    }
    loadPredefinedCursors();
    const auto found = _cursors.find(self->_cursor);
    self->_renderArea->getGLWidget()->setCursor(found == _cursors.end() ? QCursor() : found->second);
}
