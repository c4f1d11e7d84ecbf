#pragma once

#include "ORVAField.h"
#include "ORVAFieldObserver.h"

#include <QPointer>

/// Keeps two fields equal for as long as it lives. The creator makes them equal first.
///
/// What the first field's limits and listeners make of a value that was set in the second reaches both. Not so the
/// other way round: two corrections that disagree would never come to rest.
class ORVAFIELDS_EXPORT ORVAFieldSynchronizer
{
public:
    /// parent is not kept: the creator deletes the synchronizer.
    ORVAFieldSynchronizer(QObject* parent, ORVAField* first, ORVAField* second);
    ~ORVAFieldSynchronizer();
    ORVAFieldSynchronizer(const ORVAFieldSynchronizer&) = delete;
    ORVAFieldSynchronizer& operator=(const ORVAFieldSynchronizer&) = delete;

    void fieldChanged(ORVAField* field);

private:
    QPointer<ORVAField> _first;
    QPointer<ORVAField> _second;
    bool _copying = false;
    int _changesMeanwhile = 0;
    bool _isSecondNewer = false;
    /// Set by the destructor for the copy that is running then.
    bool* _deleted = nullptr;
    ORVAFieldObserver _observer;
};
