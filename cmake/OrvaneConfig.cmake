# find_package(Orvane) gives these libraries, each with its headers:
#
#     Orvane::KX                  the kernel: modules, fields and images
#     Orvane::kxUtils             messages, run-time types and threads; comes with KX
#     Orvane::KXBinaryTree        kernel trees in files
#     Orvane::KXDataCompressor    the base class of data compressors
#     Orvane::Numkit              point sets, matrices, distributions

include(CMakeFindDependencyMacro)
find_dependency(Threads)
include("${CMAKE_CURRENT_LIST_DIR}/OrvaneTargets.cmake")
