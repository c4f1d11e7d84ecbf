#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxImages.h"
#include "kxTreeNode.h"

namespace kx {

/// Describes kernel objects as children of a tree node. What the tree throws reaches the caller.
///
/// A number becomes part of the node's name, with three digits at least; a negative one is left out.
class KXDIAGNOSIS_EXPORT CompareTester
{
public:
    virtual ~CompareTester() = default;

    /// Brings the properties of the module's output images up to date.
    virtual void addBaseOp(BaseOp& module, TreeNode& parent, KXint64 number);
    virtual void addImgProps(const ImageProperties& properties, TreeNode& parent);
    virtual void addMedicalImgProps(const MedicalImageProperties& properties, TreeNode& parent);
    virtual void addPagedImg(PagedImg& image, TreeNode& parent, KXint64 number);
    virtual void addMemoryImg(MemoryImg& image, TreeNode& parent);
    virtual void addSubImg(const SubImg& image, TreeNode& parent);
    virtual void addFieldContainer(const FieldContainer& fields, TreeNode& parent);
    virtual void addField(Field& field, TreeNode& parent);
    /// Both types may be null.
    virtual void addRuntimeType(const RuntimeType* classType, const RuntimeType* objectType, TreeNode& node);

protected:
    static std::string _addNum(const std::string& prefix, KXint64 number);
};

} // namespace kx
