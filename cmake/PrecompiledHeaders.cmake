# What most sources include is compiled once.
set(standard_headers <algorithm> <array> <atomic> <cmath> <cstdint> <cstdio> <cstdlib> <cstring> <functional> <limits>
    <map> <memory> <mutex> <numeric> <optional> <span> <string> <string_view> <unordered_map> <utility> <vector>)

# GCC writes the same precompiled header differently each time. This sum tells the compiler cache what is in it, so that
# every working copy gets what another one has compiled.
function(qrt_write_header_sum name)
    list(TRANSFORM ARGN REPLACE "(.+)" "#include \\1\n" OUTPUT_VARIABLE includes)
    get_target_property(folder ${name} BINARY_DIR)
    set(header ${folder}/CMakeFiles/${name}.dir/cmake_pch.hxx)
    file(WRITE ${header}.sum.cpp ${includes})
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} -std=c++20 -E ${header}.sum.cpp OUTPUT_VARIABLE text COMMAND_ERROR_IS_FATAL ANY)
    string(REGEX MATCHALL "# 1 \"/usr/[^\"]+" files "${text}")
    list(TRANSFORM files REPLACE "# 1 \"" "")
    list(REMOVE_DUPLICATES files)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${files})
    string(REGEX REPLACE "# [0-9]+ \"[^\n]+" "" text "${text}")
    string(SHA256 sum "${text}")
    file(WRITE ${header}.gch.sum ${sum})
endfunction()

# qrt_precompile(target [LIKE other] [HEADERS more...]): LIKE takes those of a target with the same compiler options.
function(qrt_precompile name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "LIKE" "HEADERS")
    if(NOT QRT_PRECOMPILED)
        return()
    elseif(ARG_LIKE AND NOT ARG_LIKE STREQUAL name)
        target_precompile_headers(${name} REUSE_FROM ${ARG_LIKE})
    else()
        target_precompile_headers(${name} PRIVATE ${standard_headers} ${ARG_HEADERS})
        qrt_write_header_sum(${name} ${standard_headers} ${ARG_HEADERS})
    endif()
endfunction()
