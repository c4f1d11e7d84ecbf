#pragma once

#include "ORVAControlsService.h"
#include "ORVAIDEService.h"

/// Finds the program above for the libraries below it, which don't link it.
///
/// Owns what is installed and deletes it when another service takes its place: don't keep the pointers. GUI thread.
class ORVABASE_EXPORT ORVACoreServices
{
public:
    /// Null brings the default back.
    static void installIDEService(ORVAIDEService* service);
    static void installControlsService(ORVAControlsService* service);

    /// Never null.
    static ORVAIDEService* IDE();
    static ORVAControlsService* Controls();

private:
    static ORVAIDEService* _ide;
    static ORVAControlsService* _controls;
};
