# What makes builds short: precompiled standard headers, and ccache and mold where they are installed.
set(ZL_STANDARD_HEADERS
    <algorithm> <array> <cmath> <cstdio> <cstring> <functional> <map> <memory> <numeric> <optional>
    <set> <span> <string> <string_view> <unordered_map> <unordered_set> <vector>)

# Precompiles them for a target. For each file ccache would read all of what that makes, some 80 MB,
# unless a short text beside it says what it was made of.
function(precompile_standard_headers target)
  target_precompile_headers(${target} PRIVATE ${ZL_STANDARD_HEADERS} ${ARGN})
  file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum
       "${CMAKE_CXX_COMPILER_ID} ${CMAKE_CXX_COMPILER_VERSION}: ${ZL_STANDARD_HEADERS};${ARGN}\n")
endfunction()

# Paths below the source folder count as relative, so that several checkouts share one cache.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_PCH_EXTSUM=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

include(CheckLinkerFlag)
check_linker_flag(CXX -fuse-ld=mold HAS_MOLD)
if(HAS_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# A program need not be linked again when only the library has changed.
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
