#pragma once

#include "ORVAFileWatch.h"

class ORVATree;

/// Watches the files a module's definition was read from: its own and the one its externalDefinition names.
class ORVABASE_EXPORT ORVAModuleTreeTimeStamps : public ORVAFileWatch
{
public:
    explicit ORVAModuleTreeTimeStamps(ORVATree* tree);

    /// Watches the files of this tree instead; a change marked by hand stays.
    void update(ORVATree* tree);
};
