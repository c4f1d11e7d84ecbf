/*
 * Collects convex polygons as triangles over shared vertices and draws them from client memory
 * with one indexed call; reset empties it for the next batch.
 */
#include "bxVertexCache.h"

#include <GL/glew.h>

void bxVertexCache::addPolygon(const SMLVec3f* vertices, int count, const float* texCoords)
{
    const int first = int(_vertices.size());
    _vertices.insert(_vertices.end(), vertices, vertices + count);
    if (texCoords) {
        _texCoords.insert(_texCoords.end(), texCoords, texCoords + 2 * count);
    }
    // A fan around the first vertex: a quad at index 8 gives 8, 9, 10 and 8, 10, 11. Fewer than
    // three vertices give no triangle.
    for (int i = 2; i < count; ++i) {
        _indices.insert(_indices.end(), {uint16_t(first), uint16_t(first + i - 1), uint16_t(first + i)});
    }
}

void bxVertexCache::draw() const
{
    if (_indices.empty()) {
        return;
    }
    glEnableClientState(GL_VERTEX_ARRAY);
    glVertexPointer(3, GL_FLOAT, sizeof(SMLVec3f), _vertices.data());
    if (!_texCoords.empty()) {
        glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        glTexCoordPointer(2, GL_FLOAT, 0, _texCoords.data());
    }
    glDrawElements(GL_TRIANGLES, GLsizei(_indices.size()), GL_UNSIGNED_SHORT, _indices.data());
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glDisableClientState(GL_VERTEX_ARRAY);
}

void bxVertexCache::reset()
{
    _vertices.clear();
    _texCoords.clear();
    _indices.clear();
}
