#pragma once

#include "ORVATree.h"

/// The order of sorted nodes: by value; or the modules by value behind all other tags, which stay in their order.
class ORVABASE_EXPORT ORVATreeCompare
{
public:
    explicit ORVATreeCompare(bool modulesLast) : _modulesLast(modulesLast) {}
    bool operator()(const ORVATree* a, const ORVATree* b) const;

private:
    bool _modulesLast;
};
