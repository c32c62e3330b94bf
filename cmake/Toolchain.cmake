set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Programs and the libraries that they load by name lie side by side.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)

add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual
    # Records are filled with designated initialisers that name only what matters.
    -Wno-missing-field-initializers
    # Board codes and stored values must not depend on the processor that computed them.
    -ffp-contract=off
    -fno-semantic-interposition)
add_compile_definitions(QT_NO_KEYWORDS)
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
    add_compile_options(-Wshadow -Wimplicit-fallthrough -Wtype-limits)
else()
    add_compile_options(-Wshadow=local)
endif()

if(TREVIK_SANITIZE)
    set(sanitizers -fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all)
    add_compile_options(${sanitizers} -Og -g1 -fno-omit-frame-pointer -D_GLIBCXX_ASSERTIONS)
    add_link_options(${sanitizers})
elseif(TREVIK_SANITIZE_THREADS)
    add_compile_options(-fsanitize=thread -O1 -g1 -fno-omit-frame-pointer)
    add_link_options(-fsanitize=thread)
elseif(NOT CMAKE_BUILD_TYPE)
    add_compile_options(-O2 -g1)
endif()

find_program(CCACHE ccache)
if(CCACHE)
    # Without the inode cache, every compilation would hash the precompiled header anew.
    set(CMAKE_CXX_COMPILER_LAUNCHER env
        CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_INODECACHE=1 CCACHE_PCH_EXTSUM=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
    if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
        add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
        # As ccache knows it, which then finds what another work tree has compiled.
        set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -include-pch <PCH_FILE>)
    else()
        add_compile_options(-fpch-preprocess)
    endif()
endif()

if(TREVIK_WERROR)
    list(PREPEND CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/tools/warnings-as-errors)
endif()

# The linker of the compiler's own release. GCC finds it only as a program "ld.lld" in a folder that it is told.
# mold isn't used: that of Debian 12 now and then makes a program that doesn't start.
find_program(LLD NAMES ld.lld-19 ld.lld)
if(LLD)
    file(REAL_PATH ${LLD} lld)
    cmake_path(GET lld PARENT_PATH lld_folder)
    add_link_options(-fuse-ld=lld -B${lld_folder})
endif()
