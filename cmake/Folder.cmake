# tamsket_folder(NAME
#   SOURCES file.cpp ...      what the library is made of
#   TESTS file_test.cpp ...   tests, built into one program named NAME_tests
#   SUBFOLDERS folder ...     each of which names more of both with tamsket_subfolder
#   DEPENDS folder ...        the lower folders that this one may use
#   LIBRARIES library ...)    what the folder links from outside
#
# Makes one object library a folder. Whoever links it gets the objects of the lower folders too.
function(tamsket_folder name)
  cmake_parse_arguments(arg "" "" "SOURCES;TESTS;SUBFOLDERS;DEPENDS;LIBRARIES" ${ARGN})

  add_library(${name} OBJECT)
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
  target_link_libraries(${name} PUBLIC ${arg_DEPENDS} ${arg_LIBRARIES} Threads::Threads)
  tamsket_use_precompiled(${name} source_headers)

  # Objects do not travel through an object library that links another, so every program names all
  # folders. The folders are added in their order, lowest first.
  set_property(GLOBAL APPEND PROPERTY TAMSKET_FOLDERS ${name})
  get_property(folders GLOBAL PROPERTY TAMSKET_FOLDERS)

  if(TAMSKET_TESTS)
    add_executable(${name}_tests)
    target_link_libraries(${name}_tests PRIVATE ${folders} test_main)
    tamsket_use_precompiled(${name}_tests test_headers)
    # The ordinary user that root's tests run as may have no way into the build folder.
    gtest_discover_tests(${name}_tests TEST_PREFIX ${name}. DISCOVERY_TIMEOUT 60 WORKING_DIRECTORY /tmp
                         PROPERTIES TIMEOUT 300)
  endif()

  tamsket_subfolder(${name} SOURCES ${arg_SOURCES} TESTS ${arg_TESTS})
  foreach(subfolder IN LISTS arg_SUBFOLDERS)
    add_subdirectory(${subfolder})
  endforeach()
endfunction()

# tamsket_subfolder(NAME SOURCES file.cpp ... TESTS file_test.cpp ...) adds to the folder NAME.
function(tamsket_subfolder name)
  cmake_parse_arguments(arg "" "" "SOURCES;TESTS" ${ARGN})
  target_sources(${name} PRIVATE ${arg_SOURCES})
  if(TAMSKET_TESTS)
    target_sources(${name}_tests PRIVATE ${arg_TESTS})
  endif()
endfunction()
