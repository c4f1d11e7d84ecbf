#pragma once

#include "kxLUTFunction.h"

class SoGlintLookUpTable;

namespace kx {

/// The table of a node, which owns this, as a function of the kernel.
class LUTFunctionConverter : public LUTFunction
{
public:
    explicit LUTFunctionConverter(SoGlintLookUpTable* node) : _node(node) {}

protected:
    /// The table spreads over all indices.
    bool renderLUTNative(LUTDataBase& data, LUTIterator& iterator) override;
    /// Each index gets the entry at its value on the table's axis. Beyond the ends ramps go on, and all else stays as
    /// it is at the end.
    bool renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest) override;

private:
    /// What the first and the last index get, in shares of the table.
    struct Section
    {
        double first = 0;
        double last = 1;
        /// Unless both are the same, the ramps between these values take the place of the table.
        double lowest = 0;
        double highest = 0;
    };

    bool renderSection(LUTDataBase& data, LUTIterator& iterator, const Section& section);
    template <class T> bool renderLUT(LUTDataBase& data, LUTIterator& iterator, const Section& section);

    SoGlintLookUpTable* _node;
};

} // namespace kx
