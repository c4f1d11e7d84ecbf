#pragma once

class bxVastcubeRenderer;

/// Before the volume, as the debug settings ask: its border, the volume of interest and the last pick ray. For a frozen
/// view also the frustum, the viewing axis and the clip planes.
void bxDrawDecorators(bxVastcubeRenderer& renderer);

/// After the volume, for debugPicking: bars at the bottom of the viewport with the colour table, and with the colours,
/// opacities, tags and mask along the last pick ray.
void bxDrawDebugOverlays(bxVastcubeRenderer& renderer);
