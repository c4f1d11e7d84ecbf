#pragma once

#include "kxBaseOp.h"
#include "kxBaseTester.h"
#include "KXDiagnosisExport.h"
#include "kxImages.h"
#include "kxTreeNode.h"

namespace kx {

/// Describes kernel objects as children of a tree node, and finds where an object differs from such a description. A
/// BinaryTreeNode keeps descriptions in a file.
///
/// Adding lets what the tree throws reach the caller. Comparing throws nothing: each difference, and each node that
/// cannot be read, is a message in the store, whose place is the context with the names of the nodes on the way. A
/// value that cannot be read counts as a changed one, and a field that the description lacks as one that cannot be
/// read. Voxels are never looked at.
///
/// A number becomes part of the node's name, with three digits at least; a negative one is left out.
class KXDIAGNOSIS_EXPORT CompareTester : public BaseTester
{
public:
    explicit CompareTester(TestInfos& infos) : BaseTester(infos) {}

    /// Adds the module that has the field. False when there is none.
    virtual bool addModuleWithField(const Field* field, TreeNode& parent, unsigned number);

    /// Both bring the properties of the module's output images up to date. On another thread than the kernel's, adding
    /// describes them as they stand.
    virtual void addBaseOp(BaseOp& module, TreeNode& parent, std::string context, KXint64 number);
    virtual void compareBaseOp(BaseOp& module, TreeNode& parent, std::string context, KXint64 number);

    virtual void addImgProps(const ImageProperties& properties, TreeNode& parent, std::string context);
    virtual void compareImgProps(ImageProperties& properties, TreeNode& parent, std::string context);

    /// This node's name has no number, whichever is given.
    virtual void
    addMedicalImgProps(const MedicalImageProperties& properties, TreeNode& parent, std::string context, KXint64 number);
    virtual void compareMedicalImgProps(MedicalImageProperties& properties, TreeNode& parent, std::string context);

    virtual void addPagedImg(PagedImg& image, TreeNode& parent, std::string context, KXint64 number);
    virtual void comparePagedImg(PagedImg& image, TreeNode& parent, std::string context, KXint64 number);

    virtual void addMemoryImg(const MemoryImg& image, TreeNode& parent, std::string context);
    virtual void compareMemoryImg(MemoryImg& image, TreeNode& parent, std::string context);

    virtual void addSubImg(const SubImg& image, TreeNode& parent, std::string context);
    virtual void compareSubImg(SubImg& image, TreeNode& parent, std::string context);

    virtual void addFieldContainer(const FieldContainer& fields, TreeNode& parent, std::string context);
    virtual void compareFieldContainer(FieldContainer& fields, TreeNode& parent, std::string context);

    /// A field whose class is not registered is a fatal error, and its code is thrown.
    virtual void addField(Field& field, TreeNode& parent, std::string context);
    /// Of a base field's value, which is an address, only whether it is null is compared.
    virtual void compareField(Field& field, TreeNode& parent, std::string context);

    /// Both types may be null. The entries lie on the node itself.
    virtual void
    addRuntimeType(const RuntimeType* classType, const RuntimeType* objectType, TreeNode& node, std::string context);
    virtual void compareRuntimeType(
        const RuntimeType* classType, const RuntimeType* objectType, TreeNode& node, std::string context);

protected:
    static std::string
    _addNum(const std::string& prefix, KXint64 number, const std::string& infix = {}, const std::string& suffix = {});
};

} // namespace kx
