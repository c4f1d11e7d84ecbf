#pragma once

#include "BasaltbaseClass.h"

/// Reads the numbers of a text one after another and passes over everything else. Numbers look as in C, in any locale.
class BasaltstringToNumClass : public BasaltbaseClass
{
public:
    /// The text need not end with a zero byte; it ends at the first one.
    BasaltstringToNumClass(const char* text, int length);

    /// Give 803 when there are no more. A number that doesn't fit becomes the nearest limit, and an overflow.
    int next(int32_t& value);
    int next(double& value);
    bool hasOverflow() const { return _hasOverflow; }

private:
    template <class T> int read(T& value);

    const char* _position;
    const char* _end;
    bool _hasOverflow = false;
};
