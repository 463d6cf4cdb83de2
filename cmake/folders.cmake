# Every folder takes in the sources that it finds: a new file needs no edit here.

include_directories(${CMAKE_SOURCE_DIR})

# The standard headers that nearly every file uses, compiled once for all targets.
file(CONFIGURE OUTPUT precompiled.cpp CONTENT "")
add_library(precompiled OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
target_precompile_headers(precompiled PRIVATE ${CMAKE_SOURCE_DIR}/cmake/standard_headers.h)

# One static library from all sources below FOLDER.
function(brenvik_library folder)
    cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    add_library(${folder} STATIC ${sources})
    target_link_libraries(${folder} PUBLIC ${ARG_USES})
    target_compile_options(${folder} PRIVATE ${BRENVIK_LIBRARY_WARNINGS})
    target_precompile_headers(${folder} REUSE_FROM precompiled)
endfunction()

# The built-in style and the module's pictures: tools/assets draws them and writes them as a source file, which only
# changes when they do. Whatever links gui gets them.
function(brenvik_resources)
    file(GLOB sources CONFIGURE_DEPENDS tools/assets/*.cpp)
    add_executable(assets ${sources})
    target_link_libraries(assets PRIVATE gfx)
    target_precompile_headers(assets REUSE_FROM precompiled)
    set(folder ${CMAKE_SOURCE_DIR}/tools/assets)
    add_custom_command(OUTPUT built_in_package.cpp Dark.zrf
                       COMMAND assets ${folder}/default_style.xml built_in_package.cpp
                       COMMAND assets ${folder}/dark_style.xml Dark.zrf
                       DEPENDS assets ${folder}/default_style.xml ${folder}/dark_style.xml
                       COMMENT "Drawing the styles")
    add_library(resources STATIC ${CMAKE_BINARY_DIR}/built_in_package.cpp)
    target_link_libraries(gui INTERFACE resources)
endfunction()

# The shared library NAME that hosts load, and its VST 3 bundle, from the sources in FOLDER and its exports.map. How its
# static objects end is the same for all.
function(brenvik_plugin name folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp entry/static_objects.cpp)
    set(exports ${CMAKE_SOURCE_DIR}/${folder}/exports.map)
    add_library(${name} MODULE ${sources})
    set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX ".so" LINK_DEPENDS ${exports})
    target_precompile_headers(${name} REUSE_FROM precompiled)
    target_link_libraries(${name} PRIVATE editor)
    # -z now: system functions are looked up while the library is loaded, not on the audio thread when it first calls them.
    target_link_options(${name} PRIVATE -Wl,--version-script=${exports} -Wl,--gc-sections -Wl,--no-undefined -Wl,-z,now)
    set(bundle ${CMAKE_BINARY_DIR}/${name}.vst3)
    set(library ${bundle}/Contents/x86_64-linux)
    set(license ${CMAKE_SOURCE_DIR}/docs/Inter-license.txt) # of the font in the library: it goes where the font goes
    add_custom_command(TARGET ${name} POST_BUILD
                       COMMAND ${CMAKE_COMMAND} -E make_directory ${library} ${bundle}/Contents/Resources
                       COMMAND ${CMAKE_COMMAND} -E copy_if_different $<TARGET_FILE:${name}> ${library}/${name}.so
                       COMMAND ${CMAKE_COMMAND} -E copy_if_different ${license} ${bundle}/Contents/Resources)
    # Where hosts look, on every distribution.
    install(FILES $<TARGET_FILE:${name}> DESTINATION lib/vst)
    install(DIRECTORY ${bundle} DESTINATION lib/vst3 USE_SOURCE_PERMISSIONS)
    install(FILES ${license} DESTINATION share/doc/${name})
endfunction()

# One program for each folder below tools/. Sources beside its main.cpp make a library, NAME_parts, for tests to use.
function(brenvik_tools)
    file(GLOB mains CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/*/main.cpp)
    list(FILTER mains EXCLUDE REGEX "/assets/main.cpp$") # see brenvik_resources
    foreach(main IN LISTS mains)
        get_filename_component(folder ${main} DIRECTORY)
        get_filename_component(name ${folder} NAME)
        file(GLOB parts CONFIGURE_DEPENDS ${folder}/*.cpp)
        list(REMOVE_ITEM parts ${main})
        add_executable(${name} ${main})
        target_precompile_headers(${name} REUSE_FROM precompiled)
        if(parts)
            add_library(${name}_parts STATIC ${parts})
            target_link_libraries(${name}_parts PUBLIC audio gfx)
            target_precompile_headers(${name}_parts REUSE_FROM precompiled)
            target_link_libraries(${name} PRIVATE ${name}_parts)
        else()
            target_link_libraries(${name} PRIVATE audio gfx)
        endif()
    endforeach()
endfunction()

# One program for each folder below ROOT that holds sources, named after its path: tests/plugin/vst2 gives
# plugin_vst2_tests. It is linked with the library that the path begins with, else with all of them. What stands below
# "built" or "hosts" loads the plug-in as hosts do, from beside its own program. The programs below "built", and those of
# the host interfaces, use the small host's parts.
function(brenvik_programs root suffix headers out)
    file(GLOB_RECURSE files RELATIVE ${CMAKE_SOURCE_DIR}/${root} CONFIGURE_DEPENDS ${root}/*.cpp)
    list(FILTER files EXCLUDE REGEX "^support/")
    set(folders "")
    foreach(file IN LISTS files)
        get_filename_component(folder ${file} DIRECTORY)
        list(APPEND folders ${folder})
    endforeach()
    list(REMOVE_DUPLICATES folders)
    set(programs "")
    foreach(folder IN LISTS folders)
        file(GLOB sources CONFIGURE_DEPENDS ${root}/${folder}/*.cpp)
        string(REPLACE "/" "_" name ${folder}${suffix})
        string(REGEX MATCH "^[^/]+" library ${folder})
        add_executable(${name} ${sources})
        if(library MATCHES "^(built|hosts)$")
            add_dependencies(${name} Brenvik)
        elseif(TARGET ${library})
            target_link_libraries(${name} PRIVATE ${library})
        else()
            target_link_libraries(${name} PRIVATE editor)
        endif()
        if(folder MATCHES "^built|^plugin/vst")
            target_link_libraries(${name} PRIVATE host_parts)
        endif()
        target_precompile_headers(${name} REUSE_FROM ${headers})
        # Optimizing, GCC 12 sees an overflow or an overlap where a string is added to a literal.
        target_compile_options(
            ${name} PRIVATE "$<$<CONFIG:Release>:-Wno-stringop-overflow;-Wno-restrict;-Wno-array-bounds>")
        list(APPEND programs ${name})
    endforeach()
    set(${out} ${programs} PARENT_SCOPE)
endfunction()

# The library test_FOLDER from tests/support/FOLDER, which uses the libraries that follow.
function(brenvik_test_support folder)
    file(GLOB sources CONFIGURE_DEPENDS tests/support/${folder}/*.cpp)
    add_library(test_${folder} STATIC ${sources})
    target_link_libraries(test_${folder} PUBLIC ${ARGN} GTest::gtest)
    target_precompile_headers(test_${folder} REUSE_FROM precompiled_tests)
endfunction()

function(brenvik_tests)
    add_library(precompiled_tests OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
    target_precompile_headers(precompiled_tests PRIVATE ${CMAKE_SOURCE_DIR}/cmake/standard_headers.h
                              ${CMAKE_SOURCE_DIR}/tests/support/printing.h)
    # Its definitions must be those of the tests, else they cannot use the headers.
    target_link_libraries(precompiled_tests PRIVATE GTest::gtest)
    # What tests share. Its stand-ins for functions of the C library must be seen by all other libraries too.
    file(GLOB support CONFIGURE_DEPENDS tests/support/*.cpp)
    add_library(test_support STATIC ${support})
    target_link_options(test_support INTERFACE -rdynamic)
    target_precompile_headers(test_support REUSE_FROM precompiled)
    # Windows without a display, and a scripted user.
    brenvik_test_support(gui gui)
    # A virtual X server of the test's own, and a user who works it through XTest.
    brenvik_test_support(x11 PkgConfig::x11 PkgConfig::xtest)
    # The real plug-in with its editor: in this process without a display, and built, in a host on a virtual display.
    brenvik_test_support(editor editor test_gui)
    brenvik_test_support(driver host_parts test_x11)
    brenvik_test_support(main core)
    brenvik_programs(tests _tests precompiled_tests programs)
    include(GoogleTest)
    foreach(program IN LISTS programs)
        if(program MATCHES "^(gui|editor)_")
            target_link_libraries(${program} PRIVATE test_gui)
        endif()
        if(program MATCHES "^editor_")
            target_link_libraries(${program} PRIVATE test_editor)
        elseif(program MATCHES "^built_(editor|meeting)_")
            target_link_libraries(${program} PRIVATE test_driver resources)
            add_dependencies(${program} host)
        elseif(program STREQUAL hosts_tests)
            target_link_libraries(${program} PRIVATE test_driver)
            target_compile_definitions(${program} PRIVATE HOST_SCRIPTS="${CMAKE_SOURCE_DIR}/tests/hosts")
        endif()
        if(program MATCHES "^built|x11")
            target_link_libraries(${program} PRIVATE test_x11)
        endif()
        target_link_libraries(${program} PRIVATE test_support test_main)
        gtest_discover_tests(${program} DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
    endforeach()
    # The plug-in in a real host, installed as users install it. Hosts cannot load one that was built with a sanitizer.
    if(NOT CMAKE_BUILD_TYPE MATCHES "^(Asan|Tsan)$")
        foreach(kind VST2 VST3)
            add_test(NAME Ardour.${kind} COMMAND ${CMAKE_SOURCE_DIR}/tests/hosts/ardour ${CMAKE_BINARY_DIR} ${kind})
            set_tests_properties(Ardour.${kind} PROPERTIES TIMEOUT 120)
        endforeach()
    endif()
endfunction()

function(brenvik_benchmarks)
    brenvik_programs(bench _bench precompiled programs)
    foreach(program IN LISTS programs)
        target_link_libraries(${program} PRIVATE benchmark::benchmark_main)
        # Windows are driven by the tests' scripted user.
        if(program MATCHES "^(gui|editor)_" AND BRENVIK_TESTS)
            target_link_libraries(${program} PRIVATE test_gui test_support)
        elseif(program MATCHES "^built_editor_" AND BRENVIK_TESTS)
            target_link_libraries(${program} PRIVATE test_driver test_support)
        elseif(program MATCHES "^(gui|editor|built_editor)_")
            set_target_properties(${program} PROPERTIES EXCLUDE_FROM_ALL ON)
        endif()
        foreach(package xml2 pixman kissfft)
            if(${package}_FOUND)
                target_link_libraries(${program} PRIVATE PkgConfig::${package})
            endif()
        endforeach()
    endforeach()
endfunction()
