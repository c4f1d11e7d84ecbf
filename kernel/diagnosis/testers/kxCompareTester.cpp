#include "kxCompareTester.h"

namespace kx {

namespace {

std::string fieldNodeName(const Field& field)
{
    std::string name = "Field_" + field.getName();
    for (char& c : name) {
        const bool isAllowed = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
        c = isAllowed ? c : '_';
    }
    return name;
}

} // namespace

std::string CompareTester::_addNum(const std::string& prefix, KXint64 number)
{
    if (number < 0) {
        return prefix;
    }
    return prefix + (number < 10 ? "00" : number < 100 ? "0" : "") + std::to_string(number);
}

void CompareTester::addBaseOp(BaseOp& module, TreeNode& parent, KXint64 number)
{
    const ModuleUse use(module);
    TreeNode& node = *parent.addChild(_addNum("BaseOp", number).c_str());
    node.addChild(module.whoAmI().c_str(), "WhoAmI");
    addRuntimeType(BaseOp::getClassTypeId(), module.getTypeId(), node);
    node.addChild(long(module.getInputNum()), "NumInputs");
    node.addChild(long(module.getOutputNum()), "NumOutputs");
    node.addChild(long(module.getThreadSupport()), "ThreadSupport");

    TreeNode& inplace = *node.addChild("InplaceIndices");
    for (int i = 0; i < module.getOutputNum(); ++i) {
        inplace.addChild(long(module.getOutImgInplace(i)), _addNum("Inplace", i).c_str());
    }
    const auto addHandling = [&](const char* tag, const char* prefix, BaseOp::InputState state) {
        TreeNode& handling = *node.addChild(tag);
        for (int i = 0; i < module.getInputNum(); ++i) {
            handling.addChild(long(module.handleInput(i, state)), _addNum(prefix, i).c_str());
        }
    };
    addHandling("OpenInputHandling", "HandleOpen", BaseOp::INPUT_OPEN);
    addHandling("UndefinedInputHandling", "HandleUndefinedClosed", BaseOp::INPUT_UNDEFINED);

    TreeNode& outputs = *node.addChild("Outputs");
    for (int i = 0; i < module.getOutputNum(); ++i) {
        BaseOp::updateImageProps(&module, i);
        addPagedImg(*module.getOutImg(i), outputs, i);
    }
    addFieldContainer(module.getFieldContainer(), node);
}

void CompareTester::addImgProps(const ImageProperties& properties, TreeNode& parent)
{
    TreeNode& node = *parent.addChild("ImgProps");
    node.addChild(static_cast<long double>(properties.getMinVoxelValue()), "MinGreyVal");
    node.addChild(static_cast<long double>(properties.getMaxVoxelValue()), "MaxGreyVal");
    node.addChild(long(properties.getDataType()), "DataType");
    node.addChild(properties.getImgExt(), "ImgExt");
}

void CompareTester::addMedicalImgProps(const MedicalImageProperties& properties, TreeNode& parent)
{
    TreeNode& node = *parent.addChild("MedicalImgProps");
    float x, y, z;
    properties.getVoxelSize(x, y, z);
    Tvec3 voxelSize;
    voxelSize[0] = double(x);
    voxelSize[1] = double(y);
    voxelSize[2] = double(z);
    node.addChild(voxelSize, "VoxelSize");
    node.addChild(char(properties.getDicomTagList() != nullptr), "HasDicomTagList");
    node.addChild(char(properties.isToWorldMatrixValid()), "HasValidMatrix");
    node.addChild(properties.getToWorldMatrix(), "Matrix");

    const auto addDimension = [&node](const std::string& letter, const char* prefix, const auto& texts) {
        TreeNode& dimension = *node.addChild((letter + "DimInfos").c_str());
        dimension.addChild(KXuint64(texts.size()), ("Num" + letter + "DimEntries").c_str());
        for (size_t i = 0; i < texts.size(); ++i) {
            dimension.addChild((_addNum(prefix, KXint64(i)) + '_' + texts[i]).c_str());
        }
    };
    std::vector<std::string> times;
    for (const DateTime& time : properties.tDimInfos) {
        char text[64];
        time.get(text, sizeof text, nullptr);
        times.emplace_back(text);
    }
    addDimension("C", "CDimInfo", properties.cDimInfos);
    addDimension("T", "DateTime", times);
    addDimension("U", "UDimInfo", properties.uDimInfos);
    addImgProps(properties, node);
}

void CompareTester::addPagedImg(PagedImg& image, TreeNode& parent, KXint64 number)
{
    TreeNode& node = *parent.addChild(_addNum("PagedImg_", number).c_str());
    const SubImg& block = image.getMemoryImg().getSubImg();
    node.addChild(image.getPageExt(), "PageExt");
    node.addChild(image.getPageSetExt(), "PageSetExt");
    node.addChild(KXint64(image.getPageMemorySize()), "PageMemorySize");
    node.addChild(KXint64(block.getNumVoxels()) * KXSizeOf(block.getDataType()), "MemoryImgSize");
    addMedicalImgProps(image, node);
    addMemoryImg(image.getMemoryImg(), node);
}

void CompareTester::addMemoryImg(MemoryImg& image, TreeNode& parent)
{
    TreeNode& node = *parent.addChild("MemoryImg");
    node.addChild(image.isManualControl(), "ManualControl");
    node.addChild(image.isValid(), "IsValid");
    addSubImg(image.getSubImg(), node);
}

void CompareTester::addSubImg(const SubImg& image, TreeNode& parent)
{
    TreeNode& node = *parent.addChild("SubImg");
    node.addChild(KXint64(image.getData() && !image.getBox().isEmpty()), "IsValid");
    node.addChild(image.getBox(), "Box");
    node.addChild(image.getStrides(), "Stride");
    addImgProps(image, node);
}

void CompareTester::addFieldContainer(const FieldContainer& fields, TreeNode& parent)
{
    TreeNode& node = *parent.addChild("FieldContainer")->addChild("Fields");
    node.addChild(KXuint64(fields.getSize()), "NumFields");
    for (unsigned i = 0; i < fields.getSize(); ++i) {
        addField(*fields.getField(i), node);
    }
}

void CompareTester::addField(Field& field, TreeNode& parent)
{
    TreeNode& node = *parent.addChild(fieldNodeName(field).c_str());
    addRuntimeType(Field::getClassTypeId(), field.getTypeId(), node);
    node.addChild(field.getName().c_str(), "Name");
    node.addChild(field.getStringValue().c_str(), "Value");
    node.addChild(int(field.isValidValue() != 0), "IsValid");
    node.addChild(int(field.isActiveAttachments() != 0), "IsActiveAttachments");
    node.addChild(int(Field::isEnabledNotifications() != 0), "IsEnabledNotifications");
    const bool isEnum = field.getTypeId() == EnumField::getClassTypeId();
    node.addChild(int(isEnum), "IsEnumType");
    if (isEnum) {
        std::string items;
        for (const std::string& item : static_cast<EnumField&>(field).getItems()) {
            items += (items.empty() ? "'" : ", '") + item + "'";
        }
        node.addChild(items.c_str(), "EnumValues");
    }
}

void CompareTester::addRuntimeType(const RuntimeType* classType, const RuntimeType* objectType, TreeNode& node)
{
    const auto add = [&node](const RuntimeType* type, const char* parentTag, const char* tag) {
        node.addChild(type && type->getParent() ? type->getParent()->getName() : "", parentTag);
        node.addChild(type ? type->getName() : "", tag);
    };
    add(classType, "ClassTypeIDParentName", "ClassTypeIDName");
    add(objectType, "TypeIDParentName", "TypeIDName");
}

} // namespace kx
