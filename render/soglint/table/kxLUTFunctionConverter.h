#pragma once

#include "kxLUTFunction.h"

class SoGlintLookUpTable;

namespace kx {

/// The table of a node, which owns this, as a function of the kernel. It spreads over whatever indices are asked for.
class LUTFunctionConverter : public LUTFunction
{
public:
    explicit LUTFunctionConverter(SoGlintLookUpTable* node) : _node(node) {}

protected:
    bool renderLUTNative(LUTDataBase& data, LUTIterator& iterator) override;
    bool renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double, double) override
    {
        return renderLUTNative(data, iterator);
    }

private:
    template <class T> bool renderLUT(LUTDataBase& data, LUTIterator& iterator, int minIndex, int maxIndex);

    SoGlintLookUpTable* _node;
};

} // namespace kx
