#include "FieldObserver.h"
#include "KXHandles.h"
#include "ORVADoubleField.h"
#include "ORVAFloatField.h"
#include "ORVAImageField.h"
#include "ORVAIntegerField.h"
#include "ORVAKXBaseField.h"
#include "ORVASoNodeField.h"
#include "ORVATriggerField.h"
#include "SceneHandles.h"

#include "kxConnectors.h"
#include "kxDicomTree.h"
#include "SoSFKXImage.h"

#include <boost/make_shared.hpp>

#include <QTest>

namespace {

/// A field like the module network makes it for a kernel field.
std::unique_ptr<ORVAField> wrap(void* kernelField)
{
    ORVAFieldCreatorBase* creator = ORVAFieldFactory::getCreator(KXFieldGetType(kernelField));
    if (!creator) {
        creator = ORVAFieldFactory::getCreator("string");
    }
    std::unique_ptr<ORVAField> field(creator->newField(nullptr));
    field->setObjectName(KXFieldGetName(kernelField));
    field->setKXField(kernelField);
    if (creator->fieldKind == ORVAFieldCreatorBase::ImageInput) {
        field->setInput();
    }
    if (creator->fieldKind == ORVAFieldCreatorBase::ImageOutput) {
        field->setOutput();
    }
    if (auto* const choice = qobject_cast<ORVAEnumField*>(field.get())) {
        for (int i = 0; i < KXFieldGetNumEnums(kernelField); ++i) {
            int value = 0;
            const char* const name = KXFieldGetEnumName(kernelField, i, &value);
            choice->addEnumItem(name, QString(), value);
        }
    }
    return field;
}

/// The image connectors of a macro module.
std::unique_ptr<ORVAImageField> makeProxy()
{
    auto proxy = std::make_unique<ORVAImageField>(nullptr);
    proxy->setProxy(true);
    proxy->setInput();
    return proxy;
}

kx::PagedImg& imageOf(const KXModuleHandle& module)
{
    return static_cast<kx::OutputConnectorField*>(module.field("output0"))->getConnector().getImage();
}

/// Gives the module's present image an empty DICOM data set.
boost::shared_ptr<Tagwood::Tree> attachDicomTree(const KXModuleHandle& module)
{
    const auto tree = boost::make_shared<Tagwood::Tree>();
    tree->setDict(Tagwood::Dict::singleton(nullptr));
    imageOf(module).getImagePropertyExtensions().append(new kx::DicomTreeImagePropertyExtension(tree, "one.dcm"));
    return tree;
}

template <class... Values> void addTag(Tagwood::Tree& tree, const char* name, Values... values)
{
    const auto tag = boost::make_shared<Tagwood::Tag>(tree.getDict()->tagInfo(std::string(name)));
    (tag->addValue(values), ...);
    tree.addTag(tag);
}

} // namespace

/// Fields that stay in step with the fields of kernel modules. Runs in a German locale as well.
class TestKernelFields : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void everyKind();
    void kernelPlainAndSceneFieldsTogether();
    void observerMayCorrectDisconnectOrDelete();
    void modulesMayDieFirst();
    void triggers();
    void imageBehindProxies();
    void imageInTheScene();
    void imageTexts();
    void dicomTags();
    void objects();
    void nodes();
};

void TestKernelFields::initTestCase()
{
    QVERIFY(KXInit(1, 8, 23));
    InvInitInventor();
    ORVAFieldFactory::init();
}

void TestKernelFields::everyKind()
{
    const KXModuleHandle module("TestFields");
    module.set("int", "-5");
    module.set("enum", "Deep Blue");
    module.set("float", "0.1");
    module.set("double", "0.1234567890123456");
    module.set("string", "M\xc3\xbcller \"1\"");
    module.set("vec3f", "0.1 0.2 1e-07");
    module.set("matrix", "0.5 0 0 1.25");
    module.set("bool", "TRUE");
    for (const char* name : {"vec2f", "vec4f", "color", "plane", "rotation", "progress"}) {
        module.set(name, "0.5 0.25 0.75 1");
    }
    module.set("doubleMulti", "0.5 1.5");
    const KXModuleHandle fresh("TestFields");
    for (int i = 0; i < KXModuleGetNumFields(module.get()); ++i) {
        void* const kernelField = KXModuleGetIndexedField(module.get(), i);
        const std::string before = module.valueOf(kernelField);
        const auto field = wrap(kernelField);
        if (qobject_cast<ORVAEnumField*>(field.get())) {
            // No item of its own, which changes nothing, also before anybody has read the value.
            field->setStringValue("Plaid");
        }
        const QString text = field->stringValue();
        if (field->needsToBeStored() && !qobject_cast<ORVAFloatField*>(field.get())) {
            QCOMPARE(text.simplified(), QString::fromUtf8(before.c_str()).simplified());
        }
        void* const freshField = KXModuleGetIndexedField(fresh.get(), i);
        const auto other = wrap(freshField);
        other->setStringValue(text);
        QVERIFY2(fresh.valueOf(freshField) == before, KXFieldGetName(kernelField));
        QCOMPARE(other->stringValue(), text);
    }
}

void TestKernelFields::kernelPlainAndSceneFieldsTogether()
{
    const KXModuleHandle module("TestFields");
    const SceneNode cone("SoCone");
    const auto kernel = wrap(module.field("double"));
    const auto kernelFollower = wrap(module.field("float"));
    const auto scene = wrap(cone.field("height"));
    ORVADoubleField plain(nullptr);

    // plain -> kernel -> kernel and scene -> plain, a ring with a branch.
    QVERIFY(kernel->connectFrom(&plain));
    QVERIFY(kernelFollower->connectFrom(kernel.get()));
    QVERIFY(scene->connectFrom(kernel.get()));
    QVERIFY(plain.connectFrom(scene.get()));
    QVERIFY(settleScene());
    const FieldObserver seenKernel(kernel.get());
    const FieldObserver seenFollower(kernelFollower.get());
    const FieldObserver seenScene(scene.get());

    plain.setValue(0.5);
    QVERIFY(settleScene());
    QCOMPARE(module.value("float"), std::string("0.5"));
    QCOMPARE(scene->stringValue(), QString("0.5"));
    QCOMPARE(seenKernel.calls, 1);
    QCOMPARE(seenFollower.calls, 1);
    QCOMPARE(seenScene.calls, 1);

    // A change inside the scene graph and one inside the kernel come back out.
    cone.set("height", "0.25");
    QVERIFY(settleScene());
    QCOMPARE(module.value("float"), std::string("0.25"));
    QCOMPARE(seenKernel.calls, 2);
    module.set("double", "2");
    QVERIFY(settleScene());
    QCOMPARE(plain.value(), 2.0);
    QCOMPARE(seenKernel.calls, 3);
}

void TestKernelFields::observerMayCorrectDisconnectOrDelete()
{
    const KXModuleHandle module("TestFields");
    auto kernel = std::make_unique<ORVAIntegerField>(nullptr);
    kernel->setKXField(module.field("int"));
    int last = 0;
    {
        const FieldObserver even(kernel.get(), [&](ORVAField*) {
            if (kernel->value() % 2) {
                kernel->setValue(kernel->value() + 1);
            }
        });
        const FieldObserver reader(kernel.get(), [&](ORVAField*) { last = kernel->value(); });
        kernel->setValue(3);
        QCOMPARE(last, 4);
        QCOMPARE(module.value("int"), std::string("4"));
        module.set("int", "5");
        QCOMPARE(last, 6);
        QCOMPARE(module.value("int"), std::string("6"));
        kernel = std::make_unique<ORVAIntegerField>(nullptr);
    }

    ORVAIntegerField source(nullptr);
    kernel->setKXField(module.field("int"));
    QVERIFY(kernel->connectFrom(&source));
    const FieldObserver leaver(kernel.get(), [](ORVAField* field) { field->disconnect(); });
    source.setValue(8);
    source.setValue(9);
    QCOMPARE(module.value("int"), std::string("8"));
    QCOMPARE(leaver.calls, 1);

    const FieldObserver killer(kernel.get(), [&](ORVAField*) { kernel.reset(); });
    module.set("int", "10");
    QCOMPARE(killer.calls, 1);
    module.set("int", "11");
    QCOMPARE(killer.calls, 1);
}

void TestKernelFields::modulesMayDieFirst()
{
    auto module = std::make_unique<KXModuleHandle>("TestFields");
    const auto field = wrap(module->field("int"));
    const FieldObserver observer(field.get());
    module.reset();
    // What goes now would crash if it still looked at the module.
}

void TestKernelFields::triggers()
{
    const KXModuleHandle module("TestFields");
    const auto kernel = wrap(module.field("notify"));
    const FieldObserver seen(kernel.get());
    const int before = std::stoi(module.value("numNotifications"));
    kernel->touch();
    kernel->touch();
    QCOMPARE(seen.calls, 2);
    QCOMPARE(std::stoi(module.value("numNotifications")), before + 2);

    ORVATriggerField outer(nullptr);
    ORVATriggerField outermost(nullptr);
    outer.updateStateFromField(kernel.get());
    outermost.updateStateFromField(&outer);
    QCOMPARE(outermost.representedKXField(), module.field("notify"));
}

void TestKernelFields::imageBehindProxies()
{
    const KXModuleHandle formula("TestFormula");
    const KXModuleHandle scale("TestScale");
    const auto output = wrap(formula.field("output0"));
    const auto input = wrap(scale.field("input0"));
    const auto result = wrap(scale.field("output0"));
    auto* const image = qobject_cast<ORVAImageField*>(input.get());
    QCOMPARE(image->size3D(), (QVariantList{0, 0, 0}));
    QCOMPARE(image->dataType(), QString("invalid"));
    QCOMPARE(image->worldToVoxelMatrix().value(0).toList(), (QVariantList{0.0, 0.0, 0.0, 0.0}));

    // From the inside to the outside, so that the last connection completes the chain.
    auto outer = makeProxy();
    const auto inner = makeProxy();
    QVERIFY(input->connectFrom(inner.get()));
    QVERIFY(inner->connectFrom(outer.get()));
    const FieldObserver seen(input.get());
    QVERIFY(outer->connectFrom(output.get()));
    QVERIFY(seen.calls > 0);
    for (ORVAImageField* field : {image, inner.get(), outer.get()}) {
        QVERIFY(field->isValid());
        QCOMPARE(field->size6D(), (QVariantList{100, 80, 10, 1, 1, 1}));
    }
    QCOMPARE(qobject_cast<ORVAImageField*>(result.get())->sizeX(), 100);

    formula.set("extent", "50 40 5 1 1 1");
    QCOMPARE(image->sizeX(), 50);
    QCOMPARE(qobject_cast<ORVAImageField*>(result.get())->sizeX(), 50);
    const float toWorld[16] = {0.5f, 0, 0, 10, 0, 2, 0, 20, 0, 0, 4, 30, 0, 0, 0, 1};
    imageOf(formula).setToWorldMatrix(toWorld);
    addTag(*attachDicomTree(formula), "PatientName", std::string("Doe^Jane"));
    QCOMPARE(image->voxelSize(), (QVariantList{0.5, 2.0, 4.0}));
    QCOMPARE(image->voxelToWorldMatrix().value(1).toList(), (QVariantList{0.0, 2.0, 0.0, 20.0}));
    QCOMPARE(image->mapVoxelToWorld({2.0, 2.0, 2.0}), (QVariantList{11.0, 24.0, 38.0}));
    QCOMPARE(image->mapWorldToVoxel({11.0, 24.0, 38.0}), (QVariantList{2.0, 2.0, 2.0}));
    QCOMPARE(image->getDicomTagValueByName("PatientName"), QString("Doe^Jane"));
    QCOMPARE(image->mapVoxelToWorld({1.0, 2.0}), QVariantList());

    // A macro module in the middle is deleted: the kernel input is really free.
    outer.reset();
    QVERIFY(!image->isValid());
    QCOMPARE(qobject_cast<ORVAImageField*>(result.get())->sizeX(), 0);
}

void TestKernelFields::imageInTheScene()
{
    const KXModuleHandle formula("TestFormula");
    const auto output = wrap(formula.field("output0"));
    const SceneNode transform("SoKXTransform");
    auto* const sceneImage = static_cast<SoSFKXImage*>(transform.field("image"));
    const auto field = wrap(sceneImage);
    field->setInput();
    int x = 0;
    int y = 0;
    const auto sceneSize = [&] {
        sceneImage->getSize(x, y);
        return x;
    };

    QVERIFY(field->connectFrom(output.get()));
    QCOMPARE(sceneSize(), 100);
    formula.set("extent", "50 40 5 1 1 1");
    QCOMPARE(sceneSize(), 50);
    field->disconnect();
    QCOMPARE(sceneSize(), 0);

    const auto proxy = makeProxy();
    QVERIFY(proxy->connectFrom(output.get()));
    QVERIFY(field->connectFrom(proxy.get()));
    QCOMPARE(sceneSize(), 50);
    proxy->disconnect();
    QCOMPARE(sceneSize(), 0);
}

void TestKernelFields::imageTexts()
{
    const KXModuleHandle formula("TestFormula");
    const auto output = wrap(formula.field("output0"));
    ORVAImageField input(nullptr);
    input.setObjectName("in");
    input.setInput();
    QCOMPARE(input.toolTipInfo(), QString("Image in\nno data"));
    QCOMPARE(input.debugString(), QString("in not KX"));
    QVERIFY(input.connectFrom(output.get()));
    formula.set("dataType", "unsigned int16");
    QCOMPARE(input.additionalToolTipInfo(), QString("size: 100,80,10,1,1,1\ntype: unsigned int16"));
    QVERIFY(input.debugString().startsWith("voxelsize 1,1,1\npagesize 128,128,1,1,1,1\nmin "));
    formula.set("extent", "0 0 0 0 0 0");
    QVERIFY(input.additionalToolTipInfo().startsWith("no data"));

    // Two proxies connected in a ring have no image and no end.
    const auto a = makeProxy();
    const auto b = makeProxy();
    QVERIFY(a->connectFrom(b.get()));
    QVERIFY(b->connectFrom(a.get()));
    QCOMPARE(a->additionalToolTipInfo(), QString("no data"));
    QVERIFY(!a->isValid());

    QCOMPARE(ORVAImageField::stringFromLong(1048576), QString("1.00 Mb"));
    QCOMPARE(ORVAImageField::stringFromLong(1536), QString("1.50 Kb"));
    QCOMPARE(ORVAImageField::stringFromLong(1023), QString("1023 Bytes"));
    QCOMPARE(ORVAImageField::stringFromLong(-5), QString("0"));
}

void TestKernelFields::dicomTags()
{
    const KXModuleHandle source("TestFormula");
    ORVAImageField input(nullptr);
    input.setInput();
    QVERIFY(input.getDicomTagValueByName("Rows").isNull());
    QCOMPARE(input.getDicomTagByKey("nonsense"), (QVariantMap{{"valid", 0}}));

    const auto output = wrap(source.field("output0"));
    input.connectFrom(output.get());
    QVERIFY(input.sizeX() > 0);
    QCOMPARE(input.getDicomTagByName("Rows"), (QVariantMap{{"valid", 0}}));

    const auto tree = attachDicomTree(source);
    addTag(*tree, "Rows", static_cast<unsigned short>(512));
    addTag(*tree, "ImagePositionPatient", std::string("-1.5\\2\\0.25"));
    addTag(*tree, "PatientName", std::string("M\xc3\xbcller^Eva"));
    addTag(*tree, "Columns");

    QCOMPARE(input.getDicomTagValueByName("ImagePositionPatient"), QString("-1.5\\2\\0.25"));
    QCOMPARE(input.getDicomTagValueByKey("(0020,0032)"), QString("-1.5"));
    QCOMPARE(input.getDicomTagValueByName("PatientName"), QString::fromUtf8("M\xc3\xbcller^Eva"));
    QVERIFY(input.getDicomTagValueByName("PatientAge").isNull());
    QCOMPARE(input.getDicomTagByName("NoKeyword"), (QVariantMap{{"valid", 0}}));
    QCOMPARE(
        input.getDicomTagByName("Rows"), (QVariantMap{
                                             {"valid", 1},
                                             {"stringValue", "512"},
                                             {"vr", "US"},
                                             {"isString", false},
                                             {"isNumeric", true},
                                             {"isInteger", true},
                                             {"value", 512},
                                             {"values", QVariantList{512}}}));
    const QVariantMap position = input.getDicomTagByKey("0020,0032");
    QCOMPARE(position["values"], QVariant(QVariantList{-1.5, 2.0, 0.25}));
    QCOMPARE(position["isString"], QVariant(true));
    QVERIFY(!input.getDicomTagByName("PatientName").contains("value"));
    QCOMPARE(input.getDicomTagByName("Columns").size(), 6);
    QCOMPARE(input.getDicomTagByKey("nonsense"), (QVariantMap{{"valid", 0}}));
}

void TestKernelFields::objects()
{
    const KXModuleHandle giver("TestObjects");
    const KXModuleHandle taker("TestObjects");
    const auto output = wrap(giver.field("outObject"));
    const auto input = wrap(taker.field("inObject"));
    auto* const object = qobject_cast<ORVAKXBaseField*>(input.get());
    object->setPersistentString("ignored");
    QCOMPARE(object->additionalToolTipInfo(), QString("(NULL)"));
    QCOMPARE(object->getKXBaseAncestors(), QStringList());

    QVERIFY(input->connectFrom(output.get()));
    QCOMPARE(object->value(), KXBaseFieldGetPtr(giver.field("outObject")));
    QCOMPARE(object->getKXBaseType(), QString("TestObject"));
    QCOMPARE(object->getKXBaseAncestors(), QStringList{"Base"});
    QVERIFY(object->isKXBaseDerivedFrom("Base"));
    object->setPersistentString("state");
    QCOMPARE(qobject_cast<ORVAKXBaseField*>(output.get())->persistentString(), QString("state"));

    const FieldObserver seen(input.get());
    input->disconnect();
    QVERIFY(!object->value());
    QVERIFY(seen.calls > 0);
}

void TestKernelFields::nodes()
{
    const KXModuleHandle module("TestFields");
    const auto field = wrap(module.field("soNode"));
    auto* const node = qobject_cast<ORVASoNodeField*>(field.get());
    node->setPersistentString("#Inventor V2.1 ascii\nCone { height 3 }");
    QCOMPARE(node->nodeType(), QString("Cone"));
    // The kernel's field holds the node: whoever takes and leaves it doesn't end it.
    InvNodeRef(node->value());
    InvNodeUnref(node->value());
    QVERIFY(node->persistentString().contains("height 3"));
    node->setPersistentString("no scene");
    QVERIFY(!node->value());
}

QTEST_MAIN(TestKernelFields)
#include "TestKernelFields.moc"
