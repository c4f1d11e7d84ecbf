#include "ORVALabelWidget.h"

#include "ORVABoolField.h"
#include "ORVACoreServices.h"
#include "ORVAFieldMimeData.h"
#include "ORVAFieldMonitor.h"
#include "ORVAGlobalResources.h"
#include "ORVAIntegerField.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QHBoxLayout>
#include <QLabel>

ORVALabelWidget::ORVALabelWidget(
    const QString& text, QWidget* parent, ORVAField* field, const QString& name, Qt::WindowFlags flags)
    : ORVALabelWidget(false, nullptr, text, parent, field, name, flags)
{
}

ORVALabelWidget::ORVALabelWidget(
    QWidget* buddy, const QString& text, QWidget* parent, ORVAField* field, const QString& name, Qt::WindowFlags flags)
    : ORVALabelWidget(false, buddy, text, parent, field, name, flags)
{
}

ORVALabelWidget::ORVALabelWidget(
    bool iconFirst, QWidget* buddy, const QString& text, QWidget* parent, ORVAField* field, const QString& name,
    Qt::WindowFlags flags)
    : QFrame(parent, flags), _iconFirst(iconFirst)
{
    setObjectName(name);
    init(buddy, text, field);
}

void ORVALabelWidget::init(QWidget* buddy, const QString& text, ORVAField* field)
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Minimum);
    if (_iconFirst) {
        setField(field);
    }
    _text = new QLabel(text, this);
    _text->setBuddy(buddy);
    layout->addWidget(_text);
    if (!_iconFirst) {
        setField(field);
    }
}

void ORVALabelWidget::setField(ORVAField* field)
{
    if (!field) {
        return;
    }
    _field = field;
    setAcceptDrops(true);
    _icon = new QLabel(this);
    _icon->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    layout()->addWidget(_icon);
    if (!_iconFirst) {
        layout()->setAlignment(_icon, Qt::AlignRight);
    }
    updateConnectionIcon(false, false);
    connect(field, &ORVAField::stateChanged, this, &ORVALabelWidget::connectionChanged);
}

void ORVALabelWidget::connectionChanged()
{
    updateConnectionIcon(_field && _field->isConnected(), _field && _field->outputCount() > 0);
}

void ORVALabelWidget::updateConnectionIcon(bool connectedIn, bool connectedOut)
{
    if (!_icon) {
        return;
    }
    const char* image = "fieldConnectNone.png";
    if (connectedIn) {
        image = connectedOut ? "fieldConnectInOut.png" : "fieldConnectIn.png";
    } else if (connectedOut) {
        image = "fieldConnectOut.png";
    } else if (_iconFirst) {
        _icon->setPixmap(QPixmap());
        _icon->setMinimumSize(0, 0);
        return;
    }
    const QPixmap& pixmap = ORVAGlobalResources::pixmap(QString::fromLatin1(image));
    _icon->setPixmap(pixmap);
    _icon->setMinimumSize(pixmap.size());
}

void ORVALabelWidget::setText(const QString& text)
{
    _text->setText(text);
}

void ORVALabelWidget::setAlignment(int alignment)
{
    _text->setAlignment(Qt::Alignment(alignment));
    if (_icon) {
        _icon->setAlignment(Qt::Alignment(alignment));
    }
}

void ORVALabelWidget::setBuddy(QWidget* buddy)
{
    _text->setBuddy(buddy);
    if (_icon) {
        _icon->setBuddy(buddy);
    }
}

QSize ORVALabelWidget::sizeHint() const
{
    QSize size = _text->sizeHint();
    if (_icon) {
        // Connecting the field must not move its editor.
        size.rwidth() += ORVAGlobalResources::pixmap(QStringLiteral("fieldConnectNone.png")).width();
    }
    return size;
}

void ORVALabelWidget::mousePressEvent(QMouseEvent* event)
{
    QFrame::mousePressEvent(event);
    if (_field && event->button() == Qt::LeftButton) {
        _pressedAt = event->pos();
        event->accept();
    }
}

void ORVALabelWidget::mouseMoveEvent(QMouseEvent* event)
{
    QFrame::mouseMoveEvent(event);
    // The hand moves a little during a click.
    if (!_field || !_pressedAt || (event->pos() - *_pressedAt).manhattanLength() < QApplication::startDragDistance()) {
        return;
    }
    _pressedAt.reset();
    auto* drag = new QDrag(this);
    drag->setMimeData(new ORVAFieldMimeData(_field));
    drag->exec(Qt::CopyAction);
}

void ORVALabelWidget::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && _pressedAt) {
        _pressedAt.reset();
        toggleField();
    }
}

void ORVALabelWidget::toggleField()
{
    auto* const boolean = qobject_cast<ORVABoolField*>(_field);
    auto* const integer = qobject_cast<ORVAIntegerField*>(_field);
    if (!boolean && !integer) {
        return;
    }
    const QPointer<ORVALabelWidget> alive(this);
    if (_editable && (boolean || _integerToggle)) {
        _field->setChangedFromGUI(true);
        if (boolean) {
            boolean->setValue(!boolean->value());
        } else {
            integer->setValue(integer->value() == 0 ? 1 : 0);
        }
    }
    if (alive && _text->buddy()) {
        _text->buddy()->setFocus(Qt::OtherFocusReason);
    }
}

void ORVALabelWidget::contextMenuEvent(QContextMenuEvent*)
{
    if (_field) {
        ORVACoreServices::IDE()->showFieldContextMenu(_field);
    }
}

ORVAField* ORVALabelWidget::acceptableField(const QDropEvent* event) const
{
    ORVAField* const dragged = _field ? ORVAFieldMimeData::decode(event->mimeData()) : nullptr;
    return dragged && _field->isConnectionInSameNetworkPossible(dragged) ? dragged : nullptr;
}

void ORVALabelWidget::dragEnterEvent(QDragEnterEvent* event)
{
    if (acceptableField(event)) {
        event->acceptProposedAction();
    }
}

void ORVALabelWidget::dropEvent(QDropEvent* event)
{
    ORVAField* const dragged = acceptableField(event);
    if (!dragged) {
        return;
    }
    const QPointer<ORVAField> field = _field;
    event->acceptProposedAction();
    if (field->connectFromUndoable(dragged) && field && ORVAFieldMonitor::self()) {
        ORVAFieldMonitor::self()->emitFieldConnectedFromGUI(field);
    }
}

#include "moc_ORVALabelWidget.cpp"
