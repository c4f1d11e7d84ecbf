#pragma once

#include "kxRelaxed.h"
#include "kxTypeDefs.h"
#include "kxUtilsExport.h"

#include <iosfwd>
#include <vector>

namespace kx {

/// What kxUtils announces through KXNotify. Data words are null unless stated.
enum Notification : unsigned {
    NotifyOutputCallbacks = 0x10001,
    NotifyFullDebugging = 0x10002,
    NotifyTerminationType = 0x10004,
    NotifyMessageFilter = 0x10008,
    NotifyDebugNames = 0x10010,
    NotifyOutputSettings = 0x10020,
    NotifyExceptionHandling = 0x20001,
    NotifyCheckBitMask = 0x20002,
    NotifyTypeCreated = 0x40001, ///< data1 is the new type
    NotifyTypeRemoved = 0x40002  ///< data1 is the unlinked type, still valid; null once a type has been deleted
};

/// Calls every registered callback, in the order of registration, on the thread that made a change.
///
/// Not locked: callbacks are added and removed on the thread that configures the process.
class KXUTILS_EXPORT Notify
{
public:
    Notify();
    Notify(const Notify& other);
    Notify& operator=(const Notify& other);
    ~Notify();

    void addNotifyCB(void* userData, KXNotifyCB callback);
    /// Removes every registration of this pair.
    void removeNotifyCB(void* userData, KXNotifyCB callback);
    void removeAllNotifyCBs();
    unsigned getNumNotifyCBs() const { return unsigned(_notifyCBList.size()); }
    const std::vector<KXNotifyCB>& getCallbackList() const { return _notifyCBList; }
    const std::vector<void*>& getUserDataList() const { return _notifyCBUserDataList; }

    /// While disabled, notifications are dropped.
    void setEnabled(bool enabled) { _isEnabled = enabled; }
    bool isEnabled() const { return _isEnabled; }

    /// A callback that is added meanwhile is called too.
    void notify(unsigned int notificationType, void* data1 = nullptr, void* data2 = nullptr) const;
    void reset();

private:
    std::vector<void*> _notifyCBUserDataList;
    std::vector<KXNotifyCB> _notifyCBList;
    Relaxed<bool> _isEnabled = true;
};

KXUTILS_EXPORT std::ostream& operator<<(std::ostream& stream, const Notify& notify);

extern KXUTILS_EXPORT Notify& KXNotify;
} // namespace kx
