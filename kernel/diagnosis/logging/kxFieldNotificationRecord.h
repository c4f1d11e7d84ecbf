#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"

namespace kx {

/// One notification of a field, as it was at that moment. Module and field may be gone since.
class KXDIAGNOSIS_EXPORT FieldNotificationRecord
{
    KX_ROOT_CLASS(FieldNotificationRecord)
public:
    /// Either may be null.
    explicit FieldNotificationRecord(BaseOp* module = nullptr, Field* field = nullptr);
    virtual ~FieldNotificationRecord() = default;

    BaseOp* getBaseOpPtr() const { return _module; }
    Field* getFieldPtr() const { return _field; }
    const std::string& getFieldValue() const { return _fieldValue; }
    const std::string& getFieldName() const { return _fieldName; }
    const std::string& getBaseOpName() const { return _moduleName; }
    const std::string& getTypeName() const { return _typeName; }
    /// Buttons and image connectors have no value.
    bool isInvalid() const { return _isInvalid; }

    /// Six rows of four columns.
    std::string getAsString(unsigned index, const std::string& separator, const std::string& rowEnd) const;

private:
    BaseOp* _module;
    Field* _field;
    std::string _fieldValue;
    std::string _fieldName;
    std::string _moduleName;
    std::string _typeName;
    bool _isInvalid = true;
};

} // namespace kx
