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
    # What ccache needs to work with a precompiled header. Nothing laxer: a header that was saved while it was being
    # compiled once left wrong objects in the cache.
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env
        CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

find_program(MOLD mold)
find_program(LLD ld.lld)
if(MOLD AND CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 12.1)
    add_link_options(-fuse-ld=mold)
elseif(LLD)
    add_link_options(-fuse-ld=lld)
endif()

add_library(drovix_flags INTERFACE)
# Client and server must compute the same floats: no contraction, never fast-math.
target_compile_options(drovix_flags INTERFACE -Wall -Wextra -Wshadow=local -Werror -ffp-contract=off
    -Wno-missing-field-initializers)  # a value names the fields it sets: the rest has defaults
if(CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|AMD64")
    # Any processor since 2009. Entities find their components by counting bits, which needs the instruction.
    target_compile_options(drovix_flags INTERFACE -march=x86-64-v2)
endif()
if(SANITIZE)
    target_compile_options(drovix_flags INTERFACE -fsanitize=${SANITIZE} -fno-sanitize-recover=all
        -fno-omit-frame-pointer -O1 -UNDEBUG
        -Wno-maybe-uninitialized)  # g++ 12 sees ghosts in such builds
    target_link_options(drovix_flags INTERFACE -fsanitize=${SANITIZE})
endif()
target_include_directories(drovix_flags INTERFACE ${CMAKE_SOURCE_DIR})
target_link_libraries(drovix_flags INTERFACE Threads::Threads)

# The standard library, compiled once for everybody.
file(WRITE ${CMAKE_BINARY_DIR}/Std.cpp "")
add_library(drovix_std STATIC ${CMAKE_BINARY_DIR}/Std.cpp)
target_link_libraries(drovix_std PUBLIC drovix_flags)
target_precompile_headers(drovix_std PRIVATE ${CMAKE_SOURCE_DIR}/cmake/Std.h)
