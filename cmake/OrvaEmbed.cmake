# orva_embed_texts(TARGET FUNCTION file ...)
#
# Compiles text files into a target. It declares and calls
#     const std::map<std::string_view, std::string_view>& FUNCTION();
# which gives the texts by their file names.

if(CMAKE_SCRIPT_MODE_FILE)
    set(rows)
    foreach(file IN LISTS FILES)
        get_filename_component(name ${file} NAME)
        file(READ ${file} text)
        string(APPEND rows "        {\"${name}\", R\"embedded(${text})embedded\"},\n")
    endforeach()
    set(type "const std::map<std::string_view, std::string_view>")
    file(WRITE ${OUTPUT} "#include <map>\n#include <string_view>\n\n${type}& ${FUNCTION}()\n{\n"
        "    static ${type} texts = {\n${rows}    };\n    return texts;\n}\n")
    return()
endif()

function(orva_embed_texts TARGET FUNCTION)
    set(output ${CMAKE_CURRENT_BINARY_DIR}/${FUNCTION}.cpp)
    add_custom_command(OUTPUT ${output}
        COMMAND ${CMAKE_COMMAND} -DFUNCTION=${FUNCTION} -DOUTPUT=${output} "-DFILES=${ARGN}"
            -P ${CMAKE_CURRENT_FUNCTION_LIST_FILE}
        DEPENDS ${ARGN} ${CMAKE_CURRENT_FUNCTION_LIST_FILE}
        VERBATIM)
    set_source_files_properties(${output} PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
    target_sources(${TARGET} PRIVATE ${output})
endfunction()
