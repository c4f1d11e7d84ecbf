/*
 * Hands out texture units in order of importance, so that when they run short it is the later
 * requests that go without. One call of assign runs the whole sequence: image volumes, colour
 * tables, a second look at the volumes whose table got no unit, then effects and custom samplers.
 * The steps share the counters of the next units and the set of names already taken, which start
 * afresh with each call. Results go partly into the returned struct and partly into the providers,
 * transformed volumes and samplers themselves.
 */
#include "bxTextureUnitAllocator.h"

#include "bxShaderCodeStreams.h"
#include "bxSystemInfo.h"
#include "bxVastcubeRenderer.h"

#include <iostream>

bxTextureUnits bxTextureUnitAllocator::assign(const Needs& needs)
{
    // The messages of the previous call are kept for comparison, so that report can tell a lasting
    // problem from a new one.
    _lastMessages = std::exchange(_messages, {});
    _units = {};
    _nextUnit = 0;
    _nextSpareUnit = bxRenderState::numUnits;
    // One unit stays reserved until assignTables reaches the main table, however many volumes ask
    // before it.
    _numKeptUnits = 1;
    _names.clear();
    const bxShaderInputList& inputs = _renderer.getShaderInputList();
    for (int i = 0; i < inputs.elementCount(); ++i) {
        // The custom inputs claim their names first, so a volume or table with the same name is
        // the one left out.
        _names.insert(inputs.getElement(i)->getName());
    }

    _units.intensity = takeUnit(GL_TEXTURE_3D, true);
    if (needs.gradientTextures) {
        _units.gradient = takeUnit(GL_TEXTURE_3D, true, GL_REPLACE);
    }
    assignVolumes();
    assignTables(needs);
    // Must follow assignTables, because hasTable reads the units that the tables were given there.
    dropVolumesWithoutTable();
    assignEffects(needs);
    // The last sampler is served first, so in a shortage those with the lowest indices get -1.
    for (int i = inputs.samplerCount() - 1; i >= 0; --i) {
        inputs.getSampler(i)->setTextureUnit(takeUnit(0));
    }
    return _units;
}

int bxTextureUnitAllocator::takeUnit(GLenum target, bool generatesCoordinates, GLint environment)
{
    // With a limit of 8 and one unit kept, the others get 0 to 6: at 7, 7 + 1 >= 8 refuses them,
    // while the main table, with none kept, still gets 7.
    if (_nextUnit + _numKeptUnits >=
        std::min(bxRenderState::numUnits, bxSystemInfo::instance().getNumTextureImageUnits())) {
        report("Maximum number of BRIX texture units reached!");
        return -1;
    }
    _renderer.getRenderState().units[_nextUnit] = {target, generatesCoordinates, environment};
    return _nextUnit++;
}

int bxTextureUnitAllocator::takeSpareUnit()
{
    // Spare units start at numUnits, where takeUnit stops, so the two ranges can't overlap. Spare
    // units are not described in the render state.
    return _nextSpareUnit < bxSystemInfo::instance().getNumTextureImageUnits() ? _nextSpareUnit++ : takeUnit(0);
}

void bxTextureUnitAllocator::assignVolumes()
{
    const bxRenderVolumes& volumes = _renderer.getVolumes();
    const bxVolumeRenderSettings& settings = _renderer.getRenderSettings();
    const auto fits = [this](const bxWholeImageTexture& image, const std::string& name) {
        if (!image.fitsIntoTexture()) {
            report("BRIX: the " + name + " is too large for a texture and is left out");
            return false;
        }
        return true;
    };

    if (volumes.tag.data) {
        _units.tag = takeUnit(GL_TEXTURE_3D);
    }
    for (int i = 0; i < volumes.numSecondaryVolumes; ++i) {
        if (volumes.secondary[i].data && acceptVolume(settings.secondaryVolumeSettings[i])) {
            _units.secondary[i] = takeUnit(GL_TEXTURE_3D);
        }
    }
    if (volumes.mask.image() && fits(volumes.mask, "mask")) {
        _units.mask = takeUnit(GL_TEXTURE_3D, true, GL_REPLACE);
    }
    for (const bxTransformedVolumePointer& volume : _renderer.getTransformedVolumes()) {
        // The unit is set even for a volume that isn't drawn, since the volume would otherwise
        // keep the one from an earlier frame.
        const bool isDrawn =
            volume->image() && acceptVolume(volume->settings()) && fits(*volume, "volume " + volume->volumeName());
        volume->setTextureUnit(isDrawn ? takeUnit(GL_TEXTURE_3D, false, GL_REPLACE) : -1);
    }
}

void bxTextureUnitAllocator::assignTables(const Needs& needs)
{
    const bool hasGLSL = _renderer.getRenderSettings().debugSettings.allowGLSLShaders;
    for (const bxColorTableProviderPointer& provider : _renderer.getColorTables()) {
        const bxRGBAColorTable* table = provider->colorTable();
        const bool isMain = provider.get() == _renderer.findColorTableProvider();
        // Gives up the reserved unit just before the main table asks for it; isMain counts as 1.
        _numKeptUnits -= isMain;
        provider->setTextureUnit(-1);
        if (isMain || (table && hasGLSL && acceptNames(provider->name(), {""}))) {
            const GLenum target = table->is1D() ? GL_TEXTURE_1D : table->is2D() ? GL_TEXTURE_2D : GL_TEXTURE_3D;
            provider->setTextureUnit(takeUnit(target, isMain && needs.voxelCoordinates));
        }
    }
    _units.lookupTable = _renderer.findColorTableProvider()->textureUnit();
}

void bxTextureUnitAllocator::dropVolumesWithoutTable()
{
    for (int i = 0; i < bxRenderVolumes::numSecondaryVolumes; ++i) {
        if (_units.secondary[i] >= 0 && !hasTable(_renderer.getRenderSettings().secondaryVolumeSettings[i])) {
            // The unit is not handed out again in this frame, as _nextUnit only grows.
            _units.secondary[i] = -1;
        }
    }
    for (const bxTransformedVolumePointer& volume : _renderer.getTransformedVolumes()) {
        if (volume->textureUnit() >= 0 && !hasTable(volume->settings())) {
            volume->setTextureUnit(-1);
        }
    }
}

void bxTextureUnitAllocator::assignEffects(const Needs& needs)
{
    const bxVolumeRenderSettings& settings = _renderer.getRenderSettings();
    if (settings.taggedObjectsProperties.enabled) {
        _units.tagObjectEffects = takeUnit(GL_TEXTURE_1D);
    }
    if (settings.filterVolumeData == FilterCubic && _renderer.getVolumeData()->getNumChannels() == 1 &&
        settings.debugSettings.allowGLSLShaders) {
        _units.cubicKernel = takeUnit(GL_TEXTURE_1D);
    }
    if (settings.depthPeelLayers) {
        const int unit = takeUnit(GL_TEXTURE_2D);
        // Peeling needs both layers: if either unit is lacking, both fields end as -1.
        _units.nextDepthPeel = unit >= 0 ? takeSpareUnit() : -1;
        _units.depthPeel = _units.nextDepthPeel >= 0 ? unit : -1;
    }
    if (needs.sceneDepth) {
        _units.sceneDepth = takeSpareUnit();
    }
}

bool bxTextureUnitAllocator::acceptVolume(const bxSecondaryVolumeSettings& settings)
{
    if (!settings.enableRendering) {
        return false;
    }
    if (!_renderer.getRenderSettings().debugSettings.allowGLSLShaders) {
        report("BRIX: secondary and transformed volumes need GLSL and are left out");
        return false;
    }
    return acceptNames(settings.volumeName, {"", "Index", "Color", "PrevAlpha", "Position", "Transform"});
}

bool bxTextureUnitAllocator::acceptNames(const std::string& stem, std::initializer_list<const char*> endings)
{
    // All endings are checked before any is inserted, so a refused stem takes no names. An
    // accepted volume "a" also takes "aColor", which a later table can then no longer use.
    for (const char* ending : endings) {
        if (bxShaderCodeStreams::isReservedName(stem + ending) || _names.count(stem + ending)) {
            report("BRIX: \"" + stem + "\" is left out: the name is no GLSL identifier, or is taken");
            return false;
        }
    }
    for (const char* ending : endings) {
        _names.insert(stem + ending);
    }
    return true;
}

bool bxTextureUnitAllocator::hasTable(const bxSecondaryVolumeSettings& settings)
{
    const bxRGBAColorTableTextureProvider* provider = _renderer.findColorTableProvider(settings.associatedLutName);
    // A volume that names no table passes; one that names a table needs it to exist and to have a
    // unit.
    if (settings.associatedLutName.empty() || provider) {
        return settings.associatedLutName.empty() || provider->textureUnit() >= 0;
    }
    report(
        "bxShaderGLSLSecondaryVolumeShader: " + settings.volumeName +
        " could not find associated secondary lut: " + settings.associatedLutName);
    return false;
}

void bxTextureUnitAllocator::report(const std::string& message)
{
    // Prints if the message is new in this call and was absent from the previous one. A problem
    // that goes away for a frame is therefore printed again when it returns.
    if (_messages.insert(message).second && !_lastMessages.count(message)) {
        std::cerr << message << std::endl;
    }
}
