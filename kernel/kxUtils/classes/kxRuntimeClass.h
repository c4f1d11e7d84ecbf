#pragma once

#include "kxRuntime.h"
#include "kxThread.h"

#include <type_traits>

/// The members by which a class takes part in the registry and has its live objects counted.
///
///     // header, first thing in the class         // source file
///     class Field                                 KX_ABSTRACT_CLASS_SOURCE(Field)
///     {
///         KX_ROOT_CLASS(Field)
///     ...
///     class IntField : public Field               KX_CLASS_SOURCE(IntField)
///     {
///         KX_CLASS(IntField, Field)
///     ...
///
/// The parent is the nearest base class that has these members itself. The class is registered under its name when its
/// library calls IntField::initClass(nullptr, nullptr), which must happen before the first object is made. Objects of
/// an abstract class cannot be created by type; the others need a default constructor.
#define KX_ROOT_CLASS(Name) KX_RUNTIME_MEMBERS(Name, void, "NULL", virtual, )
#define KX_CLASS(Name, Parent) KX_RUNTIME_MEMBERS(Name, Parent, #Parent, , override)

#define KX_CLASS_SOURCE(Name)                                                                                          \
    void* Name::createCB()                                                                                             \
    {                                                                                                                  \
        return new Name;                                                                                               \
    }                                                                                                                  \
    KX_RUNTIME_SOURCE(Name, &Name::createCB)
#define KX_ABSTRACT_CLASS_SOURCE(Name)                                                                                 \
    void* Name::createCB()                                                                                             \
    {                                                                                                                  \
        return nullptr;                                                                                                \
    }                                                                                                                  \
    KX_RUNTIME_SOURCE(Name, nullptr)

#define KX_RUNTIME_MEMBERS(Name, Parent, parentName, VIRTUAL, OVERRIDE)                                                \
public:                                                                                                                \
    static void initClass(const char* prefix = nullptr, const char* className = nullptr);                              \
    static void destroyClass();                                                                                        \
    static void* createCB();                                                                                           \
    static const ::kx::RuntimeType* getClassTypeId()                                                                   \
    {                                                                                                                  \
        return _classType;                                                                                             \
    }                                                                                                                  \
    static int& getClassInstanceCounter();                                                                             \
    VIRTUAL const ::kx::RuntimeType* getTypeId() const OVERRIDE;                                                       \
    VIRTUAL const char* getTypeIdName() const OVERRIDE;                                                                \
    VIRTUAL int& typeInstanceCounter() OVERRIDE;                                                                       \
                                                                                                                       \
private:                                                                                                               \
    static constexpr const char* _parentClassName = parentName;                                                        \
    static const ::kx::RuntimeType* _classType;                                                                        \
    [[no_unique_address]] ::kx::InstanceCount<Name, Parent> _instanceCount;

#define KX_RUNTIME_SOURCE(Name, createFunction)                                                                        \
    const ::kx::RuntimeType* Name::_classType = nullptr;                                                               \
    void Name::initClass(const char* prefix, const char* className)                                                    \
    {                                                                                                                  \
        _classType = ::kx::Runtime::initType(                                                                          \
            _classType, ::kx::unqualifiedName(_parentClassName), prefix, className ? className : #Name,                \
            createFunction);                                                                                           \
    }                                                                                                                  \
    void Name::destroyClass()                                                                                          \
    {                                                                                                                  \
        ::kx::Runtime::destroyType(#Name);                                                                             \
    }                                                                                                                  \
    int& Name::getClassInstanceCounter()                                                                               \
    {                                                                                                                  \
        return ::kx::instanceCounterOf(_classType, #Name, __FILE__, __LINE__);                                         \
    }                                                                                                                  \
    const ::kx::RuntimeType* Name::getTypeId() const                                                                   \
    {                                                                                                                  \
        return _classType;                                                                                             \
    }                                                                                                                  \
    const char* Name::getTypeIdName() const                                                                            \
    {                                                                                                                  \
        return ::kx::typeNameOf(_classType, #Name, __FILE__, __LINE__);                                                \
    }                                                                                                                  \
    int& Name::typeInstanceCounter()                                                                                   \
    {                                                                                                                  \
        return getClassInstanceCounter();                                                                              \
    }

namespace kx {

/// A class that was never registered is reported; its objects share one counter that nobody reads.
KXUTILS_EXPORT int& instanceCounterOf(const RuntimeType* type, const char* className, const char* fileName, int line);
KXUTILS_EXPORT const char* typeNameOf(const RuntimeType* type, const char* className, const char* fileName, int line);
/// "Field" for "kx::Field".
KXUTILS_EXPORT const char* unqualifiedName(const char* name);

/// Member of each registered class: counts an object in its own class and takes it off the parent's, whose own member
/// has counted it just before. Copies count like any other object.
template <class Class, class Parent> class InstanceCount
{
public:
    InstanceCount() { add(1); }
    InstanceCount(const InstanceCount&) { add(1); }
    InstanceCount& operator=(const InstanceCount&) { return *this; }
    ~InstanceCount() { add(-1); }

private:
    static void add(int change)
    {
        ThreadSafeAdd(Class::getClassInstanceCounter(), change);
        if constexpr (!std::is_void_v<Parent>) {
            if (Parent::getClassTypeId()) {
                ThreadSafeAdd(Parent::getClassInstanceCounter(), -change);
            }
        }
    }
};
} // namespace kx
