#pragma once

#include <cstdint>

/// Puts the samples of two to four planes side by side, or takes them apart, with the processor's byte shuffles.
class BasaltplaneShuffle
{
public:
    enum Direction { Merge, Split };

    /// Null where the processor has no such instructions, and for other numbers of planes.
    static const BasaltplaneShuffle* find(Direction direction, int64_t planes, int sampleSize);

    /// The rows of the planes lie `distance` bytes apart. Gives how many pixels were done; a few at the end are not.
    int64_t copy(const char* from, char* to, int64_t distance, int64_t pixels) const;

private:
    static const int maxPlanes = 4;

    void set(Direction direction, int planes, int sampleSize);

    Direction _direction = Merge;
    int _planes = 0;
    int _sampleSize = 0;
    /// For each 16 bytes that are written and each 16 that are read: which byte goes where, negative for none.
    int8_t _masks[maxPlanes][maxPlanes][16];
};
