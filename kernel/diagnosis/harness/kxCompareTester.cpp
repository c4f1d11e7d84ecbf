/*
 * Writes the visible state of a module into a tree of nodes, its description, and later checks a
 * live module against such a description. Adding and comparing methods come in pairs that descend
 * the same way, from the module to its output images, their properties and memory, and to fields
 * and types. Some tags come from shared tables and helpers; others are literals in both methods of
 * a pair and must be kept equal by hand. A difference does not stop the comparison but becomes a
 * finding in the tester's store, with a place such as "BaseOp003:PagedImg_000:MemoryImg:" that
 * grows on the way down.
 */
#include "kxCompareTester.h"

#include "kxHost.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>

namespace kx {

namespace {

// ---- what adding and comparing agree on ----

struct InputHandlingNode
{
    BaseOp::InputState state;
    const char* tag;
    const char* prefix;
    // The first is for a group node that can't be read as a whole, the second for a single input
    // whose answer differs.
    TestInfos::Messages unreadable, changed;
};

// Adding and comparing both loop over these rows. A row added here makes descriptions stored
// before it lack the group, which comparing reports as unreadable.
const InputHandlingNode inputHandlingNodes[] = {
    {BaseOp::INPUT_OPEN, "OpenInputHandling", "HandleOpen", TestInfos::OpenInputHandlingUnreadable,
     TestInfos::OpenInputHandlingChanged},
    {BaseOp::INPUT_UNDEFINED, "UndefinedInputHandling", "HandleUndefinedClosed",
     TestInfos::UndefinedInputHandlingUnreadable, TestInfos::UndefinedInputHandlingChanged},
};

// One dimension's entries as texts, with the tags to store them under and the messages for their
// differences. An entry has no value of its own: its text is part of the child's name.
struct DimensionNode
{
    std::vector<std::string> texts;
    const char* tag;
    const char* countTag;
    const char* prefix;
    TestInfos::Messages unreadable, countChanged, entryChanged;
};

// Built anew for each call. The texts are copies, so the rows stay usable when the properties
// change; the tags are literals.
std::array<DimensionNode, 3> dimensionNodes(const MedicalImageProperties& properties)
{
    std::vector<std::string> times;
    for (const DateTime& time : properties.tDimInfos) {
        char text[64];
        time.get(text, sizeof text, nullptr);
        times.emplace_back(text);
    }
    return {{
        {properties.cDimInfos, "CDimInfos", "NumCDimEntries", "CDimInfo", TestInfos::CDimInfosUnreadable,
         TestInfos::NumCDimInfosChanged, TestInfos::CDimInfoChanged},
        {times, "TDimInfos", "NumTDimEntries", "DateTime", TestInfos::TDimInfosUnreadable,
         TestInfos::NumTDimInfosChanged, TestInfos::TDimInfoChanged},
        {properties.uDimInfos, "UDimInfos", "NumUDimEntries", "UDimInfo", TestInfos::UDimInfosUnreadable,
         TestInfos::NumUDimInfosChanged, TestInfos::UDimInfoChanged},
    }};
}

// One type name to store or compare. The name is borrowed from the runtime type, so an entry must
// not outlive that type.
struct TypeEntry
{
    const char* tag;
    const char* name;
    TestInfos::Messages changed;
};

// The first type is the base class that the caller names, such as that of modules or fields, the
// second is the object's own. A null type and a type without a parent both give an empty name, so
// nothing here dereferences null.
std::array<TypeEntry, 4> typeEntries(const RuntimeType* classType, const RuntimeType* objectType)
{
    const auto nameOf = [](const RuntimeType* type) { return type ? type->getName() : ""; };
    const auto parentNameOf = [&](const RuntimeType* type) { return nameOf(type ? type->getParent() : nullptr); };
    return {{
        {"ClassTypeIDParentName", parentNameOf(classType), TestInfos::ClassTypeParentNameChanged},
        {"ClassTypeIDName", nameOf(classType), TestInfos::ClassTypeNameChanged},
        {"TypeIDParentName", parentNameOf(objectType), TestInfos::TypeParentNameChanged},
        {"TypeIDName", nameOf(objectType), TestInfos::TypeNameChanged},
    }};
}

// Stops the work on a type that isn't registered. While comparing, the throw ends in the nearest
// inChild() and becomes an unreadable finding. While adding, nothing here catches it, so it
// reaches the caller and the tree keeps the nodes added so far.
const RuntimeType* requiredType(const RuntimeType* type)
{
    if (!type) {
        KXPrintAndNotifyFatal("kxCompareTester", __LINE__, KX_REQUIRED_TYPE_NOT_REGISTERED);
        throw KX_REQUIRED_TYPE_NOT_REGISTERED;
    }
    return type;
}

// Must give the same name for adding and comparing. From the first character that isn't allowed,
// the rest becomes underscores: "in-put" gives "Field_in____", and so does "in.get". The node name
// therefore doesn't identify a field for certain, which is why the true name is stored in the node
// as well.
std::string fieldNodeName(const Field& field)
{
    std::string name = "Field_" + field.getName();
    BaseTester::checkCharacters(name, true);
    return name;
}

// Compares for the exact type, so a type derived from EnumField doesn't count. A true result is
// what makes the cast in quotedItems() valid.
bool isPlainEnum(const Field& field)
{
    return field.getTypeId() == EnumField::getClassTypeId();
}

// The field must have passed isPlainEnum(). Items a and b give 'a', 'b' in one text, so a changed
// order counts as a change just like a changed item. No items give an empty text.
std::string quotedItems(const Field& enumField)
{
    std::string items;
    for (const std::string& item : static_cast<const EnumField&>(enumField).getItems()) {
        items += (items.empty() ? "'" : ", '") + item + "'";
    }
    return items;
}

Tvec3 describedVoxelSize(const MedicalImageProperties& properties)
{
    float x, y, z;
    properties.getVoxelSize(x, y, z);
    return Tvec3(x, y, z);
}

// The count is widened before the multiplication, so that the product is formed in 64 bits. A
// block of 2048 x 2048 x 1024 voxels with two bytes each gives 8589934592, which 32 bits can't
// hold.
KXint64 memoryImgSize(PagedImg& image)
{
    const SubImg& block = image.getMemoryImg().getSubImg();
    return KXint64(block.getNumVoxels()) * KXSizeOf(block.getDataType());
}

// Needs both, a data pointer and a box that isn't empty. Either alone leaves nothing to read.
bool holdsVoxels(const SubImg& image)
{
    return image.getData() && !image.getBox().isEmpty();
}

// ---- reading a description ----

template <class Value> Value storedOr(const Value& fallback, TreeNode& node, const std::string& tag)
{
    // A missing child and a failed read look the same to the caller: both give the fallback. To
    // have them reported, pass a fallback that the live value is unlikely to have, such as -1 for
    // a count.
    try {
        // The read works on a copy, so a value that was partly written before a throw is dropped.
        Value value = fallback;
        node.readChild(value, tag.c_str());
        return value;
    } catch (...) {
        return fallback;
    }
}

// The tree hands out a string that has to go back to the same node through deleteString(). The
// pointer does so on leaving, after the result was copied; for null it does nothing. A missing
// child gives an empty text and so equals a live text that is empty.
std::string storedText(TreeNode& node, const char* tag)
{
    const auto release = [&node](char* text) { node.deleteString(text); };
    const std::unique_ptr<char, decltype(release)> text(storedOr<char*>(nullptr, node, tag), release);
    return text ? text.get() : "";
}

// A missing flag reads as 0, so it shows as a change when the live flag is set and passes as equal
// when it isn't.
bool isStoredFlag(bool live, TreeNode& node, const char* tag)
{
    return storedOr<char>(0, node, tag) == char(live);
}

/// Infinities of one sign are equal, although their difference is no number.
bool areEqualReals(double a, double b)
{
    // The bound is the smallest normal double, about 2.2e-308, so apart from values next to zero
    // this is an exact comparison: 0.1 + 0.2 and 0.3 differ by about 5.6e-17 and are unequal. NaN
    // is unequal to everything, itself included.
    return a == b || std::fabs(a - b) < std::numeric_limits<double>::min();
}

// Compares element by element with areEqualReals(), so one NaN makes a matrix differ even from
// itself.
bool areEqualMatrices(const Tmat4& a, const Tmat4& b)
{
    for (size_t row = 0; row < 4; ++row) {
        if (!std::equal(a[row].data(), a[row].data() + 4, b[row].data(), areEqualReals)) {
            return false;
        }
    }
    return true;
}

// The fallback for a matrix that can't be read. An identity matrix in its place would hide the
// missing entry whenever the live matrix is the identity.
Tmat4 zeroMatrix()
{
    Tmat4 matrix;
    for (size_t row = 0; row < 4; ++row) {
        matrix[row] = Tvec4();
    }
    return matrix;
}

// Ranks differences only; what can't be read bypasses this and is fatal. The direction matters:
// removed fields are an incompatibility, added ones a notice. Likewise an object's own type name
// weighs more than its parent's.
TestInfos::Importance importanceOfChange(TestInfos::Messages kind)
{
    switch (kind) {
    case TestInfos::ModuleNameChanged:
    case TestInfos::NumInputsChanged:
    case TestInfos::NumOutputsChanged:
    case TestInfos::FieldsRemoved:
    case TestInfos::FieldRemoved:
    case TestInfos::FieldAttachmentsChanged:
    case TestInfos::FieldNotificationsChanged:
    case TestInfos::FieldTypeChanged:
    case TestInfos::EnumItemsChanged:
    case TestInfos::TypeNameChanged:
        return TestInfos::Incompatibility;
    case TestInfos::ThreadSupportChanged:
    case TestInfos::InplaceChanged:
    case TestInfos::PageExtChanged:
    case TestInfos::PageSetExtChanged:
    case TestInfos::FieldsAdded:
    case TestInfos::ClassTypeParentNameChanged:
    case TestInfos::ClassTypeNameChanged:
    case TestInfos::TypeParentNameChanged:
        return TestInfos::Notice;
    // A new kind of message lands here unless it gets a case above.
    default:
        return TestInfos::Warning;
    }
}

/// The messages about one place of a description.
struct Findings
{
    TestInfos& infos;
    // A copy, so callers extend their context before they make the findings; what is appended
    // later doesn't show up here.
    std::string place;

    // Returns normally in either case, so one pass can report several differences of the same
    // node. The name tells apart findings that share a place.
    void expect(bool isAsStored, TestInfos::Messages kind, const std::string& name = {}) const
    {
        if (!isAsStored) {
            infos.add(kind, place, importanceOfChange(kind), name);
        }
    }

    /// Hands a child to `compare`. When it is missing, or anything is thrown, it is unreadable.
    template <class Compare>
    void inChild(TreeNode& parent, const std::string& tag, TestInfos::Messages unreadable, Compare compare) const
    {
        // The guard spans the comparison too. If it throws halfway, the findings made so far stay,
        // the rest of this child is skipped, and the caller goes on with its next step. A nested
        // call catches its own exceptions, so an unreadable inner node doesn't make the outer one
        // unreadable.
        try {
            if (TreeNode* const node = parent.readContainerChild(tag.c_str())) {
                compare(*node);
                return;
            }
        } catch (...) {
            // Reported below.
        }
        infos.add(unreadable, place, TestInfos::Fatal);
    }
};

/// For a field whose node bears its name.
void compareFieldState(Field& field, TreeNode& node, const Findings& findings)
{
    const std::string name = fieldNodeName(field);
    const std::string stored = storedText(node, "Value");
    const std::string live = field.getStringValue();
    // The text of such a field is treated as an address, which may differ from run to run, so it
    // only matters whether it is null. Stored "0x5f10" against live "0x7a20" is no change, stored
    // "0" against live "0x7a20" is one. Without a stored text the plain comparison applies.
    const bool isAddress = field.getTypeId()->isDerivedFrom(BaseField::getClassTypeId()) && !stored.empty();
    findings.expect(isAddress ? (stored == "0") == (live == "0") : stored == live, TestInfos::FieldValueChanged, name);
    findings.expect(isStoredFlag(field.isValidValue(), node, "IsValid"), TestInfos::FieldValidityChanged, name);
    findings.expect(
        isStoredFlag(field.isActiveAttachments(), node, "IsActiveAttachments"), TestInfos::FieldAttachmentsChanged,
        name);
    // The live flag is static, not one of this field. If it differs from what was stored, each
    // compared field reports it.
    findings.expect(
        isStoredFlag(Field::isEnabledNotifications(), node, "IsEnabledNotifications"),
        TestInfos::FieldNotificationsChanged, name);

    const bool wasEnum = storedOr<char>(0, node, "IsEnumType") != 0;
    findings.expect(isPlainEnum(field) == wasEnum, TestInfos::FieldTypeChanged, name);
    // The items are stored for plain enums only. If just one side is an enum, the changed type is
    // the finding, and comparing items would add a second one for the same cause.
    if (wasEnum && isPlainEnum(field)) {
        findings.expect(storedText(node, "EnumValues") == quotedItems(field), TestInfos::EnumItemsChanged, name);
    }
}

} // namespace

// Pads to three digits and leaves a negative number out: 7 gives "007", 42 gives "042", 1234 stays
// "1234", -1 gives nothing. With infix and suffix, "CDimInfo", 4, "_" and "T1" give
// "CDimInfo004_T1". The results are node names in stored descriptions, so another format would
// make those unreadable.
std::string
CompareTester::_addNum(const std::string& prefix, KXint64 number, const std::string& infix, const std::string& suffix)
{
    const std::string digits = number < 0 ? ""
                                          : (number < 10    ? "00"
                                             : number < 100 ? "0"
                                                            : "") +
                                                std::to_string(number);
    return prefix + digits + infix + suffix;
}

// ---- modules ----

bool CompareTester::addModuleWithField(const Field* field, TreeNode& parent, unsigned number)
{
    // A null field and a field without a module are both answered with false, and the tree stays
    // as it was.
    BaseOp* const module = field ? field->getBaseOp() : nullptr;
    if (module) {
        addBaseOp(*module, parent, "", number);
    }
    return module != nullptr;
}

void CompareTester::addBaseOp(BaseOp& module, TreeNode& parent, std::string context, KXint64 number)
{
    const bool isKernelThread = Host::isKernelThread();
    // Optional, so that the use is taken on the kernel thread alone and yet lasts until the method
    // returns. On another thread the module is described as it stands, without the update of its
    // output images below.
    std::optional<ModuleUse> use;
    if (isKernelThread) {
        use.emplace(module);
    }
    const std::string name = _addNum("BaseOp", number);
    TreeNode& node = *parent.addChild(name.c_str());
    context += name + ':';
    // With two arguments the value comes first and the tag second. With one, the argument is the
    // tag of a container.
    node.addChild(module.whoAmI().c_str(), "WhoAmI");
    addRuntimeType(requiredType(BaseOp::getClassTypeId()), module.getTypeId(), node, context);
    // The numbers are stored as long because comparing reads them back as long.
    node.addChild(long(module.getInputNum()), "NumInputs");
    node.addChild(long(module.getOutputNum()), "NumOutputs");
    node.addChild(long(module.getThreadSupport()), "ThreadSupport");

    TreeNode& inplace = *node.addChild("InplaceIndices");
    for (int i = 0; i < module.getOutputNum(); ++i) {
        inplace.addChild(long(module.getOutImgInplace(i)), _addNum("Inplace", i).c_str());
    }
    for (const InputHandlingNode& handling : inputHandlingNodes) {
        TreeNode& inputs = *node.addChild(handling.tag);
        for (int i = 0; i < module.getInputNum(); ++i) {
            inputs.addChild(long(module.handleInput(i, handling.state)), _addNum(handling.prefix, i).c_str());
        }
    }
    TreeNode& outputs = *node.addChild("Outputs");
    for (int i = 0; i < module.getOutputNum(); ++i) {
        if (isKernelThread) {
            // Has to come before the image is described, since addPagedImg() reads the properties
            // as they are.
            BaseOp::updateImageProps(&module, i);
        }
        addPagedImg(*module.getOutImg(i), outputs, context, i);
    }
    addFieldContainer(module.getFieldContainer(), node, context);
}

void CompareTester::compareBaseOp(BaseOp& module, TreeNode& parent, std::string context, KXint64 number)
{
    const ModuleUse use(module);
    const std::string name = _addNum("BaseOp", number);
    context += name + ':';
    const Findings findings{getInfo(), context};
    // If the module's node is missing, this gives a single fatal finding and nothing below it is
    // compared.
    findings.inChild(parent, name, TestInfos::BaseOpUnreadable, [&](TreeNode& node) {
        findings.expect(storedText(node, "WhoAmI") == module.whoAmI(), TestInfos::ModuleNameChanged);
        const RuntimeType* const classType = requiredType(BaseOp::getClassTypeId());
        compareRuntimeType(classType, requiredType(module.getTypeId()), node, context);
        findings.expect(storedOr(-1L, node, "NumInputs") == module.getInputNum(), TestInfos::NumInputsChanged);
        findings.expect(storedOr(-1L, node, "NumOutputs") == module.getOutputNum(), TestInfos::NumOutputsChanged);
        findings.expect(
            storedOr(-1L, node, "ThreadSupport") == module.getThreadSupport(), TestInfos::ThreadSupportChanged);

        findings.inChild(node, "InplaceIndices", TestInfos::InplaceUnreadable, [&](TreeNode& inplace) {
            for (int i = 0; i < module.getOutputNum(); ++i) {
                const std::string tag = _addNum("Inplace", i);
                // With -2 as the fallback, a missing entry also differs from a live index of -1.
                findings.expect(
                    storedOr(-2L, inplace, tag) == module.getOutImgInplace(i), TestInfos::InplaceChanged, tag);
            }
        });
        for (const InputHandlingNode& handling : inputHandlingNodes) {
            findings.inChild(node, handling.tag, handling.unreadable, [&](TreeNode& inputs) {
                for (int i = 0; i < module.getInputNum(); ++i) {
                    const long stored = storedOr(-1L, inputs, _addNum(handling.prefix, i));
                    // The finding carries the place of the module but not the number of the input,
                    // so two changed inputs give two alike.
                    findings.expect(stored == module.handleInput(i, handling.state), handling.changed);
                }
            });
        }
        findings.inChild(node, "Outputs", TestInfos::ImgDataUnreadable, [&](TreeNode& outputs) {
            // Runs over the live outputs. One that is new has no stored node and is reported as
            // unreadable, on top of the changed count; one that is gone shows in the count alone.
            for (int i = 0; i < module.getOutputNum(); ++i) {
                BaseOp::updateImageProps(&module, i);
                comparePagedImg(*module.getOutImg(i), outputs, context, i);
            }
        });
        compareFieldContainer(module.getFieldContainer(), node, context);
    });
}

// ---- images ----

void CompareTester::addImgProps(const ImageProperties& properties, TreeNode& parent, std::string /*context*/)
{
    // This node occurs twice for an image: below its medical properties and below its sub-image.
    // The parent keeps them apart.
    TreeNode& node = *parent.addChild("ImgProps");
    node.addChild(properties.getMinVoxelValue(), "MinGreyVal");
    node.addChild(properties.getMaxVoxelValue(), "MaxGreyVal");
    node.addChild(long(properties.getDataType()), "DataType");
    node.addChild(properties.getImgExt(), "ImgExt");
}

void CompareTester::compareImgProps(ImageProperties& properties, TreeNode& parent, std::string context)
{
    const Findings findings{getInfo(), context + "ImageProperties:"};
    findings.inChild(parent, "ImgProps", TestInfos::ImgPropsUnreadable, [&](TreeNode& node) {
        const double minimum = storedOr(-1.0, node, "MinGreyVal");
        const double maximum = storedOr(-1.0, node, "MaxGreyVal");
        findings.expect(areEqualReals(minimum, properties.getMinVoxelValue()), TestInfos::MinValueChanged);
        findings.expect(areEqualReals(maximum, properties.getMaxVoxelValue()), TestInfos::MaxValueChanged);
        findings.expect(storedOr(-1L, node, "DataType") == properties.getDataType(), TestInfos::DataTypeChanged);
        findings.expect(storedOr(ImageVector(-1), node, "ImgExt") == properties.getImgExt(), TestInfos::ImgExtChanged);
    });
}

void CompareTester::addMedicalImgProps(
    const MedicalImageProperties& properties, TreeNode& parent, std::string context, KXint64 /*number*/)
{
    TreeNode& node = *parent.addChild("MedicalImgProps");
    node.addChild(describedVoxelSize(properties), "VoxelSize");
    node.addChild(char(properties.getDicomTagList() != nullptr), "HasDicomTagList");
    node.addChild(char(properties.isToWorldMatrixValid()), "HasValidMatrix");
    node.addChild(properties.getToWorldMatrix(), "Matrix");
    for (const DimensionNode& dimension : dimensionNodes(properties)) {
        TreeNode& entries = *node.addChild(dimension.tag);
        entries.addChild(KXuint64(dimension.texts.size()), dimension.countTag);
        for (size_t i = 0; i < dimension.texts.size(); ++i) {
            // The tag holds both position and text, and comparing just asks whether such a child
            // exists.
            entries.addChild(_addNum(dimension.prefix, KXint64(i), "_", dimension.texts[i]).c_str());
        }
    }
    addImgProps(properties, node, context + "MedicalImageProperties:");
}

void CompareTester::compareMedicalImgProps(MedicalImageProperties& properties, TreeNode& parent, std::string context)
{
    context += "MedicalImageProperties:";
    const Findings findings{getInfo(), context};
    const auto compareEntries = [&findings](const DimensionNode& dimension, TreeNode& entries) {
        // The largest number serves as the fallback because no list is that long, so a missing
        // count differs even from an empty list.
        const KXuint64 count = storedOr(std::numeric_limits<KXuint64>::max(), entries, dimension.countTag);
        findings.expect(count == dimension.texts.size(), dimension.countChanged);
        // Entries count by position. With "T1" and "T2" stored and only "T2" live, the count
        // differs, 2 against 1, and "CDimInfo000_T2" isn't found because the stored tag is
        // "CDimInfo001_T2".
        for (size_t i = 0; i < dimension.texts.size(); ++i) {
            const std::string tag = _addNum(dimension.prefix, KXint64(i), "_", dimension.texts[i]);
            findings.expect(entries.hasChild(tag.c_str()), dimension.entryChanged, tag);
        }
    };
    findings.inChild(parent, "MedicalImgProps", TestInfos::MedicalImgPropsUnreadable, [&](TreeNode& node) {
        findings.expect(
            storedOr(Tvec3(), node, "VoxelSize") == describedVoxelSize(properties), TestInfos::VoxelSizeChanged);
        findings.expect(
            isStoredFlag(properties.getDicomTagList(), node, "HasDicomTagList"), TestInfos::DicomValidityChanged);
        findings.expect(
            isStoredFlag(properties.isToWorldMatrixValid(), node, "HasValidMatrix"), TestInfos::MatrixValidityChanged);
        const Tmat4 matrix = storedOr(zeroMatrix(), node, "Matrix");
        findings.expect(areEqualMatrices(matrix, properties.getToWorldMatrix()), TestInfos::MatrixChanged);
        for (const DimensionNode& dimension : dimensionNodes(properties)) {
            findings.inChild(node, dimension.tag, dimension.unreadable, [&](TreeNode& entries) {
                compareEntries(dimension, entries);
            });
        }
        // Read from inside the medical node, where adding put them, not from the image's own node.
        compareImgProps(properties, node, context);
    });
}

void CompareTester::addPagedImg(PagedImg& image, TreeNode& parent, std::string context, KXint64 number)
{
    const std::string name = _addNum("PagedImg_", number);
    TreeNode& node = *parent.addChild(name.c_str());
    context += name + ':';
    node.addChild(image.getPageExt(), "PageExt");
    node.addChild(image.getPageSetExt(), "PageSetExt");
    node.addChild(KXint64(image.getPageMemorySize()), "PageMemorySize");
    node.addChild(memoryImgSize(image), "MemoryImgSize");
    // The image itself serves as the medical properties. The number isn't used there.
    addMedicalImgProps(image, node, context, -1);
    addMemoryImg(image.getMemoryImg(), node, context);
}

void CompareTester::comparePagedImg(PagedImg& image, TreeNode& parent, std::string context, KXint64 number)
{
    const std::string name = _addNum("PagedImg_", number);
    context += name + ':';
    const Findings findings{getInfo(), context};
    findings.inChild(parent, name, TestInfos::PagedImgUnreadable, [&](TreeNode& node) {
        // Not the memory of the pages: it only says how many of them happen to be cached.
        findings.expect(storedOr(ImageVector(-1), node, "PageExt") == image.getPageExt(), TestInfos::PageExtChanged);
        findings.expect(
            storedOr(ImageVector(-1), node, "PageSetExt") == image.getPageSetExt(), TestInfos::PageSetExtChanged);
        // A size is never negative, so a missing entry is reported even for an image without
        // voxels.
        findings.expect(
            storedOr<KXint64>(-1, node, "MemoryImgSize") == memoryImgSize(image), TestInfos::MemoryImgSizeChanged);
        compareMedicalImgProps(image, node, context);
        compareMemoryImg(image.getMemoryImg(), node, context);
    });
}

void CompareTester::addMemoryImg(const MemoryImg& image, TreeNode& parent, std::string context)
{
    TreeNode& node = *parent.addChild("MemoryImg");
    node.addChild(image.isManualControl(), "ManualControl");
    node.addChild(image.isValid(), "IsValid");
    addSubImg(image.getSubImg(), node, context + "MemoryImg:");
}

void CompareTester::compareMemoryImg(MemoryImg& image, TreeNode& parent, std::string context)
{
    context += "MemoryImg:";
    const Findings findings{getInfo(), context};
    findings.inChild(parent, "MemoryImg", TestInfos::MemoryImgUnreadable, [&](TreeNode& node) {
        findings.expect(
            isStoredFlag(image.isManualControl(), node, "ManualControl"), TestInfos::MemoryImgControlChanged);
        findings.expect(isStoredFlag(image.isValid(), node, "IsValid"), TestInfos::MemoryImgValidityChanged);
        compareSubImg(image.getSubImg(), node, context);
    });
}

void CompareTester::addSubImg(const SubImg& image, TreeNode& parent, std::string context)
{
    TreeNode& node = *parent.addChild("SubImg");
    // Stored as a 64-bit number, unlike the other flags, and read back as such. A missing entry
    // counts as an image without voxels.
    node.addChild(KXint64(holdsVoxels(image)), "IsValid");
    node.addChild(image.getBox(), "Box");
    node.addChild(image.getStrides(), "Stride");
    addImgProps(image, node, context + "SubImg:");
}

void CompareTester::compareSubImg(SubImg& image, TreeNode& parent, std::string context)
{
    context += "SubImg:";
    const Findings findings{getInfo(), context};
    findings.inChild(parent, "SubImg", TestInfos::SubImgUnreadable, [&](TreeNode& node) {
        findings.expect(
            storedOr<KXint64>(0, node, "IsValid") == KXint64(holdsVoxels(image)), TestInfos::SubImgValidityChanged);
        findings.expect(storedOr(SubImgBox(), node, "Box") == image.getBox(), TestInfos::SubImgBoxChanged);
        findings.expect(
            storedOr(ImageVector(-1), node, "Stride") == image.getStrides(), TestInfos::SubImgStridesChanged);
        compareImgProps(image, node, context);
    });
}

// ---- fields and types ----

void CompareTester::addFieldContainer(const FieldContainer& fields, TreeNode& parent, std::string context)
{
    // Two levels, which comparing descends in the same order, with a message of its own for each.
    TreeNode& node = *parent.addChild("FieldContainer")->addChild("Fields");
    context += "FieldContainer:";
    node.addChild(KXuint64(fields.getSize()), "NumFields");
    for (unsigned i = 0; i < fields.getSize(); ++i) {
        addField(*fields.getField(i), node, context);
    }
}

void CompareTester::compareFieldContainer(FieldContainer& fields, TreeNode& parent, std::string context)
{
    context += "FieldContainer:";
    const Findings findings{getInfo(), context};
    const auto compareFields = [&](TreeNode& node) {
        // Without a stored count, even an empty container is reported.
        const KXuint64 count = storedOr<KXuint64>(fields.getSize() ? 0 : 1, node, "NumFields");
        // Two one-sided checks, of which at most one fails. Five live fields against three stored
        // give the notice about added ones, three against five the incompatibility about removed
        // ones. One added and one removed cancel out here, but the new one then has no node and is
        // reported below.
        findings.expect(fields.getSize() <= count, TestInfos::FieldsAdded);
        findings.expect(fields.getSize() >= count, TestInfos::FieldsRemoved);
        for (unsigned i = 0; i < fields.getSize(); ++i) {
            compareField(*fields.getField(i), node, context);
        }
    };
    findings.inChild(parent, "FieldContainer", TestInfos::FieldContainerUnreadable, [&](TreeNode& container) {
        findings.inChild(container, "Fields", TestInfos::FieldUnreadable, compareFields);
    });
}

void CompareTester::addField(Field& field, TreeNode& parent, std::string context)
{
    const std::string name = fieldNodeName(field);
    TreeNode& node = *parent.addChild(name.c_str());
    const RuntimeType* const classType = requiredType(Field::getClassTypeId());
    addRuntimeType(classType, requiredType(field.getTypeId()), node, context + name + ':');
    node.addChild(field.getName().c_str(), "Name");
    node.addChild(field.getStringValue().c_str(), "Value");
    node.addChild(int(field.isValidValue() != 0), "IsValid");
    node.addChild(int(field.isActiveAttachments() != 0), "IsActiveAttachments");
    node.addChild(int(Field::isEnabledNotifications() != 0), "IsEnabledNotifications");
    node.addChild(int(isPlainEnum(field)), "IsEnumType");
    // Other fields get no such child, so comparing has to look at "IsEnumType" first.
    if (isPlainEnum(field)) {
        node.addChild(quotedItems(field).c_str(), "EnumValues");
    }
}

void CompareTester::compareField(Field& field, TreeNode& parent, std::string context)
{
    const std::string name = fieldNodeName(field);
    context += name + ':';
    const Findings findings{getInfo(), context};
    findings.inChild(parent, name, TestInfos::FieldUnreadable, [&](TreeNode& node) {
        const RuntimeType* const classType = requiredType(Field::getClassTypeId());
        compareRuntimeType(classType, requiredType(field.getTypeId()), node, context);
        // The node was found by its altered name, which another field may share, so the true name
        // decides. If it differs, the state belongs to another field, and comparing it would only
        // add misleading findings.
        const bool isSameField = storedText(node, "Name") == field.getName();
        findings.expect(isSameField, TestInfos::FieldRemoved, name);
        if (isSameField) {
            compareFieldState(field, node, findings);
        }
    });
}

void CompareTester::addRuntimeType(
    const RuntimeType* classType, const RuntimeType* objectType, TreeNode& node, std::string /*context*/)
{
    // The entries go straight into the node of the module or field, without a container, so their
    // tags must differ from the other tags used there.
    for (const TypeEntry& entry : typeEntries(classType, objectType)) {
        node.addChild(entry.name, entry.tag);
    }
}

void CompareTester::compareRuntimeType(
    const RuntimeType* classType, const RuntimeType* objectType, TreeNode& node, std::string context)
{
    const Findings findings{getInfo(), context};
    for (const TypeEntry& entry : typeEntries(classType, objectType)) {
        // Compares the characters, not the pointers. A missing entry reads as empty and so matches
        // a type that has no parent.
        findings.expect(storedText(node, entry.tag) == entry.name, entry.changed);
    }
}

} // namespace kx
