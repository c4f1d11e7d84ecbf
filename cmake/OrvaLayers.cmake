# Every library of Orvane with its level. A library links only libraries of a lower level; what must reach
# upwards goes through a callback or a service that the upper library installs at start-up.

set(ORVA_LEVELS
    kxUtils 10
    KX 11
    ScriptObjects 11
    KXOpenGL 12
    KXTestModules 12
    KXBinaryTree 12
    KXDataCompressor 12
    KXTesterSubjects 12
    KXClassifierModules 12
    Sortvox 12
    KXImageFilters 12
    KXLUTModules 12
    orvaItemViews 12
    PendingInput 12
    viewpane 12
    KXDiagnosis 13
    KXFaultyModules 13
    KXVTKSupport 13
    JavaScriptInterpreter 13
    PythonInterpreter 13

    Glint 11

    Numkit 12
    Thermix 12

    Brixlib 13

    Tagwood 20
    Tagwood_OFFIS 21
    Basalt 20
    Basalt_TIFF 21
    Basalt_DICOM 21
    Basalt_PNM 21
    Elemdict 21
    KXDicomTreeImagePropertyExtension 21
    KXImageLoad 22
    KXBrix 22
    orvaSceneAdditions 20
    sceneBridge 21
    sceneBridgeGUI 22
    sceneInput 22
    SoToolbox 22
    SoRenderKit 22
    KXTestNodes 22
    SoViewers 23
    SoImageSlices 23
    SoBrix 23
    SoGlint 23

    ORVABase 30

    ORVAFields 40
    ORVAWidgets 40
    ORVADicom 40

    ORVANetwork 50

    ORVANetworkView 60
    ORVAGUICore 60
    ORVAQSA 60
    ORVAPython 60
    ORVAVTKRenderWidget 61
    TestGauge 61

    ORVATextEditor 70
    ORVAControls 71
    ORVAIDE 72)

function(orva_level NAME RESULT)
    list(FIND ORVA_LEVELS "${NAME}" at)
    if(at LESS 0)
        set(${RESULT} "" PARENT_SCOPE)
        return()
    endif()
    math(EXPR at "${at} + 1")
    list(GET ORVA_LEVELS ${at} level)
    set(${RESULT} ${level} PARENT_SCOPE)
endfunction()

# Stops the configuration when library NAME links a library that is not below it.
function(orva_check_links NAME)
    orva_level("${NAME}" own)
    if(own STREQUAL "")
        message(FATAL_ERROR "${NAME} has no level in cmake/OrvaLayers.cmake")
    endif()
    foreach(link IN LISTS ARGN)
        orva_level("${link}" level)
        if(NOT level STREQUAL "" AND NOT level LESS own)
            message(FATAL_ERROR "${NAME} (level ${own}) links ${link} (level ${level}), which is not below it")
        endif()
    endforeach()
endfunction()
