# Compiler settings for all of our own code.
option(BUILD_WINDOWS "Build the windows (needs Qt)" ON)
option(BUILD_TESTING "Build the tests" ON)
option(BUILD_BENCH "Build the benchmarks" OFF)
option(BUILD_FUZZERS "Build the fuzz targets" OFF)
set(SANITIZE "" CACHE STRING "Sanitizers to build with, e.g. address,undefined or thread")

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)       # the same objects go into the loadable libraries
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo)
endif()

set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O1 -g1")  # quick to build, and assertions stay on

# -ffp-contract=off: files and audio must not depend on the processor.
add_compile_options(-Wall -Wextra -Wsuggest-override -Wno-unused-parameter -Wno-missing-field-initializers
                    -ffp-contract=off -pthread)
if(SANITIZE OR CMAKE_BUILD_TYPE STREQUAL "Release")
  add_compile_options(-w)                     # more optimization or extra code raises false alarms; `dev` has the say
else()
  add_compile_options(-Werror)
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  add_compile_options(-flifetime-dse=1)       # fresh objects are zero-filled storage, and stay so
  add_compile_options(-Wno-array-bounds -Wno-restrict -Wno-stringop-overflow)  # false alarms inside std::string
  add_compile_options(-Wno-free-nonheap-object)  # and inside std::variant
  add_compile_options(-Wno-subobject-linkage)  # takes the sources of a unit for headers
endif()
if(SANITIZE)
  add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  if(SANITIZE MATCHES undefined)              # half of its time goes into what AddressSanitizer or the processor tells
    add_compile_options(-fno-sanitize=null,alignment,object-size,return,nonnull-attribute)
    if(NOT BUILD_WINDOWS)                     # most casts to a more special class are theirs
      add_compile_options(-fno-sanitize=vptr)
    endif()
  endif()
  add_link_options(-fsanitize=${SANITIZE})
  add_compile_definitions(SANITIZED=1)
endif()
if(BUILD_FUZZERS AND CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
  add_compile_options(-fsanitize=fuzzer-no-link -w)  # g++ is the compiler whose warnings count
  add_compile_definitions(_GLIBCXX_ASSERTIONS)       # the sanitizer misses an index that stays in a pool's block
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

find_program(CCACHE ccache)
if(CCACHE)                                    # other clones hit the same entries
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
      CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-fpch-preprocess)
  endif()
endif()
