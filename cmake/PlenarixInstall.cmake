# `find_package(Plenarix)` gives the target Plenarix::Plenarix. All headers land in one folder.
# Those named …Kernel.h need the headers of the geometry kernel too.
include(CMakePackageConfigHelpers)

# A program that calls only the one finds the other, wherever both are installed.
set_target_properties(Plenarix PlenarixPlatform ZavRefeatureTestFrame PROPERTIES INSTALL_RPATH "$ORIGIN"
                      BUILD_WITH_INSTALL_RPATH ON)
install(TARGETS Plenarix PlenarixPlatform EXPORT PlenarixTargets LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(TARGETS ZavRefeatureTestFrame LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})  # loaded, never linked
install(EXPORT PlenarixTargets NAMESPACE Plenarix:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Plenarix)
file(GLOB_RECURSE PUBLIC_HEADERS ${PROJECT_SOURCE_DIR}/platform/*.h ${PROJECT_SOURCE_DIR}/Plenarix/exported/*.h)
install(FILES ${PUBLIC_HEADERS} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/Plenarix)
configure_package_config_file(${CMAKE_CURRENT_LIST_DIR}/PlenarixConfig.cmake.in PlenarixConfig.cmake
  INSTALL_DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Plenarix)
write_basic_package_version_file(PlenarixConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${PROJECT_BINARY_DIR}/PlenarixConfig.cmake ${PROJECT_BINARY_DIR}/PlenarixConfigVersion.cmake
  DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Plenarix)
