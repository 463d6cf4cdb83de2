# How everything is compiled. One set of flags for all targets, so that they can share precompiled headers.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
# Set by -fPIC below for libraries and programs alike: CMake's own switch would give programs -fPIE.
set(CMAKE_POSITION_INDEPENDENT_CODE OFF)

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "Release, Dev, Asan or Tsan" FORCE)
endif()
set(CMAKE_CXX_FLAGS_RELEASE "-O3 -DNDEBUG")
set(CMAKE_CXX_FLAGS_DEV "-O1")
# No check of virtual tables: objects of the host interfaces come from other libraries.
set(CMAKE_CXX_FLAGS_ASAN "-O1 -g1 -fno-omit-frame-pointer -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-sanitize=vptr")
set(CMAKE_CXX_FLAGS_TSAN "-O1 -g1 -fno-omit-frame-pointer -fsanitize=thread -DBRENVIK_NO_CLONES")

# -fno-gnu-unique: a library with unique symbols is never unloaded.
# -ffp-contract stays at its default; tests that compare floating-point results need tolerances.
add_compile_options(-fPIC -fvisibility=hidden -fvisibility-inlines-hidden -fno-gnu-unique
                    -fno-math-errno -fno-trapping-math -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)
# Libraries alone. No -Wnon-virtual-dtor: the interfaces of hosts have no virtual destructors.
set(BRENVIK_LIBRARY_WARNINGS -Wduplicated-cond -Wduplicated-branches -Wlogical-op -Woverloaded-virtual
                             -Wsuggest-override -Wcast-qual -Wextra-semi)

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/cmake/cached-compile)
    add_compile_options(-fpch-preprocess)
endif()
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

