# One function per kind of target. SOURCES takes file names and wildcards.

# What ./run builds: the programs and the libraries that they load.
add_custom_target(programs)

# Adds every folder below the current one that has a CMakeLists.txt.
function(add_subfolders)
    file(GLOB lists CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(list IN LISTS lists)
        cmake_path(GET list PARENT_PATH folder)
        add_subdirectory(${folder})
    endforeach()
endfunction()

# find_packaged_library(PREFIX module): a library that pkg-config knows, as PkgConfig::PREFIX.
# Flags that change the language are on all targets or on none, or they could not share a precompiled header. So none is
# taken from a package, such as GLib's -pthread, which makes no difference with today's C library.
function(find_packaged_library prefix module)
    pkg_check_modules(${prefix} REQUIRED IMPORTED_TARGET ${module})
    get_target_property(options PkgConfig::${prefix} INTERFACE_COMPILE_OPTIONS)
    if(options)
        list(FILTER options EXCLUDE REGEX "^-(pthread|std=|[fm])")
        set_target_properties(PkgConfig::${prefix} PROPERTIES INTERFACE_COMPILE_OPTIONS "${options}")
    endif()
endfunction()

# Four precompiled headers serve the whole tree: for the system's code and for the tests, with and without windows.
function(add_precompiled_headers)
    set(common <algorithms.h> <array> <atomic> <chrono> <cmath> <functional> <map> <memory> <mutex> <optional>
        <span> <thread> <vector> <QByteArray> <QList> <QLoggingCategory> <QString> <QStringList> <tl/expected.hpp>)
    set(windows <QAction> <QApplication> <QBoxLayout> <QCheckBox> <QComboBox> <QDialog> <QDialogButtonBox>
        <QFormLayout> <QGroupBox> <QHeaderView> <QKeyEvent> <QLabel> <QLineEdit> <QListWidget> <QMainWindow> <QMenu>
        <QPainter> <QPointer> <QPushButton> <QRadioButton> <QTabWidget> <QTableView> <QTimer>)
    file(CONFIGURE OUTPUT empty.cpp CONTENT "")
    foreach(name IN ITEMS system_pch test_pch system_windows_pch test_windows_pch)
        add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/empty.cpp)
        target_link_libraries(${name} PRIVATE Qt6::Core tl::expected)
        target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR}/cmake)
        target_precompile_headers(${name} PRIVATE ${common})
        if(name MATCHES "windows")
            target_precompile_headers(${name} PRIVATE ${windows})
            target_link_libraries(${name} PRIVATE Qt6::Widgets)
        endif()
        if(name MATCHES "^test")
            target_precompile_headers(${name} PRIVATE <gtest/gtest.h> <gmock/gmock.h>)
            target_link_libraries(${name} PRIVATE GTest::gmock)
            target_compile_options(${name} PRIVATE -O0)
        endif()
        if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
            # Clang writes whole paths into it, so ccache must not serve it in another folder. For what is compiled
            # with it, ccache takes this text in its place, and compares the headers that it was made from.
            set_target_properties(${name} PROPERTIES CXX_COMPILER_LAUNCHER "")
            file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum CONTENT ${name})
        endif()
    endforeach()
endfunction()

# Every kind of target takes WINDOWS, for code with windows: their precompiled header, and moc outside tests.
function(_set_up_target name pch patterns depends)
    if(arg_WINDOWS)
        string(REPLACE "_pch" "_windows_pch" pch ${pch})
        target_link_libraries(${name} PUBLIC Qt6::Widgets)
        if(pch MATCHES "^system")
            set_target_properties(${name} PROPERTIES AUTOMOC ON)
            # Or moc would miss a header that a wildcard has newly found.
            file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
        endif()
    endif()
    if(patterns)
        file(GLOB sources CONFIGURE_DEPENDS ${patterns})
        target_sources(${name} PRIVATE ${sources})
    endif()
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC Qt6::Core tl::expected ${depends})
    target_precompile_headers(${name} REUSE_FROM ${pch})
    # The same flags for programs and libraries, or they could not share a precompiled header.
    set_target_properties(${name} PROPERTIES POSITION_INDEPENDENT_CODE OFF DEFINE_SYMBOL "")
    target_compile_options(${name} PRIVATE -fPIC)
endfunction()

# The sources in and below the current folder, without the folders that have a CMakeLists.txt of their own.
function(_sources_of_tree result)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp *.h)
    file(GLOB lists RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} */CMakeLists.txt)
    foreach(list IN LISTS lists)
        cmake_path(GET list PARENT_PATH folder)
        list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endforeach()
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# add_system_library(name [SHARED] [TREE] SOURCES ... DEPENDS ...)
#   TREE   takes all sources in and below this folder
function(add_system_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "SHARED;TREE;WINDOWS" "" "SOURCES;DEPENDS")
    if(arg_SHARED)
        add_library(${name} SHARED)
        add_dependencies(programs ${name})
        target_link_options(${name} PRIVATE LINKER:-Bsymbolic-functions)
        if(NOT TREVIK_SANITIZE)
            target_link_options(${name} PRIVATE LINKER:--no-undefined)
        endif()
    else()
        add_library(${name} STATIC)
    endif()
    if(arg_TREE)
        _sources_of_tree(tree)
        target_sources(${name} PRIVATE ${tree})
    endif()
    _set_up_target(${name} system_pch "${arg_SOURCES}" "${arg_DEPENDS}")
    set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ${TREVIK_SANITIZE})
endfunction()

# add_system_program(name SOURCES ... DEPENDS ...)
function(add_system_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "WINDOWS" "" "SOURCES;DEPENDS")
    add_executable(${name})
    _set_up_target(${name} system_pch "${arg_SOURCES}" "${arg_DEPENDS}")
    set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ${TREVIK_SANITIZE})
    add_dependencies(programs ${name})
endfunction()

# Sets room to the room whose tests the current folder holds: "engine/link" for src/engine/link/tests/supervision,
# and room_target to what builds them all: tests_of_engine_link. tests_of_engine builds those of each room in engine.
function(_find_room_of_tests)
    file(RELATIVE_PATH room ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REGEX REPLACE "/tests(/.*)?$" "" room ${room})
    string(REPLACE "/" "_" room_target tests_of_${room})
    set(room ${room} PARENT_SCOPE)
    set(room_target ${room_target} PARENT_SCOPE)
    set(target)
    string(REPLACE "/" ";" folders ${room})
    foreach(folder IN LISTS folders)
        set(outer ${target})
        string(JOIN _ target ${outer} ${folder})
        if(NOT TARGET tests_of_${target})
            add_custom_target(tests_of_${target})
            if(outer)
                add_dependencies(tests_of_${outer} tests_of_${target})
            endif()
        endif()
    endforeach()
endfunction()

# add_system_test(name [NETWORK | PROCESSES] [SANITIZE] [LONG] SOURCES ... DEPENDS ... NEEDS ...)
# The name is that of its folder: engine_link_supervision_test for src/engine/link/tests/supervision.
# Every test case runs in a process of its own with a private system root, labelled with its room.
#   NETWORK   it also gets a private network, in which the boards' addresses are local
#   PROCESSES it sees no process but its own: for what depends on whether a tester runs on this machine
#   SANITIZE  it also runs under the sanitizers: for whatever decodes outside bytes
#   LONG      it starts before the others, which then run beside it, and may take ten minutes
#   NEEDS     programs and libraries that it starts or loads by name
function(add_system_test name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "NETWORK;PROCESSES;SANITIZE;LONG;WINDOWS" "" "SOURCES;DEPENDS;NEEDS")
    _find_room_of_tests()
    if(TREVIK_SANITIZE AND NOT arg_SANITIZE)
        return()
    endif()
    add_executable(${name})
    add_dependencies(${room_target} ${name})
    _set_up_target(${name} test_pch "${arg_SOURCES}" "testing;${arg_DEPENDS}")
    target_compile_options(${name} PRIVATE -O0)
    if(arg_NEEDS)
        add_dependencies(${name} ${arg_NEEDS})
    endif()
    if(arg_NETWORK)
        set_target_properties(${name} PROPERTIES CROSSCOMPILING_EMULATOR ${PROJECT_SOURCE_DIR}/tools/private-network)
    elseif(arg_PROCESSES)
        set_target_properties(${name} PROPERTIES
            CROSSCOMPILING_EMULATOR "unshare;--map-root-user;--pid;--fork;--kill-child;--mount-proc")
    endif()
    set(limits TIMEOUT 180)
    if(arg_LONG)
        set(limits TIMEOUT 600 COST 100)
    endif()
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES
        PROPERTIES LABELS ${room} ${limits})
    # What stands for a program that isn't built, and fails, must fail when only its room's tests are asked for, too.
    file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/${name}_room.cmake
        "set_tests_properties(${name}_NOT_BUILT PROPERTIES LABELS ${room})\n")
    set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_CURRENT_BINARY_DIR}/${name}_room.cmake)
endfunction()

# add_system_test_program(name SOURCES ... DEPENDS ...): what a test starts that NEEDS it. ./run doesn't build it.
function(add_system_test_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "WINDOWS" "" "SOURCES;DEPENDS")
    add_executable(${name} EXCLUDE_FROM_ALL)
    _set_up_target(${name} system_pch "${arg_SOURCES}" "${arg_DEPENDS}")
endfunction()

# add_system_test_library(name SOURCES ... DEPENDS ...): what several tests share.
function(add_system_test_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "WINDOWS" "" "SOURCES;DEPENDS")
    add_library(${name} STATIC EXCLUDE_FROM_ALL)
    _set_up_target(${name} test_pch "${arg_SOURCES}" "GTest::gmock;${arg_DEPENDS}")
    target_compile_options(${name} PRIVATE -O0)
endfunction()

# add_system_benchmark(name SOURCES ... DEPENDS ...): written like a test and optimised like the system.
# Always built, so that it keeps compiling, but run only by ./bench.
function(add_system_benchmark name)
    if(NOT TREVIK_SANITIZE)
        cmake_parse_arguments(PARSE_ARGV 1 arg "WINDOWS" "" "SOURCES;DEPENDS")
        add_executable(${name} $<TARGET_OBJECTS:benchmark_figures>)
        _set_up_target(${name} system_pch "${arg_SOURCES}" "testing;${arg_DEPENDS}")
        set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/benchmarks)
    endif()
endfunction()
