#pragma once

#include "ORVATree.h"

/// A node that also remembers its value as written, before variables were expanded.
class ORVABASE_EXPORT ORVAVerboseTree : public ORVATree
{
public:
    ORVAVerboseTree(
        const QString& name, const QString& value, const QString& file, int line, bool isStatic,
        const QString& unresolvedValue);
    ~ORVAVerboseTree() override;

    void setValue(const QString& value) override;
    void setValue(const QString& value, const QString& unresolvedValue) override;
    const QString& getUnresolvedValue() const override;

private:
    friend class ORVAODLParser;
    using ORVATree::ORVATree;

    QString _unresolvedValue;
};
