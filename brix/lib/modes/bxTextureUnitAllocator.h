#pragma once

#include "bxRenderState.h"
#include "bxTextureUnits.h"

#include <set>
#include <string>

class bxVastcubeRenderer;
struct bxSecondaryVolumeSettings;

/// Decides what takes part in a frame of the illuminated mode, by giving it a texture unit.
///
/// What can't be drawn gets none: for lack of units, of GLSL, of its table, or of a name that the shader can use. The
/// reason is printed once, not in every frame.
class bxTextureUnitAllocator
{
public:
    struct Needs
    {
        bool gradientTextures = false;
        bool sceneDepth = false;
        /// The table's unit generates the coordinates of the voxel, which ARB programs have no other way to know.
        bool voxelCoordinates = false;
    };

    explicit bxTextureUnitAllocator(bxVastcubeRenderer& renderer) : _renderer(renderer) {}

    /// Also describes the units in the render state.
    bxTextureUnits assign(const Needs& needs);

private:
    /// -1 when none is left but those kept for the table.
    int takeUnit(GLenum target, bool generatesCoordinates = false, GLint environment = GL_MODULATE);
    /// For our own depth textures: beyond the units that settings can fill, where the card has more.
    int takeSpareUnit();
    void assignVolumes();
    void assignTables(const Needs& needs);
    void assignEffects(const Needs& needs);
    void dropVolumesWithoutTable();
    bool acceptVolume(const bxSecondaryVolumeSettings& settings);
    bool acceptNames(const std::string& stem, std::initializer_list<const char*> endings);
    bool hasTable(const bxSecondaryVolumeSettings& settings);
    void report(const std::string& message);

    bxVastcubeRenderer& _renderer;
    bxTextureUnits _units;
    int _nextUnit = 0;
    int _nextSpareUnit = 0;
    int _numKeptUnits = 0;
    std::set<std::string> _names;
    std::set<std::string> _messages;
    std::set<std::string> _lastMessages;
};
