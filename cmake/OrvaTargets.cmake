include(GenerateExportHeader)
include(OrvaInstall)
include(OrvaLayers)

configure_file(${CMAKE_SOURCE_DIR}/tools/testing/TestFolders.cpp.in ${CMAKE_BINARY_DIR}/TestFolders.cpp @ONLY)
add_library(TestFolders STATIC EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/TestFolders.cpp)
target_include_directories(TestFolders PUBLIC ${CMAKE_SOURCE_DIR}/tools/testing)

set(ORVA_BENCHMARK_LIST ${CMAKE_BINARY_DIR}/benchmarks/list.txt)
file(WRITE ${ORVA_BENCHMARK_LIST} "")

# moc's output follows its header into another folder. What is left in the former one might be included first.
function(orva_remove_stale_moc)
    file(GLOB_RECURSE present ${CMAKE_CURRENT_BINARY_DIR}/moc_*.cpp)
    list(REMOVE_ITEM present ${ARGN})
    list(TRANSFORM ARGN REPLACE ".*/" "" OUTPUT_VARIABLE names)
    foreach(file IN LISTS present)
        get_filename_component(name ${file} NAME)
        if(name IN_LIST names)
            file(REMOVE ${file})
        endif()
    endforeach()
endfunction()

# Headers that need moc. A source file ends with #include "moc_NAME.cpp", so moc adds no file to compile.
function(orva_moc OUTPUTS)
    set(wanted)
    foreach(header IN LISTS ARGN)
        file(STRINGS ${header} found REGEX "^([^/]*[ \t{])?(Q_OBJECT|Q_GADGET|Q_NAMESPACE)" LIMIT_COUNT 1)
        if(found)
            list(APPEND wanted ${header})
        endif()
    endforeach()
    set(made)
    if(wanted)
        qt5_wrap_cpp(made ${wanted})
        set_source_files_properties(${made} PROPERTIES HEADER_FILE_ONLY ON)
        orva_remove_stale_moc(${made})
    endif()
    set(${OUTPUTS} ${made} PARENT_SCOPE)
endfunction()

# Under a sanitizer the program unloads no library, so that findings at its end have their names.
function(orva_sanitized_program NAME)
    if(ORVANE_SANITIZE)
        target_sources(${NAME} PRIVATE ${CMAKE_SOURCE_DIR}/tools/keep-libraries.cpp)
        target_link_options(${NAME} PRIVATE LINKER:--export-dynamic-symbol=dlclose)
    endif()
endfunction()

# orva_program(NAME)
#
# Makes an executable one of those that are built with orvane and installed beside it.
function(orva_program NAME)
    orva_sanitized_program(${NAME})
    orva_deliver(${NAME})
endfunction()

# orva_test(SOURCE [DISPLAY] [PARTS count] LINKS library ...)
#
# One test program from one source file, named like it; Qt Test (QTEST_MAIN) or GoogleTest (no main).
# TestFolders.h tells it where the clone and the build lie.
# Without DISPLAY it runs on Qt's offscreen platform, with it on an X server of its own that knows OpenGL.
# With PARTS ctest runs that many shares of a GoogleTest program side by side, as NAME_0, NAME_1 ...
function(orva_test SOURCE)
    cmake_parse_arguments(ARG "DISPLAY" "PARTS" "LINKS" ${ARGN})
    get_filename_component(name ${SOURCE} NAME_WE)
    get_filename_component(folder ${SOURCE} DIRECTORY)
    file(STRINGS ${SOURCE} moc REGEX "#include \"${name}.moc\"" LIMIT_COUNT 1)
    add_executable(${name} ${SOURCE})
    if(moc)
        qt5_generate_moc(${SOURCE} ${CMAKE_CURRENT_BINARY_DIR}/${name}.moc TARGET ${name})
        target_sources(${name} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/${name}.moc)
        set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/${name}.moc PROPERTIES HEADER_FILE_ONLY ON)
    endif()
    orva_sanitized_program(${name})
    set_target_properties(${name} PROPERTIES UNITY_BUILD OFF RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
    target_include_directories(${name} PRIVATE ${CMAKE_CURRENT_BINARY_DIR} ${folder})
    target_link_libraries(${name} PRIVATE ${ARG_LINKS} TestFolders GTest::gtest_main GTest::gtest Qt5::Test)
    set(command $<TARGET_FILE:${name}>)
    set(environment
        LIBGL_ALWAYS_SOFTWARE=1
        QTEST_DISABLE_STACK_DUMP=1
        LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tools/leaks-of-others.txt
        UBSAN_OPTIONS=halt_on_error=1:print_stacktrace=1)
    if(ARG_DISPLAY)
        list(PREPEND command ${CMAKE_SOURCE_DIR}/tools/with-display)
    else()
        # a theme of the user's desktop would bring its own file dialogs
        list(APPEND environment QT_QPA_PLATFORM=offscreen QT_QPA_PLATFORMTHEME=)
    endif()
    if(NOT ARG_PARTS)
        add_test(NAME ${name} COMMAND ${command})
        set_property(TEST ${name} PROPERTY ENVIRONMENT ${environment})
        return()
    endif()
    math(EXPR last "${ARG_PARTS} - 1")
    foreach(part RANGE ${last})
        add_test(NAME ${name}_${part} COMMAND ${command})
        set_property(TEST ${name}_${part}
            PROPERTY ENVIRONMENT ${environment} GTEST_TOTAL_SHARDS=${ARG_PARTS} GTEST_SHARD_INDEX=${part})
    endforeach()
endfunction()

# orva_fuzzer(SOURCE LINKS library ...)
#
# A program for libFuzzer, to be run by hand. Only the preset "fuzz" has it, which needs clang.
function(orva_fuzzer SOURCE)
    if(NOT ORVANE_SANITIZE MATCHES fuzzer)
        return()
    endif()
    cmake_parse_arguments(ARG "" "" "LINKS" ${ARGN})
    get_filename_component(name ${SOURCE} NAME_WE)
    add_executable(${name} EXCLUDE_FROM_ALL ${SOURCE})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/fuzzers)
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/tools/testing)
    target_link_libraries(${name} PRIVATE ${ARG_LINKS})
    target_link_options(${name} PRIVATE -fsanitize=fuzzer)
endfunction()

# orva_benchmark(NAME
#     [DISPLAY]                 it needs OpenGL or a real window
#     [PACKAGES package ...]    Debian's packages of the peer that it compares with
#     [FIND argument ...]       what find_package needs to find that peer
#     LINKS library ...
#     [INCLUDES folder ...]     where its fixtures lie
#     [NEEDS target ...]        what it loads or starts at run time
#     [ARGUMENTS word ...])     its command line when none is given; paths start at the clone
#
# The program of benchmarks/NAME.cpp, for tools/bench to run. Its target exists only while the packages are installed.
# tools/testing/BestTime.h lets two sides take turns.
function(orva_benchmark NAME)
    cmake_parse_arguments(ARG "DISPLAY" "" "PACKAGES;FIND;LINKS;INCLUDES;NEEDS;ARGUMENTS" ${ARGN})
    string(REPLACE ";" " " row "${NAME}|${ARG_DISPLAY}|${ARG_PACKAGES}|${ARG_ARGUMENTS}")
    file(APPEND ${ORVA_BENCHMARK_LIST} "${row}\n")
    foreach(package IN LISTS ARG_PACKAGES)
        execute_process(COMMAND dpkg-query -W -f "\${db:Status-Status}" ${package} OUTPUT_VARIABLE state ERROR_QUIET)
        if(NOT state STREQUAL "installed")
            return()
        endif()
    endforeach()
    if(ARG_FIND)
        find_package(${ARG_FIND} REQUIRED)
    endif()
    add_executable(${NAME} EXCLUDE_FROM_ALL benchmarks/${NAME}.cpp)
    set_target_properties(${NAME} PROPERTIES UNITY_BUILD OFF RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/benchmarks)
    target_include_directories(${NAME} PRIVATE ${ARG_INCLUDES})
    target_link_libraries(${NAME} PRIVATE ${ARG_LINKS} TestFolders)
    if(ARG_NEEDS)
        add_dependencies(${NAME} ${ARG_NEEDS})
    endif()
    add_dependencies(benchmarks ${NAME})
endfunction()

# orva_german_tests(test ...)
#
# Runs test programs again as NAMEGerman in a German locale, where C writes half as 0,5. Qt applications take over the
# system's locale. The locale is made in the build folder.
function(orva_german_tests)
    set(folder ${CMAKE_BINARY_DIR}/locale)
    if(NOT EXISTS ${folder}/de_DE.UTF-8)
        file(MAKE_DIRECTORY ${folder})
        execute_process(COMMAND localedef -i de_DE -f UTF-8 ${folder}/de_DE.UTF-8 RESULT_VARIABLE failed)
        if(failed)
            message(FATAL_ERROR "No German locale for tests: is Debian's package \"locales\" installed?")
        endif()
    endif()
    foreach(test IN LISTS ARGN)
        get_property(environment TEST ${test} PROPERTY ENVIRONMENT)
        add_test(NAME ${test}German COMMAND ${test})
        set_property(TEST ${test}German PROPERTY ENVIRONMENT ${environment} LOCPATH=${folder} LC_ALL=de_DE.UTF-8)
    endforeach()
endfunction()

# orva_library(NAME
#     [PLUGIN]                  loaded by name at run time, not linked
#     [SDK]                     others link it as Orvane::NAME, and its headers are installed
#     [HEADERS name ...]        of an SDK library: only these are, with those that they include
#     [FOLDERS folder ...]      further folders with sources (the library's own is always one)
#     LINKS library ...         ours by name, others by CMake target
#     [PRIVATE_LINKS lib ...]   libraries that its headers do not show
#     [TESTS file ...]          test programs, without a display
#     [DISPLAY_TESTS file ...]) test programs that need OpenGL or a real window
#
# A shared library from all .cpp files of its folders. Symbols are hidden but for what NAMEExport.h's macro
# (NAME in capitals + _EXPORT) marks. Its folders are on the include path of whoever links it.
function(orva_library NAME)
    cmake_parse_arguments(ARG "PLUGIN;SDK" "" "HEADERS;FOLDERS;LINKS;PRIVATE_LINKS;TESTS;DISPLAY_TESTS" ${ARGN})
    if(ARG_UNPARSED_ARGUMENTS)
        message(FATAL_ERROR "orva_library(${NAME}): unknown arguments ${ARG_UNPARSED_ARGUMENTS}")
    endif()
    orva_check_links(${NAME} ${ARG_LINKS} ${ARG_PRIVATE_LINKS})

    set(folders ${CMAKE_CURRENT_SOURCE_DIR})
    foreach(folder IN LISTS ARG_FOLDERS)
        get_filename_component(folder ${folder} ABSOLUTE)
        list(APPEND folders ${folder})
    endforeach()
    set(sources)
    set(headers)
    foreach(folder IN LISTS folders)
        file(GLOB found CONFIGURE_DEPENDS ${folder}/*.cpp)
        list(APPEND sources ${found})
        file(GLOB found CONFIGURE_DEPENDS ${folder}/*.h)
        list(APPEND headers ${found})
    endforeach()
    orva_moc(moc ${headers})

    if(ARG_PLUGIN)
        add_library(${NAME} MODULE ${sources} ${headers} ${moc})
    else()
        add_library(${NAME} SHARED ${sources} ${headers} ${moc})
    endif()
    file(RELATIVE_PATH place ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    if(ARG_SDK)
        orva_deliver(${NAME} HEADERS ${headers} ${CMAKE_CURRENT_BINARY_DIR}/${NAME}Export.h ONLY ${ARG_HEADERS})
    elseif(NOT place MATCHES "/tests(/|$)")
        orva_deliver(${NAME})
    endif()
    generate_export_header(${NAME} EXPORT_FILE_NAME ${NAME}Export.h)
    target_include_directories(${NAME} PUBLIC "$<BUILD_INTERFACE:${folders};${CMAKE_CURRENT_BINARY_DIR}>")
    foreach(file IN LISTS moc)
        get_filename_component(folder ${file} DIRECTORY)
        target_include_directories(${NAME} PRIVATE ${folder})
    endforeach()
    if(ARG_SDK AND ARG_PRIVATE_LINKS)
        # Shared libraries that an exported one links directly would have to be exported, too.
        add_library(${NAME}Inside INTERFACE)
        target_link_libraries(${NAME}Inside INTERFACE ${ARG_PRIVATE_LINKS})
        set(ARG_PRIVATE_LINKS ${NAME}Inside)
    endif()
    target_link_libraries(${NAME} PUBLIC ${ARG_LINKS} PRIVATE ${ARG_PRIVATE_LINKS})

    foreach(test IN LISTS ARG_TESTS)
        orva_test(${test} LINKS ${NAME})
    endforeach()
    foreach(test IN LISTS ARG_DISPLAY_TESTS)
        orva_test(${test} DISPLAY LINKS ${NAME})
    endforeach()
endfunction()
