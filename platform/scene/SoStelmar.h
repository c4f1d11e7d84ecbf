#pragma once

#include "orvaSceneAdditionsExport.h"

/// Start-up of what the scene graph needs beyond its own libraries. Called after SoDB, SoNodeKit and SoInteraction.
class ORVASCENEADDITIONS_EXPORT SoStelmar
{
public:
    static void init();
};
