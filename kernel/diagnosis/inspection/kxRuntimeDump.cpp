/*
 * Provides the function that KXErrorOutput calls to turn an object and its runtime type into text.
 * The callback is a single global slot, so the static _responsible records which instance filled
 * it, and the others are refused with a reason in stateInfo. Switching the bool field leads to
 * _install or _uninstall, and activation does the same for the initial value. A dump picks the
 * fitting CompareTester method by runtime type and returns a copy of the text.
 */
#include "kxRuntimeDump.h"

#include "kxCompareTester.h"
#include "kxDescription.h"
#include "kxErrorOutput.h"
#include "kxHandlingOff.h"
#include "kxMemory.h"

namespace kx {

KX_CLASS_SOURCE(RuntimeDump)

const RuntimeDump* RuntimeDump::_responsible = nullptr;

namespace {

// A cast from void* shifts no address, so the object pointer must already be the address of its
// Class part.
template <class Class> Class* objectAs(const void* object, const RuntimeType& type)
{
    return type.isDerivedFrom(Class::getClassTypeId()) ? static_cast<Class*>(const_cast<void*>(object)) : nullptr;
}

void describeObject(const void* object, const RuntimeType& type, TreeNode& node)
{
    TestInfos unused;
    CompareTester tester(unused);
    // The first match wins, so a class has to be asked for before any class that it derives from.
    // Otherwise its objects would get the description of the base.
    if (auto* field = objectAs<Field>(object, type)) {
        tester.addField(*field, node, "");
    } else if (auto* container = objectAs<FieldContainer>(object, type)) {
        tester.addFieldContainer(*container, node, "");
    } else if (auto* part = objectAs<SubImg>(object, type)) {
        tester.addSubImg(*part, node, "");
    } else if (auto* block = objectAs<MemoryImg>(object, type)) {
        tester.addMemoryImg(*block, node, "");
    } else if (auto* image = objectAs<PagedImg>(object, type)) {
        tester.addPagedImg(*image, node, "", -1);
    } else if (auto* medical = objectAs<MedicalImageProperties>(object, type)) {
        tester.addMedicalImgProps(*medical, node, "", -1);
    } else if (auto* properties = objectAs<ImageProperties>(object, type)) {
        tester.addImgProps(*properties, node, "");
    } else if (auto* module = objectAs<BaseOp>(object, type)) {
        tester.addBaseOp(*module, node, "", -1);
    } else {
        // An unknown type still yields a text with its name, so the dump is not null for it.
        node.addChild("No dump functionality available for runtime type ", type.getName());
    }
}

} // namespace

RuntimeDump::RuntimeDump() : BaseOp(0, 0)
{
    const HandlingOff quiet(*this);
    _stateInfo = getFieldContainer().addString("stateInfo");
    _installDumpFunction = getFieldContainer().addBool("installDumpFunction");
    // Installs nothing yet, as handling is off; activateAttachments does it. An instance that is
    // never activated leaves the global callback alone.
    _installDumpFunction->setBoolValue(true);
}

RuntimeDump::~RuntimeDump()
{
    // An instance that was refused must not remove the callback of the one in charge.
    if (_responsible == this) {
        _uninstall();
        // _uninstall returns early when somebody else has replaced the callback, and then leaves
        // _responsible set. Without this line it would point to a destroyed module, and later
        // instances would be refused.
        _responsible = nullptr;
    }
}

void RuntimeDump::activateAttachments()
{
    BaseOp::activateAttachments();
    // Called directly, because the field holds its value already and no change would announce it.
    handleNotification(_installDumpFunction);
}

void RuntimeDump::handleNotification(Field* field)
{
    if (field == _installDumpFunction) {
        _stateInfo->setStringValue(_installDumpFunction->getBoolValue() ? _install() : _uninstall());
    }
}

const char* RuntimeDump::_install()
{
    // With A in charge, B gets this answer and A's callback stays. Once A is switched off or
    // destroyed, B can install.
    if (_responsible && _responsible != this) {
        return "Cannot install since other RuntimeDump module is active";
    }
    // With nobody in charge, a callback that is already there comes from other code and is not
    // overwritten.
    if (!_responsible && KXErrorOutput.getDumpCB()) {
        return "Cannot install dump function since it has been installed elsewhere";
    }
    KXErrorOutput.setDumpCB(_dump);
    _responsible = this;
    return "Dump function installed";
}

const char* RuntimeDump::_uninstall()
{
    if (_responsible && _responsible != this) {
        return "Cannot uninstall dump function since other RuntimeDump module is active";
    }
    // Only the own callback is taken away; one that other code has set since then stays.
    if (KXErrorOutput.getDumpCB() != _dump) {
        return "Cannot uninstall dump function since it has been installed elsewhere";
    }
    KXErrorOutput.setDumpCB(nullptr);
    _responsible = nullptr;
    return "Dump function not installed";
}

char* RuntimeDump::_dump(const void* object, const RuntimeType* type)
{
    if (!object || !type) {
        return nullptr;
    }
    try {
        const std::string text = readableDescription([&](TreeNode& node) { describeObject(object, *type, node); });
        // The string dies with this block, so the caller gets a copy of its own, or null if there
        // is no memory for it.
        return Memory::duplicateString(text.c_str(), KX_MEMORY_RETURN_NULL);
    } catch (...) {
        return nullptr; // the message matters more than its dump
    }
}

} // namespace kx
