#include "ORVAObjectMimeData.h"

ORVAObjectMimeData::ORVAObjectMimeData(QObject* object) : _object(object)
{
    setData(QStringLiteral("Orvane/QObject"), QByteArray());
}

bool ORVAObjectMimeData::canDecode(const QMimeData* data)
{
    return qobject_cast<const ORVAObjectMimeData*>(data) != nullptr;
}

QObject* ORVAObjectMimeData::decode(const QMimeData* data)
{
    const auto* payload = qobject_cast<const ORVAObjectMimeData*>(data);
    return payload ? payload->_object : nullptr;
}

#include "moc_ORVAObjectMimeData.cpp"
