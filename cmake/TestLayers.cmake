# Run by ctest: a link to a lower level configures, one upwards or sideways stops the configuration.
cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/OrvaLayers.cmake)

if(DEFINED LINK)
    orva_check_links(ORVAFields ${LINK})
    return()
endif()

foreach(case "kxUtils;0" "Qt5::Core;0" "ORVANetwork;1" "ORVAWidgets;1")
    list(GET case 0 link)
    list(GET case 1 refused)
    execute_process(COMMAND ${CMAKE_COMMAND} -DLINK=${link} -P ${CMAKE_CURRENT_LIST_FILE} RESULT_VARIABLE result ERROR_QUIET)
    if((result AND NOT refused) OR (refused AND NOT result))
        message(SEND_ERROR "ORVAFields linking ${link}: result ${result}, refusal expected: ${refused}")
    endif()
endforeach()
