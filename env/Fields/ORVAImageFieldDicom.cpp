/*
 * Answers the four DICOM queries as if the tag were absent: a null string for values, a map with
 * only "valid" 0 for tags.
 */
#include "ORVAImageField.h"

// No image carries DICOM tags yet.

QString ORVAImageField::getDicomTagValueByName(const QString&)
{
    return QString();
}

QString ORVAImageField::getDicomTagValueByKey(const QString&)
{
    return QString();
}

QVariantMap ORVAImageField::getDicomTagByName(const QString&)
{
    return {{QStringLiteral("valid"), 0}};
}

QVariantMap ORVAImageField::getDicomTagByKey(const QString&)
{
    return {{QStringLiteral("valid"), 0}};
}
