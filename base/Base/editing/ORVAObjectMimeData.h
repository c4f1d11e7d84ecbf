#pragma once

#include "ORVABaseExport.h"

#include <QMimeData>

/// Drag-and-drop payload: an object. It says so to every program, but only the one that started the
/// drag can read it. Nothing is owned.
class ORVABASE_EXPORT ORVAObjectMimeData : public QMimeData
{
    Q_OBJECT

public:
    explicit ORVAObjectMimeData(QObject* object);

    QObject* object() const { return _object; }

    static bool canDecode(const QMimeData* data);
    /// Null for any other payload.
    static QObject* decode(const QMimeData* data);

private:
    QObject* _object;
};
