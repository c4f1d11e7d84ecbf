/*
 * Converts between Qt's point, size and rectangle types and the plain numbers that scripts handle.
 * One table gives each of the six types its script name and its fields, and the lookups search it.
 * numbers() takes a record apart and fromScript() puts one together; both keep to the table's
 * field order, so the numbers of one can be fed to the other.
 */
#include "ScriptRecord.h"

#include <QRectF>
#include <QVariantList>
#include <QVariantMap>

namespace {

struct RecordType
{
    int type;
    const char* name;
    std::vector<const char*> fields;
};

const RecordType* findRecord(int type)
{
    // Static, so the names and field lists handed out to callers stay valid.
    static const RecordType types[] = {
        {QMetaType::QPoint, "Point", {"x", "y"}},
        {QMetaType::QPointF, "Point", {"x", "y"}},
        {QMetaType::QSize, "Size", {"width", "height"}},
        {QMetaType::QSizeF, "Size", {"width", "height"}},
        {QMetaType::QRect, "Rect", {"x", "y", "width", "height"}},
        {QMetaType::QRectF, "Rect", {"x", "y", "width", "height"}}};
    for (const RecordType& candidate : types) {
        if (candidate.type == type) {
            return &candidate;
        }
    }
    return nullptr;
}

} // namespace

bool ScriptRecord::isRecord(int type)
{
    return findRecord(type) != nullptr;
}

const char* ScriptRecord::name(int type)
{
    const RecordType* const record = findRecord(type);
    return record ? record->name : nullptr;
}

const std::vector<const char*>& ScriptRecord::fields(int type)
{
    // The type must be one that isRecord() accepts; the lookup's result is used without a check.
    return findRecord(type)->fields;
}

std::vector<QVariant> ScriptRecord::numbers(const QVariant& record)
{
    switch (record.userType()) {
    case QMetaType::QPoint:
        return {record.toPoint().x(), record.toPoint().y()};
    case QMetaType::QPointF:
        return {record.toPointF().x(), record.toPointF().y()};
    case QMetaType::QSize:
        return {record.toSize().width(), record.toSize().height()};
    case QMetaType::QSizeF:
        return {record.toSizeF().width(), record.toSizeF().height()};
    case QMetaType::QRect: {
        const QRect rect = record.toRect();
        return {rect.x(), rect.y(), rect.width(), rect.height()};
    }
    case QMetaType::QRectF: {
        const QRectF rect = record.toRectF();
        return {rect.x(), rect.y(), rect.width(), rect.height()};
    }
    default:
        return {};
    }
}

QVariant ScriptRecord::fromScript(int type, const QVariant& value)
{
    const RecordType* const record = findRecord(type);
    if (!record) {
        return {};
    }
    // There are three sources: a list, a map or another record. A QSize of 3 by 4 given for a
    // QPoint yields the list 3, 4 and so the point (3, 4), while a QRect has four numbers and is
    // refused.
    QVariantList list = value.userType() == QMetaType::QVariantList ? value.toList() : QVariantList();
    if (value.userType() == QMetaType::QVariantMap) {
        const QVariantMap map = value.toMap();
        for (const char* field : record->fields) {
            // A missing name adds an invalid value, which fails the number check below. Names that
            // are no fields are ignored.
            list.append(map.value(QLatin1String(field)));
        }
    } else if (isRecord(value.userType())) {
        for (const QVariant& number : numbers(value)) {
            list.append(number);
        }
    }
    // This also keeps the loop below within the four places of `n`.
    if (list.size() != int(record->fields.size())) {
        return {};
    }
    double n[4] = {};
    for (int i = 0; i < list.size(); ++i) {
        bool isNumber = false;
        n[i] = list[i].toDouble(&isNumber);
        if (!isNumber) {
            return {};
        }
    }
    switch (type) {
    case QMetaType::QPoint:
        // The integer types round instead of cutting off: 2.6 becomes 3.
        return QPointF(n[0], n[1]).toPoint();
    case QMetaType::QPointF:
        return QPointF(n[0], n[1]);
    case QMetaType::QSize:
        return QSizeF(n[0], n[1]).toSize();
    case QMetaType::QSizeF:
        return QSizeF(n[0], n[1]);
    case QMetaType::QRect:
        // Position and size are rounded separately, so a width of 2.4 gives 2 whatever x is.
        return QRect(QPointF(n[0], n[1]).toPoint(), QSizeF(n[2], n[3]).toSize());
    default:
        return QRectF(n[0], n[1], n[2], n[3]);
    }
}
