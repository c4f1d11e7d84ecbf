#include "ORVAFieldMimeData.h"

ORVAFieldMimeData::ORVAFieldMimeData(ORVAField* field) : _field(field)
{
    setData(QStringLiteral("Orvane/ORVAField"), QByteArray());
}

bool ORVAFieldMimeData::canDecode(const QMimeData* data)
{
    return qobject_cast<const ORVAFieldMimeData*>(data) != nullptr;
}

ORVAField* ORVAFieldMimeData::decode(const QMimeData* data)
{
    const auto* payload = qobject_cast<const ORVAFieldMimeData*>(data);
    return payload ? payload->_field : nullptr;
}

#include "moc_ORVAFieldMimeData.cpp"
