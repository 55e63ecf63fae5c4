# The Debian packages that platform/ stands on. No header above it sees them.
find_package(Eigen3 REQUIRED)
find_package(Fontconfig REQUIRED)

add_library(QRTSystemPackages INTERFACE)
target_link_libraries(QRTSystemPackages INTERFACE Eigen3::Eigen Fontconfig::Fontconfig)
