#pragma once

#include "BrixlibExport.h"

#include <atomic>
#include <utility>

/// Base of what is held through bxPointer. Such objects live on the heap; the last holder deletes them, on
/// whichever thread it lets go. A copy starts without holders.
class BRIXLIB_EXPORT bxReferenceCounted
{
public:
    void incReferences() const { _references.fetch_add(1, std::memory_order_relaxed); }
    void decReferences() const;
    unsigned getNumReferences() const { return _references; }

protected:
    bxReferenceCounted() = default;
    bxReferenceCounted(const bxReferenceCounted&) {}
    bxReferenceCounted& operator=(const bxReferenceCounted&) { return *this; }
    virtual ~bxReferenceCounted() = default;

private:
    mutable std::atomic<unsigned> _references{0};
};

/// One reference to an object that counts them itself, or none. A plain pointer to the object can always be made a
/// further bxPointer.
template <class T> class bxPointer
{
public:
    bxPointer() = default;
    bxPointer(T* object) : _object(object)
    {
        if (_object) {
            _object->incReferences();
        }
    }
    bxPointer(const bxPointer& other) : bxPointer(other._object) {}
    template <class Derived> bxPointer(const bxPointer<Derived>& other) : bxPointer(other.get()) {}
    bxPointer(bxPointer&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
    ~bxPointer()
    {
        if (_object) {
            _object->decReferences();
        }
    }

    bxPointer& operator=(bxPointer other) noexcept
    {
        std::swap(_object, other._object);
        return *this;
    }

    T* get() const { return _object; }
    T* operator->() const { return _object; }
    T& operator*() const { return *_object; }
    explicit operator bool() const { return _object != nullptr; }

    friend bool operator==(const bxPointer& a, const bxPointer& b) { return a._object == b._object; }
    friend bool operator!=(const bxPointer& a, const bxPointer& b) { return a._object != b._object; }

private:
    T* _object = nullptr;
};
