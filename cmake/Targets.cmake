include(GoogleTest)

# Finds the sources of the current folder and its subfolders, except for program/ and those with a CMakeLists.txt.
function(project_sources result)
    file(GLOB_RECURSE sources RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS *.cpp)
    list(FILTER sources EXCLUDE REGEX "^program/")
    file(GLOB others RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(other IN LISTS others)
        get_filename_component(folder ${other} DIRECTORY)
        list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endforeach()
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Builds a shared library from the current folder. The arguments after its name are the libraries to link.
function(project_library name)
    project_sources(sources)
    add_library(${name} SHARED ${sources})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR})
    target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# Builds the tests of a library: one program from all sources in tests/<folder>, except for module/ and fuzz/. They run
# in the root of the repository. gtest is linked without find_package, so everything else can be built without it.
function(project_tests folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/tests/${folder}/(module|fuzz)/")
    add_executable(test_${folder} EXCLUDE_FROM_ALL ${sources})
    target_include_directories(test_${folder} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
    target_link_libraries(test_${folder} PRIVATE ${ARGN} gtest gtest_main)
    if(SANITIZE AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
        target_compile_options(test_${folder} PRIVATE -Wno-maybe-uninitialized) # false alarms of g++ 12 in std::regex
    endif()
    add_dependencies(tests test_${folder})
    gtest_discover_tests(test_${folder} TEST_PREFIX ${folder}. WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
        DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300
        ENVIRONMENT "LSAN_OPTIONS=suppressions='${PROJECT_SOURCE_DIR}/tests/leaks.supp':print_suppressions=0")
endfunction()

# Builds the fuzz targets of a library: one program for each source in tests/<folder>/fuzz. All tests are linked to
# them, because they use the same helpers.
function(project_fuzz folder)
    file(GLOB targets CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/fuzz/*.cpp)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/tests/${folder}/(module|fuzz)/")
    add_library(fuzz_${folder} OBJECT EXCLUDE_FROM_ALL ${sources})
    target_include_directories(fuzz_${folder} PUBLIC ${PROJECT_SOURCE_DIR}/tests)
    target_link_libraries(fuzz_${folder} PUBLIC ${ARGN} gtest)
    foreach(target IN LISTS targets)
        get_filename_component(name ${target} NAME_WE)
        add_executable(fuzz_${folder}_${name} EXCLUDE_FROM_ALL ${target})
        target_link_libraries(fuzz_${folder}_${name} PRIVATE fuzz_${folder})
        target_link_options(fuzz_${folder}_${name} PRIVATE -fsanitize=fuzzer)
        add_dependencies(fuzz fuzz_${folder}_${name})
    endforeach()
endfunction()

# Builds the benchmarks of a library: one program from all sources in bench/<folder>.
function(project_bench folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/${folder}/*.cpp)
    add_executable(bench_${folder} EXCLUDE_FROM_ALL ${sources} ${PROJECT_SOURCE_DIR}/bench/Bench.cpp)
    target_include_directories(bench_${folder} PRIVATE ${PROJECT_SOURCE_DIR})
    target_link_libraries(bench_${folder} PRIVATE ${ARGN})
    add_dependencies(benchmarks bench_${folder})
endfunction()

add_custom_target(tests)
add_custom_target(fuzz)
add_custom_target(benchmarks)
