# Makes each NAME.glsl of a folder the text Glsl::NAME, for programs to be put together from.
#
#     qrt_embed_shaders(TARGET FOLDER)
if(CMAKE_SCRIPT_MODE_FILE)
    file(GLOB shaders ${FOLDER}/*.glsl)
    set(declared "#pragma once\n\nnamespace Glsl {\n")
    set(defined "#include \"Glsl.h\"\n\nnamespace Glsl {\n")
    foreach(shader IN LISTS shaders)
        get_filename_component(name ${shader} NAME_WE)
        file(READ ${shader} text)
        string(APPEND declared "extern const char ${name}[];\n")
        string(APPEND defined "const char ${name}[] = R\"glsl(${text})glsl\";\n")
    endforeach()
    file(WRITE ${OUTPUT}/Glsl.h "${declared}} // namespace Glsl\n")
    file(WRITE ${OUTPUT}/Glsl.cpp "${defined}} // namespace Glsl\n")
    return()
endif()

function(qrt_embed_shaders target folder)
    file(GLOB shaders CONFIGURE_DEPENDS ${folder}/*.glsl)
    set(made ${CMAKE_CURRENT_BINARY_DIR}/shaders/opengl/shaders)
    add_custom_command(OUTPUT ${made}/Glsl.h ${made}/Glsl.cpp
        DEPENDS ${shaders} ${PROJECT_SOURCE_DIR}/cmake/EmbedShaders.cmake
        COMMAND ${CMAKE_COMMAND} -DFOLDER=${folder} -DOUTPUT=${made} -P ${PROJECT_SOURCE_DIR}/cmake/EmbedShaders.cmake)
    target_sources(${target} PRIVATE ${made}/Glsl.cpp ${made}/Glsl.h)
    target_include_directories(${target} PUBLIC ${CMAKE_CURRENT_BINARY_DIR}/shaders)
endfunction()
