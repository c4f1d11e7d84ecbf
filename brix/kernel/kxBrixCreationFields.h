#pragma once

#include "bxOctreeCreationSettings.h"
#include "kxFieldContainer.h"

namespace kx {

/// The fields by which a module's user says how a volume is cut into bricks and how its coarser levels are computed.
class BrixCreationFields
{
public:
    /// "nodeSize" and "padSize"
    void addLayout(FieldContainer& fields);
    /// "parentComputationMethod" and "parentComputationRank"
    void addParentComputation(FieldContainer& fields);

    bxOctreeCreationSettings getSettings() const;

private:
    EnumField* _nodeSize = nullptr;
    EnumField* _padSize = nullptr;
    EnumField* _parentMethod = nullptr;
    IntField* _parentRank = nullptr;
};

} // namespace kx
