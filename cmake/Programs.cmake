# The build is made of trees of object libraries: Game, Appkit, Installer, Registration. Object libraries,
# because the game's libraries call each other in circles and no file may be dropped by the linker.

# project_library(TREE NAME SOURCES file... [TESTS file...] [SCENE_TESTS file...] [BENCHMARKS file...]
#     [FOREGROUND_SUITES suite...] [LIBRARIES system-library...])
# Adds a folder to a tree. Every file is named, so that a lost one is noticed. Test suites that need the
# keyboard focus, or take it by showing a window, are named too: they run one after the other.
function(project_library tree name)
    cmake_parse_arguments(PARSE_ARGV 2 ARG "" "" "SOURCES;TESTS;SCENE_TESTS;BENCHMARKS;FOREGROUND_SUITES;LIBRARIES")
    if(ARG_SOURCES)
        add_library(${name} OBJECT ${ARG_SOURCES})
        target_link_libraries(${name} PRIVATE ProjectOptions)
        target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/code/libs
            ${CMAKE_SOURCE_DIR}/code/apps)
        set_property(GLOBAL APPEND PROPERTY ${tree}_OBJECTS $<TARGET_OBJECTS:${name}>)
    endif()
    set_property(GLOBAL APPEND PROPERTY ${tree}_LIBRARIES ${ARG_LIBRARIES})
    foreach(kind TESTS SCENE_TESTS BENCHMARKS)
        list(TRANSFORM ARG_${kind} PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
        if(tree STREQUAL Game AND GAME_TEST_FILES)
            list(FILTER ARG_${kind} INCLUDE REGEX "${GAME_TEST_FILES}|/tests/support/")
        endif()
        set_property(GLOBAL APPEND PROPERTY ${tree}_${kind} ${ARG_${kind}})
    endforeach()
    set_property(GLOBAL APPEND PROPERTY ${tree}_FOREGROUND_SUITES ${ARG_FOREGROUND_SUITES})
endfunction()

set(GAME_TEST_FILES "" CACHE STRING "Builds only the game's tests whose paths match this regular expression")

function(game_library name)
    project_library(Game ${name} ${ARGN})
endfunction()

# project_program(NAME TREES tree... SOURCES file... [CONSOLE]): an executable made of whole trees. Console
# programs are tools and tests: the build of the product makes them only when asked.
function(project_program name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "CONSOLE" "" "TREES;SOURCES")
    add_executable(${name} ${ARG_SOURCES})
    if(NOT ARG_CONSOLE)
        target_link_options(${name} PRIVATE -mwindows)
    elseif(NOT BUILD_TESTING)
        set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL TRUE)
    endif()
    target_link_libraries(${name} PRIVATE ProjectOptions)
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/code/libs
        ${CMAKE_SOURCE_DIR}/code/apps)
    foreach(tree ${ARG_TREES})
        get_property(objects GLOBAL PROPERTY ${tree}_OBJECTS)
        get_property(libraries GLOBAL PROPERTY ${tree}_LIBRARIES)
        target_sources(${name} PRIVATE ${objects})
        target_link_libraries(${name} PRIVATE ${libraries})
    endforeach()
endfunction()

# test_program(NAME TREES tree... TESTS_OF tree [SCENES]): a console program of a tree's tests, or of its scene
# tests; ctest runs each suite in a process of its own.
function(test_program name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "SCENES" "" "TREES;TESTS_OF")
    if(ARG_SCENES)
        get_property(tests GLOBAL PROPERTY ${ARG_TESTS_OF}_SCENE_TESTS)
        list(APPEND tests tests/scene/SceneTest.cpp)
        set(runner ${CMAKE_SOURCE_DIR}/tools/scene.sh)
        set(timeout 600)
    else()
        get_property(tests GLOBAL PROPERTY ${ARG_TESTS_OF}_TESTS)
        list(APPEND tests tests/support/TestMain.cpp tests/support/GuardedMemory.cpp)
        set(runner ${CMAKE_CROSSCOMPILING_EMULATOR})
        set(timeout 300)
    endif()
    project_program(${name} CONSOLE TREES ${ARG_TREES} SOURCES ${tests})
    target_link_libraries(${name} PRIVATE GoogleTest TestOptions)
    get_property(foreground GLOBAL PROPERTY ${ARG_TESTS_OF}_FOREGROUND_SUITES)
    configure_file(${CMAKE_SOURCE_DIR}/cmake/TestSuites.cmake.in ${CMAKE_BINARY_DIR}/${name}-suites.cmake @ONLY)
    set_property(DIRECTORY ${CMAKE_SOURCE_DIR} APPEND PROPERTY TEST_INCLUDE_FILES
        ${CMAKE_BINARY_DIR}/${name}-suites.cmake)
endfunction()

# Called last: by then every folder has named its tests.
function(add_test_programs)
    if(NOT BUILD_TESTING)
        return()
    endif()
    set(googletest /usr/src/googletest/googletest)
    add_library(GoogleTest STATIC EXCLUDE_FROM_ALL ${googletest}/src/gtest-all.cc)
    target_include_directories(GoogleTest SYSTEM PUBLIC ${googletest}/include PRIVATE ${googletest})

    project_library(Game GameTestSupport
        TESTS tests/support/GameTests.cpp tests/support/GuardedMemoryTests.cpp)
    test_program(GameTests TREES Game SampleData TESTS_OF Game)
    add_subdirectory(tests/scene)
    test_program(SceneTests TREES Game SampleData Scene TESTS_OF Game SCENES)
    add_dependencies(SceneTests SampleData)
    test_program(AppkitTests TREES Appkit TESTS_OF Appkit)
    test_program(InstallerTests TREES Appkit Installer TESTS_OF Installer)
    test_program(RegistrationTests TREES Appkit Registration TESTS_OF Registration)

    # Every build compiles them, so that they do not rot; tools/benchmark.sh runs those of a build of their own.
    get_property(benchmarks GLOBAL PROPERTY Game_BENCHMARKS)
    project_program(Benchmarks CONSOLE TREES Game SampleData Scene SOURCES tests/benchmark/Main.cpp ${benchmarks})
    target_link_libraries(Benchmarks PRIVATE GoogleBenchmark)

    add_subdirectory(${CMAKE_SOURCE_DIR}/tests)
endfunction()
