# Libraries, headers and a CMake package: find_package(ZelVizBase) gives the target ZelVizBase::ZelVizBase, which brings
# all that a program with windows needs. The whole may be moved to another folder.
include(CMakePackageConfigHelpers)

target_link_libraries(ZelVizBase INTERFACE $<INSTALL_INTERFACE:ZelVizBase::Windows>)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/ZelVizBase)
install(TARGETS ZelPlatform ZelVizBase EXPORT ZelVizBaseTargets LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(DIRECTORY platform kernel DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/ZelVizBase
        FILES_MATCHING PATTERN "*.h" PATTERN "*.inl")
install(DIRECTORY data/ DESTINATION ${CMAKE_INSTALL_LIBDIR}/${ZEL_OWN_FOLDER})
install(EXPORT ZelVizBaseTargets NAMESPACE ZelVizBase:: DESTINATION ${package})
configure_package_config_file(cmake/ZelVizBaseConfig.cmake.in ${CMAKE_BINARY_DIR}/ZelVizBaseConfig.cmake
                              INSTALL_DESTINATION ${package})
write_basic_package_version_file(${CMAKE_BINARY_DIR}/ZelVizBaseConfigVersion.cmake COMPATIBILITY SameMinorVersion)

# The same for other build systems, through pkg-config.
file(RELATIVE_PATH ZEL_BACK_TO_PREFIX /${CMAKE_INSTALL_LIBDIR}/pkgconfig /)
configure_file(cmake/ZelVizBase.pc.in ${CMAKE_BINARY_DIR}/ZelVizBase.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/ZelVizBase.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
install(FILES ${CMAKE_BINARY_DIR}/ZelVizBaseConfig.cmake ${CMAKE_BINARY_DIR}/ZelVizBaseConfigVersion.cmake
        DESTINATION ${package})
