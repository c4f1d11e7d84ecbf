#pragma once

#include "ORVASmallObject.h"

/// The inverse of an editing step that was just done. Executing it goes through the same editing calls, which record
/// the inverse of the inverse: so one class serves undo and redo.
class ORVABASE_EXPORT ORVACommand : public ORVASmallObject
{
public:
    ORVACommand() = default;
    virtual ~ORVACommand();

    virtual void execute() = 0;

    /// -1 outside any group; set by the undo manager.
    void setGroupId(int id) { _groupId = id; }
    int groupId() const { return _groupId; }

private:
    int _groupId = -1;
};
