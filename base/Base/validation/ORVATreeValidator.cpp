#include "ORVATreeValidator.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVAStyle.h"
#include "ORVATreeValidatorGroupEntry.h"
#include "ORVATreeValueValidatorCreator.h"

#include <algorithm>

namespace {

using Creator = std::shared_ptr<const ORVATreeValueValidatorCreatorBase>;

template <class Validator> Creator creator()
{
    return std::make_shared<ORVATreeValueValidatorCreator<Validator>>();
}

Creator ruleCreator(
    const char* expression, const char* message, bool ignoreCase = false, const QStringList& fileExtensions = {})
{
    QRegularExpression::PatternOptions options = QRegularExpression::UseUnicodePropertiesOption;
    options.setFlag(QRegularExpression::CaseInsensitiveOption, ignoreCase);
    const QString pattern = QRegularExpression::anchoredPattern(QString::fromLatin1(expression));
    return std::make_shared<ORVATreeValueValidatorRegExpCreator<ORVATreeValueRegExpValidator>>(
        ORVATreeValueRule{QString::fromLatin1(message), QRegularExpression(pattern, options), fileExtensions});
}

Creator fileCreator(const char* expression, const char* message, const char* extensions)
{
    return ruleCreator(expression, message, true, QString::fromLatin1(extensions).split(QLatin1Char('|')));
}

#define IMAGE_EXTENSIONS "png|tif|tiff|jpg|jpeg|xpm|bmp|ico"
#define SCRIPT_EXTENSIONS "py|js"

struct ValueType
{
    /// Separated by blanks.
    const char* names;
    Creator creator;
};

std::vector<ValueType> valueTypes()
{
    return {
        {"field internalfield interfacefield sonodefield",
         ruleCreator("[a-zA-Z0-9_:.]+", "Fieldname may only contain a-zA-Z0-9_:.")},
        {"authors", ruleCreator("[\\w_,\\s\\-]*", "Author may only contain a-zA-Z_ separated by ,")},
        {"keywords", ruleCreator("[\\w_,\\s\\-]*", "Keywords may only contain a-zA-Z0-9_ separated by spaces/commas")},
        {"name", ruleCreator("[a-zA-Z0-9_:.]*", "Names may only contain a-zA-Z0-9_:. characters")},
        {"namelist",
         ruleCreator(
             "[a-zA-Z0-9_,\\s\\-]*", "Tag may only contain a-zA-Z0-9_ characters separated by spaces and commas")},
        {"imagefile",
         fileCreator(
             ".+\\.(" IMAGE_EXTENSIONS ")", "Images have to be named *.(" IMAGE_EXTENSIONS ")", IMAGE_EXTENSIONS)},
        {"odlfile", fileCreator(".+\\.script", "ODL filenames have to be named *.script", "script")},
        {"htmlfile", fileCreator(".+\\.html(?:#.+)?", "HTML filenames have to be named *.html", "html")},
        {"orvafile", fileCreator(".+\\.orva", "Orvane network files have to  be named *.orva", "orva")},
        {"scriptfile", fileCreator(
                           ".+\\.(" SCRIPT_EXTENSIONS ")",
                           "Script filenames have to be named *.(" SCRIPT_EXTENSIONS ")", SCRIPT_EXTENSIONS)},
        {"int integer", creator<ORVATreeValueIntValidator>()},
        {"uint uinteger", creator<ORVATreeValueUIntValidator>()},
        {"float double", creator<ORVATreeValueDoubleValidator>()},
        {"enum", creator<ORVATreeValueEnumValidator>()},
        {"bool boolean", creator<ORVATreeValueBoolValidator>()},
    };
}

std::vector<std::unique_ptr<ORVATreeValidator>>& retiredValidators()
{
    static std::vector<std::unique_ptr<ORVATreeValidator>> validators;
    return validators;
}

void reportUnknownTag(const ORVATree* node, ORVATree* helpNode)
{
    QString help;
    if (ORVAPrefs::self()) {
        help = helpNode->userData() ? orvaPrefs->getODLHelpURL(helpNode) : ORVAReference::languageIndex();
    }
    orvaSemanticWarning(node) << "Validator: Unknown tag <a href='" << help << "'><font color = blue>(help)</font></a>";
}

/// The style that a node's "style" child names is in force while the node's children are validated.
class StyleScope
{
public:
    explicit StyleScope(ORVATree* styleNode)
    {
        static const QString scope = QStringLiteral("Panel");
        ORVAStyle* const style = styleNode ? ORVAStyle::createStyle(styleNode, scope, QString(), true) : nullptr;
        if (style) {
            ORVAStyle::push(style);
            _pushed = true;
        }
    }
    ~StyleScope()
    {
        if (_pushed) {
            ORVAStyle::pop();
        }
    }
    StyleScope(const StyleScope&) = delete;
    StyleScope& operator=(const StyleScope&) = delete;

private:
    bool _pushed = false;
};

} // namespace

bool ORVATreeValidator::_fileExistsCheck = false;
QHash<QString, Creator> ORVATreeValidator::_valueValidatorFactory;

void ORVATreeValidator::init()
{
    if (!_valueValidatorFactory.isEmpty()) {
        return;
    }
    for (const ValueType& type : valueTypes()) {
        for (const QString& name : QString::fromLatin1(type.names).split(QLatin1Char(' '))) {
            _valueValidatorFactory.insert(name, type.creator);
        }
    }
}

void ORVATreeValidator::cleanup()
{
    retiredValidators().clear();
    _valueValidatorFactory.clear();
}

void ORVATreeValidator::retire(ORVATreeValidator* validator)
{
    if (validator) {
        validator->setParent(nullptr);
        retiredValidators().emplace_back(validator);
    }
}

std::unique_ptr<ORVATreeValueValidator>
ORVATreeValidator::createValueValidator(const QString& typeName, ORVATree* definition)
{
    const Creator type = _valueValidatorFactory.value(typeName.toLower());
    return type ? type->create(definition) : nullptr;
}

ORVATreeValidator::ORVATreeValidator(ORVATree* definition) : QObject(orvaGlobalParent()), _definition(definition)
{
    init();
    addGroups(definition);
    addControls();
    for (ORVATreeValidatorGroupEntry* group : qAsConst(_groups)) {
        setup(group);
    }
}

ORVATreeValidator::~ORVATreeValidator() = default;

QList<const ORVATreeValidatorGroupEntry*> ORVATreeValidator::groups() const
{
    QList<const ORVATreeValidatorGroupEntry*> result;
    for (const auto& entry : _entries) {
        if (entry->isGroupEntry()) {
            result += static_cast<const ORVATreeValidatorGroupEntry*>(entry.get());
        }
    }
    return result;
}

void ORVATreeValidator::addGroups(ORVATree* tree)
{
    static const QString* const groupTag = ORVATree::constString("Group");
    for (ORVATree* node : tree->children()) {
        if (node->constName() != groupTag) {
            continue;
        }
        auto group = std::make_unique<ORVATreeValidatorGroupEntry>(node);
        const ORVATree* const name = node->findLocal(QStringLiteral("name"));
        group->setName(name ? name->getValue() : node->getValue());
        _groups.insert(node->getValue().toLower(), group.get());
        _entries.push_back(std::move(group));
    }
}

/// The controls that libraries add to the panels bring their own groups.
void ORVATreeValidator::addControls()
{
    ORVATreeValidatorGroupEntry* const children = _groups.value(QStringLiteral("_children"));
    const ORVATree* const globalTree = ORVAPrefs::self() ? ORVAPrefs::self()->globalTree() : nullptr;
    if (!children || !globalTree) {
        return;
    }
    ORVATreeVector controls;
    globalTree->findAllLocal(controls, QStringLiteral("WidgetControl"));
    for (const ORVATree* control : controls) {
        ORVATree* const definition = control->findLocalNoCase(QStringLiteral("validator"));
        if (!definition) {
            orvaSemanticError(control) << "missing validator in WidgetControl";
            continue;
        }
        addGroups(definition);
        if (ORVATreeValidatorGroupEntry* group = _groups.value(control->getValue().toLower())) {
            children->addAllowedChild(group);
        } else {
            orvaSemanticError(definition)
                << "validator misses control definition for WidgetControl " << control->getValue();
        }
    }
}

void ORVATreeValidator::setup(ORVATreeValidatorGroupEntry* group)
{
    if (group->isReady()) {
        return;
    }
    _groupsInSetup.push_back(group);
    const ORVATree* const definition = group->tree();
    group->setIsPrototype(definition->getValue() == QLatin1String("_Prototype"));
    if (const ORVATree* allowAny = definition->findLocal(QStringLiteral("allowAny"))) {
        group->setAllowAny(allowAny->boolValue());
    }
    if (const ORVATree* any = definition->findLocal(QStringLiteral("allowGroupForAnyChild"))) {
        group->setAllowGroupForAnyChild(_groups.value(any->getValue().toLower()));
        if (!group->allowGroupForAnyChild()) {
            orvaSemanticWarning(any) << "Validator Group not found";
        }
    }
    for (ORVATree* rule : definition->children()) {
        if (rule->getName() == QLatin1String("allowTags")) {
            allowTags(group, rule);
        } else if (rule->getName() == QLatin1String("allow")) {
            allowGroup(group, rule);
        } else if (rule->getName() == QLatin1String("allowChildren")) {
            allowChildren(group, rule);
        } else if (rule->getName() == QLatin1String("aliases")) {
            for (ORVATree* alias : rule->children()) {
                group->insertAlias(alias->getName().toLower(), alias);
            }
        }
    }
    group->setReady(true);
    _groupsInSetup.pop_back();
}

void ORVATreeValidator::allowTags(ORVATreeValidatorGroupEntry* group, const ORVATree* tags)
{
    for (ORVATree* tag : tags->children()) {
        _entries.push_back(std::make_unique<ORVATreeValidatorTagEntry>(tag, group));
        group->insertAllowedChildTag(tag->getName().toLower(), _entries.back().get());
    }
}

void ORVATreeValidator::allowGroup(ORVATreeValidatorGroupEntry* group, const ORVATree* rule)
{
    ORVATreeValidatorGroupEntry* const allowed = _groups.value(rule->getValue().toLower());
    if (!allowed) {
        orvaSemanticError(rule) << "Validator Group not found";
        return;
    }
    if (std::find(_groupsInSetup.begin(), _groupsInSetup.end(), allowed) != _groupsInSetup.end()) {
        orvaSemanticError(rule) << "Validator Group allows itself";
        return;
    }
    setup(allowed);
    group->append(allowed);
    group->setAliasResolve(allowed);
}

void ORVATreeValidator::allowChildren(ORVATreeValidatorGroupEntry* group, const ORVATree* children)
{
    for (const ORVATree* child : children->children()) {
        if (ORVATreeValidatorGroupEntry* allowed = _groups.value(child->getName().toLower())) {
            group->addAllowedChild(allowed);
        } else {
            orvaSemanticError(child) << "Validator Group not found";
        }
    }
}

bool ORVATreeValidator::validate(ORVATree* tree, bool silent, bool withStyles)
{
    _silent = silent;
    _withStyles = withStyles;
    ORVATreeValidatorGroupEntry* const group = _groups.value(tree->getName().toLower());
    if (!group) {
        if (!silent) {
            reportUnknownTag(tree, tree);
        }
        return false;
    }
    tree->setName(group->name());
    if (!withStyles) {
        return validate(tree, group);
    }
    const int stackSize = ORVAStyle::stackSize();
    ORVAStyle::pushDefault(QStringLiteral("Panel"), QString());
    const bool result = validate(tree, group);
    // Without a default style nothing was pushed.
    if (ORVAStyle::stackSize() > stackSize) {
        ORVAStyle::pop();
    }
    return result;
}

bool ORVATreeValidator::validate(ORVATree* node, ORVATreeValidatorGroupEntry* group)
{
    node->setUserData(group);
    if (_withStyles && node->getName() == QLatin1String("DefineStyle")) {
        ORVAStyle::addStyle(node, QStringLiteral("Panel"), QString());
    } else if (_withStyles && node->getName() == QLatin1String("Colors")) {
        // The styles behind it name them.
        orvaPrefs->addColorsToMap(node);
    }
    if (group->isPrototype()) {
        if (ORVATreeValidatorGroupEntry* parent = prototypeParent(node)) {
            return validate(node, parent);
        }
    }
    const StyleScope style(_withStyles ? node->findLocalNoCase(QStringLiteral("style")) : nullptr);
    bool result = true;
    for (ORVATree* child : node->children()) {
        result = validateChild(node, child, group) && result;
    }
    node->setNeedsTranslation(group->isTranslated());
    node->setValid(true);
    return result;
}

/// The group that a prototype is validated by; null when it names none, or a wrong one.
ORVATreeValidatorGroupEntry* ORVATreeValidator::prototypeParent(const ORVATree* prototype) const
{
    const ORVATree* const parent = prototype->findLocalNoCase(QStringLiteral("parent"));
    const QString& name = parent ? parent->getValue() : prototype->getValue();
    if (name.isEmpty()) {
        return nullptr;
    }
    ORVATreeValidatorGroupEntry* const group = _groups.value(name.toLower());
    if (group && !group->isPrototype()) {
        return group;
    }
    orvaSemanticError(prototype) << "unknown prototype parent";
    return nullptr;
}

bool ORVATreeValidator::validateChild(ORVATree* node, ORVATree* child, ORVATreeValidatorGroupEntry* group)
{
    if (const ORVATree* alias = group->getAllowedAliases().value(child->getName().toLower())) {
        child->setName(alias->getValue());
    }
    const QString key = child->getName().toLower();
    if (group->allowAny()) {
        child->setValid(true);
        child->setUserData(group);
        ORVATreeValidatorGroupEntry* const own = _groups.value(key);
        return !own || validateAs(child, own);
    }
    const ORVATreeValidatorTagEntry* const tag = group->getAllowedSimpleTags().value(key);
    ORVATreeValidatorGroupEntry* const any = group->allowGroupForAnyChild();
    if (any && !tag && !group->getAllowedChildren().contains(key)) {
        return validate(child, any);
    }
    child->setUserData(group);
    if (tag) {
        child->setValid(tag->validate(child));
        if (child->isValid()) {
            child->setName(tag->name());
        }
        return true;
    }
    if (ORVATreeValidatorGroupEntry* allowed = group->getAllowedChildren().value(key)) {
        return validateAs(child, allowed);
    }
    if (ORVATreeValidatorGroupEntry* allowed = _withStyles ? stylePrototypeGroup(child, group) : nullptr) {
        return validate(child, allowed);
    }
    child->setValid(false);
    if (!_silent) {
        reportUnknownTag(child, node);
    }
    return false;
}

bool ORVATreeValidator::validateAs(ORVATree* node, ORVATreeValidatorGroupEntry* group)
{
    node->setName(group->name());
    return validate(node, group);
}

/// The style in force may define tags of its own, each standing for a tag of the language.
ORVATreeValidatorGroupEntry*
ORVATreeValidator::stylePrototypeGroup(const ORVATree* node, const ORVATreeValidatorGroupEntry* group) const
{
    const ORVATree* const prototype = ORVAStyle::top()->lookupPrototype(node->getName());
    const ORVATree* const parent = prototype ? prototype->findLocal(QStringLiteral("parent")) : nullptr;
    return parent ? group->getAllowedChildren().value(parent->getValue().toLower()) : nullptr;
}

#include "moc_ORVATreeValidator.cpp"
