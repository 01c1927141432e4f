# Everything that scripts/setup installs.

if(DEFINED ENV{XDG_CACHE_HOME})
    list(APPEND CMAKE_PREFIX_PATH "$ENV{XDG_CACHE_HOME}/jq-suite/deps")
endif()
list(APPEND CMAKE_PREFIX_PATH "$ENV{HOME}/.cache/jq-suite/deps")

find_package(Qt6 6.4 REQUIRED COMPONENTS
    Core Gui Widgets Network Sql Svg OpenGL OpenGLWidgets Quick Test WebEngineWidgets)
# Qt Test would put the clone's path on every command line, which defeats the compiler cache.
set_target_properties(Qt6::Test PROPERTIES INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)
find_package(QXlsx REQUIRED) # QXlsx::QXlsx
find_package(Eigen3 REQUIRED NO_MODULE) # Eigen3::Eigen
find_package(OpenSSL REQUIRED) # OpenSSL::Crypto
find_package(ZLIB REQUIRED) # ZLIB::ZLIB
find_package(JPEG REQUIRED) # JPEG::JPEG

find_package(PkgConfig REQUIRED)
pkg_check_modules(GDAL REQUIRED IMPORTED_TARGET gdal) # PkgConfig::GDAL, and so on
pkg_check_modules(PROJ REQUIRED IMPORTED_TARGET proj)
pkg_check_modules(GEOS REQUIRED IMPORTED_TARGET geos)
pkg_check_modules(OSG REQUIRED IMPORTED_TARGET openscenegraph)
pkg_check_modules(FONTCONFIG REQUIRED IMPORTED_TARGET fontconfig)
pkg_check_modules(ZSTD REQUIRED IMPORTED_TARGET libzstd)

find_library(LASZIP_LIBRARY liblaszip.a REQUIRED)
find_path(LASZIP_INCLUDE_DIR laszip/laszip_api.h REQUIRED)
add_library(LASzip::LASzip STATIC IMPORTED)
set_target_properties(LASzip::LASzip PROPERTIES
    IMPORTED_LOCATION "${LASZIP_LIBRARY}" INTERFACE_INCLUDE_DIRECTORIES "${LASZIP_INCLUDE_DIR}")

if(BUILD_TESTING)
    find_package(GTest REQUIRED CONFIG)
endif()
if(JQ_BENCHMARKS)
    find_package(benchmark REQUIRED)
endif()
