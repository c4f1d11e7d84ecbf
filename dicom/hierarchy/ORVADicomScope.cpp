#include "ORVADicomScope.h"

#include "ORVAMessage.h"

ORVADicomScope::ORVADicomScope(ORVATree* definition, int level) : _level(level), _definition(definition)
{
    const auto format = [definition](const char* name) {
        const ORVATree* const tag = definition->findLocalNoCase(QLatin1String(name));
        return tag ? tag->getValue() : QString();
    };
    _dateFormat = format("dateFormat");
    _timeFormat = format("timeFormat");
    _dateTimeFormat = format("dateTimeFormat");
}

std::vector<int> ORVADicomScope::getSortKeyList() const
{
    std::vector<int> keys;
    for (const ORVADicomScopeEntry& entry : _entries) {
        entry.addKeys(keys);
    }
    return keys;
}

QString ORVADicomScope::getExpandedTitle(const DicomTagList* dataset) const
{
    if (!dataset) {
        return {};
    }
    const ORVATree* const title = _definition->findLocalNoCase(QStringLiteral("title"));
    if (!title) {
        orvaSemanticWarning(_definition) << "missing title tag";
        return QStringLiteral("unknown");
    }
    return expandTagString(title->getValueTr(), dataset, _dateFormat, _timeFormat, _dateTimeFormat);
}

QString ORVADicomScope::expandTagString(
    const QString& text, const DicomTagList* dataset, const QString& dateFormat, const QString& timeFormat,
    const QString& dateTimeFormat)
{
    QString expanded;
    int done = 0;
    while (dataset) {
        const int start = text.indexOf(QLatin1String("$("), done);
        const int end = start < 0 ? -1 : text.indexOf(QLatin1Char(')'), start);
        if (end < 0) {
            break;
        }
        const QString name = text.mid(start + 2, end - start - 2);
        expanded += text.midRef(done, start - done);
        expanded +=
            ORVADicomScopeEntry::getDisplayValue(name, dataset, dateFormat, timeFormat, dateTimeFormat).toHtmlEscaped();
        done = end + 1;
    }
    return expanded + text.mid(done);
}
