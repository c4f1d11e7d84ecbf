#pragma once

#include "SMLVec3f.h"

#include <atomic>
#include <cstdint>
#include <vector>

/// Convex polygons on their way to one call of OpenGL. It is filled and drawn over and over, and keeps its memory.
class bxVertexCache
{
public:
    static int getNumInstances() { return _numInstances; }

    bxVertexCache() { ++_numInstances; }
    ~bxVertexCache() { --_numInstances; }
    bxVertexCache(const bxVertexCache&) = delete;

    /// Whether it should be drawn and reset before more is added: indices have 16 bits.
    bool isFull() const { return _vertices.size() >= 12288; }
    /// Either all polygons have two texture coordinates for each vertex, for unit 0, or none has.
    void addPolygon(const SMLVec3f* vertices, int count, const float* texCoords = nullptr);
    int getNumPrimitives() const { return int(_indices.size() / 3); }
    void draw() const;
    void reset();

private:
    static inline std::atomic<int> _numInstances{0};

    std::vector<SMLVec3f> _vertices;
    std::vector<float> _texCoords;
    std::vector<uint16_t> _indices;
};
