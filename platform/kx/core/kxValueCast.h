#pragma once

#include <limits>
#include <type_traits>

namespace kx {

/// A number as voxel type T: cut to T's range, integers towards zero, not-a-number as 0.
template <class T>
inline T valueCast(double number)
{
    if constexpr (std::is_same_v<T, double>) {
        return number;
    } else if constexpr (std::is_floating_point_v<T>) {
        const double highest = std::numeric_limits<T>::max();
        if (number > highest && number <= std::numeric_limits<double>::max())
            return std::numeric_limits<T>::max();
        if (number < -highest && number >= std::numeric_limits<double>::lowest())
            return std::numeric_limits<T>::lowest();
        return static_cast<T>(number);
    } else {
        // 2^63 is no long long, and all smaller limits are exact in a double.
        const double lowest = static_cast<double>(std::numeric_limits<T>::lowest());
        const double highest = sizeof(T) == 8 ? 9223372036854774784.0 : static_cast<double>(std::numeric_limits<T>::max());
        if (!(number > lowest))
            return number == number ? std::numeric_limits<T>::lowest() : T(0);
        return number < highest ? static_cast<T>(number) : static_cast<T>(highest);
    }
}

}
