# What most sources include is compiled once. The compiler cache serves it to every working copy, and all that stands on it.
set(standard_headers <algorithm> <array> <atomic> <cmath> <cstdint> <cstdio> <cstdlib> <cstring> <functional> <limits>
    <map> <memory> <mutex> <numeric> <optional> <span> <string> <string_view> <unordered_map> <utility> <vector>)

# qrt_precompile(target [LIKE other] [HEADERS more...]): LIKE takes those of a target with the same compiler options.
function(qrt_precompile name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "LIKE" "HEADERS")
    if(NOT QRT_PRECOMPILED)
        return()
    elseif(ARG_LIKE AND NOT ARG_LIKE STREQUAL name)
        target_precompile_headers(${name} REUSE_FROM ${ARG_LIKE})
    else()
        target_precompile_headers(${name} PRIVATE ${standard_headers} ${ARG_HEADERS})
    endif()
endfunction()
