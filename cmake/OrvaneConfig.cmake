# find_package(Orvane) gives these libraries, each with its headers:
#
#     Orvane::KX                  the kernel: modules, fields and images
#     Orvane::kxUtils             messages, run-time types and threads; comes with KX
#     Orvane::KXBinaryTree        kernel trees in files
#     Orvane::KXDataCompressor    the base class of data compressors
#     Orvane::KXDiagnosis         descriptions of modules, and what has changed since
#     Orvane::Sortvox             which parts of a body a CT shows
#     Orvane::Numkit              point sets, matrices, distributions
#     Orvane::Thermix             radio-frequency ablation, simulated
#     Orvane::Glint               surfaces, contours and volumes, drawn with OpenGL
#     Orvane::Brixlib             large volumes: built slice by slice, read and drawn
#     Orvane::KXBrix              large volumes on their way from module to module
#     Orvane::KXOpenGL            OpenGL contexts, and objects that are deleted in their own
#     Orvane::sceneBridge         scene nodes with images of the kernel
#     Orvane::SoToolbox           scene nodes with lookup tables of the kernel

include(CMakeFindDependencyMacro)
find_dependency(Threads)
find_dependency(OpenGL)
find_dependency(GLEW)
find_dependency(Coin)
include("${CMAKE_CURRENT_LIST_DIR}/OrvaneTargets.cmake")
