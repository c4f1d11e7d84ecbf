#pragma once

#include <limits>
#include <type_traits>

namespace kx {

// No branches: the loops over voxels become vector instructions.

/// A number as voxel type T: cut to T's range, integers towards zero and not-a-number as 0.
template <class T> inline T valueCast(double number)
{
    if constexpr (std::is_same_v<T, double>) {
        return number;
    } else if constexpr (std::is_floating_point_v<T>) {
        const double highest = std::numeric_limits<T>::max();
        number = number > highest ? highest : number;
        return static_cast<T>(number < -highest ? -highest : number);
    } else {
        // 2^63 is no long long; all smaller limits are exact in a double.
        const double lowest = static_cast<double>(std::numeric_limits<T>::lowest());
        const double highest =
            sizeof(T) == 8 ? 9223372036854774784.0 : static_cast<double>(std::numeric_limits<T>::max());
        number = number == number ? number : 0;
        number = number > lowest ? number : lowest;
        number = number < highest ? number : highest;
        using Whole = std::conditional_t<(sizeof(T) < 4), int, T>;
        return static_cast<T>(static_cast<Whole>(number));
    }
}

} // namespace kx
