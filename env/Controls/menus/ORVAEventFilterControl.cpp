#include "ORVAEventFilterControl.h"

#include "ORVAFieldMimeData.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAMessage.h"
#include "ORVAObjectMimeData.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAUtils.h"

#include <QDropEvent>
#include <QKeyEvent>
#include <QMetaEnum>
#include <QMimeData>
#include <QMouseEvent>
#include <QWheelEvent>

namespace {

/// Keys outside of these ranges are "unknown".
constexpr std::pair<int, int> namedKeys[] = {
    {Qt::Key_Space, Qt::Key_ydiaeresis},
    {Qt::Key_Escape, Qt::Key_Clear},
    {Qt::Key_Home, Qt::Key_PageDown},
    {Qt::Key_Shift, Qt::Key_ScrollLock},
    {Qt::Key_F1, Qt::Key_Help},
    {Qt::Key_Back, Qt::Key_Refresh},
    {Qt::Key_VolumeDown, Qt::Key_TrebleDown},
    {Qt::Key_MediaPlay, Qt::Key_MediaRecord},
    {Qt::Key_HomePage, Qt::Key_OpenUrl},
    {Qt::Key_LaunchMail, Qt::Key_LaunchF},
    {Qt::Key_MediaLast, Qt::Key_MediaLast},
};

QString keyName(int key)
{
    static const QHash<int, QString> otherNames = {
        {Qt::Key_Any, QStringLiteral("Any")},
        {Qt::Key_PageUp, QStringLiteral("Prior")},
        {Qt::Key_PageDown, QStringLiteral("Next")},
        {Qt::Key_Ooblique, QStringLiteral("oslash")},
    };
    const auto found = otherNames.find(key);
    if (found != otherNames.end()) {
        return found.value();
    }
    const bool isNamed = std::any_of(std::begin(namedKeys), std::end(namedKeys), [key](const auto& range) {
        return key >= range.first && key <= range.second;
    });
    const char* const name = isNamed ? QMetaEnum::fromType<Qt::Key>().valueToKey(key) : nullptr;
    if (!name) {
        return QStringLiteral("unknown");
    }
    const QString text = QString::fromLatin1(name).mid(4); // behind "Key_"
    const bool isLetterWithAccent = key >= Qt::Key_Agrave && key <= Qt::Key_THORN;
    return isLetterWithAccent ? text.toLower() : text;
}

void addModifiers(QVariantMap& map, Qt::KeyboardModifiers modifiers)
{
    map[QStringLiteral("ctrlKey")] = modifiers.testFlag(Qt::ControlModifier);
    map[QStringLiteral("shiftKey")] = modifiers.testFlag(Qt::ShiftModifier);
    map[QStringLiteral("altKey")] = modifiers.testFlag(Qt::AltModifier);
}

void addPlace(QVariantMap& map, const QPoint& place, const QPoint& onScreen)
{
    map[QStringLiteral("x")] = place.x();
    map[QStringLiteral("y")] = place.y();
    map[QStringLiteral("globalX")] = onScreen.x();
    map[QStringLiteral("globalY")] = onScreen.y();
}

void addMouse(QVariantMap& map, const QMouseEvent& event)
{
    static const QHash<int, QString> buttons = {
        {Qt::LeftButton, QStringLiteral("left")},
        {Qt::RightButton, QStringLiteral("right")},
        {Qt::MiddleButton, QStringLiteral("mid")},
    };
    addPlace(map, event.pos(), event.globalPos());
    map[QStringLiteral("button")] = buttons.value(event.button(), QStringLiteral("none"));
    addModifiers(map, event.modifiers());
}

void addKey(QVariantMap& map, const QKeyEvent& event)
{
    const ushort character = event.text().isEmpty() ? 0 : event.text().at(0).unicode();
    map[QStringLiteral("ascii")] = character <= 255 ? int(qint8(character)) : 0;
    map[QStringLiteral("text")] = event.text();
    map[QStringLiteral("key")] = keyName(event.key());
    addModifiers(map, event.modifiers());
}

void addWheel(QVariantMap& map, const QWheelEvent& event)
{
    const QPoint turned = event.angleDelta();
    const bool isVertical = turned.y() != 0 || turned.x() == 0;
    addPlace(map, event.position().toPoint(), event.globalPosition().toPoint());
    map[QStringLiteral("delta")] = isVertical ? turned.y() : turned.x();
    map[QStringLiteral("orientation")] = isVertical ? QStringLiteral("vertical") : QStringLiteral("horizontal");
    addModifiers(map, event.modifiers());
}

void addDrop(QVariantMap& map, const QDropEvent& event, QObject* watched)
{
    map[QStringLiteral("x")] = event.pos().x();
    map[QStringLiteral("y")] = event.pos().y();
    if (auto* widget = qobject_cast<QWidget*>(watched)) {
        addPlace(map, event.pos(), widget->mapToGlobal(event.pos()));
    }
}

QVariantMap describe(QObject* watched, const QEvent* event)
{
    QVariantMap map = {{QStringLiteral("type"), ORVAGlobalEventFilter::eventName(event->type())}};
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        addMouse(map, *static_cast<const QMouseEvent*>(event));
        break;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::ShortcutOverride:
        addKey(map, *static_cast<const QKeyEvent*>(event));
        break;
    case QEvent::Wheel:
        addWheel(map, *static_cast<const QWheelEvent*>(event));
        break;
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        addDrop(map, *static_cast<const QDropEvent*>(event), watched);
        break;
    case QEvent::Resize: {
        const auto* const resize = static_cast<const QResizeEvent*>(event);
        map[QStringLiteral("width")] = resize->size().width();
        map[QStringLiteral("height")] = resize->size().height();
        map[QStringLiteral("oldWidth")] = resize->oldSize().width();
        map[QStringLiteral("oldHeight")] = resize->oldSize().height();
        break;
    }
    default:
        break;
    }
    return map;
}

} // namespace

ORVAEventFilterControl::ORVAEventFilterControl()
{
    _needsPostLayout = true;
    _ignoreAutoLayout = true;
}

void ORVAEventFilterControl::setup(QWidget* parent)
{
    static const QString* const filterTag = ORVATree::constString("filter");
    static const QString* const eatEventTag = ORVATree::constString("eatEvent");
    static const QString* const debugTag = ORVATree::constString("debug");
    static const QMap<QString, QString> commands = {
        {QStringLiteral("command"), QStringLiteral("eventFilter(const QVariant &)")}};

    if (!parent) {
        orvaError(metaObject()->className()) << "ORVAEventFilterControl called with parent == NULL";
        return;
    }
    setParent(parent);
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, commands);
    if (ORVATree* filter = constFindLocal(filterTag)) {
        readEventNames(filter);
    }
    if (const ORVATree* eatEvent = constFindLocal(eatEventTag)) {
        _eatDefault = eatEvent->boolValue();
    }
    if (const ORVATree* debug = constFindLocal(debugTag)) {
        _debug = debug->boolValue();
    }
}

void ORVAEventFilterControl::readEventNames(ORVATree* filter)
{
    const QStringList names = filter->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts);
    for (const QString& name : names) {
        const int type = ORVAGlobalEventFilter::eventType(name);
        if (type < 0) {
            orvaSemanticError(filter).escaped(QStringLiteral("unknown event name: ") + name);
        } else if (type != QEvent::PolishRequest && type != QEvent::Polish) {
            // The numbers of WindowBlocked and WindowUnblocked now mean something else.
            _filter.set(size_t(type));
        }
    }
}

void ORVAEventFilterControl::postLayoutCall()
{
    static const QString* const childrenTag = ORVATree::constString("children");

    const ORVATree* const children = constFindLocal(childrenTag);
    for (ORVATree* tag : _tree->children()) {
        if (tag->getName() != QLatin1String("control")) {
            continue;
        }
        ORVAWidgetControl* const control = _module->controlForWindowID(tag->getValue(), _windowID);
        if (control) {
            addControl(control, children && children->boolValue());
        } else {
            orvaSemanticError(tag) << "control not found";
        }
    }
}

void ORVAEventFilterControl::addControl(ORVAWidgetControl* control, bool children)
{
    QWidget* const widget = control ? control->widget() : nullptr;
    if (!widget) {
        return;
    }
    widget->installEventFilter(this);
    if (_filter.test(QEvent::KeyPress)) {
        // The network editor leaves it F5.
        widget->setProperty("keysAreForScript", true);
    }
    if (_filter.test(QEvent::Wheel)) {
        // A panel that scrolls leaves it the wheel.
        widget->setProperty("wheelIsForScript", true);
    }
    const auto inner = children ? widget->findChildren<QWidget*>() : QList<QWidget*>();
    for (QWidget* child : inner) {
        child->installEventFilter(this);
    }
}

void ORVAEventFilterControl::removeControl(ORVAWidgetControl* control, bool children)
{
    QWidget* const widget = control ? control->widget() : nullptr;
    if (!widget) {
        return;
    }
    widget->removeEventFilter(this);
    const auto inner = children ? widget->findChildren<QWidget*>() : QList<QWidget*>();
    for (QWidget* child : inner) {
        child->removeEventFilter(this);
    }
}

bool ORVAEventFilterControl::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() >= eventTypes) {
        return false;
    }
    if (_debug) {
        orvaNodeMessage("ORVASemanticInfo:", _tree) << "event: " << ORVAGlobalEventFilter::eventName(event->type());
    }
    if (!_filter.test(size_t(event->type()))) {
        return false;
    }

    Current current = {watched, event, false};
    Current* const outer = _current;
    _current = &current;
    setEatEvent(_eatDefault);
    const QPointer<QObject> self(this);
    const QPointer<QObject> receiver(watched);
    emit eventFilter(QVariant(describe(watched, event)));
    if (self) {
        _current = outer;
    }
    // An event for a widget that the script deleted goes no further.
    return current.eat || !receiver;
}

// --- the current event -----------------------------------------------------------------------------------------------

void ORVAEventFilterControl::setEatEvent(bool flag)
{
    if (!_current) {
        return;
    }
    _current->eat = flag;
    // Unlike other input the wheel comes unaccepted, and would go on to the widget's parents.
    if (_current->event->type() == QEvent::Wheel) {
        _current->event->setAccepted(flag);
    }
}

void ORVAEventFilterControl::setAccepted(bool accepted)
{
    static const QSet<int> types = {
        QEvent::MouseButtonPress,
        QEvent::MouseButtonRelease,
        QEvent::MouseButtonDblClick,
        QEvent::MouseMove,
        QEvent::KeyPress,
        QEvent::KeyRelease,
        QEvent::Wheel,
        QEvent::ShortcutOverride,
        QEvent::DragEnter,
        QEvent::DragMove,
        QEvent::Drop,
    };
    if (_current && types.contains(_current->event->type())) {
        _current->event->setAccepted(accepted);
    }
}

void ORVAEventFilterControl::acceptEvent()
{
    setAccepted(true);
}

void ORVAEventFilterControl::ignoreEvent()
{
    setAccepted(false);
}

QObject* ORVAEventFilterControl::eventObject()
{
    return _current ? _current->object : nullptr;
}

ORVAWidgetControl* ORVAEventFilterControl::eventControl()
{
    return findControlForWidgetUpwards(qobject_cast<QWidget*>(eventObject()));
}

const QMimeData* ORVAEventFilterControl::draggedData() const
{
    const int type = _current ? int(_current->event->type()) : int(QEvent::None);
    const bool isDrag = type == QEvent::DragEnter || type == QEvent::DragMove || type == QEvent::Drop;
    return isDrag ? static_cast<QDropEvent*>(_current->event)->mimeData() : nullptr;
}

bool ORVAEventFilterControl::canDecodeText()
{
    return draggedData() && draggedData()->hasText();
}

bool ORVAEventFilterControl::canDecodeImage()
{
    return draggedData() && draggedData()->hasImage();
}

bool ORVAEventFilterControl::canDecodeFiles()
{
    return draggedData() && draggedData()->hasUrls();
}

bool ORVAEventFilterControl::canDecodeColor()
{
    return draggedData() && draggedData()->hasColor();
}

bool ORVAEventFilterControl::canDecodeField()
{
    return draggedData() && ORVAFieldMimeData::canDecode(draggedData());
}

bool ORVAEventFilterControl::canDecodeObject()
{
    return draggedData() && ORVAObjectMimeData::canDecode(draggedData());
}

QString ORVAEventFilterControl::decodeText()
{
    return draggedData() ? draggedData()->text() : QString();
}

QImage ORVAEventFilterControl::decodeImage()
{
    return draggedData() ? qvariant_cast<QImage>(draggedData()->imageData()) : QImage();
}

QPixmap ORVAEventFilterControl::decodePixmap()
{
    return QPixmap::fromImage(decodeImage());
}

QColor ORVAEventFilterControl::decodeColor()
{
    return draggedData() ? qvariant_cast<QColor>(draggedData()->colorData()) : QColor();
}

QStringList ORVAEventFilterControl::decodeFiles()
{
    return canDecodeFiles() ? ORVAUtils::getLocalFilesFromUrls(draggedData()->urls()) : QStringList();
}

ORVAField* ORVAEventFilterControl::decodeField()
{
    return draggedData() ? ORVAFieldMimeData::decode(draggedData()) : nullptr;
}

QObject* ORVAEventFilterControl::decodeObject()
{
    return draggedData() ? ORVAObjectMimeData::decode(draggedData()) : nullptr;
}

#include "moc_ORVAEventFilterControl.cpp"
