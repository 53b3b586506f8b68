# What keeps a build short: a compiler cache, precompiled headers, little debug information and a
# fast linker. The library builds without the cache and the linker too.

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # Paths are made relative to the checkout, so that checkouts in different folders share objects.
  # The depend mode spares a miss the preprocessor, and the inode cache hashing 100 MB of
  # precompiled headers for each file. The sloppiness is what ccache asks for before it takes those.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_INODECACHE=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

include(CheckLinkerFlag)
check_linker_flag(CXX -fuse-ld=lld TAMSKET_HAS_LLD)
if(TAMSKET_HAS_LLD)
  add_link_options(-fuse-ld=lld)
endif()

# Makes an object library that only precompiles these headers, for others to reuse. GCC takes a
# precompiled header only with the same options, so its users link it to get them.
function(tamsket_precompiled name)
  cmake_parse_arguments(arg "" "" "HEADERS;OPTIONS;LIBRARIES" ${ARGN})
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  target_precompile_headers(${name} PRIVATE ${arg_HEADERS})
  target_compile_options(${name} PUBLIC ${arg_OPTIONS})
  target_link_libraries(${name} PUBLIC ${arg_LIBRARIES})
endfunction()

function(tamsket_use_precompiled target name)
  target_link_libraries(${target} PRIVATE ${name})
  target_precompile_headers(${target} REUSE_FROM ${name})
endfunction()

set(standard_headers
    <algorithm> <array> <atomic> <chrono> <cmath> <condition_variable> <cstring> <deque>
    <functional> <map> <memory> <mutex> <optional> <set> <span> <string> <string_view>
    <unordered_map> <unordered_set> <variant> <vector>)

# Measured: this halves the time of a file; the project's own headers added nothing to that.
tamsket_precompiled(source_headers HEADERS ${standard_headers})

if(TAMSKET_TESTS)
  # Tests gain nothing from being optimised. They are programs, which would get -fPIE by themselves.
  tamsket_precompiled(test_headers
    HEADERS ${standard_headers} <filesystem> <fstream> <random> <thread> <gmock/gmock.h>
    OPTIONS -O0 -fPIC
    LIBRARIES GTest::gtest GTest::gmock)
endif()
