#include "ORVADicomScopeEntry.h"

#include "DicomTagList.h"

#include <QDateTime>
#include <QLocale>

#include <climits>

namespace {

/// Old files have separators in their dates and times.
QString digitsOf(const DicomTag* tag)
{
    return tag ? QString::fromStdString(tag->getString()).remove(QLatin1Char(':')).remove(QLatin1Char('.')) : QString();
}

QString dateValueForTag(const DicomTag* tag, const QString& format, QDate& date)
{
    const QString digits = digitsOf(tag);
    if (digits.isEmpty()) {
        return {};
    }
    const QStringList parts = {digits.mid(0, 4), digits.mid(4, 2), digits.mid(6, 2)};
    date = QDate(parts[0].toInt(), parts[1].toInt(), parts[2].toInt());
    return format.isNull() ? parts.join(QLatin1Char('.')) : QLocale::c().toString(date, format);
}

QString timeValueForTag(const DicomTag* tag, const QString& format, QTime& time)
{
    const QString digits = digitsOf(tag);
    if (digits.isEmpty()) {
        return {};
    }
    const QStringList parts = {
        digits.mid(0, 2), digits.mid(2, 2), digits.size() > 5 ? digits.mid(4, 2) : QStringLiteral("00")};
    time = QTime(parts[0].toInt(), parts[1].toInt(), parts[2].toInt());
    return format.isNull() ? parts.join(QLatin1Char(':')) : QLocale::c().toString(time, format);
}

QString dateTimeValueForTags(const DicomTag* dateTag, const DicomTag* timeTag, const QString& format)
{
    QDate date;
    QTime time;
    const QString plain = dateValueForTag(dateTag, {}, date) + QLatin1Char(' ') + timeValueForTag(timeTag, {}, time);
    return format.isNull() ? plain : QLocale::c().toString(QDateTime(date, time), format);
}

QString imageSizeOf(const DicomTagList& dataset)
{
    const auto number = [&](const char* name) {
        const DicomTag* const tag = dataset.byName(name);
        return tag && tag->getInteger(0) != INT_MAX ? tag->getInteger(0) : 1;
    };
    const int frames = number("NumberOfFrames");
    // A file with one slice may tell how many points in time its whole series has.
    const int stated = number("NumberOfTemporalPositions");
    const int times = stated > 0 && stated <= frames ? stated : 1;
    return QString::asprintf("(%d,%d,%d,%d)", number("Columns"), number("Rows"), frames / times, times);
}

} // namespace

QString ORVADicomScopeEntry::getDisplayValue(
    const DicomTagList* dataset, const QString& dateFormat, const QString& timeFormat,
    const QString& dateTimeFormat) const
{
    return getDisplayValue(_name, dataset, dateFormat, timeFormat, dateTimeFormat);
}

QString ORVADicomScopeEntry::getDisplayValue(
    const QString& name, const DicomTagList* dataset, const QString& dateFormat, const QString& timeFormat,
    const QString& dateTimeFormat)
{
    if (!dataset) {
        return {};
    }
    if (name == QLatin1String("ContentDateTime")) {
        return dateTimeValueForTags(dataset->byName("ContentDate"), dataset->byName("ContentTime"), dateTimeFormat);
    }
    if (name == QLatin1String("AcquisitionDateTime")) {
        return dateTimeValueForTags(
            dataset->byName("AcquisitionDate"), dataset->byName("AcquisitionTime"), dateTimeFormat);
    }
    if (name == QLatin1String("ImageSize")) {
        return imageSizeOf(*dataset);
    }
    const int key = DicomTag::getKeyByName(name.toLatin1().constData());
    if (!key) {
        return QStringLiteral("(Unknown tag %1)").arg(name);
    }
    const DicomTag* const tag = dataset->byKey(key);
    if (!tag) {
        return {};
    }
    if (QDate date; tag->getVR() == "DA") {
        return dateValueForTag(tag, dateFormat, date);
    }
    if (QTime time; tag->getVR() == "TM") {
        return timeValueForTag(tag, timeFormat, time);
    }
    return QString::fromStdString(tag->getString());
}

void ORVADicomScopeEntry::addKeys(std::vector<int>& keys) const
{
    // Today's dictionary has a tag of this name, which is not what the column shows.
    if (_name == QLatin1String("AcquisitionDateTime")) {
        return;
    }
    if (const int key = DicomTag::getKeyByName(_name.toLatin1().constData())) {
        keys.push_back(key);
    }
}
