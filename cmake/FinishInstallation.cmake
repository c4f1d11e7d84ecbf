# Run by `cmake --install`: the installed program writes its module cache and its help pages. Its users may not be
# allowed to, and what an earlier installation left would hide new modules from them.

get_filename_component(tree "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
file(REMOVE "${tree}/OrvaModules.orva.cache" "${tree}/help/.made-from")

# Neither the preferences nor the home folder of whoever installs take part.
set(home "${tree}/.installing")
file(MAKE_DIRECTORY "${home}")
execute_process(
    COMMAND env -i "HOME=${home}" LC_ALL=C.UTF-8 "${tree}/bin/orvane" -install -console
    RESULT_VARIABLE failed
    OUTPUT_VARIABLE messages
    ERROR_VARIABLE messages)
file(REMOVE_RECURSE "${home}")
if(failed)
    message(FATAL_ERROR "The installed program doesn't start (${failed}):\n${messages}")
endif()
message(STATUS "Installed: ${tree}/bin/orvane")
