#pragma once

#include "ORVABaseExport.h"

#include <QMimeData>
#include <QString>

/// Drag-and-drop payload: the type name of a module to create. It says so to every program, but only the one that
/// started the drag can read it. Nothing is owned.
class ORVABASE_EXPORT ORVANewModuleMimeData : public QMimeData
{
    Q_OBJECT

public:
    explicit ORVANewModuleMimeData(const QString& moduleName);

    QString moduleName() const { return _moduleName; }

    static bool canDecode(const QMimeData* data);
    /// Empty for any other payload.
    static QString decode(const QMimeData* data);

private:
    QString _moduleName;
};
