#include "kxRefCounting.h"
#include "kxTraceBuffer.h"

namespace kx {

RefCounting::~RefCounting()
{
    KX_TRACE("RefCounting::~RefCounting( )");
}

void RefCounting::ref() const
{
    ++_refCount;
}

void RefCounting::unref() const
{
    KX_TRACE("RefCounting::unref( )");
    RefCounting::unrefNoDelete();
    if (_refCount == 0) {
        delete this;
    }
}

void RefCounting::unrefNoDelete() const
{
    if (_refCount > 0) {
        --_refCount;
    }
}
} // namespace kx
