# find_package(Orvane) gives the libraries that docs/kernel-module.md lists: Orvane::KX and so on, with their headers.

include(CMakeFindDependencyMacro)
find_dependency(Threads)
# Only drawing needs these. When one is missing, CMake names it to whoever links a library that does.
find_package(OpenGL QUIET)
find_package(GLEW QUIET)
find_package(Coin QUIET)
include("${CMAKE_CURRENT_LIST_DIR}/OrvaneTargets.cmake")
