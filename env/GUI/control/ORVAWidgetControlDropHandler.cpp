#include "ORVAWidgetControlDropHandler.h"

#include "ORVAField.h"
#include "ORVAFieldMimeData.h"
#include "ORVAObjectMimeData.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControl.h"

#include <QDropEvent>
#include <QMimeData>
#include <QWidget>

ORVAWidgetControlDropHandler::ORVAWidgetControlDropHandler(ORVAWidgetControl* control, QWidget* widget)
    : QObject(control)
{
    widget->installEventFilter(this);
}

bool ORVAWidgetControlDropHandler::eventFilter(QObject* watched, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop) {
        return false;
    }
    auto* drop = static_cast<QDropEvent*>(event);
    const QMimeData* data = drop->mimeData();
    const bool hasField = ORVAFieldMimeData::canDecode(data);
    const bool hasObject = ORVAObjectMimeData::canDecode(data);
    // A label within the control connects fields.
    const bool isForPart = hasField && !ORVAWidgetControl::findControlForWidget(static_cast<QWidget*>(watched));
    if (isForPart || (!hasField && !hasObject && !data->hasUrls())) {
        return false;
    }
    drop->acceptProposedAction();
    if (type != QEvent::Drop) {
        return true;
    }

    if (hasField) {
        if (ORVAField* field = ORVAFieldMimeData::decode(data)) {
            emit objectDropped(field);
        }
    } else if (hasObject) {
        if (QObject* object = ORVAObjectMimeData::decode(data)) {
            emit objectDropped(object);
        }
    } else {
        const QStringList files = ORVAUtils::getLocalFilesFromUrls(data->urls());
        const QPointer<ORVAWidgetControlDropHandler> alive(this);
        for (const QString& file : files) {
            emit fileDropped(file);
            if (!alive) {
                break;
            }
        }
    }
    return true;
}

#include "moc_ORVAWidgetControlDropHandler.cpp"
