#include "ORVANewModuleMimeData.h"

ORVANewModuleMimeData::ORVANewModuleMimeData(const QString& moduleName) : _moduleName(moduleName)
{
    setData(QStringLiteral("Orvane/ORVANewModule"), QByteArray());
}

bool ORVANewModuleMimeData::canDecode(const QMimeData* data)
{
    return qobject_cast<const ORVANewModuleMimeData*>(data) != nullptr;
}

QString ORVANewModuleMimeData::decode(const QMimeData* data)
{
    const auto* payload = qobject_cast<const ORVANewModuleMimeData*>(data);
    return payload ? payload->_moduleName : QString();
}

#include "moc_ORVANewModuleMimeData.cpp"
