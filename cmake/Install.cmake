# A program writes find_package(QRTViz) and links QRTViz::QRTViz, a plug-in QRTViz::Plugin.
include(CMakePackageConfigHelpers)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/QRTViz)
set(PLUGIN_HEADERS ${CMAKE_INSTALL_INCLUDEDIR}/QRTVizPlugins)
configure_package_config_file(cmake/QRTVizConfig.cmake.in ${CMAKE_BINARY_DIR}/QRTVizConfig.cmake
    INSTALL_DESTINATION ${package} PATH_VARS PLUGIN_HEADERS)
write_basic_package_version_file(${CMAKE_BINARY_DIR}/QRTVizConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(EXPORT QRTVizTargets NAMESPACE QRTViz:: DESTINATION ${package})
install(FILES ${CMAKE_BINARY_DIR}/QRTVizConfig.cmake ${CMAKE_BINARY_DIR}/QRTVizConfigVersion.cmake DESTINATION ${package})
install(CODE "set(SOURCE ${CMAKE_SOURCE_DIR})\nset(INCLUDE ${CMAKE_INSTALL_INCLUDEDIR})")
install(SCRIPT cmake/HostHeaders.cmake)
