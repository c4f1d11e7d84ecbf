#pragma once

#include <utility>

/// Holds one counted reference to a node (anything with ref() and unref()).
template <class T> class ORVASmartPtr
{
public:
    ORVASmartPtr() = default;
    ORVASmartPtr(T* node) : _node(node)
    {
        if (_node) {
            _node->ref();
        }
    }
    ORVASmartPtr(const ORVASmartPtr& other) : ORVASmartPtr(other._node) {}
    ORVASmartPtr(ORVASmartPtr&& other) noexcept : _node(std::exchange(other._node, nullptr)) {}
    ~ORVASmartPtr()
    {
        if (_node) {
            _node->unref();
        }
    }

    /// Takes the new reference before the old one is released, so a node may be replaced by its own child.
    ORVASmartPtr& operator=(ORVASmartPtr other) noexcept
    {
        std::swap(_node, other._node);
        return *this;
    }

    T* get() const { return _node; }
    T* operator->() const { return _node; }
    T& operator*() const { return *_node; }
    operator T*() const { return _node; }

private:
    T* _node = nullptr;
};
