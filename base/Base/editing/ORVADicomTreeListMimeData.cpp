#include "ORVADicomTreeListMimeData.h"

ORVADicomTreeListMimeData::ORVADicomTreeListMimeData(QList<ORVADicomTree*>* dicomTreeList)
    : _dicomTreeList(dicomTreeList)
{
    setData(QStringLiteral("Orvane/ORVADicomTreeList"), QByteArray());
}

bool ORVADicomTreeListMimeData::canDecode(const QMimeData* data)
{
    return qobject_cast<const ORVADicomTreeListMimeData*>(data) != nullptr;
}

QList<ORVADicomTree*>* ORVADicomTreeListMimeData::decode(const QMimeData* data)
{
    const auto* payload = qobject_cast<const ORVADicomTreeListMimeData*>(data);
    return payload ? payload->_dicomTreeList : nullptr;
}

#include "moc_ORVADicomTreeListMimeData.cpp"
