#pragma once

#include "kxTypeDefs.h"
#include "kxUtilsExport.h"

namespace kx {

/// An object that deletes itself when its last reference goes. Used by one thread at a time.
///
/// A new object, a copy included, has no references; its first unref deletes it.
class KXUTILS_EXPORT RefCounting
{
public:
    RefCounting() = default;
    RefCounting(const RefCounting&) {}
    RefCounting& operator=(const RefCounting&) { return *this; }
    virtual ~RefCounting();

    virtual void ref() const;
    virtual void unref() const;
    virtual void unrefNoDelete() const;

private:
    mutable KXint64 _refCount = 0;
};
} // namespace kx
