include(CMakeFindDependencyMacro)
find_dependency(PkgConfig)
pkg_check_modules(TIRPC REQUIRED IMPORTED_TARGET libtirpc)
include(${CMAKE_CURRENT_LIST_DIR}/zl-targets.cmake)
