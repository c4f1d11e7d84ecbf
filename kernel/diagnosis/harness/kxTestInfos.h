#pragma once

#include "KXDiagnosisExport.h"

#include <string>
#include <vector>

namespace kx {

class TreeNode;

/// What testers find: a list of messages, and the report that they make when read one after another.
///
/// A message has a kind, which chooses its explanation, two arguments that the explanation takes in, a place and an
/// importance.
class KXDIAGNOSIS_EXPORT TestInfos
{
public:
    enum Importance : int {
        Fatal,
        Incompatibility,
        Warning,
        Hint,
        Notice,
        TestError,
        TestWarning,
        Timeout,
        Info, ///< the bare text, without header and advice
        Information,
        Message ///< in counts: all importances
    };

    enum Messages : int {
        NoMessage = 0,
        BaseOpUnreadable = 1,
        ModuleNameChanged = 2,
        NumInputsChanged = 3,
        NumOutputsChanged = 4,
        ThreadSupportChanged = 5,
        InplaceUnreadable = 6,
        InplaceChanged = 7,
        OpenInputHandlingUnreadable = 8,
        OpenInputHandlingChanged = 9,
        UndefinedInputHandlingUnreadable = 10,
        UndefinedInputHandlingChanged = 11,
        ImgPropsUnreadable = 12,
        ImgDataUnreadable = 13,
        MinValueChanged = 14,
        MaxValueChanged = 15,
        DataTypeChanged = 16,
        ImgDataChanged = 17,
        ImgExtChanged = 18,
        MedicalImgPropsUnreadable = 19,
        VoxelSizeChanged = 20,
        DicomValidityChanged = 21,
        MatrixValidityChanged = 22,
        MatrixChanged = 23,
        CDimInfosUnreadable = 24,
        NumCDimInfosChanged = 25,
        CDimInfoChanged = 26,
        TDimInfosUnreadable = 27,
        NumTDimInfosChanged = 28,
        TDimInfoChanged = 29,
        UDimInfosUnreadable = 30,
        NumUDimInfosChanged = 31,
        UDimInfoChanged = 32,
        PagedImgUnreadable = 33,
        PageExtChanged = 34,
        PageSetExtChanged = 35,
        MemoryImgUnreadable = 36,
        MemoryImgSizeChanged = 37,
        MemoryImgControlChanged = 38,
        MemoryImgValidityChanged = 39,
        SubImgUnreadable = 40,
        SubImgBoxChanged = 41,
        SubImgStridesChanged = 42,
        SubImgValidityChanged = 43,
        FieldContainerUnreadable = 44,
        FieldsAdded = 45,
        FieldsRemoved = 46,
        FieldRemoved = 47,
        FieldUnreadable = 48,
        FieldValueChanged = 49,
        FieldValidityChanged = 50,
        FieldAttachmentsChanged = 51,
        FieldNotificationsChanged = 52,
        FieldTypeChanged = 53,
        EnumItemsChanged = 54,
        ClassTypeParentNameChanged = 55,
        ClassTypeNameChanged = 56,
        TypeParentNameChanged = 57,
        TypeNameChanged = 58,
        ModuleWithoutType = 59,
        ModuleNotCreatable = 60,
        CreationFailed = 61,
        FieldsWithoutType = 62,
        FieldNamesInvalid = 63,
        FieldNamesTwice = 64,
        FieldNamesDifferByCase = 65,
        FieldNamesUntypical = 66,
        FieldsWithReferences = 67,
        PageExtUnusual = 68,
        DeletionFailed = 69,
        MemoryLeak = 70,
        MemoryOverwritten = 71,
        FieldTouchFailed = 72,
        FieldValueFailed = 73,
        FreeText = 74,
    };

    virtual ~TestInfos() = default;

    virtual void reset();
    /// What this allocates is not counted by the memory tester.
    virtual void
    add(Messages kind, const std::string& place, Importance importance, std::string first = std::string(),
        std::string second = std::string());
    virtual void append(const TestInfos& other);
    virtual const std::string& getResult() const { return _result; }
    virtual void addMessageToTree(unsigned index, TreeNode& node, const char* tag) const;
    /// The gravest first. Messages of importance Information are left out.
    virtual void addToTree(TreeNode& node) const;
    virtual std::string getImportanceDescription(Importance importance) const;
    /// Empty for an unknown kind.
    virtual std::string getMessageString(Messages kind, std::string first, std::string second) const;
    virtual unsigned getNumberOfMessages(Importance importance) const;

    struct Entry
    {
        Messages kind;
        std::string place;
        Importance importance;
        std::string first;
        std::string second;
    };
    const std::vector<Entry>& getEntries() const { return _entries; }

private:
    std::vector<Entry> _entries;
    std::string _result;
};

} // namespace kx
