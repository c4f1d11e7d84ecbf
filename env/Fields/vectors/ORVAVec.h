/*
 * A small array of fixed size that carries the components of the vector fields.
 */
#pragma once

#include <type_traits>

/// N doubles, all 0 unless given.
template <int N> struct ORVAVec
{
    ORVAVec() = default;
    // Any count of numbers other than N is refused at compile time.
    template <typename... Numbers, typename = std::enable_if_t<sizeof...(Numbers) == N>>
    ORVAVec(Numbers... numbers) : _components{double(numbers)...}
    {
    }

    // Unchecked: i must be 0 to N - 1.
    double& operator[](int i) { return _components[i]; }
    const double& operator[](int i) const { return _components[i]; }

private:
    double _components[N] = {};
};

using ORVAVec2f = ORVAVec<2>;
using ORVAVec3f = ORVAVec<3>;
using ORVAVec4f = ORVAVec<4>;
