# `find_package(Plenarix)` gives the target Plenarix::Plenarix, which brings the headers of the geometry kernel along.
# All headers land in one folder.
include(CMakePackageConfigHelpers)

# Headers for callers, and whatever these name: what they include, and classes that their functions hand out.
function(plenarix_reached_headers result)
  file(GLOB_RECURSE all CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/platform/*.h ${PROJECT_SOURCE_DIR}/Plenarix/exported/*.h)
  set(todo)
  foreach(header IN LISTS all)
    cmake_path(GET header FILENAME name)
    set(path_of_${name} ${header})
    if(header MATCHES "/Plenarix/exported/")
      list(APPEND todo ${name})
    endif()
  endforeach()
  list(APPEND todo ${ARGN})
  set(reached)
  while(todo)
    list(POP_FRONT todo name)
    if(seen_${name} OR NOT path_of_${name})
      continue()
    endif()
    set(seen_${name} TRUE)
    list(APPEND reached ${path_of_${name}})
    file(STRINGS ${path_of_${name}} lines REGEX "^(#include \"|class [A-Za-z0-9_]+;|struct [A-Za-z0-9_]+;)")
    foreach(line IN LISTS lines)
      if(line MATCHES "^#include \"([^\"]+)\"")
        list(APPEND todo ${CMAKE_MATCH_1})
      elseif(line MATCHES "^[a-z]+ ([A-Za-z0-9_]+)")
        set(named ${CMAKE_MATCH_1}.h)  # the next match empties what this one found
        if(NOT path_of_${named} MATCHES "/kernel/")
          list(APPEND todo ${named})
        endif()
      endif()
    endforeach()
  endwhile()
  set(${result} ${reached} PARENT_SCOPE)
endfunction()

# The second line: services of the platform that no operator names.
plenarix_reached_headers(PUBLIC_HEADERS
  ZavBodyKernel.h ZavDRepNavigator.h ZavDRepNavigatorInterface.h ZavFillDictionary.h ZavForgetRemoved.h ZavHostProcess.h
  ZavHoxReplay.h ZavMessageCatalogue.h ZavRecognizers.h ZavSessionReplay.h ZavWholeShape.h ZavfynContext.h)

# A program that calls only the one library finds the other, wherever both are installed.
set_target_properties(Plenarix PlenarixPlatform ZavRefeatureTestFrame PROPERTIES INSTALL_RPATH "$ORIGIN"
  BUILD_WITH_INSTALL_RPATH ON)
set_target_properties(Plenarix PlenarixPlatform PROPERTIES
  VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR}.${PROJECT_VERSION_MINOR})
install(TARGETS Plenarix PlenarixPlatform EXPORT PlenarixTargets LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(TARGETS ZavRefeatureTestFrame LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})  # loaded, never linked
install(EXPORT PlenarixTargets NAMESPACE Plenarix:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Plenarix)
install(FILES ${PUBLIC_HEADERS} ${PROJECT_SOURCE_DIR}/Plenarix/exported/README.md
  DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/Plenarix)
install(DIRECTORY ${PROJECT_SOURCE_DIR}/examples DESTINATION ${CMAKE_INSTALL_DATADIR}/Plenarix)
configure_package_config_file(${CMAKE_CURRENT_LIST_DIR}/PlenarixConfig.cmake.in PlenarixConfig.cmake
  INSTALL_DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Plenarix)
write_basic_package_version_file(PlenarixConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${PROJECT_BINARY_DIR}/PlenarixConfig.cmake ${PROJECT_BINARY_DIR}/PlenarixConfigVersion.cmake
  DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Plenarix)
