/*
 * Gathers global settings of the kernel, such as message handling, threads, runtime checks and
 * cache, into the fields of one module. _addSetting() ties a field to a reader and, where it can
 * be changed, a writer; loading, handling and refreshing then walk that list without knowing the
 * single settings. An entered value goes through its writer to the kernel, and _refresh() reads
 * the settings back, so the fields show what was really taken. Changes made elsewhere come in
 * through _handleKXNotifyCB(). Debug names entered here are tracked separately, since they are
 * withdrawn together with the module.
 */
#include "kxControl.h"

#include "kxCacheSettings.h"
#include "kxErrorOutput.h"
#include "kxHandlingOff.h"
#include "kxMessageKinds.h"
#include "kxTools.h"
#include "kxUtilsAPI.h"

namespace kx {

KX_CLASS_SOURCE(Control)

namespace {

#ifdef __clang__
const char* const compilerName = "Clang, C++";
#else
const char* const compilerName = "GCC, C++";
#endif

// Brings the three kinds of setting fields to one number, so that it can be compared with what a
// reader returns. A field that is neither bool nor enum is taken for an IntField unchecked, so a
// setting of another type must get its own branch here.
KXint64 settingIn(const Field* field)
{
    if (const auto* flag = dynamic_cast<const BoolField*>(field)) {
        return flag->getBoolValue();
    }
    if (const auto* choice = dynamic_cast<const EnumField*>(field)) {
        return choice->getEnumValue();
    }
    return static_cast<const IntField*>(field)->getIntValue();
}

uint16_t traceDepth(KXint64 entered)
{
    // Clamped before the cast, which would otherwise wrap: 65536 would become 0 instead of 65535.
    return uint16_t(std::clamp<KXint64>(entered, 0, UINT16_MAX));
}

} // namespace

// _refresh() comes last because it uses _globalDebugSymbols and the complete list of settings.
Control::Control() : BaseOp(0, 0)
{
    const HandlingOff quiet(*this);
    _addMessageSettings();
    _addResourceSettings();
    _clearCache = getFieldContainer().addNotify("clearCache");
    _debugSymbols = getFieldContainer().addString("debugSymbols");
    _globalDebugSymbols = getFieldContainer().addString("globalDebugSymbols");
    _addVersions();
    _addTraceSettings();
    _refresh();
}

Control::~Control()
{
    // Ended first, so that a notification during the removal of the names cannot reach an object
    // that is being destroyed.
    _subscription.end();
    _removeLocalDebugEnvNames();
}

void Control::_addSetting(Field* field, Reader read, Writer write)
{
    _settings.push_back({field, std::move(read), std::move(write)});
}

void Control::_addMessageSettings()
{
    FieldContainer& fields = getFieldContainer();
    // No debug output is compiled in, so these two can only be switched off.
    _addSetting(
        fields.addToggle("symbolControlledDebugging"),
        [] { return (KXErrorOutput.getMessageFilter() & KX_DEBUG) != 0; },
        [](KXint64) { KXErrorOutput.setMessageFilter(KXErrorOutput.getMessageFilter() & 255 & ~KX_DEBUG); });
    _addSetting(
        fields.addToggle("fullDebugging"), [] { return KXErrorOutput.isFullDebuggingOn(); },
        [](KXint64) { KXErrorOutput.setFullDebuggingOn(false); });
    fields.addString("debugState")->setStringValue("Release Mode: Symbols not compiled");
    // The lambdas keep a reference to the table entry, so messageKinds has to outlive the module.
    for (const MessageKind& kind : messageKinds) {
        _addSetting(
            fields.addEnum(std::string("on") + kind.fieldSuffix, KXTerminatorStrings, 4),
            [&kind] { return KXGetTerminationType(kind.type); },
            [&kind](KXint64 mode) { KXSetTerminationType(kind.type, KXTerminator(mode)); });
    }
}

void Control::_addResourceSettings()
{
    FieldContainer& fields = getFieldContainer();
    _addSetting(
        fields.addInt("maxNumThreads"), [] { return Host::getDefaultHost().getMaxNumThreads(); },
        [](KXint64 count) { Host::getDefaultHost().setMaxNumThreads(int(std::clamp<KXint64>(count, 1, INT32_MAX))); });
    _addSetting(
        fields.addBool("finalRuntimeChecks"), [] { return KXGetCheckBitMask() & KX_CHECK_EXTENDED; },
        [](KXint64 on) { KXSetCheckBitMask(on ? KXGetCheckBitMask() | KX_CHECK_EXTENDED : 0); });
    _addSetting(
        fields.addToggle("catchExceptions"), [] { return KXIsExceptionHandlingEnabled() != 0; },
        [](KXint64 on) { KXEnableExceptionHandling(int(on)); });
    _addSetting(
        fields.addInt("memOptLevel"), [] { return defaultCache().getMemoryOptimizationLevel(); },
        enterOptimizationLevel);
    _addSetting(fields.addInt("cacheSizeInKB"), [] { return defaultCache().getMaxCacheSizeKB(); }, enterCacheLimit);
    // The empty writer makes this a display: loading and handling skip it, while _refresh() still
    // updates it.
    _addSetting(fields.addInt("currUsedCacheSizeInKB"), [] { return defaultCache().getCurrentCacheSizeKB(); }, {});
}

void Control::_addVersions()
{
    FieldContainer& fields = getFieldContainer();
    // Adds one set of version fields. The suffix keeps the two sets apart, as in "majorVersionCC"
    // and "majorVersion".
    const auto add = [&fields](const std::string& suffix, const int(&numbers)[5], const char* text) {
        const char* const names[] = {
            "majorVersion", "majorCAPIVersion", "versionOfCPPAPI", "revisionOfCAPI", "revision"};
        for (size_t i = 0; i < std::size(names); ++i) {
            fields.addInt(names[i] + suffix)->setIntValue(numbers[i]);
        }
        fields.addString("versionString" + suffix)->setStringValue(text ? text : "");
    };
    // These numbers are fixed at compile time, whereas the set without a suffix is asked from the
    // running kernel.
    add("CC", {1, 8, 68, 23, 87}, "1.8.68.23.87");
    int running[5] = {};
    const char* text = nullptr;
    KXGetVersion(&running[0], &running[1], &running[2], &running[3], &running[4], &text);
    add("", running, text);

    fields.addString("systemType")->setStringValue("64/64");
    fields.addString("compiler")->setStringValue(compilerName);
    fields.addString("platform")->setStringValue("Linux 64");
}

void Control::_addTraceSettings()
{
    FieldContainer& fields = getFieldContainer();
    _addSetting(
        fields.addInt("traceListDepth"), [] { return KXErrorOutput.getMaxNumTraceListDumps(); },
        [](KXint64 lines) { KXErrorOutput.setMaxNumTraceListDumps(traceDepth(lines)); });
    _addSetting(
        fields.addInt("traceStackDepth"), [] { return KXErrorOutput.getMaxNumTraceStackDumps(); },
        [](KXint64 lines) { KXErrorOutput.setMaxNumTraceStackDumps(traceDepth(lines)); });
    for (const MessageKind& kind : messageKinds) {
        _addSetting(
            fields.addBool(std::string("traceOn") + kind.fieldSuffix),
            [&kind] { return (KXErrorOutput.getTraceDumpMessageBits() & kind.type) != 0; },
            [&kind](KXint64 on) {
                // Takes this kind's bit out of the low eight and leaves the other kinds as they
                // are. If the bits are 5 and the type is 4, this gives 1; switching on then sets
                // 5, switching off 1.
                const unsigned others = KXErrorOutput.getTraceDumpMessageBits() & 255 & ~kind.type;
                KXErrorOutput.setTraceDumpMessageBits(on ? others | kind.type : others);
            });
    }
}

/// Stored values become the settings. A new module holds the settings already, and must not disturb them.
void Control::activateAttachments()
{
    // While settings are written one after another, a notification about the first must not
    // refresh the fields whose stored values are still waiting.
    const HandlingOff quiet(*this);
    BaseOp::activateAttachments();
    for (const Setting& setting : _settings) {
        if (setting.write && settingIn(setting.field) != setting.read()) {
            setting.write(settingIn(setting.field));
        }
    }
    _updateLocalDebugEnvNames();
    // Shows the outcome, which can differ from the stored values where a writer clamps or ignores
    // them.
    _refresh();
}

void Control::handleNotification(Field* field)
{
    const HandlingOff quiet(*this);
    if (field == _clearCache) {
        defaultCache().clearCache();
    } else if (field == _debugSymbols) {
        _updateLocalDebugEnvNames();
    }
    for (const Setting& setting : _settings) {
        if (setting.field == field && setting.write) {
            setting.write(settingIn(field));
        }
    }
    // Runs for any field, so a corrected entry is seen at once: 0 for "maxNumThreads" is written
    // as 1 and read back.
    _refresh();
}

void Control::_refresh()
{
    // A refresh made while notifications are disabled changes fields without anyone hearing of it.
    // The next one therefore sets each field again, even if its value is the same.
    const bool isForced = _wasUnheard;
    _wasUnheard = !Field::isEnabledNotifications();
    for (const Setting& setting : _settings) {
        const KXint64 value = setting.read();
        if (isForced || value != settingIn(setting.field)) {
            // The number as text suits bool, enum and integer fields alike, so no cast to the
            // field's type is needed.
            setting.field->setStringValue(std::to_string(value));
        }
    }
    std::string names;
    for (const std::string& name : KXErrorOutput.getDebugEnvNames()) {
        names += name + '\n';
    }
    if (isForced || names != _globalDebugSymbols->getStringValue()) {
        _globalDebugSymbols->setStringValue(names);
    }
}

void Control::_updateLocalDebugEnvNames()
{
    // The module's own earlier names must go first, or the check below would find them registered
    // and drop them from the field.
    _removeLocalDebugEnvNames();
    std::string accepted;
    for (const std::string& line : Tools::separate(_debugSymbols->getStringValue(), "\n")) {
        const std::string name = Tools::replace(line, " ", "_");
        // Names that are registered already are not taken over, so this module will not remove
        // what another has added. It also drops repeats: of "my name" and "my_name" on two lines,
        // the second is skipped.
        if (name.empty() || KXErrorOutput.hasDebugEnvName(name)) {
            continue;
        }
        _localDebugNames.push_back(name);
        KXErrorOutput.addDebugEnvName(name);
        accepted += (accepted.empty() ? "" : "\n") + name;
    }
    // The field keeps just the accepted names in their final spelling, and these are what a
    // network stores.
    _debugSymbols->setStringValue(accepted);
}

void Control::_removeLocalDebugEnvNames()
{
    for (const std::string& name : _localDebugNames) {
        KXErrorOutput.removeDebugEnvName(name);
    }
    // Emptied so that a second call does not withdraw a name that somebody else has registered
    // since.
    _localDebugNames.clear();
}

void Control::_handleKXNotifyCB(unsigned code, void* user, void*, void*)
{
    const unsigned familiesOfSettings = 0x10000 | 0x20000 | 0x80000 | 0x100000;
    // One bit in common with the mask is enough. Other threads are turned away because the refresh
    // writes fields.
    if (!(code & familiesOfSettings) || !Host::isKernelThread()) {
        return;
    }
    // While values are being loaded or applied, a refresh would overwrite those that have not had their turn.
    Control& self = *static_cast<Control*>(user);
    if (self.isHandleNotificationOn() && self.getFieldContainer().isActive()) {
        const HandlingOff quiet(self);
        self._refresh();
    }
}

} // namespace kx
