#pragma once

namespace kx {

/// The allocation layer takes the place of malloc and its kin in kxmoduletest, and feeds the memory tester. A
/// sanitizer has its own allocator, so a build with one has no layer.
constexpr bool hasAllocationLayer = KX_HAS_ALLOCATION_LAYER;

/// From now on the blocks that this thread allocates while the memory tester counts are noted with their size, and get
/// guard bytes on both sides. Only noted blocks count as freed, by whichever thread.
void watchAllocationsOfThisThread();

} // namespace kx
