# One set of compiler rules for everything that is built here.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Release)
endif()

# Many results are fixed step by step: no fused operations, no reordering. A char may be below 0, on ARM as on x86.
add_compile_options(-ffp-contract=off -fsigned-char)
set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")
# Libraries call their own functions directly.
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -fno-semantic-interposition -fvisibility-inlines-hidden")

# An expectation behind an if has an else of its own inside.
set(ZEL_WARNINGS -Wall -Wextra -Woverloaded-virtual -Wno-missing-field-initializers -Wno-dangling-else)
if(ZEL_SANITIZE)
  # The instrumentation makes the compiler see ghosts, so warnings stay warnings here.
  set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
  # The vptr check would make every file need the vtables of all classes that it calls, at a third of the build time.
  add_compile_options(-fsanitize=address,undefined -fno-sanitize=vptr -fno-sanitize-recover=undefined
                      -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
else()
  # Newer compilers find more to warn of, which needn't stop anybody.
  set(tried OFF)
  if("${CMAKE_CXX_COMPILER_ID} ${CMAKE_CXX_COMPILER_VERSION}" MATCHES "^(GNU 12|Clang 22)\\.")
    set(tried ON)
  endif()
  option(CMAKE_COMPILE_WARNING_AS_ERROR "Turn it off for flags that nobody has tried here" ${tried})
  if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    list(APPEND ZEL_WARNINGS -Wno-deprecated-declarations) # the standard library's own, in std::stable_sort
  endif()
endif()
add_compile_options("$<$<COMPILE_LANGUAGE:CXX>:${ZEL_WARNINGS}>")

find_program(LLD ld.lld)
if(LLD AND NOT CMAKE_CROSSCOMPILING) # a cross compiler looks for a linker of its own
  add_link_options(-fuse-ld=lld)
endif()
add_link_options(-Wl,--no-undefined)
# A change in a library links no program anew, so one that misses a function there tells it only when it starts.
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
set_property(GLOBAL PROPERTY JOB_POOLS link=3)
set(CMAKE_JOB_POOL_LINK link)

# Paths below the source folder are cached as relative ones, so that other checkouts hit the same entries.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
                                  CCACHE_SLOPPINESS=time_macros ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

# Every shared library lies in one folder, where they find each other by name.
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_INSTALL_RPATH "$ORIGIN;$ORIGIN/../${CMAKE_INSTALL_LIBDIR}")
