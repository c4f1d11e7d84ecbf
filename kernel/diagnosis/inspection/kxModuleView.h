/*
 * Declares a module that watches the creation and deletion of modules and describes one of them on
 * demand. Index and name are inputs for _moduleAtIndex and _updateResultView, and moduleState
 * receives the result. The static callback gets back to the instance through the user pointer of
 * the subscription.
 */
#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxSubscription.h"

#include <functional>

namespace kx {

class TreeNode;

/// Lists all modules and describes one: its fields and output images. It is chosen by slot and name, which must agree.
class KXDIAGNOSIS_EXPORT ModuleView : public BaseOp
{
    KX_CLASS(ModuleView, BaseOp)
public:
    ModuleView();

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    Field* getModuleListFld() const { return _moduleList; }
    StringField* getModuleNameFld() const { return _moduleName; }
    StringField* getModuleStateFld() const { return _moduleState; }
    IntField* getModuleIndexFld() const { return _moduleIndex; }
    NotifyField* getUpdateModuleStateFld() const { return _updateModuleState; }

private:
    BaseOp* _moduleAtIndex() const;
    void _updateModuleList();
    void _updateResultView();
    // Leaves a prompt in moduleState, not an empty text.
    void _clearResultView();
    // The caller's name goes into the message if describe throws.
    void _showState(const char* caller, const std::function<void(TreeNode&)>& describe);
    static void _handleKXNotifyCB(unsigned code, void* user, void*, void*);

    Field* _moduleList;
    StringField* _moduleName;
    IntField* _moduleIndex;
    StringField* _moduleState;
    NotifyField* _updateModuleState;
    // Ends before the BaseOp part is destroyed, so the callback cannot reach a half-destroyed
    // module.
    Subscription _subscription{this, _handleKXNotifyCB};
};

} // namespace kx
