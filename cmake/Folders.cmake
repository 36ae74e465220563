# Sources are found by folder: a new file joins the build without an edit here.

# A shared library from all sources below a folder; headers are included from the project's root.
function(zel_library name folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  add_library(${name} SHARED ${sources})
  target_include_directories(${name} PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}>
                                            $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/ZelVizBase>)
  target_compile_features(${name} PUBLIC cxx_std_20)
  # A library calls its own functions, whatever the application has of the same name.
  target_link_options(${name} PRIVATE -Wl,--no-allow-shlib-undefined -Wl,-Bsymbolic-functions)
  # Another minor version is another interface: programs keep theirs.
  set_target_properties(${name} PROPERTIES VERSION ${PROJECT_VERSION}
                                           SOVERSION ${ZEL_VERSION})
endfunction()

# The libraries find their data in a folder beside them, here as after an installation.
file(MAKE_DIRECTORY ${CMAKE_LIBRARY_OUTPUT_DIRECTORY})
set(ZEL_VERSION ${PROJECT_VERSION_MAJOR}.${PROJECT_VERSION_MINOR})
set(ZEL_OWN_FOLDER ZelVizBase-${ZEL_VERSION})
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/data ${CMAKE_LIBRARY_OUTPUT_DIRECTORY}/${ZEL_OWN_FOLDER} SYMBOLIC)

# A library that the kernel loads by name at run time; called from the CMakeLists.txt of a folder of plugins/.
# zel_plugin(NAME [libraries to link ...]) takes the sources of that folder.
function(zel_plugin name)
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  add_library(${name} SHARED ${sources})
  target_link_libraries(${name} PRIVATE ZelVizBase ${ARGN})
  set_target_properties(${name} PROPERTIES INSTALL_RPATH "$ORIGIN/..")
  install(TARGETS ${name} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}/${ZEL_OWN_FOLDER})
  set_property(GLOBAL APPEND PROPERTY ZEL_PLUGINS ${name})
  cmake_path(GET CMAKE_CURRENT_SOURCE_DIR FILENAME folder)
  set_property(GLOBAL PROPERTY ZEL_PLUGIN_OF_test_plugins_${folder} ${name})
endfunction()

# Every folder below the given one that has a CMakeLists.txt.
function(zel_add_subfolders folder)
  file(GLOB lists CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*/CMakeLists.txt)
  foreach(list ${lists})
    cmake_path(GET list PARENT_PATH subfolder)
    add_subdirectory(${subfolder})
  endforeach()
endfunction()

function(zel_test_program name)
  add_executable(${name} ${ARGN})
  # Motif before Xt: its shells replace Xt's of the same name.
  target_link_libraries(${name} PRIVATE ZelVizBase ZelTestSupport GTest::gtest GTest::gmock GTest::gtest_main
                                        ${MOTIF_LIBRARIES} X11::Xt X11::X11 ${CMAKE_DL_LIBS})
  get_property(plugins GLOBAL PROPERTY ZEL_PLUGINS)
  if(plugins)
    add_dependencies(${name} ${plugins})
  endif()
  get_property(tested GLOBAL PROPERTY ZEL_PLUGIN_OF_${name}) # tests/plugins/NAME may use the classes of plugins/NAME
  if(tested)
    target_link_libraries(${name} PRIVATE ${tested})
  endif()
  add_test(NAME ${name} COMMAND ${name})
  # Without that extension, Mesa asks as much of framebuffers as GL 3.3 and the drivers of some cards do.
  set_tests_properties(${name} PROPERTIES TIMEOUT 3600
                                          ENVIRONMENT MESA_EXTENSION_OVERRIDE=-GL_ARB_ES2_compatibility)
endfunction()

# One test program for each folder of tests/, and one for each file of tests/alone (cases that need a process of
# their own). tests/support is what they share; each file of tests/libraries is a library that tests load by name.
function(zel_tests)
  find_package(GTest REQUIRED)
  find_package(X11 REQUIRED COMPONENTS Xcomposite)
  set(root ${PROJECT_SOURCE_DIR}/tests)
  file(GLOB_RECURSE support CONFIGURE_DEPENDS ${root}/support/*.cpp)
  add_library(ZelTestSupport OBJECT ${support}) # all of it in every program: nobody calls LeakCheck.cpp by name
  target_link_libraries(ZelTestSupport PUBLIC ZelVizBase ZelSampleAssembly X11::Xcomposite)

  file(GLOB libraries CONFIGURE_DEPENDS ${root}/libraries/*.cpp)
  foreach(source ${libraries})
    cmake_path(GET source STEM name)
    add_library(${name} SHARED ${source})
    target_link_libraries(${name} PRIVATE ZelVizBase)
    set_property(GLOBAL APPEND PROPERTY ZEL_PLUGINS ${name})
  endforeach()

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${root} ${root}/platform/*.cpp ${root}/kernel/*.cpp
                                                               ${root}/plugins/*.cpp)
  foreach(source ${sources})
    cmake_path(GET source PARENT_PATH folder)
    string(REPLACE "/" "_" program ${folder})
    list(APPEND programs ${program})
    list(APPEND ${program}_sources ${root}/${source})
  endforeach()
  list(REMOVE_DUPLICATES programs)
  foreach(program ${programs})
    zel_test_program(test_${program} ${${program}_sources})
  endforeach()

  # What depths decide, once more with those of GL 3.3 alone.
  add_test(NAME test_plugins_opengl_3.3
           COMMAND test_plugins_opengl --gtest_filter=Lying.*:HiddenLines.*:Layers.*:Environment.*)
  set_tests_properties(test_plugins_opengl_3.3 PROPERTIES
                       TIMEOUT 3600
                       ENVIRONMENT "MESA_EXTENSION_OVERRIDE=-GL_ARB_ES2_compatibility -GL_ARB_clip_control")

  # Laws that hold for every scene, tried on random ones.
  file(GLOB laws CONFIGURE_DEPENDS ${root}/laws/*.cpp)
  add_executable(laws ${laws} ${root}/monkey/Scene.cpp ${root}/monkey/Shapes.cpp ${root}/plugins/repstreams/SampleReps.cpp)
  target_link_libraries(laws PRIVATE ZelVizBase ZelTestSupport ${MOTIF_LIBRARIES} X11::Xt X11::X11)
  add_test(NAME laws COMMAND laws)
  set_tests_properties(laws PROPERTIES TIMEOUT 3600)

  # Run by hand: a monkey that tries everything, in any order.
  file(GLOB monkey CONFIGURE_DEPENDS ${root}/monkey/*.cpp)
  add_executable(monkey ${monkey})
  target_link_libraries(monkey PRIVATE ZelVizBase ZelTestSupport ${MOTIF_LIBRARIES} X11::Xt X11::X11)
  get_property(plugins GLOBAL PROPERTY ZEL_PLUGINS)
  add_dependencies(monkey ${plugins})
  add_dependencies(laws ${plugins})
  add_subdirectory(${root}/witness)

  file(GLOB alone CONFIGURE_DEPENDS ${root}/alone/*.cpp)
  foreach(source ${alone})
    cmake_path(GET source STEM name)
    zel_test_program(test_alone_${name} ${source})
  endforeach()
endfunction()

# One Google Benchmark program for each file of benchmarks/.
function(zel_benchmarks)
  find_package(benchmark REQUIRED)
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/benchmarks/*.cpp)
  foreach(source ${sources})
    cmake_path(GET source STEM name)
    add_executable(benchmark_${name} ${source})
    target_link_libraries(benchmark_${name} PRIVATE ZelVizBase benchmark::benchmark_main ${CMAKE_DL_LIBS})
  endforeach()
  target_link_libraries(benchmark_scene PRIVATE epoxy) # to leave out draw calls
  # What the tests and the example draw, many times.
  target_sources(benchmark_detail PRIVATE ${PROJECT_SOURCE_DIR}/tests/support/CurvedSolids.cpp)
  target_link_libraries(benchmark_detail PRIVATE ZelSampleAssembly)
endfunction()
