# The shared library, and what `cmake --install` puts in place.

add_library(tamsket SHARED)
add_library(tamsket::tamsket ALIAS tamsket)
target_link_libraries(tamsket PRIVATE ${TAMSKET_FOLDERS})
target_include_directories(tamsket INTERFACE $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include>)

set(exports ${CMAKE_CURRENT_LIST_DIR}/exports.map)
set_target_properties(tamsket PROPERTIES VERSION ${PROJECT_VERSION} SOVERSION 0 LINKER_LANGUAGE CXX
                                         LINK_DEPENDS ${exports})
target_link_options(tamsket PRIVATE
  LINKER:--no-undefined
  LINKER:--version-script=${exports}
  # The library calls QkRetain all the time: directly, and not through the table of imports.
  LINKER:-Bsymbolic-functions
  # Its threads never end, so dlclose must not take their code away.
  LINKER:-z,nodelete)

include(GNUInstallDirs)
include(CMakePackageConfigHelpers)

install(TARGETS tamsket EXPORT tamsket INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(DIRECTORY include/tamsket TYPE INCLUDE)

set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/tamsket)
install(EXPORT tamsket NAMESPACE tamsket:: FILE tamsketConfig.cmake DESTINATION ${package_folder})
write_basic_package_version_file(tamsketConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${PROJECT_BINARY_DIR}/tamsketConfigVersion.cmake DESTINATION ${package_folder})

# The prefix is known only when the library is installed: `cmake --install --prefix` may change it.
install(CODE "
  set(PROJECT_DESCRIPTION \"${PROJECT_DESCRIPTION}\")
  set(PROJECT_VERSION ${PROJECT_VERSION})
  cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_PREFIX OUTPUT_VARIABLE prefix)
  cmake_path(APPEND libdir \"\\\${prefix}\" \"${CMAKE_INSTALL_LIBDIR}\")
  cmake_path(APPEND includedir \"\\\${prefix}\" \"${CMAKE_INSTALL_INCLUDEDIR}\")
  configure_file(\"${CMAKE_CURRENT_LIST_DIR}/tamsket.pc.in\" \"${PROJECT_BINARY_DIR}/tamsket.pc\" @ONLY)")
install(FILES ${PROJECT_BINARY_DIR}/tamsket.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
