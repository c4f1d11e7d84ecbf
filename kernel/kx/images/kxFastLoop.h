#pragma once

/// Marks a function that loops over voxels: it is compiled for newer processors too, and the loader picks.
/// Sanitizers are not ready that early, and clang can't do it for templates.
#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define KX_FAST_LOOP __attribute__((target_clones("avx2", "default")))
#else
#define KX_FAST_LOOP
#endif
