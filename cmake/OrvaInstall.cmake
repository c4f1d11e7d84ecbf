# What `cmake --install` makes: one folder that can be moved. It is laid out like the build folder, and every part
# finds the others from where it lies itself.
#
#     bin/  lib/          programs; libraries and plug-ins
#     OrvaModules/        definitions of the modules, and the examples
#     help/  docs/        reference pages; pages for users
#     include/orvane/     headers for code outside the clone, which find_package(Orvane) finds through lib/cmake/Orvane/

if(CMAKE_INSTALL_PREFIX_INITIALIZED_TO_DEFAULT)
    set_property(CACHE CMAKE_INSTALL_PREFIX PROPERTY VALUE /opt/orvane)
endif()
set(CMAKE_INSTALL_MESSAGE NEVER)

# orva_deliver(TARGET [HEADERS file ... [ONLY name ...]])
#
# Installs a program or a library. With headers it is part of the CMake package. Of these only the named ones are
# installed, with those that they include.
function(orva_deliver TARGET)
    cmake_parse_arguments(ARG "" "" "HEADERS;ONLY" ${ARGN})
    set_property(GLOBAL APPEND PROPERTY ORVA_DELIVERED ${TARGET})
    # The same search path serves in the build folder, so the files that are installed are those that were tested.
    set_target_properties(${TARGET} PROPERTIES INSTALL_RPATH "$ORIGIN/../lib" BUILD_WITH_INSTALL_RPATH ON)
    set(export)
    if(ARG_HEADERS)
        set(export EXPORT OrvaneTargets)
        target_compile_features(${TARGET} INTERFACE cxx_std_17)
        install(CODE "include([[${CMAKE_SOURCE_DIR}/cmake/ChooseHeaders.cmake]])
            orva_choose_headers(headers [[${ARG_HEADERS}]] [[${ARG_ONLY}]])
            file(INSTALL \${headers} DESTINATION \"\${CMAKE_INSTALL_PREFIX}/include/orvane\" MESSAGE_NEVER)")
    endif()
    install(TARGETS ${TARGET} ${export}
        RUNTIME DESTINATION bin
        LIBRARY DESTINATION lib
        INCLUDES DESTINATION include/orvane)
endfunction()

install(EXPORT OrvaneTargets NAMESPACE Orvane:: DESTINATION lib/cmake/Orvane)
install(FILES ${CMAKE_CURRENT_LIST_DIR}/OrvaneConfig.cmake DESTINATION lib/cmake/Orvane)
file(GLOB documents CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/*.md)
install(FILES ${documents} ${CMAKE_SOURCE_DIR}/packages.txt DESTINATION .)
