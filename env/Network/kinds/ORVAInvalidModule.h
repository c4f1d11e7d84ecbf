#pragma once

#include "ORVAModule.h"

/// Stands in for a module whose type is unknown, so that the network still loads and saves without loss.
class ORVANETWORK_EXPORT ORVAInvalidModule : public ORVAModule
{
    Q_OBJECT

public:
    explicit ORVAInvalidModule(ORVANetwork* network);
    ~ORVAInvalidModule() override;

    void reload() override;
    bool setup(const QString& type, ORVATree* stored) override;
};
