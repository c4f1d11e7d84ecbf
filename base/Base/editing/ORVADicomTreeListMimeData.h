#pragma once

#include "ORVABaseExport.h"

#include <QList>
#include <QMimeData>

class ORVADicomTree;

/// Drag-and-drop payload: nodes of the DICOM hierarchy. It says so to every program, but only the one that started the
/// drag can read it. Nothing is owned.
class ORVABASE_EXPORT ORVADicomTreeListMimeData : public QMimeData
{
    Q_OBJECT

public:
    explicit ORVADicomTreeListMimeData(QList<ORVADicomTree*>* dicomTreeList);

    QList<ORVADicomTree*>* dicomTreeList() const { return _dicomTreeList; }

    static bool canDecode(const QMimeData* data);
    /// Null for any other payload.
    static QList<ORVADicomTree*>* decode(const QMimeData* data);

private:
    QList<ORVADicomTree*>* _dicomTreeList;
};
