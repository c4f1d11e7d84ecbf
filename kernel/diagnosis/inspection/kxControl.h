/*
 * Keeps the fields of one module in step with state that belongs to the whole kernel. A bool, enum
 * or int field can be tied through a Setting to one function that reads the state and another that
 * writes it, so code that walks the settings need not know what lies behind a field. A
 * subscription to KXNotify brings in changes made elsewhere, with the instance itself as user
 * pointer. The public getters hand out the fields, nearly all by looking up their names.
 */
#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxSubscription.h"

#include <functional>

namespace kx {

/// Shows and sets what holds for the whole kernel: threads, cache, checks, and what follows a message.
///
/// Its fields follow every change that somebody else makes, so all instances show the same.
class KXDIAGNOSIS_EXPORT Control : public BaseOp
{
    KX_CLASS(Control, BaseOp)
public:
    Control();
    ~Control() override;

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    // The getters down to getPlatformFld search the container by name at each call. The string
    // must equal the name under which the field was added, and the type must be that of the field.
    // Renaming a field in one place only still compiles and goes wrong at run time.
    ToggleField* getSymbolControlledDebuggingFld() const { return _named<ToggleField>("symbolControlledDebugging"); }
    ToggleField* getFullDebuggingFld() const { return _named<ToggleField>("fullDebugging"); }
    ToggleField* getCatchExceptionsFld() const { return _named<ToggleField>("catchExceptions"); }
    EnumField* getOnInformationFld() const { return _named<EnumField>("onInformation"); }
    EnumField* getOnWarningsFld() const { return _named<EnumField>("onWarnings"); }
    EnumField* getOnErrorsFld() const { return _named<EnumField>("onErrors"); }
    EnumField* getOnFatalsFld() const { return _named<EnumField>("onFatals"); }
    EnumField* getOnDebugsFld() const { return _named<EnumField>("onDebugs"); }
    EnumField* getOnCoutsFld() const { return _named<EnumField>("onCouts"); }
    EnumField* getOnCerrsFld() const { return _named<EnumField>("onCerrs"); }
    EnumField* getOnOthersFld() const { return _named<EnumField>("onOthers"); }
    BoolField* getEnableFinalRuntimeChecksFld() const { return _named<BoolField>("finalRuntimeChecks"); }
    IntField* getMaxNumThreadsFld() const { return _named<IntField>("maxNumThreads"); }
    IntField* getMemOptLevelFld() const { return _named<IntField>("memOptLevel"); }
    IntField* getCacheSizeInKBFld() const { return _named<IntField>("cacheSizeInKB"); }
    IntField* getCurrUsedCacheFld() const { return _named<IntField>("currUsedCacheSizeInKB"); }
    // The version fields come in two sets whose names differ only by the suffix CC, so a dropped
    // suffix silently gives the field of the other set.
    IntField* getMajorVersionFld() const { return _named<IntField>("majorVersion"); }
    IntField* getMajorCAPIVersionFld() const { return _named<IntField>("majorCAPIVersion"); }
    IntField* getVersionOfCPPAPIFld() const { return _named<IntField>("versionOfCPPAPI"); }
    IntField* getRevisionOfCAPIFld() const { return _named<IntField>("revisionOfCAPI"); }
    IntField* getRevisionFld() const { return _named<IntField>("revision"); }
    IntField* getMajorVersionCCFld() const { return _named<IntField>("majorVersionCC"); }
    IntField* getMajorCAPIVersionCCFld() const { return _named<IntField>("majorCAPIVersionCC"); }
    IntField* getVersionOfCPPAPICCFld() const { return _named<IntField>("versionOfCPPAPICC"); }
    IntField* getRevisionOfCAPICCFld() const { return _named<IntField>("revisionOfCAPICC"); }
    IntField* getRevisionCCFld() const { return _named<IntField>("revisionCC"); }
    StringField* getDebugStateFld() const { return _named<StringField>("debugState"); }
    StringField* getVersionStringFld() const { return _named<StringField>("versionString"); }
    StringField* getVersionStringCCFld() const { return _named<StringField>("versionStringCC"); }
    StringField* getSystemTypeFld() const { return _named<StringField>("systemType"); }
    StringField* getCompilerFld() const { return _named<StringField>("compiler"); }
    StringField* getPlatformFld() const { return _named<StringField>("platform"); }
    // This getter and the next two return stored pointers instead of searching, so they give null
    // until those members are assigned.
    NotifyField* getClearCacheFld() const { return _clearCache; }
    StringField* getDebugEnvStringsFld() const { return _debugSymbols; }
    StringField* getGlobalDebugSymbolsFld() const { return _globalDebugSymbols; }

private:
    using Reader = std::function<KXint64()>;
    using Writer = std::function<void(KXint64)>;
    /// A bool, enum or int field and the state that it stands for.
    struct Setting
    {
        // Held as the base type, since one list serves bool, enum and int fields; their values all
        // travel as KXint64, where a bool becomes 0 or 1.
        Field* field;
        Reader read;
        // Test it before the call, as calling an empty std::function throws
        // std::bad_function_call.
        Writer write; ///< empty for what is only shown
    };

    template <class Type> Type* _named(const std::string& name) const
    {
        // The cast is not checked at run time: asking for an IntField under the name of a
        // StringField would be undefined behaviour.
        return static_cast<Type*>(getFieldContainer().getField(name));
    }
    void _addSetting(Field* field, Reader read, Writer write);
    void _addMessageSettings();
    void _addResourceSettings();
    void _addVersions();
    void _addTraceSettings();

    void _refresh();
    void _updateLocalDebugEnvNames();
    void _removeLocalDebugEnvNames();
    // Static, because KXNotify takes a plain function pointer. The user pointer was made from a
    // Control*, so it must be cast back to exactly that type.
    static void _handleKXNotifyCB(unsigned code, void* user, void*, void*);

    std::vector<Setting> _settings;
    NotifyField* _clearCache = nullptr;
    StringField* _debugSymbols = nullptr;
    StringField* _globalDebugSymbols = nullptr;
    std::vector<std::string> _localDebugNames;
    /// The last refresh reached no sensor, as notifications were off.
    bool _wasUnheard = false;
    // As the last member it is built after the others and destroyed before them, so no callback
    // meets a missing _settings. One can still arrive while the constructor body runs, when
    // _settings may be empty and the field pointers null.
    Subscription _subscription{this, _handleKXNotifyCB};
};

} // namespace kx
