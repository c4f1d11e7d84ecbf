# find_package(Orvane) gives the libraries that docs/kernel-module.md lists: Orvane::KX and so on, with their headers.

include(CMakeFindDependencyMacro)
find_dependency(Threads)
find_dependency(OpenGL)
find_dependency(GLEW)
find_dependency(Coin)
include("${CMAKE_CURRENT_LIST_DIR}/OrvaneTargets.cmake")
