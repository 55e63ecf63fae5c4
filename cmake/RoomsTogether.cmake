# Half of what a source costs are the headers that all of them include. With QRT_UNITY some sources of each folder are
# compiled as one: names in their anonymous namespaces must differ within a folder.
set(alone
    QRTWriteVrx.cpp)    # its codes have the names of those for reading, and other values
set(sources_at_once 8)

function(qrt_compile_rooms_together target)
    if(NOT QRT_UNITY)
        return()
    endif()
    get_target_property(sources ${target} SOURCES)
    foreach(source IN LISTS sources)
        cmake_path(GET source FILENAME file)
        cmake_path(GET source PARENT_PATH folder)
        if(file IN_LIST alone)
            continue()
        endif()
        string(MAKE_C_IDENTIFIER ${folder} room)
        list(APPEND ${room} ${source})
        list(LENGTH ${room} count)
        math(EXPR group "(${count} - 1) / ${sources_at_once}")
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${room}_${group})
    endforeach()
    target_compile_options(${target} PRIVATE -Wno-subobject-linkage)    # it takes such a source for a header
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
endfunction()
