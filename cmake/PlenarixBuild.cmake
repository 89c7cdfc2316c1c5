# Sources and include folders are found by folder: a new class touches its own pair of files and nothing else.

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Release)
endif()
# GCC 12 sees overlaps and overflows in plain string concatenation that are not there.
add_compile_options(-Wall -Wextra -Werror -Wno-unused-parameter -Wno-restrict -Wno-stringop-overflow)

# ccache with paths relative to the checkout, so that several checkouts share one cache.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=time_macros,pch_defines CCACHE_INODECACHE=1 ${CCACHE})
endif()
add_compile_options(-ffile-prefix-map=${PROJECT_SOURCE_DIR}/=)
find_program(LLD ld.lld)
if(LLD)
  add_link_options(-fuse-ld=lld)
endif()

# Headers of others that most sources read: they never change, so a header of ours rebuilds what includes it and no more.
file(STRINGS ${PROJECT_SOURCE_DIR}/platform/kernel/guard/KernelBasics.h STANDARD_HEADERS REGEX "^#include")
list(TRANSFORM STANDARD_HEADERS REPLACE "#include " "")
set(KERNEL_HEADERS ${STANDARD_HEADERS})
list(FILTER KERNEL_HEADERS INCLUDE REGEX "hxx")
list(FILTER STANDARD_HEADERS EXCLUDE REGEX "hxx")

function(plenarix_collect root sources folders)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${root}/*.cpp)
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${root}/*.h)
  set(paths)
  foreach(header IN LISTS headers)
    cmake_path(GET header PARENT_PATH folder)
    list(APPEND paths ${folder})
  endforeach()
  list(REMOVE_DUPLICATES paths)
  set(${sources} ${found} PARENT_SCOPE)
  set(${folders} ${paths} PARENT_SCOPE)
endfunction()

function(plenarix_public_folders target)
  foreach(folder IN LISTS ARGN)
    target_include_directories(${target} PUBLIC $<BUILD_INTERFACE:${folder}>)
  endforeach()
  target_include_directories(${target} INTERFACE $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/Plenarix>)
endfunction()
