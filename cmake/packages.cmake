# What the system's packages give us. ./run installs them.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(ZLIB REQUIRED)
pkg_check_modules(fontconfig REQUIRED IMPORTED_TARGET fontconfig)
pkg_check_modules(freetype REQUIRED IMPORTED_TARGET freetype2)
pkg_check_modules(png REQUIRED IMPORTED_TARGET libpng)
pkg_check_modules(flac REQUIRED IMPORTED_TARGET flac)
pkg_check_modules(mpg123 REQUIRED IMPORTED_TARGET libmpg123)
if(BRENVIK_TESTS)
    find_package(GTest REQUIRED)
endif()
if(BRENVIK_BENCHMARKS)
    find_package(benchmark REQUIRED)
    # For comparison only: the product uses neither.
    pkg_check_modules(xml2 IMPORTED_TARGET libxml-2.0)
    pkg_check_modules(pixman IMPORTED_TARGET pixman-1)
endif()
