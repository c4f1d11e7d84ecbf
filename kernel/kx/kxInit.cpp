/*
 * Sets up the kernel's run-time types by calling initClass() on its own classes in one fixed
 * sequence, from the two extension types to the lookup-table functions. General types stand above
 * the special ones, so a class added here belongs below the one it derives from.
 */
#include "kxBaseOp.h"
#include "kxLists.h"
#include "kxLUTFunction.h"
#include "kxModuleLibrary.h"
#include "kxTreeNode.h"

namespace kx {

KX_MODULE_LIBRARY(KX)
{
    // The two types of kxUtils that it leaves to its users.
    ImagePropertyExtension::initClass();
    ImagePropertyExtensionContainer::initClass();

    // Field heads this group because it is the general type; keep new field types below it.
    Field::initClass();
    BoolField::initClass();
    ToggleField::initClass();
    IntField::initClass();
    EnumField::initClass();
    FloatField::initClass();
    ProgressField::initClass();
    DoubleField::initClass();
    LongDoubleField::initClass();
    StringField::initClass();
    NotifyField::initClass();
    Vec2fField::initClass();
    Vec3fField::initClass();
    Vec4fField::initClass();
    Vec6fField::initClass();
    ColorField::initClass();
    PlaneField::initClass();
    RotationField::initClass();
    VectorField::initClass();
    SubImgBoxField::initClass();
    SubImgBoxfField::initClass();
    MatrixField::initClass();
    DoubleMultiField::initClass();
    FloatMultiField::initClass();
    IntMultiField::initClass();
    KXDataTypeField::initClass();
    UniversalTypeField::initClass();
    BaseField::initClass();
    SoNodeField::initClass();
    PointerField::initClass();
    DicomTagListField::initClass();
    InputConnectorField::initClass();
    OutputConnectorField::initClass();
    FieldContainer::initClass();

    ImageProperties::initClass();
    MedicalImageProperties::initClass();
    SubImg::initClass();
    MemoryImg::initClass();
    PagedImg::initClass();

    BaseOp::initClass();
    Engine::initClass();

    TreeNode::initClass();
    TreeNodeException::initClass();
    // ListBase likewise stays ahead of the concrete lists.
    ListBase::initClass();
    XMarkerList::initClass();
    PointList::initClass();
    SphereList::initClass();
    VectorList::initClass();
    DiscList::initClass();
    RasterFunction::initClass();
    RasterFunctionList::initClass();
    KeyFrameList::initClass();
    CurveData::initClass();
    CurveList::initClass();
    // LUTFunction is abstract and still gets a type of its own, since LUTFRampPair builds on it
    // and follows directly.
    LUTFunction::initClass();
    LUTFRampPair::initClass();
}

} // namespace kx
