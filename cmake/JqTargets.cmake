# The functions that every CMakeLists.txt is written in. A source file belongs to the target whose
# folder it lies in, so there are no lists to keep.

# The built programs stand here as they will in the installed tree, so they find each other.
set(JQ_SUITE_DIR "${PROJECT_BINARY_DIR}/suite")

set(JQ_ASAN_SOURCES "$<$<CONFIG:Asan>:${PROJECT_SOURCE_DIR}/cmake/KeepLibrariesLoaded.cpp>")

function(jq_add_subdirectories)
    foreach(pattern IN LISTS ARGN)
        file(GLOB lists CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/${pattern}/CMakeLists.txt")
        foreach(list IN LISTS lists)
            get_filename_component(folder "${list}" DIRECTORY)
            add_subdirectory("${folder}")
        endforeach()
    endforeach()
endfunction()

function(jq_glob_sources result folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS "${folder}/*.cpp" "${folder}/*.h")
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# A unity build compiles each folder's files as one, so private names must differ within a folder.
function(jq_unite_folders target)
    get_target_property(sources ${target} SOURCES)
    list(FILTER sources INCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/")
    foreach(source IN LISTS sources)
        get_filename_component(folder "${source}" DIRECTORY)
        file(RELATIVE_PATH folder "${CMAKE_CURRENT_SOURCE_DIR}" "${folder}")
        string(REPLACE "/" "." folder "${folder}")
        set_property(SOURCE "${source}" PROPERTY UNITY_GROUP "${folder}")
    endforeach()
    set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
endfunction()

# The lines of a file that need not exist.
function(jq_read_list result path)
    set(lines "")
    file(GLOB found CONFIGURE_DEPENDS "${path}")
    if(found)
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS "${path}")
        file(STRINGS "${path}" lines)
    endif()
    set(${result} "${lines}" PARENT_SCOPE)
endfunction()

# Precompiled headers, cmake/pch/<kind>.h: Core for file code, Widgets for windows, Scene for
# windows with OpenSceneGraph, Tests.
function(jq_define_precompiled_header kind)
    if(JQ_PRECOMPILED_HEADERS)
        add_library(JqPch${kind} OBJECT "${PROJECT_SOURCE_DIR}/cmake/pch/Empty.cpp")
        target_link_libraries(JqPch${kind} PRIVATE ${ARGN})
        # By name, not by path: the compiler cache then serves every clone.
        target_include_directories(JqPch${kind} PRIVATE "${PROJECT_SOURCE_DIR}/cmake")
        target_precompile_headers(JqPch${kind} PRIVATE <pch/${kind}.h>)
    endif()
endfunction()

function(jq_use_precompiled_header target kind)
    if(JQ_PRECOMPILED_HEADERS AND kind)
        target_include_directories(${target} PRIVATE "${PROJECT_SOURCE_DIR}/cmake")
        target_precompile_headers(${target} REUSE_FROM JqPch${kind})
    endif()
endfunction()

jq_define_precompiled_header(Core Qt6::Core)
jq_define_precompiled_header(Widgets Qt6::Widgets)
jq_define_precompiled_header(Scene Qt6::Widgets Qt6::OpenGL PkgConfig::OSG)
if(BUILD_TESTING)
    jq_define_precompiled_header(Tests Qt6::Widgets GTest::gmock)
endif()

# Files below resources/ become ":/<name>/Resources/resources/...".
function(jq_embed_resources target name)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE "${CMAKE_CURRENT_SOURCE_DIR}" "resources/*")
    if(files)
        qt_add_resources(${target} ${name} PREFIX "/${name}/Resources" FILES ${files})
    endif()
endfunction()

# jq_add_test(<name> <command>...): the time limit only ends a test that hangs.
function(jq_add_test name)
    if(CMAKE_BUILD_TYPE STREQUAL "Asan")
        add_test(NAME ${name} COMMAND "${PROJECT_SOURCE_DIR}/scripts/with-sanitizers" ${ARGN})
        set_tests_properties(${name} PROPERTIES TIMEOUT 7200)
    else()
        add_test(NAME ${name} COMMAND ${ARGN})
        set_tests_properties(${name} PROPERTIES TIMEOUT 1800)
    endif()
endfunction()

# jq_add_tests(<name> LINKS ... [NEEDS <targets that the tests start>] [OPENGL <areas>])
# Each folder below tests/ becomes the test program <name>.<area>. In that folder links.txt may
# name further libraries and needs.txt further programs, one a line.
# Areas named after OPENGL run under Xvfb, all others offscreen.
function(jq_add_tests name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "FOLDER" "LINKS;NEEDS;OPENGL")
    if(NOT BUILD_TESTING)
        return()
    endif()
    if(NOT ARG_FOLDER)
        set(ARG_FOLDER tests)
    endif()
    file(GLOB folders CONFIGURE_DEPENDS LIST_DIRECTORIES true "${ARG_FOLDER}/*")
    foreach(folder IN LISTS folders)
        if(NOT IS_DIRECTORY "${folder}")
            continue()
        endif()
        jq_glob_sources(sources "${folder}")
        if(NOT sources MATCHES "\\.cpp")
            continue()
        endif()
        get_filename_component(area "${folder}" NAME)
        set(test ${name}.${area})
        add_executable(${test} ${sources} ${JQ_ASAN_SOURCES})
        target_include_directories(${test} PRIVATE "${folder}/..")
        target_link_libraries(${test} PRIVATE ${ARG_LINKS} JqTestSupport)
        jq_read_list(links "${folder}/links.txt")
        target_link_libraries(${test} PRIVATE ${links})
        jq_read_list(needs "${folder}/needs.txt")
        foreach(program IN LISTS ARG_NEEDS needs)
            add_dependencies(${test} ${program})
        endforeach()
        jq_use_precompiled_header(${test} Tests)
        # With all checks compiled in, optimising a test takes longer than running it.
        target_compile_options(${test} PRIVATE $<$<CONFIG:Asan>:-O0>)

        # A folder of its own, since programs keep a "system" folder beside them. The paths go
        # into a file there and not into the code, which is then the same in every clone.
        set(home "${PROJECT_BINARY_DIR}/tests/${test}")
        set_target_properties(${test} PROPERTIES RUNTIME_OUTPUT_DIRECTORY "${home}")
        file(CONFIGURE OUTPUT "${home}/folders.ini" CONTENT
            "data=\"${folder}/data\"\nsource=\"${PROJECT_SOURCE_DIR}\"\nsuite=\"${JQ_SUITE_DIR}\"\n")

        jq_lend_unpacker("${home}")

        if(area IN_LIST ARG_OPENGL)
            jq_add_test(${test} "${PROJECT_SOURCE_DIR}/scripts/with-display" $<TARGET_FILE:${test}>)
        else()
            jq_add_test(${test} $<TARGET_FILE:${test}>)
        endif()
    endforeach()
endfunction()

# The static library of everything below src/ but main.cpp; `name` names its tests and resources.
function(jq_add_code target name)
    cmake_parse_arguments(PARSE_ARGV 2 ARG "MOC" "PCH"
        "LINKS;PRIVATE_LINKS;TEST_LINKS;TEST_NEEDS;OPENGL_TESTS")
    jq_glob_sources(sources src)
    list(FILTER sources EXCLUDE REGEX "/src/main\\.cpp$")
    add_library(${target} STATIC ${sources} "${PROJECT_SOURCE_DIR}/cmake/pch/Empty.cpp")
    jq_unite_folders(${target})
    target_include_directories(${target} PUBLIC src)
    target_link_libraries(${target} PUBLIC ${ARG_LINKS} PRIVATE ${ARG_PRIVATE_LINKS})
    set_target_properties(${target} PROPERTIES AUTOMOC ${ARG_MOC})
    jq_use_precompiled_header(${target} "${ARG_PCH}")
    jq_embed_resources(${target} ${name})
    jq_add_tests(${name} LINKS ${target} ${ARG_TEST_LINKS} NEEDS ${ARG_TEST_NEEDS}
        OPENGL ${ARG_OPENGL_TESTS})
endfunction()

# jq_add_library(<name> [MOC] [PCH Core|Widgets] [LINKS ...] [PRIVATE_LINKS ...]
#                [TEST_LINKS ...] [TEST_NEEDS <programs>] [OPENGL_TESTS <areas>])
# MOC: the library has classes with Q_OBJECT.
function(jq_add_library name)
    jq_add_code(${name} ${name} ${ARGN})
endfunction()

# jq_place_program(<target> <folder>): where it stands in the installed tree, and in the build's.
function(jq_place_program target folder)
    set_target_properties(${target} PROPERTIES
        SUFFIX ".exe"
        RUNTIME_OUTPUT_DIRECTORY "${JQ_SUITE_DIR}/${folder}"
        INSTALL_RPATH "$ORIGIN")
    install(TARGETS ${target} RUNTIME DESTINATION "${folder}")
endfunction()

# The unpacker of LAZ files stands beside every program that may read one.
function(jq_lend_unpacker folder)
    file(MAKE_DIRECTORY "${folder}")
    file(CREATE_LINK "${JQ_SUITE_DIR}/DeVoz/LazUnpacker.exe" "${folder}/LazUnpacker.exe" SYMBOLIC)
endfunction()

# jq_add_program(<name> FOLDER <place in the installed tree> [CONSOLE] <as jq_add_library>)
# <name>.exe is src/main.cpp; all the rest is the library <name>Lib, so that tests reach it.
function(jq_add_program name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "CONSOLE" "FOLDER;PCH" "")
    set(pch Widgets)
    if(ARG_PCH)
        set(pch ${ARG_PCH})
    elseif(ARG_CONSOLE)
        set(pch Core)
    endif()
    jq_add_code(${name}Lib ${name} MOC PCH ${pch} ${ARG_UNPARSED_ARGUMENTS})
    add_executable(${name} src/main.cpp ${JQ_ASAN_SOURCES})
    target_link_libraries(${name} PRIVATE ${name}Lib)
    jq_use_precompiled_header(${name} ${pch})
    jq_place_program(${name} "${ARG_FOLDER}")
endfunction()

# jq_add_benchmark(<area> LINKS ... [NEEDS <programs>]): this folder as the program
# Benchmark.<area>. Google Benchmark brings the main function unless the sources have their own.
function(jq_add_benchmark area)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "LINKS;NEEDS")
    set(target Benchmark.${area})
    jq_glob_sources(sources .)
    add_executable(${target} EXCLUDE_FROM_ALL ${sources})
    target_include_directories(${target} PRIVATE "${PROJECT_SOURCE_DIR}/benchmarks"
        "${PROJECT_SOURCE_DIR}/tests/support")
    target_link_libraries(${target} PRIVATE ${ARG_LINKS} benchmark::benchmark_main)
    set_target_properties(${target} PROPERTIES UNITY_BUILD OFF
        RUNTIME_OUTPUT_DIRECTORY "${PROJECT_BINARY_DIR}/benchmarks")
    jq_lend_unpacker("${PROJECT_BINARY_DIR}/benchmarks")
    add_dependencies(benchmarks ${target})
    if(ARG_NEEDS)
        add_dependencies(${target} ${ARG_NEEDS})
    endif()
endfunction()
