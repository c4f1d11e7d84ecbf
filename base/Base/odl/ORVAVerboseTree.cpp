#include "ORVAVerboseTree.h"

ORVAVerboseTree::ORVAVerboseTree(
    const QString& name, const QString& value, const QString& file, int line, bool isStatic,
    const QString& unresolvedValue)
    : ORVATree(name, value, file, line, isStatic), _unresolvedValue(unresolvedValue)
{
}

ORVAVerboseTree::~ORVAVerboseTree() = default;

void ORVAVerboseTree::setValue(const QString& value)
{
    setValue(value, value);
}

void ORVAVerboseTree::setValue(const QString& value, const QString& unresolvedValue)
{
    ORVATree::setValue(value);
    _unresolvedValue = unresolvedValue;
}

const QString& ORVAVerboseTree::getUnresolvedValue() const
{
    return _unresolvedValue;
}
