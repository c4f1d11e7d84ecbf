#pragma once

namespace kx {

/// What the kernel announces through KXNotify, beside the codes of kxNotify.h.
enum KernelNotification : unsigned {
    NotifyCacheCleared = 0x80001,
    NotifyCacheLimit = 0x80002,
    NotifyCacheLevel = 0x80004,
    NotifyCacheUse = 0x80008, ///< once for a request that changed it, not for every page
    NotifyThreads = 0x100001,
    NotifyFieldNotified = 0x200001, ///< data1 is the module or null, data2 the field
    NotifyModuleCreated = 0x200002, ///< data1 is the module, which is no more than a BaseOp yet
    NotifyModuleDeleted = 0x200004
};

} // namespace kx
