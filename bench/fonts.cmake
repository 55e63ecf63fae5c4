find_package(PkgConfig REQUIRED)
pkg_check_modules(FreeType REQUIRED IMPORTED_TARGET freetype2)
target_link_libraries(fonts_bench PRIVATE PkgConfig::FreeType)
