#pragma once

#include "ORVABaseExport.h"

#include <QMimeData>

class ORVAField;

/// Drag-and-drop payload: a field. It says so to every program, but only the one that started the
/// drag can read it. Nothing is owned.
class ORVABASE_EXPORT ORVAFieldMimeData : public QMimeData
{
    Q_OBJECT

public:
    explicit ORVAFieldMimeData(ORVAField* field);

    ORVAField* field() const { return _field; }

    static bool canDecode(const QMimeData* data);
    /// Null for any other payload.
    static ORVAField* decode(const QMimeData* data);

private:
    ORVAField* _field;
};
