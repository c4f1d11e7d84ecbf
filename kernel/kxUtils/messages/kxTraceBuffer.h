#pragma once

#include "kxRelaxed.h"
#include "kxUtilsExport.h"

#include <cstddef>
#include <cstdint>
#include <limits>

namespace kx {

/// The functions that are running and those entered last, as constant texts that live until the process ends.
///
/// Shared by all threads without a lock: when several record at once their entries mix, but every access stays inside
/// the tables, because an index cannot exceed them. Recording is compiled into the callers, so the order and widths of
/// the members are an interface.
template <class Index> class TraceBuffer
{
public:
    static constexpr size_t Size = size_t(std::numeric_limits<Index>::max()) + 1;
    using Table = Relaxed<const char*>[Size];

    void push(const char* text)
    {
        const Index top = _traceStackIndex;
        _traceStack[top] = text;
        _traceStackIndex = Index(top + 1);
        const Index next = _traceListIndex;
        _traceList[next] = text;
        _traceListIndex = Index(next + 1);
    }

    void pop()
    {
        const Index top = Index(_traceStackIndex - 1);
        _traceStackIndex = top;
        _traceStack[top] = nullptr;
    }

    Index getTraceStackIndex() const { return _traceStackIndex; }
    Index getTraceListIndex() const { return _traceListIndex; }
    const Table& getTraceStack() const { return _traceStack; }
    const Table& getTraceList() const { return _traceList; }

private:
    Relaxed<Index> _traceStackIndex;
    Relaxed<Index> _traceListIndex;
    Table _traceStack;
    Table _traceList;
};

extern KXUTILS_EXPORT TraceBuffer<uint16_t> KXGlobalTraceBuffer;

/// Records a function while it runs.
class TraceScope
{
public:
    TraceScope(TraceBuffer<uint16_t>& buffer, const char* text) : _buffer(buffer) { buffer.push(text); }
    ~TraceScope() { _buffer.pop(); }
    TraceScope(const TraceScope&) = delete;
    TraceScope& operator=(const TraceScope&) = delete;

private:
    TraceBuffer<uint16_t>& _buffer;
};
} // namespace kx

/// First line of a traced function: KX_TRACE("Notify::addNotifyCB( )");
#define KX_TRACE(function) const ::kx::TraceScope kxTraceScope(::kx::KXGlobalTraceBuffer, __FILE__ ":" function)
