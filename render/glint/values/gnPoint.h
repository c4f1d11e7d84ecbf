/*
 * Holds a fixed number of floats in one array and gives points named access to them. The template
 * base does the storing, comparing and adding, and the point classes add constructors and
 * conversions for their own size. Sizes are checked while compiling, through static assertions in
 * set, get and component. A new object starts at zero. The vectors build on the same base, which
 * is why a point can be added to a vector.
 */
#pragma once

#include <algorithm>
#include <cmath>

/// The N floats that points, vectors and colours consist of. z and a exist as far as N reaches.
template <int N> class gnComponents
{
public:
    float x() const { return _values[0]; }
    float y() const { return _values[1]; }
    // Members of a class template are compiled only when used, so a gnPoint2d may inherit this;
    // calling it there fails to compile.
    float z() const { return component<2>(); }
    float a() const { return component<3>(); }
    void x(float value) { _values[0] = value; }
    void y(float value) { _values[1] = value; }
    void z(float value) { component<2>() = value; }
    void a(float value) { component<3>() = value; }

    // The index has to lie between 0 and N - 1, as it is not checked.
    float operator[](int index) const { return _values[index]; }
    float& operator[](int index) { return _values[index]; }
    const float* data() const { return _values; }

    /// Takes N numbers.
    template <typename... Numbers> void set(Numbers... numbers)
    {
        static_assert(sizeof...(Numbers) == N);
        // The fold over the comma operator runs from left to right, so the first argument lands in
        // element 0.
        float* target = _values;
        ((*target++ = float(numbers)), ...);
    }

    /// Fills N floats.
    template <typename... Floats> void get(Floats&... floats) const
    {
        static_assert(sizeof...(Floats) == N);
        const float* source = _values;
        ((floats = *source++), ...);
    }

    // Each of these three fits one size only: on a gnPoint3d, xy fails the assertion in set
    // instead of leaving z as it was.
    void xy(float newX, float newY) { set(newX, newY); }
    void xyz(float newX, float newY, float newZ) { set(newX, newY, newZ); }
    void xyza(float newX, float newY, float newZ, float newA) { set(newX, newY, newZ, newA); }
    void clear() { std::fill_n(_values, N, 0.0f); }

    /// Within 1e-14, while != is exact: values that close are both equal and unequal.
    int operator==(const gnComponents& other) const
    {
        return std::equal(
            _values, _values + N, other._values, [](float p, float q) { return std::abs(p - q) < 1e-14; });
    }
    int operator!=(const gnComponents& other) const { return !std::equal(_values, _values + N, other._values); }

protected:
    // Protected, so that only derived classes can be created.
    gnComponents() = default;
    explicit gnComponents(const float* values) { std::copy_n(values, N, _values); }

    void addComponents(const gnComponents& other)
    {
        for (int i = 0; i < N; ++i) {
            _values[i] += other._values[i];
        }
    }

    float _values[N] = {};

private:
    template <int Index> float component() const
    {
        static_assert(Index < N);
        return _values[Index];
    }
    template <int Index> float& component()
    {
        static_assert(Index < N);
        return _values[Index];
    }
};

class gnPoint2d : public gnComponents<2>
{
public:
    gnPoint2d() = default;
    gnPoint2d(float x, float y) { set(x, y); }
    explicit gnPoint2d(const float values[2]) : gnComponents(values) {}
};

class gnPoint3d : public gnComponents<3>
{
public:
    gnPoint3d() = default;
    gnPoint3d(float x, float y, float z) { set(x, y, z); }
    explicit gnPoint3d(const float values[3]) : gnComponents(values) {}

    void assign(const gnPoint3d* other) { *this = *other; }
    void assign(const gnPoint3d& other) { *this = other; }
    // The braces build a gnPoint3d, which selects the overload below and not this one again.
    void add(float x, float y, float z) { add({x, y, z}); }
    void add(const gnPoint3d& other) { addComponents(other); }
    /// Exact, unlike ==.
    bool equals(const gnPoint3d& other) const { return !(*this != other); }
    void getVec(float out[3], float scale = 1) const
    {
        // Scales only the copy; the point itself keeps its values.
        std::transform(_values, _values + 3, out, [scale](float value) { return value * scale; });
    }
};

class gnPoint4d : public gnComponents<4>
{
public:
    gnPoint4d() = default;
    gnPoint4d(float x, float y, float z, float a) { set(x, y, z, a); }
    explicit gnPoint4d(const float values[4]) : gnComponents(values) {}

    void assign(const gnPoint4d* other) { *this = *other; }
    void assign(const gnPoint4d& other) { *this = other; }
    void add(float x, float y, float z, float a) { add({x, y, z, a}); }
    void add(const gnPoint4d& other) { addComponents(other); }
    // Unlike getVec of gnPoint3d, this hands out the array itself: writing through the pointer
    // changes the point, and the pointer lasts as long as the point does.
    float* getVec() { return _values; }
    const float* getVec() const { return _values; }
    void setVec(const float values[4]) { std::copy_n(values, 4, _values); }
};
