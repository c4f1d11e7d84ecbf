#pragma once

/// A member that a copy of its owner goes without, and builds again when it needs it.
template <class Base> struct gnNotCopied : Base
{
    gnNotCopied() = default;
    gnNotCopied(const gnNotCopied&) : Base() {}
    gnNotCopied& operator=(const gnNotCopied& other)
    {
        if (this != &other) {
            Base::operator=(Base());
        }
        return *this;
    }
    using Base::operator=;
};
