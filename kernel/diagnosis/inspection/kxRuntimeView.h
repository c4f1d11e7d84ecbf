/*
 * Declares a module that shows what the runtime type system has registered, plus the modules that
 * exist. _update fills the table, the libraries and the counts in one go, so they belong to the
 * same moment; the module list makes its text when read.
 */
#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxSubscription.h"

namespace kx {

/// Lists the registered types, their libraries and all modules, and follows them as they come and go.
class KXDIAGNOSIS_EXPORT RuntimeView : public BaseOp
{
    KX_CLASS(RuntimeView, BaseOp)
public:
    RuntimeView();

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    StringField* getStrOutFld() const { return _table; }
    StringField* getDllOutFld() const { return _libraries; }
    Field* getModuleListFld() const { return _moduleList; }
    IntField* getNumTypesFld() const { return _numTypes; }
    IntField* getNumFieldsFld() const { return _numFields; }
    IntField* getNumListTypesFld() const { return _numListTypes; }
    IntField* getNumBaseObjFld() const { return _numBaseObjects; }
    // Counts the types derived from BaseOp, not the existing modules, which are in the module
    // list.
    IntField* getNumBaseOpsFld() const { return _numModules; }
    IntField* getNumOtherFld() const { return _numOtherTypes; }
    EnumField* getSortModeFld() const { return _sortMode; }

private:
    void _update();
    // Called for changes of all kinds, so it acts only on the codes for modules and types.
    static void _changedCB(unsigned code, void* user, void*, void*);

    StringField* _table;
    StringField* _libraries;
    Field* _moduleList;
    IntField* _numTypes;
    IntField* _numFields;
    IntField* _numListTypes;
    IntField* _numBaseObjects;
    IntField* _numModules;
    IntField* _numOtherTypes;
    NotifyField* _updateModuleList;
    EnumField* _sortMode;
    // Destroyed before the base class is, so that no change can call into a RuntimeView that is
    // partly gone.
    Subscription _subscription{this, _changedCB};
};

} // namespace kx
