#include "gnMulti.h"

#include "gnAllocate.h"
#include "gnBreakChecker.h"
#include "gnColor4f.h"
#include "gnContourizer.h"
#include "gnGLState.h"
#include "gnPolygonizer.h"

#include <climits>
#include <utility>

gnMulti::gnMulti(int id, gnMultiRen* scene) : _id(id), _scene(scene)
{
    if (!scene) {
        gnAbort("%s\n", "Error in gnMulti::gnMulti: Pointer to gnMultiRen is undefined");
    }
    gnAllocateOrExit("gnMuti::gnMulti: Not enough memory.", [this] {
        auto item = std::make_unique<gnText2dProp>(
            "", GN_TEXT_2D_CENTER, GN_TEXT_2D_ALIGN_LEFT, 1.25f, 1.25f, 0xffffff80, _backgroundColor, _boxColor,
            _lineColor);
        _annotation.addText(item.release());
    });
    gnMulti::setLineColor(_lineColor);
    updateIdxFlagTable();
    if (id != -1) {
        scene->_registerMulti(this);
    }
}

gnMulti::~gnMulti()
{
    _scene->_unregisterMulti(this);
}

// Settings

void gnMulti::setSegmentIndices(int* labels, int count)
{
    count = labels ? std::max(count, 0) : 0;
    std::for_each_n(labels, count, [](int& label) {
        if (label < 0 || label > UINT16_MAX) {
            std::fputs("Segment index out of range. Setting it to 1.\nThis may cause wrong object shape.\n", stderr);
            label = 1;
        }
    });
    // Its own array may have been changed in place.
    const bool isOwn = labels == _labels.get();
    if (isOwn || !std::equal(labels, labels + count, _labels.get(), _labels.get() + _labelCount)) {
        _stale = ALL_PARTS;
        _scene->_isSuperLutStale = true;
    }
    if (!isOwn) {
        _labels.reset(labels);
    }
    _labelCount = count;
    updateIdxFlagTable();
}

void gnMulti::getSegmentIndices(int** labels, int* count) const
{
    gnStore(labels, _labels.get());
    gnStore(count, _labelCount);
}

void gnMulti::updateIdxFlagTable()
{
    _labelCount > 0 ? _hasLabel.reset() : _hasLabel.set();
    std::for_each_n(_labels.get(), _labelCount, [this](int label) { _hasLabel.set(label); });
}

void gnMulti::setExtends(int x1, int x2, int y1, int y2, int z1, int z2)
{
    if (const gnBBox extents(x1, x2, y1, y2, z1, z2); !extents.isEqual(_extents)) {
        _extents = extents;
        _stale |= SURFACE | CONTOUR;
    }
    _frame.setExtends(x1, x2, y1, y2, z1, z2);
    _axes.setAxisEnds(0, float(x2) - x1 + 1, 0, float(y2) - y1 + 1, 0, float(z2) - z1 + 1);
    _axes.setAxisShift(x1, y1, z1);
    _annotation.setAnnotatedBox(x1, y1, z1, x2, y2, z2);
}

void gnMulti::getExtends(int* x1, int* x2, int* y1, int* y2, int* z1, int* z2) const
{
    _extents.getBox(x1, x2, y1, y2, z1, z2);
}

void gnMulti::setTextColor(uint32_t word)
{
    _annotation.getText(0)->setColor(_textColor = word);
}

void gnMulti::setLineColor(uint32_t word)
{
    const uint32_t words[] = {word, word, word};
    _axes.setAxisColors(words);
    _annotation.getText(0)->setLineColor(_lineColor = word);
}

void gnMulti::setBoxColor(uint32_t word)
{
    _annotation.getText(0)->setBoxColor(_boxColor = word);
}

void gnMulti::setBackgroundColor(uint32_t word)
{
    _annotation.getText(0)->setBackgroundColor(_backgroundColor = word);
}

// Callbacks

void gnMulti::getVolumePixelCB(
    void* object, int position[3], int steps[3], int strides[3], int offsets[8], float values[8], unsigned short& skip)
{
    const gnMulti& self = *static_cast<gnMulti*>(object);
    skip = 1;
    for (int axis = 0; axis < 3; ++axis) {
        if (position[axis] > self._extents.getMax(axis) || position[axis] + steps[axis] < self._extents.getMin(axis)) {
            return;
        }
    }
    const ptrdiff_t first = gnCubeGrid::indexOf(position, strides);
    const uint16_t* labels = self._scene->getSegVolPtr();
    for (int corner = 0; corner < 8; ++corner) {
        const ptrdiff_t index = first + offsets[corner];
        const bool belongs = self._hasLabel[labels ? labels[index] : 0];
        values[corner] = belongs ? self._scene->getVolPtr()[index] : 0;
        skip = skip && !belongs;
    }
}

uint32_t gnMulti::getVoxelFunctionCB(gnTMesh*, void* object, float[3], int[3])
{
    return gnReverseChannels(static_cast<gnMulti*>(object)->getSurfaceColor());
}

short gnMulti::_breakCheckerCB(void* scene)
{
    return gnBreakChecker::_checkForBreakEvent(static_cast<gnMultiRen*>(scene)->getDisplayPtr());
}

void gnMulti::_breakCheckerCB2(void*, void* scene, void* result)
{
    *static_cast<short*>(result) = _breakCheckerCB(scene);
}

// Drawing

void gnMulti::draw(float)
{
    if (!_active || _extents.x1() > _extents.x2() || _extents.y1() > _extents.y2() || _extents.z1() > _extents.z2()) {
        return;
    }
    if (std::exchange(_dataStamp, _scene->_dataStamp) != _scene->_dataStamp) {
        _stale |= SURFACE | CONTOUR;
    }
    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard modelView;
    glDisable(GL_LIGHTING);
    if (_shiftToOrigin) {
        glTranslatef(-float(_extents.x1()), -float(_extents.y1()), -float(_extents.z1()));
    }
    const bool hasData = _scene->getVolPtr();
    if (hasData && _pointSetOn) {
        checkAndDrawPointSet();
    }
    if (hasData && _contourOn) {
        checkAndDrawContour();
    }
    if (hasData && _surfaceOn) {
        checkAndDrawSurface();
    }
    _frame.draw(_boxColor);
    _annotation.draw();
    _axes.drawAxis();
    if (hasData && _volumeOn) {
        checkAndDrawVolume();
    }
}

bool gnMulti::takeStale(Parts part)
{
    return std::exchange(_stale, _stale & ~part) & part;
}

int gnMulti::step() const
{
    const float voxels = (1 - _quality) * 20 + 1;
    return voxels > 1 ? int(std::min(voxels, 65536.0f)) : 1;
}

std::array<int, 3> gnMulti::strides() const
{
    return {1, int(_scene->getSizeX()), int(_scene->getSizeX() * _scene->getSizeY())};
}

void gnMulti::bindRows(Coloring& coloring) const
{
    coloring.rows.resetPointers();
    if (_labelCount == 0) {
        coloring.table.getLut(coloring.rows.getDefaultLutPtr());
        return;
    }
    std::fill_n(coloring.rows.getDefaultLutPtr(), coloring.table.getNumElems(), 0);
    std::for_each_n(
        _labels.get(), _labelCount, [&](int label) { coloring.rows.setLut(uint16_t(label), &coloring.table, 0); });
}

void gnMulti::drawVoxels(Coloring& coloring, GN_GRAD_REN_RENDER_MODES mode)
{
    const auto low = [this](int axis) { return std::min(_extents.getMin(axis), INT_MAX - 1); };
    const auto end = [this](int axis) { return std::min(_extents.getMax(axis), INT_MAX - 1) + 1; };
    gnGradRen renderer;
    _scene->equip(renderer);
    renderer.setMaskMask(_maskMask);
    renderer.setUserLut(&coloring.rows);
    renderer.setSubSet(low(0), end(0), low(1), end(1), low(2), end(2));
    renderer.setRenderMode(mode);
    renderer.draw(0, step(), step(), step());
}

void gnMulti::checkAndDrawPointSet()
{
    if (!_pointColoring && !(_pointColoring = gnOrNothing([] { return std::make_unique<Coloring>(); }))) {
        std::fputs("gnMulti::checkAndDrawPointSet: Warning: Could not create point set look up tables.\n", stderr);
        return;
    }
    if (takeStale(POINT_TABLE)) {
        const unsigned transparent = _isoThresholdPoints > 0 ? unsigned(std::min(_isoThresholdPoints, 65536.0f)) : 0;
        _pointColoring->table.setColor(_surfaceColor, transparent);
        bindRows(*_pointColoring);
    }
    drawVoxels(*_pointColoring, GN_GRAD_REN_RENDER_POINT_LUT_MASK);
}

gnLookUpTable16* gnMulti::getLut(short create)
{
    updateLut(create);
    return _volumeColoring ? &_volumeColoring->table : nullptr;
}

void gnMulti::updateLut(short create)
{
    if (!_volumeColoring && create) {
        gnAllocateOrExit("gnMuti::checkAndDrawVolume: Not enough memory.", [this] {
            _volumeColoring = std::make_unique<Coloring>();
        });
    }
    if (!_volumeColoring || !takeStale(VOLUME_TABLE)) {
        return;
    }
    gnLookUpTable16& table = _volumeColoring->table;
    std::apply([&](auto... window) { table.setRGBWindow(window...); }, _intensityWindow);
    std::apply([&](auto... window) { table.setAlphaWindow(window...); }, _alphaWindow);
    gnColor4f tint;
    tint.setPacked(_volumeColor);
    table.multChannel(tint.r(), tint.g(), tint.b(), 1);
    bindRows(*_volumeColoring);
    // Mixed when the scene is next drawn, and not once for each object that changes.
    _scene->_isSuperLutStale = true;
}

void gnMulti::checkAndDrawVolume()
{
    updateLut(1);
    // Its transparent voxels would hide the next object's.
    glEnable(GL_ALPHA_TEST);
    glAlphaFunc(GL_GREATER, 0);
    drawVoxels(*_volumeColoring, GN_GRAD_REN_RENDER_POLY_GRID);
}

void gnMulti::restrict(gnRestrictedDrawing& drawing) const
{
    drawing.setMask(_scene->activeMask());
    drawing.setMaskMask(_maskMask);
    drawing.setBreakCallback(_breakCheckerCB, _scene);
    drawing.breakCheckingOn(1);
}

void gnMulti::checkAndDrawContour()
{
    if (takeStale(CONTOUR)) {
        const int steps[] = {step(), step(), step()};
        const auto [sizeX, sizeY, sizeZ] = _scene->_size;
        const auto [count, weight] = _lineSmoothing;
        _contour.reset();
        _contour.reset(gnContourizer().perform(
            getVolumePixelCB, this, sizeX, sizeY, sizeZ, _isoThresholdContour, steps, nullptr, strides().data()));
        if (!_contour) {
            std::fputs("Warning in gnMulti::checkAndDrawContour: Could not create contour.\n", stderr);
        } else if (count > 0) {
            _contour->smoothContours(weight, count);
        }
    }
    if (!_contour) {
        return;
    }
    const gnAttribGuard lines(GL_LINE_BIT);
    gnUseColor(_surfaceColor);
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(1, _linePattern);
    restrict(*_contour);
    _contour->draw(
        _contourStyle & X_PLANES, _contourStyle & Y_PLANES, _contourStyle & Z_PLANES, gnContour::LINES, 1, 0);
}

void gnMulti::buildSurface()
{
    gnPolygonizer polygonizer;
    polygonizer.setVolumeExt(_scene->getSizeX(), _scene->getSizeY(), _scene->getSizeZ());
    polygonizer.setStrides(strides()[0], strides()[1], strides()[2]);
    polygonizer.setSteps(step(), step(), step());
    polygonizer.setDensity(_isoThresholdSurface);
    _mesh.reset();
    _mesh.reset(polygonizer.perform(getVolumePixelCB, this));
    if (!_mesh) {
        std::fputs("Warning in gnMulti::checkAndDrawSurface: Could not create surface\n", stderr);
    } else if (const auto [count, weight] = _surfaceSmoothing; count > 0) {
        _mesh->smooth(weight, count, gnTMesh::GN_SMOOTH_CORRECTED);
    }
    _stale |= SURFACE_COLORS;
}

void gnMulti::checkAndDrawSurface()
{
    if (takeStale(SURFACE)) {
        buildSurface();
    }
    if (!_mesh) {
        return;
    }
    if (takeStale(SURFACE_COLORS)) {
        int steps[] = {step(), step(), step()};
        _mesh->applyNewColors(getVoxelFunctionCB, this, steps);
    }
    gnColor4f color;
    color.setPacked(_surfaceColor);
    const gnAttribGuard lighting(GL_LIGHTING_BIT | GL_ENABLE_BIT);
    glEnable(GL_LIGHTING);
    glEnable(GL_NORMALIZE);
    glDisable(GL_COLOR_MATERIAL);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, GL_FALSE);
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE, color.data());
    glShadeModel(GL_SMOOTH);
    restrict(*_mesh);
    _mesh->sortingOn(1);
    // The mesh's own normals point into the object.
    _mesh->setVecSign(_invertSurfaceOn ? 1 : -1);
    _mesh->draw(gnTMesh::FILLED, 1, 0);
}
