#include "gnGradRen.h"

#include "gnColor4f.h"
#include "gnView.h"
#include "gnVoxelGrid.h"

// Settings

void gnGradRen::setData(const uint16_t* values, const int size[3])
{
    if (!std::equal(_size.begin(), _size.end(), size)) {
        _labels = nullptr;
    }
    _values = values;
    _size = {size[0], size[1], size[2]};
    _subSet.setBox(0, size[0], 0, size[1], 0, size[2]);
    markDirty(1);
}

void gnGradRen::getData(const uint16_t** values, int size[3]) const
{
    gnStore(values, _values);
    if (size) {
        std::copy(_size.begin(), _size.end(), size);
    }
}

void gnGradRen::setSegVol(const uint16_t* labels, const int size[3])
{
    markDirty(1);
    if (labels && !std::equal(_size.begin(), _size.end(), size)) {
        std::fputs(
            "Warning in gnGradRen::setSegVol: Size of segmentation volumen "
            "differs from volume size. Segmentation volume setting remains unchanged.\n",
            stderr);
        return;
    }
    _labels = labels;
}

void gnGradRen::getSegVol(const uint16_t** labels, int size[3]) const
{
    gnStore(labels, _labels);
    getData(nullptr, size);
}

void gnGradRen::setSubSet(int x1, int x2, int y1, int y2, int z1, int z2)
{
    if (const gnBBox subSet(x1, x2, y1, y2, z1, z2); !subSet.isEqual(_subSet)) {
        _subSet = subSet;
        markDirty(1);
    }
    if (_subSet.isInvalid()) {
        gnAbort("%s\n", "setSubSet: minimum >= maximum.");
    }
}

void gnGradRen::getSubSet(int* x1, int* x2, int* y1, int* y2, int* z1, int* z2) const
{
    _subSet.getBox(x1, x2, y1, y2, z1, z2);
}

void gnGradRen::setLuts(gnLookUpTable9** tables, unsigned count)
{
    _tables = tables;
    _tableCount = tables ? count : 0;
    // Rows of tables that are no longer listed must go.
    _ownRows.reset();
    markDirty(1);
}

void gnGradRen::getLuts(gnLookUpTable9*** tables, unsigned* count) const
{
    gnStore(tables, _tables);
    gnStore(count, _tableCount);
}

void gnGradRen::setShader(gnGradShader* shader)
{
    _userShader = shader;
    markDirty(1);
}

void gnGradRen::setUserLut(gnLookUpArray16* array)
{
    _userRows = array;
    _ownRows.reset();
    markDirty(1);
}

// Callbacks

void gnGradRen::setGVCallback(int type, Callback callback, void* userData)
{
    _callbacks.set(type, callback, userData, "gnGradRen::setGVCallback");
    markDirty(1);
}

void gnGradRen::getGVCallback(int type, Callback* callback, void** userData) const
{
    _callbacks.get(type, callback, userData, "gnGradRen::getGVCallback");
}

void gnGradRen::executeCB(int type, void* callData, void* caller)
{
    if (const auto& slot = _callbacks.at(type, "gnGradRen::executeCB"); slot.function) {
        slot.function(caller ? caller : this, slot.userData, callData);
    }
}

short gnGradRen::checkForBreakEvent()
{
    short stop = 0;
    executeCB(breakCheck, &stop, nullptr);
    return stop;
}

void gnGradRen::localCheckForBreakEvent(void* renderer, void*, void* callData)
{
    *static_cast<short*>(callData) = static_cast<gnGradRen*>(renderer)->checkForBreakEvent();
}

// Drawing

short gnGradRen::getMatrix(float matrix[16]) const
{
    return gnView().getMatrix(reinterpret_cast<float(*)[4]>(matrix));
}

void gnGradRen::computeDrawingDirection(short& direction, short& perspective) const
{
    const gnView view;
    direction = view.getDrawingDirection();
    perspective = view.isPerspective();
}

void gnGradRen::updateLUT()
{
    if (_userRows) {
        return;
    }
    if (!_ownRows) {
        _ownRows.emplace();
    }
    gnGradShader unlit;
    unlit.shadingOn(0);
    gnGradShader& shader = _userShader ? *_userShader : unlit;
    // Not getMatrix(): a projection would turn the normals.
    float modelView[16];
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView);
    shader.updateLUTLookup(modelView);

    std::for_each_n(_tables, _tableCount, [&](const gnLookUpTable9* table) {
        std::array<uint16_t, 4 * gnGradShader::numIntensities> channels;
        table->getLut9Channels(channels.data());
        const auto label = uint16_t(table->getID());
        _ownRows->createEntry(label, 1);
        uint32_t* row = _ownRows->getLutPtr(label);
        if (_is9Of16) {
            std::for_each(channels.begin(), channels.end(), [](uint16_t& channel) { channel /= 2; });
            shader.create9of16Lut(row, channels.data());
        } else {
            shader.shadeLut(row, channels.data());
        }
        std::transform(row, row + gnGradShader::numDirections * gnGradShader::numIntensities, row, gnReverseChannels);
    });
}

short gnGradRen::draw(short, int stepX, int stepY, int stepZ)
{
    if (!_values) {
        return 0;
    }
    short direction, perspective;
    computeDrawingDirection(direction, perspective);
    updateLUT();
    gnVoxelGrid grid(_size, _subSet, {stepX, stepY, stepZ}, direction);
    grid.setMask(_mask, _maskMask);
    return render(grid);
}

short gnGradRen::render(const gnVoxelGrid& grid)
{
    const gnLookUpArray16& colors = rows();
    const auto colorAt = [&](size_t index, unsigned = 0) {
        return colors.getColor(_labels ? _labels[index] : 0, _values[index]);
    };
    const auto shouldBreak = [this] { return checkForBreakEvent() != 0; };
    const auto drawPointsWhere = [&](auto isShown) {
        return grid.drawPoints(
            [&](size_t index, unsigned) { return isShown(index) ? std::optional(colorAt(index)) : std::nullopt; },
            shouldBreak);
    };
    switch (_mode) {
    case GN_GRAD_REN_RENDER_POINTS:
        return grid.drawPoints(colorAt, shouldBreak);
    case GN_GRAD_REN_RENDER_POINT_MASK:
        return drawPointsWhere([this](size_t index) { return _values[index]; });
    case GN_GRAD_REN_RENDER_POINT_LUT_MASK:
        return drawPointsWhere(colorAt);
    case GN_GRAD_REN_RENDER_POLY_GRID:
        return grid.drawStrips(GL_FILL, colorAt, shouldBreak);
    default:
        return 0;
    }
}

void gnGradRen::renderGradients()
{
    if (!_values) {
        return;
    }
    updateLUT();
    const uint32_t* colors = rows().getDefaultLutPtr();
    const auto drawEachVoxel = [&](GLenum primitive, auto drawOne) {
        glBegin(primitive);
        for (int z = std::max(_subSet.z1(), 0); z < std::min(_subSet.z2(), _size[2]); ++z) {
            for (int y = std::max(_subSet.y1(), 0); y < std::min(_subSet.y2(), _size[1]); ++y) {
                const uint16_t* row = _values + (size_t(z) * _size[1] + y) * _size[0];
                for (int x = std::max(_subSet.x1(), 0); x < std::min(_subSet.x2(), _size[0]); ++x) {
                    gnUseColor(colors[row[x]]);
                    drawOne(gnPoint3d(float(x), float(y), float(z)), row[x]);
                }
            }
        }
        glEnd();
    };
    const gnAttribGuard points(GL_POINT_BIT);
    glPointSize(3);
    drawEachVoxel(GL_POINTS, [](const gnPoint3d& point, uint16_t value) {
        if (value % gnGradShader::numIntensities) {
            glVertex3fv(point.data());
        }
    });
    drawEachVoxel(GL_LINES, [](const gnPoint3d& point, uint16_t value) {
        if (const int index = value / gnGradShader::numIntensities; index > 0 && index < gnGradShader::numDirections) {
            const auto& direction = gnGradientMap[index];
            glVertex3fv(point.data());
            glVertex3f(point.x() + direction[0] / 2, point.y() + direction[1] / 2, point.z() + direction[2] / 2);
        }
    });
}
