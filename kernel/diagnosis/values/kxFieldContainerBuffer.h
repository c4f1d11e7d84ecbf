#pragma once

#include "KXDiagnosisExport.h"
#include "kxFieldContainer.h"
#include "kxFieldSnapshot.h"

namespace kx {

/// A snapshot of a module's fields as texts, which can be compared, filled with test values and written back.
///
/// It is a plain value that keeps no reference to the fields. Its entries find their fields by name and class.
class KXDIAGNOSIS_EXPORT FieldContainerBuffer
{
    KX_ROOT_CLASS(FieldContainerBuffer)
public:
    explicit FieldContainerBuffer(unsigned capacity = 10) { _reserve(capacity); }
    explicit FieldContainerBuffer(const FieldContainer& fields) { copyFrom(fields); }
    FieldContainerBuffer(const FieldContainerBuffer& other) = default;
    FieldContainerBuffer& operator=(const FieldContainerBuffer& other) = default;
    FieldContainerBuffer& operator=(const FieldContainer& fields);
    virtual ~FieldContainerBuffer() = default;

    /// A field that throws is a fatal error, and the entries from there on stay empty.
    void copyFrom(const FieldContainer& fields);
    /// 0 when the container has exactly the buffered fields, 1 when it has more, -1 when it lacks one.
    int checkSimilarity(const FieldContainer& fields) const;
    /// Sets every field from its text. That presses the notify fields, and clears the node and pointer fields, whose
    /// text is always "0". With `quiet` nobody is told, not even the module.
    ///
    /// False when the container lacks a field: nothing is changed then, unless `skipCheck` says to pass over it.
    /// Also false, after a fatal error, when setting a field throws.
    bool copyTo(FieldContainer& fields, bool skipCheck, bool quiet) const;

    /// A line for each entry: "IntFieldwidth : 3".
    std::string getContainerAsString() const;
    unsigned getNumElements() const { return unsigned(_entries.size()); }
    bool operator==(const FieldContainerBuffer& other) const { return this == &other || _entries == other._entries; }
    bool operator!=(const FieldContainerBuffer& other) const { return !(other == *this); }

    /// The highest case number.
    KXint64 getMaxNumArbitraySettings() const;
    /// Replaces the buffered values by prepared ones, to see how a module bears them: ordinary, extreme and malformed
    /// texts, a set for each case. With `validValues` enumerations, colours and matrices stay within their range.
    void setArbitraryFieldSettings(unsigned caseNumber, bool validValues);
    /// Sets the field itself, as its voxel type is no part of its text.
    void setArbitraryUniversalTypeFieldValue(UniversalTypeField* field, unsigned caseNumber, bool validValues);

protected:
    void _reserve(unsigned capacity) { _entries.reserve(capacity); }

private:
    std::vector<FieldSnapshot> _entries;
};

} // namespace kx
