# Installs the headers, in two sets. include/QRTViz has what programs are written with: the headers named after the interface.
# include/QRTVizPlugins has what only plug-ins need beside them, such as drivers. A header that another one includes goes where that
# one is. Internals stand in namespace QRTInternal or belong to a class of the interface.
cmake_policy(VERSION 3.25)
set(rooms_of_plugins basics card devices3d effects fonts fonts/postscript fonts/sfnt fonts/stroke frames hlr
    hlr/bodies outlines renders streams threads xml)
set(blocks_and_pages "/QRT(Leaf|PickSpheres|Sheet|WholeBag)[^/]*$")   # how bags are drawn, which only drivers read
set(for_hosts_too basics/list.h card/QRTDriver.h devices3d/QRTSpaceNotification.h files/SceneProtocols.h fonts/QRTFont.h
    frames/QRTVisualizationScheduler.h hlr/QRTHLRDisplayList.h hlr/QRTHLRPlaneView.h)

foreach(root IN ITEMS platform src)
    file(GLOB_RECURSE headers RELATIVE ${SOURCE}/${root} ${SOURCE}/${root}/*.h)
    foreach(header IN LISTS headers)
        set(root_of_${header} ${root})
        cmake_path(GET header PARENT_PATH room)
        file(STRINGS ${SOURCE}/${root}/${header} internal REGEX "^namespace QRTInternal|^struct QRT[A-Za-z0-9]+::")
        if(header IN_LIST for_hosts_too OR
           (header MATCHES "/QRT[^/]*$" AND NOT (room IN_LIST rooms_of_plugins OR header MATCHES "${blocks_and_pages}")))
            list(APPEND for_hosts ${header})
        elseif(header MATCHES "/(l_)?QRT[^/]*$" OR NOT internal)
            list(APPEND for_plugins ${header})
        endif()
    endforeach()
endforeach()

function(install_with_includes folder)
    set(waiting ${ARGN})
    while(waiting)
        list(POP_FRONT waiting header)
        get_property(is_installed GLOBAL PROPERTY installed_${header})
        if(NOT root_of_${header} OR is_installed)
            continue()
        endif()
        set_property(GLOBAL PROPERTY installed_${header} TRUE)
        set(source ${SOURCE}/${root_of_${header}}/${header})
        cmake_path(GET header PARENT_PATH room)
        file(INSTALL ${source} DESTINATION ${CMAKE_INSTALL_PREFIX}/${INCLUDE}/${folder}/${room})
        file(STRINGS ${source} includes REGEX "^#include \"")
        list(TRANSFORM includes REPLACE "^#include \"([^\"]+)\".*" "\\1")
        list(APPEND waiting ${includes})
    endwhile()
endfunction()
install_with_includes(QRTViz ${for_hosts})
install_with_includes(QRTVizPlugins ${for_plugins})
