# The Debian packages that platform/ stands on. No header above it sees them.
find_package(Eigen3 REQUIRED)
find_package(Fontconfig REQUIRED)
find_package(Freetype REQUIRED)
find_package(pugixml REQUIRED)
find_package(X11 REQUIRED COMPONENTS Xcursor)

add_library(QRTSystemPackages INTERFACE)
target_link_libraries(QRTSystemPackages INTERFACE Eigen3::Eigen Fontconfig::Fontconfig Freetype::Freetype
    pugixml::pugixml X11::X11 X11::Xcursor)
