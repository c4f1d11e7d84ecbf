#include "kxFieldContainerBuffer.h"

#include "kxArbitraryValues.h"
#include "kxGuard.h"

namespace kx {

KX_CLASS_SOURCE(FieldContainerBuffer)

namespace {

const char* const bufferSource = "kxFieldContainerBuffer";

FieldSnapshot snapshotOf(const Field& field)
{
    const bool isEnum = field.getTypeId() == EnumField::getClassTypeId();
    return {
        field.getStringValue(), field.getName(), field.getTypeId(),
        isEnum ? static_cast<const EnumField&>(field).getNumItems() : 0};
}

Field* fieldFor(const FieldSnapshot& entry, const FieldContainer& fields)
{
    Field* const field = fields.getField(entry.name);
    return field && field->getTypeId() == entry.type ? field : nullptr;
}

void switchNotifications(bool on)
{
    on ? Field::enableNotifications() : Field::disableNotifications();
}

} // namespace

FieldContainerBuffer& FieldContainerBuffer::operator=(const FieldContainer& fields)
{
    copyFrom(fields);
    return *this;
}

void FieldContainerBuffer::copyFrom(const FieldContainer& fields)
try {
    _entries.assign(fields.getSize(), FieldSnapshot());
    for (size_t i = 0; i < _entries.size(); ++i) {
        const Field* const field = fields.getField(i);
        if (!field) {
            KXPrintAndNotifyFatal(bufferSource, __LINE__, KX_BAD_POINTER_OR_0);
            throw int(KX_BAD_POINTER_OR_0);
        }
        _entries[i] = snapshotOf(*field);
    }
} catch (...) {
    KXPrintAndNotifyFatal(bufferSource, __LINE__, KX_UNKNOWN_EXCEPTION);
}

int FieldContainerBuffer::checkSimilarity(const FieldContainer& fields) const
{
    return reportExceptions(bufferSource, __LINE__, [&] {
        const auto isThere = [&](const FieldSnapshot& entry) { return fieldFor(entry, fields) != nullptr; };
        if (fields.getSize() < _entries.size() || !std::all_of(_entries.begin(), _entries.end(), isThere)) {
            return -1;
        }
        return fields.getSize() > _entries.size() ? 1 : 0;
    });
}

bool FieldContainerBuffer::copyTo(FieldContainer& fields, bool skipCheck, bool quiet) const
{
    const bool wereNotificationsOn = Field::isEnabledNotifications();
    try {
        if (!skipCheck && checkSimilarity(fields) < 0) {
            return false;
        }
        if (quiet) {
            Field::disableNotifications();
        }
        for (const FieldSnapshot& entry : _entries) {
            if (Field* const field = fieldFor(entry, fields)) {
                field->setStringValue(entry.value);
            }
        }
        if (quiet) {
            switchNotifications(wereNotificationsOn);
        }
        return true;
    } catch (...) {
        switchNotifications(wereNotificationsOn);
        KXPrintAndNotifyFatal(bufferSource, __LINE__, KX_BAD_POINTER_OR_0);
        return false;
    }
}

std::string FieldContainerBuffer::getContainerAsString() const
try {
    std::string text;
    for (const FieldSnapshot& entry : _entries) {
        text += (entry.type ? entry.type->getName() : "BadType") + entry.name + " : " + entry.value + "\n";
    }
    return text;
} catch (...) {
    KXPrintAndNotifyFatal(bufferSource, __LINE__, KX_BAD_POINTER_OR_0);
    return std::string();
}

KXint64 FieldContainerBuffer::getMaxNumArbitraySettings() const
{
    return highestArbitraryCase;
}

void FieldContainerBuffer::setArbitraryFieldSettings(unsigned caseNumber, bool validValues)
{
    for (FieldSnapshot& entry : _entries) {
        entry.value = arbitraryText(entry, caseNumber, validValues).value_or(entry.value);
    }
}

void FieldContainerBuffer::setArbitraryUniversalTypeFieldValue(
    UniversalTypeField* field, unsigned caseNumber, bool validValues)
{
    if (field) {
        setArbitraryValues(*field, caseNumber, validValues);
    }
}

} // namespace kx
