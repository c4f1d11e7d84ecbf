// How modules get into the network view, and how the view gets to its modules.

#include "DicomTagList.h"
#include "ORVABasics.h"
#include "ORVAField.h"
#include "ORVAGLNetworkView.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVANewModuleMimeData.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"
#include "ORVAUndoManager.h"
#include "ORVAUtils.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QTimerEvent>

#include <algorithm>
#include <cmath>

namespace {

/// Further modules lie so much further to the right and below.
constexpr int cascadeStep = 16;
// In world units, for repeated additions at one place and for several files dropped together.
constexpr int showAllInterval = 50; // ms
// Share of the way per tick. With 50 ms between ticks the view arrives after about a quarter of a
// second.
constexpr float showAllStep = 0.2F;
const QString loaderTag = QStringLiteral("FileFormatLoader");

/// The same for all DICOM images that open together, whichever of them is named. Empty for any other file.
QString seriesOf(const QString& file)
{
    // Reading a pipe may never end.
    if (!QFileInfo(file).isFile()) {
        return {};
    }
    const DicomTagList tags(QFile::encodeName(file).constData(), 0, nullptr);
    // An image has rows. Other files, DICOM or not, get no series and are opened one by one.
    if (!tags.byName("Rows")) {
        return {};
    }
    // The key is the folder plus the series, so 200 slices of one series in one folder share it
    // and open once. A file without a series, or with more than one frame, is complete in itself
    // and has its own path as key.
    const DicomTag* const series = tags.byName("SeriesInstanceUID");
    const DicomTag* const frames = tags.byName("NumberOfFrames");
    const bool isAlone = !series || (frames && frames->getInteger(0) > 1);
    return isAlone ? file : QFileInfo(file).path() + QLatin1Char('/') + QString::fromStdString(series->getString());
}

/// Unless a command of the module's own says what to do with dropped files.
bool opensDroppedFiles(const ORVAModule& module)
{
    // Both must hold: the module has no drop command, and the preferences list its type as a file
    // loader. dropEvent() then fills the module's file name field instead of passing the event on.
    const ORVATree* const commands = module.odlTree()->findLocal(QStringLiteral("Commands"));
    return !(commands && commands->findLocal(QStringLiteral("droppedFileCommand"))) &&
           orvaPrefs->globalTree()->findLocal(loaderTag, module.type(), ORVATree::MatchNameAndValue);
}

} // namespace

// --- adding modules --------------------------------------------------------------------------------------------------

ORVAModule* ORVAGLNetworkView::addModuleAtPoint(const QString& name, const QPoint& p, bool topleft)
{
    // Null without a network or when the module can't be created. Selection, recent modules and
    // focus are then left alone.
    ORVAModule* const module = _network ? _network->createModule(name) : nullptr;
    if (!module) {
        return nullptr;
    }
    module->setFrame(QRect(p, QSize(0, 0)));
    module->updateLayout();
    // The layout works on an empty frame at p and may change it, so the corner is set afterwards.
    if (topleft) {
        module->setFrameTopLeft(p.x(), p.y());
    }
    // The new module ends up as the only one selected, and listeners hear of it once, after both
    // changes.
    _network->deselectAll();
    module->setSelected(true);
    _network->emitSelectionChanged();
    ORVAModuleDatabase::self()->addRecentModule(name);
    setFocus(Qt::OtherFocusReason);
    updateView();
    return module;
}

QPoint ORVAGLNetworkView::viewCenter() const
{
    return mapViewToWorld({width() / 2, height() / 2});
}

ORVAModule* ORVAGLNetworkView::addModuleAtCenter(const QString& name)
{
    const QPoint center = viewCenter();
    // Counts additions while the view stays put: the third one lies 2 * 16 = 32 units to the right
    // and below the first. Once the view has moved, the count starts again at 0.
    _centerRepeats = center == _lastCenter ? _centerRepeats + 1 : 0;
    _lastCenter = center;
    return addModuleAtPoint(name, center + _centerRepeats * QPoint(cascadeStep, cascadeStep), true);
}

void ORVAGLNetworkView::pasteSelection()
{
    if (!_network) {
        return;
    }
    const int count = _network->modules().size();
    _network->pasteSelection();
    if (_network->modules().size() == count) {
        // What is selected was not pasted, and stays where it is.
        return;
    }
    const QRect pasted = _network->getModulesUnionRect(true);
    // Brings the middle of the pasted modules to the middle of the view. With a view centre of
    // (500, 300), a rectangle of 200 x 80 at (100, 100) moves by (300, 160). Snapping comes after
    // this, since the move can end off the grid.
    _network->translateSelection(viewCenter() - pasted.topLeft() - QPoint(pasted.width() / 2, pasted.height() / 2));
    _network->snapSelectionToGrid();
    updateView();
}

// --- drops -----------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::dragEnterEvent(QDragEnterEvent* event)
{
    // Any URL is welcome here. Whether something can open it is found out only on the drop.
    if (ORVANewModuleMimeData::canDecode(event->mimeData()) || event->mimeData()->hasUrls()) {
        event->acceptProposedAction();
    }
}

void ORVAGLNetworkView::dropEvent(QDropEvent* event)
{
    if (!_network) {
        return;
    }
    const QPoint worldPoint = mapViewToWorld(event->pos());
    ORVAModule* const module = _network->getModuleAt(worldPoint);
    // A module that takes the data handles the drop itself, except for a file loader, which goes
    // through openFiles() below and is passed on as its target.
    if (module && module->acceptable(event->mimeData()) && !opensDroppedFiles(*module)) {
        module->dropEvent(event);
        return;
    }
    if (event->mimeData()->hasUrls()) {
        event->acceptProposedAction();
        openFiles(ORVAUtils::getLocalFilesFromUrls(event->mimeData()->urls()), worldPoint, module);
        return;
    }
    const QString name = ORVANewModuleMimeData::decode(event->mimeData());
    if (!name.isEmpty()) {
        addModuleAtPoint(name, worldPoint);
        event->acceptProposedAction();
    }
}

void ORVAGLNetworkView::openFiles(const QStringList& files, QPoint worldPoint, QPointer<ORVAModule> target)
{
    // Held until the method returns, so that the group spans all the files.
    const auto group = ORVAUndoManager::group(_network->undoManager());
    QStringList openSeries;
    for (const QString& file : files) {
        if (file.endsWith(QLatin1String(".orva"))) {
            orvaPrefs->openFileAtPath(file);
            continue;
        }
        const QString series = seriesOf(file);
        // The list also collects the empty keys of ordinary files, which must not count as repeats
        // of each other.
        if (!series.isEmpty() && openSeries.contains(series)) {
            continue;
        }
        // Noted before a loader is tried, so a series that nobody can load beeps once and not for
        // each slice.
        openSeries += series;
        // Scanners give their images any name.
        if (!addFileFormatLoaderModule(file, orvaStringGetFileExtension(file).toLower(), worldPoint, target) &&
            (series.isEmpty() || !addFileFormatLoaderModule(file, QStringLiteral("dcm"), worldPoint, target))) {
            QApplication::beep();
        }
    }
}

// Tries the loaders in the order of the preferences until one takes the file. On success it moves
// worldPoint on for the next file and, if the target was used, clears it. Of two files dropped on
// a fitting loader, the first goes into that module and the second gets a module of its own. The
// extension has to match the listed spelling, hence the lower case in openFiles().
bool ORVAGLNetworkView::addFileFormatLoaderModule(
    const QString& file, const QString& extension, QPoint& worldPoint, QPointer<ORVAModule>& target)
{
    ORVATreeVector loaders;
    orvaPrefs->globalTree()->findAllLocal(loaders, loaderTag);
    for (const ORVATree* const loader : loaders) {
        const ORVATree* const extensions = loader->findLocalNoCase(QStringLiteral("extensions"));
        if (!extensions || !extensions->getValue().split(ORVATree::listSeparator()).contains(extension) ||
            !ORVAModuleDatabase::self()->findModule(loader->getValue())) {
            continue;
        }
        // The module under the mouse serves only if it is of the very type this loader names.
        // Otherwise a new one is added.
        const bool isThere = target && target->type() == loader->getValue();
        ORVAModule* const module = isThere ? target.data() : addModuleAtPoint(loader->getValue(), worldPoint);
        if (!module) {
            continue;
        }
        const ORVATree* const filenameField = loader->findLocalNoCase(QStringLiteral("filenameField"));
        if (!filenameField) {
            orvaSemanticError(loader) << "Missing filenameField tag";
            continue;
        }
        ORVAField* const field = module->lookupField(filenameField->getValue());
        if (!field) {
            orvaSemanticError(filenameField) << "Can't find field";
            continue;
        }
        worldPoint += QPoint(cascadeStep, cascadeStep);
        if (isThere) {
            target = nullptr;
            // This module had a value before the drop, which undo must be able to bring back.
            module->fieldSetStringValueUndoable(field, file);
        } else {
            field->setStringValue(file);
        }
        return true;
    }
    return false;
}

// --- zoom steps, fitting, centring -----------------------------------------------------------------------------------

void ORVAGLNetworkView::zoomIn()
{
    zoomToCenter(_zoom * 1.2F);
}

void ORVAGLNetworkView::zoomOut()
{
    zoomToCenter(_zoom * 0.8F);
}

void ORVAGLNetworkView::zoom100Percent()
{
    setZoomFactor(1);
}

void ORVAGLNetworkView::showAll()
{
    showAll(false, false);
}

void ORVAGLNetworkView::showSelection()
{
    showAll(true, false);
}

void ORVAGLNetworkView::showAllWithTimer()
{
    showAll(false, true);
}

void ORVAGLNetworkView::showSelectionWithTimer()
{
    showAll(true, true);
}

// Falls back to all modules when nothing is selected. A null rectangle means there is nothing to
// show, and callers then leave the position as it is.
QRect ORVAGLNetworkView::modulesToShow(bool selectionOnly) const
{
    if (!_network) {
        return {};
    }
    const QRect selected = selectionOnly ? _network->getModulesUnionRect(true) : QRect();
    return selected.isNull() ? _network->getModulesUnionRect(false) : selected;
}

// The rectangle must not be null, since its size divides the view's. Small networks are not
// magnified beyond 1. For a view of 800 x 600 and modules of 1600 x 600, the zoom is min(1, 0.5,
// 1) = 0.5. The height then shows 1200 units, 600 of them free, so the origin lies 300 above the
// modules.
ORVAGLNetworkView::Position ORVAGLNetworkView::fittingPosition(const QRect& modules) const
{
    const float zoom = usableZoom(
        std::min({1.0F, float(width()) / float(modules.width()), float(height()) / float(modules.height())}));
    const auto centered = [zoom](int first, int length, int size) {
        // If the modules are larger than what the view shows, the free space counts as 0 and their
        // left or top edge stays in sight.
        return float(first) - std::max(0.0F, float(size) / zoom - float(length)) * 0.5F;
    };
    return {
        zoom, centered(modules.left(), modules.width(), width()), centered(modules.top(), modules.height(), height())};
}

// Leaves both results untouched when there is nothing to show, so the caller has to initialize
// them.
void ORVAGLNetworkView::getTranslationAndZoomToShowModules(QPointF& origin, float& zoom, bool selectionOnly) const
{
    const QRect modules = modulesToShow(selectionOnly);
    if (!modules.isNull()) {
        const Position position = fittingPosition(modules);
        origin = {position.x, position.y};
        zoom = position.zoom;
    }
}

void ORVAGLNetworkView::showAll(bool selectionOnly, bool animated)
{
    const QRect modules = modulesToShow(selectionOnly);
    if (!modules.isNull()) {
        // Both animations write the same zoom and origin, so neither may go on beside the new one.
        // The start position is read after they have stopped.
        _navigator.stop();
        _showAllTimer.stop();
        _showAllStart = {_zoom, _originX, _originY};
        _showAllTarget = fittingPosition(modules);
        if (animated) {
            _showAllProgress = 0;
            _showAllTimer.start(showAllInterval, this);
        } else {
            _zoom = _showAllTarget.zoom;
            _originX = _showAllTarget.x;
            _originY = _showAllTarget.y;
        }
    }
    updateView();
}

float ORVAGLNetworkView::zoomInterpolate(float start, float end, float t)
{
    // A quarter of a sine wave: fast at first, slow at the end. Half the time covers 71% of the
    // way, so from 1 to 2 it gives 1.71.
    const float share = std::sin(t * float(M_PI_2));
    return start * (1 - share) + end * share;
}

void ORVAGLNetworkView::animateShowAll()
{
    _showAllProgress += showAllStep;
    // The sum of steps need not hit 1 exactly, so it is cut off there, which puts the view on the
    // target.
    if (_showAllProgress > 1) {
        _showAllProgress = 1;
        _showAllTimer.stop();
    }
    _zoom = zoomInterpolate(_showAllStart.zoom, _showAllTarget.zoom, _showAllProgress);
    _originX = zoomInterpolate(_showAllStart.x, _showAllTarget.x, _showAllProgress);
    _originY = zoomInterpolate(_showAllStart.y, _showAllTarget.y, _showAllProgress);
    updateNow(QRect());
}

void ORVAGLNetworkView::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == _showAllTimer.timerId()) {
        animateShowAll();
    } else if (event->timerId() == _autoScrollTimer.timerId()) {
        autoScroll();
    }
}

// Queues up to three operations: away from the network, across to the module, and to the final
// zoom. A zoomFactor of 0 keeps the present zoom and leaves out the first.
void ORVAGLNetworkView::centerViewAtModule(const ORVAModule& module, bool animated, float zoomFactor)
{
    constexpr float zoomSpeed = 0.1F;
    constexpr int zoomSteps = 50;
    _showAllTimer.stop();
    _navigator.stop();

    const QRect frame = module.frame();
    const QPointF center(frame.left() + frame.width() * 0.5, frame.top() + frame.height() * 0.5);
    // Speed 0 gives every operation a duration of 0, so without animation the view has arrived
    // when start() returns.
    const float speed = animated ? zoomSpeed : 0;
    const int steps = animated ? zoomSteps : 1;
    float zoom = _zoom;
    if (zoomFactor != 0) {
        // Far enough away first to see the whole network.
        QPointF origin;
        // Starts as the present zoom, so that without modules to show no step away is queued.
        float fitting = _zoom;
        getTranslationAndZoomToShowModules(origin, fitting);
        if (fitting < _zoom) {
            _navigator.addZoom(fitting, speed, steps);
            zoom = fitting;
        }
    }
    // Uses the zoom that will hold by then, because the operation divides by it. A centre of
    // (1000, 500) at zoom 0.5 in a view of 800 x 600 gives (100, -50), which becomes the origin
    // (200, -100). The view then shows 1600 x 1200 units around the module.
    _navigator.addTranslation(center * double(zoom) - QPointF(width(), height()) / 2, speed * 10, steps * 5);
    // Comes last because it zooms around the middle of the view, where the module now is.
    _navigator.addZoom(zoomFactor != 0 ? zoomFactor : _zoom, speed, steps);
    _navigator.start();
    updateView();
}

void ORVAGLNetworkView::centerViewAtModule(ORVAModule* module, bool animated, float zoomFactor)
{
    if (module) {
        centerViewAtModule(*module, animated, zoomFactor);
    }
}
