# Libraries, headers and a CMake package: find_package(ZelVizBase) gives the target ZelVizBase::ZelVizBase.
include(CMakePackageConfigHelpers)

install(TARGETS ZelPlatform ZelVizBase EXPORT ZelVizBaseTargets LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(DIRECTORY platform kernel DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/ZelVizBase FILES_MATCHING PATTERN "*.h")
install(DIRECTORY data/ DESTINATION ${CMAKE_INSTALL_LIBDIR}/ZelVizBase)
install(EXPORT ZelVizBaseTargets NAMESPACE ZelVizBase:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/ZelVizBase
        FILE ZelVizBaseConfig.cmake)
write_basic_package_version_file(${CMAKE_BINARY_DIR}/ZelVizBaseConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${CMAKE_BINARY_DIR}/ZelVizBaseConfigVersion.cmake
        DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/ZelVizBase)
