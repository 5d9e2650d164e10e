# Compiler, linker and flags that every target shares.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR})
set(THREADS_PREFER_PTHREAD_FLAG ON)
find_package(Threads REQUIRED)

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "" FORCE)
endif()
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1 -DNDEBUG")

# address;undefined or thread. Such a build is a debug build too: it keeps its assertions.
set(SANITIZE "" CACHE STRING "Sanitizers to build with, separated by commas")

find_program(CCACHE ccache)
if(CCACHE)
    # Without the two kinds of sloppiness, ccache doesn't work with a precompiled header. Don't allow it more: a header
    # that was saved while it was being compiled once left wrong objects in the cache. With relative paths, all build
    # folders and clones share it.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros
        CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1 CCACHE_DEPEND=1 ${CCACHE})
endif()

find_program(MOLD mold)
find_program(LLD ld.lld)
if(MOLD AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 12.1)
    add_link_options(-fuse-ld=mold)
    # The linker keeps the first copy of an inline function. Tests are compiled without optimisation, so the libraries
    # come before them: otherwise the game is up to twice as slow in its tests. Only mold allows this order.
    set(CMAKE_CXX_LINK_EXECUTABLE "<CMAKE_CXX_COMPILER> <FLAGS> <CMAKE_CXX_LINK_FLAGS> <LINK_FLAGS> <LINK_LIBRARIES> \
<OBJECTS> -o <TARGET>")
elseif(LLD)
    add_link_options(-fuse-ld=lld)
endif()

add_library(drovix_flags INTERFACE)
# Client and server must compute the same floats: no contraction, never fast-math.
target_compile_options(drovix_flags INTERFACE -Wall -Wextra -Wshadow=local -Werror -ffp-contract=off
    -Wno-missing-field-initializers  # a value names the fields it sets: the rest has defaults
    -Wno-dangling-reference)         # g++ 13 and later report sound code
if(CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|AMD64")
    # Any processor since 2009. Entities find their components by counting bits, which needs the instruction.
    target_compile_options(drovix_flags INTERFACE -march=x86-64-v2)
endif()
if(SANITIZE)
    target_compile_options(drovix_flags INTERFACE -fsanitize=${SANITIZE} -fno-sanitize-recover=all
        -fno-omit-frame-pointer -O1 -UNDEBUG
        -Wno-maybe-uninitialized)  # g++ 12 sees ghosts in such builds
    target_link_options(drovix_flags INTERFACE -fsanitize=${SANITIZE})
    # At fixed addresses and with packed debug information, a program is a third smaller: such builds fill a disk.
    target_link_options(drovix_flags INTERFACE $<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>
        -Wl,--compress-debug-sections=zlib)
endif()

# This library watches the program and must not watch itself, so it takes none of the flags.
add_library(fuzz_ways STATIC fuzz/Ways.cpp)
set_target_properties(fuzz_ways PROPERTIES POSITION_INDEPENDENT_CODE ON)  # for the modules
target_include_directories(fuzz_ways PRIVATE ${CMAKE_SOURCE_DIR})
option(FUZZ "Fuzzers see which inputs find new ways through the code" OFF)
if(FUZZ)
    target_compile_options(drovix_flags INTERFACE -fsanitize-coverage=trace-pc)
    target_link_libraries(drovix_flags INTERFACE fuzz_ways)
endif()

target_include_directories(drovix_flags INTERFACE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
target_link_libraries(drovix_flags INTERFACE Threads::Threads)

# Without optimisation, tests compile in less than half the time; what they test is still optimised.
find_package(GTest REQUIRED)
add_library(drovix_test_flags INTERFACE)
target_compile_options(drovix_test_flags INTERFACE -O0)
target_link_libraries(drovix_test_flags INTERFACE GTest::gtest)

# Headers that nearly every file includes are compiled once. They are named in angle brackets, so that no path becomes
# part of the cache's key.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS cmake/Std.h)
file(CONFIGURE OUTPUT Empty.cpp CONTENT "")
function(drovix_precompile name)
    cmake_parse_arguments(ARG "" "" "HEADERS;USES" ${ARGN})
    add_library(${name} STATIC ${CMAKE_BINARY_DIR}/Empty.cpp)
    target_link_libraries(${name} PUBLIC drovix_flags ${ARG_USES})
    target_precompile_headers(${name} PRIVATE <cmake/Std.h> ${ARG_HEADERS})
    # The cache reads this in place of 100 MB for every file: a hit takes 0.02 s instead of 0.4.
    file(SHA256 ${CMAKE_SOURCE_DIR}/cmake/Std.h sum)
    file(CONFIGURE OUTPUT CMakeFiles/${name}.dir/cmake_pch.hxx.gch.sum CONTENT "${sum} ${ARG_HEADERS} ${GTest_VERSION}")
endfunction()
drovix_precompile(drovix_std)
drovix_precompile(drovix_gtest HEADERS <gtest/gtest.h> <gmock/gmock.h> USES drovix_test_flags)
