#include "kxRuntime.h"
#include "kxErrorOutput.h"
#include "kxGuard.h"
#include "kxNotify.h"
#include "kxRuntimeDict.h"
#include "kxTraceBuffer.h"

#include <string>

namespace kx {
namespace {

// Plain pointers: other libraries register and remove their types until the process ends.
RuntimeDict* dictionary = nullptr;
std::string* recentlyLoadedDllName = nullptr;
RuntimeType* badTypeRecord = nullptr;
bool isBadTypeCreated = false;

RuntimeDict& requireDictionary()
{
    if (!dictionary) {
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_BAD_POINTER_OR_0);
        throw KX_BAD_POINTER_OR_0;
    }
    return *dictionary;
}

void deleteType(std::unique_ptr<RuntimeType> type)
{
    if (!type) {
        return;
    }
    type.reset();
    KXNotify.notify(NotifyTypeRemoved);
}
} // namespace

void Runtime::init()
{
    KX_TRACE("Runtime::init( )");
    reportExceptions(__FILE__, __LINE__, [] {
        if (!dictionary) {
            dictionary = new RuntimeDict;
        }
    });
}

void Runtime::destroy()
{
    KX_TRACE("Runtime::destroy( )");
    reportExceptions(__FILE__, __LINE__, [] {
        const std::unique_ptr<RuntimeDict> removed(dictionary);
        dictionary = nullptr;
        if (removed) {
            removed->clear(KXGetCheckBitMask() & KX_CHECK_EXTENDED);
        }
        setRecentlyLoadedDllName(nullptr);
        delete badTypeRecord;
        badTypeRecord = nullptr;
    });
}

const RuntimeType* Runtime::initType(
    const RuntimeType* currentType, const char* parentName, const char* prefix, const char* className,
    KXCreateCB createCB)
{
    KX_TRACE("Runtime::initType( )");
    return reportExceptions(__FILE__, __LINE__, [&]() -> const RuntimeType* {
        if (!className || !*className) {
            KXErrorOutput.printAndNotify(
                KX_ERROR, "KX", "Function=", "Runtime::initType()", KX_PROGRAMMING_ERROR,
                "Illegal className passed (NULL or empty string).Type will not be initialized.", __FILE__, __LINE__);
            return currentType;
        }
        const std::string fullName = std::string(prefix ? prefix : "") + className;
        const RuntimeType* bad = badType();
        if (currentType && currentType != bad) {
            KXErrorOutput.printAndNotify(
                KX_ERROR, "KX", "Function=", "Initialization of class " + fullName + ":", KX_PROGRAMMING_ERROR,
                "Type already initialized, ignoring initialization.", __FILE__, __LINE__);
            return currentType;
        }
        const RuntimeType* type = createType(parentName, fullName.c_str(), createCB);
        return type ? type : bad;
    });
}

const RuntimeType* Runtime::createType(const char* parentName, const char* className, KXCreateCB createCB)
{
    KX_TRACE("Runtime::createType( )");
    return reportExceptions(__FILE__, __LINE__, [&]() -> const RuntimeType* {
        auto type =
            std::make_unique<RuntimeType>(fromName(parentName), className, createCB, getRecentlyLoadedDllName());
        RuntimeType* created = type.get();
        if (!requireDictionary().insert(std::move(type))) {
            return nullptr;
        }
        KXNotify.notify(NotifyTypeCreated, created);
        return created;
    });
}

void Runtime::destroyType(const char* className)
{
    KX_TRACE("Runtime::destroyType( )");
    reportExceptions(__FILE__, __LINE__, [&] { deleteType(requireDictionary().remove(className)); });
}

const RuntimeType* Runtime::fromName(const char* className)
{
    KX_TRACE("Runtime::fromName( )");
    return reportExceptions(__FILE__, __LINE__, [&] { return requireDictionary().get(className); });
}

const RuntimeType* Runtime::badType()
{
    KX_TRACE("Runtime::badType( )");
    if (!isBadTypeCreated) {
        badTypeRecord = new RuntimeType;
        isBadTypeCreated = true;
    }
    return badTypeRecord;
}

const RuntimeType* Runtime::getFirstEntry()
{
    KX_TRACE("Runtime::getFirstEntry( )");
    return reportExceptions(__FILE__, __LINE__, [] { return requireDictionary().getFirstEntry(); });
}

const RuntimeType* Runtime::getNextEntry()
{
    KX_TRACE("Runtime::getNextEntry( )");
    return reportExceptions(__FILE__, __LINE__, [] { return requireDictionary().getNextEntry(); });
}

std::vector<const RuntimeType*> Runtime::getAllDerivedFrom(const RuntimeType* type, bool)
{
    KX_TRACE("Runtime::getAllDerivedFrom( )");
    return reportExceptions(__FILE__, __LINE__, [&] {
        return requireDictionary().list([=](const RuntimeType& entry) { return entry.isDerivedFrom(type); });
    });
}

void Runtime::setRecentlyLoadedDllName(const char* dllName)
{
    KX_TRACE("Runtime::setRecentlyLoadedDllName( )");
    std::string* name = dllName ? new std::string(dllName) : nullptr;
    delete recentlyLoadedDllName;
    recentlyLoadedDllName = name;
}

const char* Runtime::getRecentlyLoadedDllName()
{
    KX_TRACE("Runtime::getRecentlyLoadedDllName( )");
    return recentlyLoadedDllName ? recentlyLoadedDllName->c_str() : "";
}

void Runtime::destroyRuntimeTypesOfDll(const char* dllName)
{
    KX_TRACE("Runtime::destroyRuntimeTypesOfDll( )");
    if (!dllName || !*dllName) {
        return;
    }
    reportExceptions(__FILE__, __LINE__, [&] {
        for (auto& type : requireDictionary().removeTypesOfDll(dllName)) {
            deleteType(std::move(type));
        }
    });
}

KXint64 Runtime::getNumInstancesDependentOnDll(const char* dllName)
{
    KX_TRACE("Runtime::getNumInstancesDependentOnDll( )");
    if (!dllName || !*dllName) {
        return -1;
    }
    return reportExceptions(__FILE__, __LINE__, [&] {
        KXint64 count = 0;
        const std::string_view wanted = dllName;
        for (const RuntimeType* type :
             requireDictionary().list([=](const RuntimeType& entry) { return entry.getDllName() == wanted; })) {
            count += type->getInstanceCounter();
        }
        return count;
    });
}
} // namespace kx
