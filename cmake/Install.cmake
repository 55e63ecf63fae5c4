# A host program writes find_package(QRTViz) and links QRTViz::QRTViz.
include(CMakePackageConfigHelpers)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/QRTViz)
configure_package_config_file(cmake/QRTVizConfig.cmake.in ${CMAKE_BINARY_DIR}/QRTVizConfig.cmake INSTALL_DESTINATION ${package})
write_basic_package_version_file(${CMAKE_BINARY_DIR}/QRTVizConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(EXPORT QRTVizTargets NAMESPACE QRTViz:: DESTINATION ${package})
install(FILES ${CMAKE_BINARY_DIR}/QRTVizConfig.cmake ${CMAKE_BINARY_DIR}/QRTVizConfigVersion.cmake DESTINATION ${package})
install(CODE "set(SOURCE ${CMAKE_SOURCE_DIR})\nset(INCLUDE ${CMAKE_INSTALL_INCLUDEDIR}/QRTViz)")
install(SCRIPT cmake/HostHeaders.cmake)
