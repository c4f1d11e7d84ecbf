/*
 * Gives modules that create volumes the same set of fields and turns their values into the
 * builder's settings. getSettings() reads all four fields, so both add methods must have been
 * called before it.
 */
#include "kxBrixCreationFields.h"

#include "bxImageResizer.h"

namespace kx {

void BrixCreationFields::addLayout(FieldContainer& fields)
{
    // The order counts: getSettings() computes the size as 16 shifted by the index.
    static const char* const nodeSizes[] = {"SIZE16", "SIZE32", "SIZE64"};
    static const char* const padSizes[] = {"AUTO", "PAD1", "PAD3"};
    _nodeSize = fields.addEnum("nodeSize", nodeSizes, 3);
    _nodeSize->setStringValue("SIZE32");
    _padSize = fields.addEnum("padSize", padSizes, 3);
}

void BrixCreationFields::addParentComputation(FieldContainer& fields)
{
    static const char* const methods[] = {"RANK", "AVERAGE"};
    _parentMethod = fields.addEnum("parentComputationMethod", methods, 2);
    _parentRank = fields.addInt("parentComputationRank");
    _parentRank->setIntValue(4);
}

bxOctreeCreationSettings BrixCreationFields::getSettings() const
{
    bxOctreeCreationSettings settings;
    settings.padSize = _padSize->getStringValue() == "PAD1" ? 1 : 3;
    // The padding is part of the size chosen, so it must be known first. "SIZE32" with "AUTO",
    // which counts as 3, gives 29; "SIZE16" with "PAD1" gives 15.
    settings.nodeSize = bxInt3((16 << _nodeSize->getEnumValue()) - settings.padSize);
    settings.parentMethod = _parentMethod->getStringValue() == "RANK" ? bxImageResizer::Rank : bxImageResizer::Average;
    settings.rank = int32_t(_parentRank->getIntValue());
    return settings;
}

} // namespace kx
