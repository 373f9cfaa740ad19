# What `cmake --install` puts in place: the headers, the library, its reference, the task files, zl.pc
# and a CMake package.
include(GNUInstallDirs)
include(CMakePackageConfigHelpers)

target_compile_features(zl INTERFACE cxx_std_17) # for clients in C++
install(TARGETS zl EXPORT zl-targets)
install(DIRECTORY include/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(DIRECTORY ${CMAKE_BINARY_DIR}/reference DESTINATION ${CMAKE_INSTALL_DOCDIR} OPTIONAL)
install(DIRECTORY examples/tasks DESTINATION ${CMAKE_INSTALL_DATADIR}/zl)

# The prefix is told relative to zl.pc, so that what is installed may be moved.
file(RELATIVE_PATH prefix_from_pc /${CMAKE_INSTALL_LIBDIR}/pkgconfig /)
configure_file(cmake/zl.pc.in zl.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/zl.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

set(package ${CMAKE_INSTALL_LIBDIR}/cmake/zl)
install(EXPORT zl-targets NAMESPACE zl:: DESTINATION ${package})
install(FILES cmake/zl-config.cmake DESTINATION ${package})
write_basic_package_version_file(zl-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_BINARY_DIR}/zl-config-version.cmake DESTINATION ${package})
