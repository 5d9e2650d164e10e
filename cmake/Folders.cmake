# A folder is a library; what lies below tests/ and bench/ under the same path belongs to it.

set(DROVIX_HEADER drovix_std)  # the target whose precompiled header the next targets use

function(drovix_target name)
    target_link_libraries(${name} PUBLIC drovix_flags)
    target_precompile_headers(${name} REUSE_FROM ${DROVIX_HEADER})
endfunction()

function(drovix_sources result folder)
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
    set(${result} ${found} PARENT_SCOPE)
endfunction()

# Files of one folder are compiled together, up to seven at a time, which halves the build: most of a small file's time
# goes into headers that its neighbours include as well. So what .cpp files of one folder keep to themselves needs
# different names. Files in DROVIX_ALONE stay apart.
function(drovix_join result)
    set(folders "")
    set(joined "")
    foreach(file ${${result}})
        cmake_path(RELATIVE_PATH file BASE_DIRECTORY ${CMAKE_SOURCE_DIR})
        cmake_path(GET file PARENT_PATH folder)
        if(file IN_LIST DROVIX_ALONE)
            list(APPEND joined ${file})
        else()
            list(APPEND folders ${folder})
            list(APPEND files_${folder} ${file})
        endif()
    endforeach()
    list(REMOVE_DUPLICATES folders)
    foreach(folder ${folders})
        drovix_batches(batches ${folder} ${files_${folder}})
        list(APPEND joined ${batches})
    endforeach()
    set(${result} ${joined} PARENT_SCOPE)
endfunction()

# Files that include up to seven others each. CMake's own unity build would name them by their whole path, and no clone
# could use what another one has in the compiler's cache.
function(drovix_batches result name)
    set(batches "")
    set(files "")
    list(GET ARGN -1 last)
    foreach(file ${ARGN})
        list(APPEND files ${file})
        list(LENGTH files size)
        # A file's own name decides whether a batch ends with it, so a new file changes one batch and not all after it.
        cmake_path(GET file STEM stem)
        string(MD5 hash ${stem})
        if(NOT hash MATCHES "^[01]" AND size LESS 7 AND NOT file STREQUAL last)
            continue()
        endif()
        if(size GREATER 1)
            list(TRANSFORM files REPLACE ".+" "#include \"\\0\"\n")
            string(JOIN "" includes ${files})
            set(file ${CMAKE_BINARY_DIR}/together/${name}/${stem}.cpp)
            # An error about equal names cites the #line. The warning takes .cpp files for headers here.
            file(CONFIGURE OUTPUT ${file} CONTENT "#pragma GCC diagnostic ignored \"-Wsubobject-linkage\"
#line 1 \"files that are compiled together, so their names must differ (docs/architecture.md)\"\n${includes}")
        endif()
        list(APPEND batches ${file})
        set(files "")
    endforeach()
    set(${result} ${batches} PARENT_SCOPE)
endfunction()

# drovix_library(tools/inspect FROM tools/inspect USES app LIBRARIES z): all .cpp files of a folder, new ones included,
# but for a Main.cpp and modules, which are loaded at run time. JOINED: compiled together.
function(drovix_library folder)
    cmake_parse_arguments(ARG "JOINED" "FROM" "USES;LIBRARIES" ${ARGN})
    string(REPLACE "/" "_" name ${folder})
    string(REPLACE "/" "_" uses "${ARG_USES}")
    drovix_sources(sources ${ARG_FROM})
    list(REMOVE_ITEM sources ${CMAKE_SOURCE_DIR}/${ARG_FROM}/Main.cpp)
    list(FILTER sources EXCLUDE REGEX "/${ARG_FROM}/.*/module/")
    if(ARG_JOINED)
        drovix_join(sources)
    endif()
    if(sources)
        add_library(${name} STATIC ${sources})
        drovix_target(${name})
        target_link_libraries(${name} PUBLIC ${uses} PRIVATE ${ARG_LIBRARIES})
    else()
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE ${uses})
    endif()
    set_property(GLOBAL APPEND PROPERTY DROVIX_FOLDERS ${folder})
endfunction()

# drovix_folder(gameplay/combat LIBRARIES z): a folder of src/ that stands on all those before it.
function(drovix_folder folder)
    drovix_library(${folder} JOINED FROM src/${folder} USES ${DROVIX_LAST_FOLDER} ${ARGN})
    set(DROVIX_LAST_FOLDER ${folder} PARENT_SCOPE)
endfunction()

# A file for the target that includes every .inc file of a folder, so that a new list needs no line elsewhere.
function(drovix_join_lists target file)
    cmake_parse_arguments(ARG "" "FROM" "" ${ARGN})
    file(GLOB lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR}/${ARG_FROM}/*.inc)
    list(TRANSFORM lists REPLACE ".+" "#include \"\\0\"\n")
    string(JOIN "" text ${lists})
    file(CONFIGURE OUTPUT generated/lists/${file} CONTENT "${text}")
    target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/generated/lists)
endfunction()

# drovix_program(inspect FROM tools/Inspect.cpp USES app)
function(drovix_program name)
    cmake_parse_arguments(ARG "" "" "FROM;USES" ${ARGN})
    add_executable(${name} ${ARG_FROM})
    drovix_target(${name})
    string(REPLACE "/" "_" uses "${ARG_USES}")
    target_link_libraries(${name} PRIVATE ${uses})
endfunction()

# The limit for a test, in seconds. It only ends tests that are stuck: a slow machine with other work needs ten times as
# long as ours.
set(DROVIX_TEST_LIMIT 7200)

# The tests of a program that takes minutes under the sanitizers: in parts, side by side, and started before all others.
function(drovix_long_test name program parts)
    math(EXPR last "${parts} - 1")
    foreach(part RANGE ${last})
        add_test(NAME ${name}_${part} COMMAND ${program} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
        set_tests_properties(${name}_${part} PROPERTIES
            ENVIRONMENT "GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${part}" TIMEOUT ${DROVIX_TEST_LIMIT} COST 300)
    endforeach()
endfunction()

# One test program and one benchmark program a folder, from tests/<folder>/ and bench/<folder>/. The programs of the
# folders listed as ALONE are linked with their folder only, the others with the whole program and its services.
function(drovix_tests)
    cmake_parse_arguments(ARG "" "" "ALONE;LONG" ${ARGN})
    find_package(benchmark REQUIRED)
    get_property(folders GLOBAL PROPERTY DROVIX_FOLDERS)
    foreach(folder ${folders})
        string(REPLACE "/" "_" name ${folder})
        set(uses ${name})
        if(NOT folder IN_LIST ARG_ALONE)
            list(APPEND uses tests_support)
        endif()

        drovix_sources(sources tests/${folder})
        if(sources)
            drovix_join(sources)
            set(DROVIX_HEADER drovix_gtest)
            drovix_program(${name}_test FROM ${sources} USES ${uses} drovix_test_flags GTest::gtest_main)
            if(folder IN_LIST ARG_LONG)
                drovix_long_test(${name} ${name}_test 4)
            else()
                add_test(NAME ${name} COMMAND ${name}_test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
                set_tests_properties(${name} PROPERTIES TIMEOUT ${DROVIX_TEST_LIMIT})
            endif()
        endif()

        drovix_sources(sources bench/${folder})
        if(sources AND NOT SANITIZE)  # which would only measure the sanitizer
            set(DROVIX_HEADER drovix_std)
            drovix_program(${name}_bench FROM ${sources} USES ${uses} GTest::gtest benchmark::benchmark_main)
        endif()
    endforeach()
endfunction()

# One program for each fuzz/<Name>Fuzz.cpp: <name>_fuzz. fuzz/Driver.cpp says how they are run.
function(drovix_fuzzers)
    file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/fuzz/*Fuzz.cpp)
    add_library(fuzz_driver STATIC fuzz/Driver.cpp)
    drovix_target(fuzz_driver)
    target_link_libraries(fuzz_driver PRIVATE fuzz_ways)
    foreach(file ${files})
        string(REGEX REPLACE ".*/(.*)Fuzz.cpp" "\\1_fuzz" name ${file})
        string(TOLOWER ${name} name)
        drovix_program(${name} FROM ${file} ${ARGN} fuzz_driver)
        add_test(NAME ${name} COMMAND ${name} 2000 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    endforeach()
endfunction()
