/*
 * Describes the module in a chosen slot as text, provided that its name is the one in moduleName.
 * The update trigger takes the name from the slot and then describes the module, while a new index
 * only describes. When modules come or go, the callback refreshes the list and the name but
 * replaces the description by a prompt. All descriptions pass through _showState, which turns
 * exceptions into messages.
 */
#include "kxModuleView.h"

#include "kxCompareTester.h"
#include "kxDescription.h"
#include "kxErrorOutput.h"
#include "kxHandlingOff.h"
#include "kxModuleListField.h"
#include "kxStringConversion.h"

namespace kx {

KX_CLASS_SOURCE(ModuleView)

ModuleView::ModuleView() : BaseOp(0, 0)
{
    // Handling stays off until every pointer is set, because handleNotification compares the field
    // with them.
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _moduleList = fields.addField(
        new ModuleListField("moduleList", "Unknown BaseOp:Click 'Update Module State' for Update"), true);
    _moduleName = fields.addString("moduleName");
    _moduleIndex = fields.addInt("moduleIndex");
    _moduleState = fields.addString("moduleState");
    _updateModuleState = fields.addNotify("updateModuleState");
    _updateResultView();
}

void ModuleView::activateAttachments()
{
    BaseOp::activateAttachments();
    handleNotification(_updateModuleState);
}

void ModuleView::handleNotification(Field* field)
{
    if (field == _updateModuleState) {
        _updateModuleList();
    }
    if (field == _updateModuleState || field == _moduleIndex) {
        _updateResultView();
    }
}

BaseOp* ModuleView::_moduleAtIndex() const
{
    // Compared at 64 bits before narrowing: 4294967296 would become slot 0 as an int. With 5
    // slots, 0 to 4 pass, while -1 and 5 give null.
    const KXint64 index = _moduleIndex->getIntValue();
    return index >= 0 && index < getNumBaseOps() ? getBaseOp(int(index)) : nullptr;
}

void ModuleView::_updateModuleList()
{
    _moduleList->notifyAttachments();
    // An empty slot leaves the old name standing; _updateResultView then finds no module and says
    // so.
    if (const BaseOp* module = _moduleAtIndex()) {
        _moduleName->setStringValue(module->whoAmI());
    }
}

void ModuleView::_updateResultView()
{
    BaseOp* const module = _moduleAtIndex();
    // Going from slot 3 with "A" to slot 4 with "B" shows "<no module>", as the name is still "A".
    // A change of moduleName triggers nothing, so set the name first and the index after it.
    if (!module || module->whoAmI() != _moduleName->getStringValue()) {
        _moduleState->setStringValue("<no module>");
        return;
    }
    _showState("ModuleView::_updateResultView", [module](TreeNode& node) {
        // The tester needs a place for results, but only the tree it fills is used here.
        TestInfos unused;
        CompareTester(unused).addBaseOp(*module, node, "", -1);
    });
}

void ModuleView::_clearResultView()
{
    _showState("ModuleView::_clearResultView", [](TreeNode& node) { node.addChild("Please select module!", "Error"); });
}

void ModuleView::_showState(const char* caller, const std::function<void(TreeNode&)>& describe)
{
    // Stays as it is for exceptions of unknown type; a TreeNodeException puts its own message
    // here. If the description fails, moduleState keeps its former text.
    std::string failure = "Trying to continue...";
    try {
        _moduleState->setStringValue(readableDescription(describe));
        return;
    } catch (const TreeNodeException& exception) {
        char* const message = exception.getMessage();
        failure = message ? message : "";
        StringConversion::deleteString(message);
    } catch (...) {
        // Reported below.
    }
    KXErrorOutput.printAndNotify(
        KX_FATAL, "KX", "Function=", caller, KX_UNKNOWN_EXCEPTION, failure, __FILE__, __LINE__);
}

void ModuleView::_handleKXNotifyCB(unsigned code, void* user, void*, void*)
{
    if (code != NotifyModuleCreated && code != NotifyModuleDeleted) {
        return;
    }
    ModuleView& self = *static_cast<ModuleView*>(user);
    const HandlingOff quiet(self);
    self._updateModuleList();
    self._clearResultView();
}

} // namespace kx
