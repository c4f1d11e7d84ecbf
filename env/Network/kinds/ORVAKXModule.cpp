#include "ORVAKXModule.h"

#include "kxCAPI.h"
#include "ORVAEnumField.h"
#include "ORVAFieldFactory.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ScriptWatch.h"

#include <memory>

namespace {

/// Between KXBeginLoadFields and KXEndLoadFields the kernel stores values without reacting to them.
class KXFieldLoading
{
public:
    explicit KXFieldLoading(void* module) : _module(module)
    {
        if (_module) {
            KXBeginLoadFields(_module);
        }
    }
    ~KXFieldLoading()
    {
        if (_module) {
            KXEndLoadFields(_module);
        }
    }
    KXFieldLoading(const KXFieldLoading&) = delete;
    KXFieldLoading& operator=(const KXFieldLoading&) = delete;

private:
    void* _module;
};

} // namespace

ORVAKXModule::ORVAKXModule(ORVANetwork* network) : ORVAModule(network) {}

ORVAKXModule::~ORVAKXModule()
{
    cleanupModule();
    if (_kxModule) {
        const auto language = ScriptWatch::holdLanguage(); // VTK's objects in it drop scripts' functions
        KXDeleteModule(_kxModule);
    }
}

void ORVAKXModule::willBeRemoved()
{
    ORVAModule::willBeRemoved();
    if (!_kxModule) {
        return;
    }
    KXBeginLoadFields(_kxModule);
    const auto connection = std::make_shared<QMetaObject::Connection>();
    *connection = connect(owner(), &ORVANetwork::moduleAdded, this, [this, connection](ORVAModule* module) {
        if (module == this) {
            disconnect(*connection);
            KXEndLoadFields(_kxModule);
        }
    });
}

bool ORVAKXModule::setup(const QString& type, ORVATree* stored)
{
    setupInternalName(stored);
    _type = type;
    setupTree();
    _type = _tree->getValue();
    createKXModule();
    setupWithKXFields(stored);
    return _kxModule != nullptr;
}

void ORVAKXModule::setupWithKXFields(ORVATree* stored)
{
    // Results of the kernel are not up to date before the wake-up command, since initCommand runs in here.
    const KXFieldLoading loading(_kxModule);
    createKXFields();
    commonSetup(stored);
}

void ORVAKXModule::createKXModule()
{
    const ORVATree* classTag = _tree->findLocal(QStringLiteral("class"));
    const QString className = classTag ? classTag->getValue() : _type;
    loadLibrary(_tree, false);
    _kxModule = KXCreateModuleFromName(className.toLatin1().constData());
    _valid = _kxModule != nullptr;
    if (!_valid) {
        const ORVATree* library = _tree->findLocalNoCase(QStringLiteral("dll"));
        const QString searched = library ? QStringLiteral(" (searched in the library %1)").arg(library->getValue())
                                         : QStringLiteral(" (its definition names no library with DLL)");
        orvaSemanticError(_tree).escaped(QStringLiteral("Could not create KX Module ") + className + searched);
    }
}

void ORVAKXModule::createKXFields()
{
    if (!_kxModule) {
        return;
    }
    const int count = KXModuleGetNumFields(_kxModule);
    for (int i = 0; i < count; ++i) {
        void* kxField = KXModuleGetIndexedField(_kxModule, i);
        int kind = 0;
        ORVAField* field = createField(QString::fromLatin1(KXFieldGetType(kxField)), kind);
        if (!field) {
            continue;
        }
        field->setKXField(kxField);
        field->setObjectName(QString::fromLatin1(KXFieldGetName(kxField)));
        field->setOwner(this);
        addWrappingField(field, kind, kxField, {KXFieldGetNumEnums, KXFieldGetEnumName});
    }
}

void ORVAKXModule::addWrappingField(ORVAField* field, int kind, void* wrapped, const EnumReader& reader)
{
    switch (kind) {
    case ORVAFieldCreatorBase::EnumField: {
        auto* enumField = static_cast<ORVAEnumField*>(field);
        const int items = reader.count(wrapped);
        for (int item = 0; item < items; ++item) {
            int value = 0;
            const char* itemName = reader.name(wrapped, item, &value);
            enumField->addEnumItem(QString::fromLatin1(itemName), QString(), value);
        }
        enumField->removeTitlePrefix();
        addInOutParameter(field);
        break;
    }
    case ORVAFieldCreatorBase::ValueField:
    case ORVAFieldCreatorBase::Trigger:
        addInOutParameter(field);
        break;
    case ORVAFieldCreatorBase::ImageInput:
        addConnector(field, false);
        break;
    case ORVAFieldCreatorBase::ImageOutput:
        addConnector(field, true);
        break;
    case ORVAFieldCreatorBase::ImageField:
    case ORVAFieldCreatorBase::SceneNode:
    case ORVAFieldCreatorBase::KernelObject:
        addConnector(field, field->objectName().startsWith(QLatin1String("out")));
        break;
    default:
        break;
    }
}

void ORVAKXModule::addInOutParameter(ORVAField* field)
{
    field->setInOut();
    _parameters.append(field);
}

void ORVAKXModule::addConnector(ORVAField* field, bool isOutput)
{
    if (isOutput) {
        field->setOutput();
        _outputs.append(field);
    } else {
        field->setInput();
        _inputs.append(field);
    }
}

void ORVAKXModule::storeToTree(ORVATree* root)
{
    if (_kxModule) {
        KXBeginSaveFields(_kxModule);
    }
    ORVAModule::storeToTree(root);
    if (_kxModule) {
        KXEndSaveFields(_kxModule);
    }
}

void* ORVAKXModule::internalModule()
{
    return _kxModule;
}

void ORVAKXModule::setupTree()
{
    ORVAModule::setupTree();
    _valid = _valid && internalModule();
}

#include "moc_ORVAKXModule.cpp"
