#pragma once

/// Where the textures of a frame are bound; -1 for what is not drawn. Colour tables, transformed volumes and custom
/// samplers keep their units themselves.
struct bxTextureUnits
{
    int intensity = 0;
    int tag = -1;
    int secondary[4] = {-1, -1, -1, -1};
    /// Of the intensity volume's table.
    int lookupTable = -1;
    int gradient = -1;
    int tagObjectEffects = -1;
    int mask = -1;
    int cubicKernel = -1;
    /// The layers before and behind a pass of depth peeling.
    int depthPeel = -1;
    int nextDepthPeel = -1;
    /// Where rays end.
    int sceneDepth = -1;
};
