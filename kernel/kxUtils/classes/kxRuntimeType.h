#pragma once

#include "kxTypeDefs.h"
#include "kxUtilsExport.h"

namespace kx {

/// What the registry knows about one class. Owned by the registry; valid until the type is removed.
class KXUTILS_EXPORT RuntimeType
{
public:
    /// Without a class name it becomes a bad type, which has nothing but the name "BadType".
    explicit RuntimeType(
        const RuntimeType* parent = nullptr, const char* className = nullptr, KXCreateCB createCB = nullptr,
        const char* dllName = nullptr);
    ~RuntimeType();
    RuntimeType(const RuntimeType&) = delete;
    RuntimeType& operator=(const RuntimeType&) = delete;

    const char* getName() const { return _name ? _name : "BadType"; }
    /// The library that registered the class, "" when unknown.
    const char* getDllName() const { return _dllName ? _dllName : ""; }
    const RuntimeType* getParent() const { return _parent; }
    /// Ids count all types ever made and are never used again.
    KXint64 getId() const { return _id; }
    /// Null for classes that cannot be created by type.
    KXCreateCB getCreateCB() const { return _createCB; }
    /// A new object owned by the caller, or null.
    void* createInstance() const { return _createCB ? _createCB() : nullptr; }
    /// The number of live objects of exactly this class. Change it with kx::ThreadSafeAdd.
    int& getInstanceCounter() const { return _instanceCounter; }

    /// True for this type and for every type on its chain of parents.
    bool isDerivedFrom(const RuntimeType* type) const;

private:
    char* _name = nullptr;
    char* _dllName = nullptr;
    const RuntimeType* _parent = nullptr;
    KXint64 _id;
    KXCreateCB _createCB = nullptr;
    mutable int _instanceCounter = 0;
};
} // namespace kx
