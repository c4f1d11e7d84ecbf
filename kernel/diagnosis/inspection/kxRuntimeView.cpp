/*
 * Builds a table of the registered types, a list of their libraries and some counts, all in
 * _update. Each type becomes a TypeRow, whose key serves only for sorting and whose text is its
 * line in the table. Everything is collected first and then written to the fields with handling
 * off. Created or removed types and a new sort mode rebuild it all, while created or deleted
 * modules only announce that the module list has changed.
 */
#include "kxRuntimeView.h"

#include "kxHandlingOff.h"
#include "kxLists.h"
#include "kxModuleListField.h"

#include <cstdio>

namespace kx {

KX_CLASS_SOURCE(RuntimeView)

namespace {

// The position is the enum value and the index into keys in rowOfType, so both must be changed
// together.
const char* const sortModes[] = {"SortByName",       "SortBySuperClass", "SortByIsBase", "SortByIsBaseOp",
                                 "SortByIsAbstract", "SortByDLLName",    "SortById"};

struct TypeRow
{
    std::string key;
    std::string text;
};

// The sort mode must be a valid index into keys, as it is used unchecked.
TypeRow rowOfType(const RuntimeType& type, int sortMode)
{
    const std::string name = type.getName();
    const std::string parent = type.getParent() ? type.getParent()->getName() : "";
    const bool isBase = type.isDerivedFrom(Base::getClassTypeId());
    const bool isModule = type.isDerivedFrom(BaseOp::getClassTypeId());
    // Abstract means here that the type has no function to create an instance.
    const bool isAbstract = !type.getCreateCB();
    char id[32], idKey[32];
    std::snprintf(id, sizeof id, "%4u", unsigned(type.getId()));
    // Padding makes text order equal number order: 7 comes before 12, where plain "7" would come
    // after "12". Ten places hold any 32-bit value.
    std::snprintf(idKey, sizeof idKey, "%10u", unsigned(type.getId()));

    // As sortModes has them; the name decides among equals.
    const char* const keys[] = {
        "",
        parent.empty() ? " " : parent.c_str(),
        isBase ? "1" : "0",
        isModule ? "1" : "0",
        isAbstract ? "0" : "1",
        type.getDllName(),
        idKey};
    const auto column = [](bool isSo) { return isSo ? "@Yes" : "@ No"; };
    // The name ends each key, so sorting by id gives type Foo with id 12 the key "        12 Foo".
    // In the text, '@' parts the columns: with parent Bar, derived from Base, no module and
    // creatable, it begins "Foo@  12@Bar@Yes@ No@ No@".
    return {
        keys[sortMode] + (' ' + name), name + '@' + id + '@' + parent + column(isBase) + column(isModule) +
                                           column(isAbstract) + '@' + type.getDllName() + '\n'};
}

} // namespace

RuntimeView::RuntimeView() : BaseOp(0, 0)
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _table = fields.addString("table");
    _libraries = fields.addString("dlls");
    _moduleList = fields.addField(new ModuleListField("moduleList", "<Click To Update>"), true);
    _numTypes = fields.addInt("numTypes");
    _numFields = fields.addInt("numFields");
    _numListTypes = fields.addInt("numListTypes");
    _numBaseObjects = fields.addInt("numBaseObj");
    _numModules = fields.addInt("numBaseOps");
    _numOtherTypes = fields.addInt("numOtherTypes");
    _updateModuleList = fields.addNotify("updateModuleList");
    _sortMode = fields.addEnum("sortMode", sortModes, int(std::size(sortModes)));
    // Comes last, since it reads _sortMode and writes most of the other fields.
    _update();
}

void RuntimeView::activateAttachments()
{
    BaseOp::activateAttachments();
    _update();
    // The text of this field is made on reading, so its readers must be told to fetch it again.
    _moduleList->notifyAttachments();
}

void RuntimeView::handleNotification(Field* field)
{
    if (field == _updateModuleList) {
        _moduleList->notifyAttachments();
    } else if (field == _sortMode) {
        _update();
    }
}

void RuntimeView::_update()
{
    std::vector<TypeRow> rows;
    std::vector<std::string> libraries;
    int numFields = 0, numLists = 0, numBaseObjects = 0, numModules = 0, numOthers = 0;
    // The walk takes no cursor, so its position is kept in Runtime. Nothing in this loop may start
    // another walk.
    for (const RuntimeType* type = Runtime::getFirstEntry(); type; type = Runtime::getNextEntry()) {
        rows.push_back(rowOfType(*type, _sortMode->getEnumValue()));
        // Keeps each library once, in the order in which the types first mention it.
        if (std::find(libraries.begin(), libraries.end(), type->getDllName()) == libraries.end()) {
            libraries.emplace_back(type->getDllName());
        }
        const bool isField = type->isDerivedFrom(Field::getClassTypeId());
        const bool isBase = type->isDerivedFrom(Base::getClassTypeId());
        // The counts overlap and need not add up to numTypes: a module type that derives from Base
        // adds one to both numBaseObjects and numModules. Only types that are neither Field nor
        // Base count as others.
        numFields += isField;
        numBaseObjects += isBase;
        numLists += type->isDerivedFrom(ListBase::getClassTypeId());
        numModules += type->isDerivedFrom(BaseOp::getClassTypeId());
        numOthers += !isField && !isBase;
    }
    std::sort(rows.begin(), rows.end(), [](const TypeRow& a, const TypeRow& b) { return a.key < b.key; });
    std::string table = "Type Name@Id@Derived From@Is Base@Is BaseOp@Is Abstract@First Use By\n";
    for (const TypeRow& row : rows) {
        table += row.text;
    }
    std::string libraryList;
    for (size_t i = 0; i < libraries.size(); ++i) {
        libraryList += (i ? "\n" : "") + libraries[i];
    }

    // Begins only when all texts are ready. If a sensor of these fields causes types to be
    // registered, _changedCB sees that handling is off and does not enter _update again.
    const HandlingOff quiet(*this);
    _numTypes->setIntValue(KXint64(rows.size()));
    _numFields->setIntValue(numFields);
    _numListTypes->setIntValue(numLists);
    _numBaseObjects->setIntValue(numBaseObjects);
    _numModules->setIntValue(numModules);
    _numOtherTypes->setIntValue(numOthers);
    _table->setStringValue(table);
    _libraries->setStringValue(libraryList);
}

void RuntimeView::_changedCB(unsigned code, void* user, void*, void*)
{
    RuntimeView& self = *static_cast<RuntimeView*>(user);
    // The table and counts concern types, not instances, so a new module needs no rebuild.
    if (code == NotifyModuleCreated || code == NotifyModuleDeleted) {
        self._moduleList->notifyAttachments();
    } else if ((code == NotifyTypeCreated || code == NotifyTypeRemoved) && self.isHandleNotificationOn()) {
        self._update();
    }
}

} // namespace kx
