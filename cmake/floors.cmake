# units_of(result MOST count ROOT folder SOURCES file...)
#
# Most of a compiler's time goes into the headers, so the sources of one folder are compiled together, `count` at most
# in a unit. Hence a name that is local to a file must not be taken in another file of its folder.
# A unit names its sources by their path from `folder`, where CMake's own would be absolute: so every clone of the
# project finds them in the compiler's cache.
function(units_of result)
  cmake_parse_arguments(UNITS "" "MOST;ROOT" "SOURCES" ${ARGN})
  foreach(source ${UNITS_SOURCES})
    file(RELATIVE_PATH path ${UNITS_ROOT} ${source})
    get_filename_component(folder ${path} DIRECTORY)
    string(REPLACE "/" "." folder ${folder})
    list(APPEND unit_folders ${folder})
    list(APPEND lines_of_${folder} "#include \"${path}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES unit_folders)

  foreach(folder ${unit_folders})
    list(LENGTH lines_of_${folder} count)
    math(EXPR size "(${count} - 1) / ((${count} - 1) / ${UNITS_MOST} + 1) + 1")  # units of a like size
    math(EXPR last "${count} - 1")
    foreach(first RANGE 0 ${last} ${size})
      list(SUBLIST lines_of_${folder} ${first} ${size} lines)
      list(JOIN lines "" text)
      math(EXPR number "${first} / ${size} + 1")
      set(unit ${CMAKE_CURRENT_BINARY_DIR}/units/${folder}.${number}.cpp)
      file(CONFIGURE OUTPUT ${unit} CONTENT "${text}")
      list(APPEND made ${unit})
    endforeach()
  endforeach()
  set(${result} ${made} PARENT_SCOPE)
endfunction()

# add_floor(name FOLDER folder [WITHOUT sub-folder] [ABOVE floor...])
#
# A static library of all sources below `folder`, a program's main.cpp left out. Its headers are offered to the floors
# above through a folder of links, so that a floor finds exactly the headers that it may include, by their path from the
# project's root.
function(add_floor name)
  cmake_parse_arguments(FLOOR "" "FOLDER;WITHOUT" "ABOVE" ${ARGN})
  set(source ${CMAKE_SOURCE_DIR}/${FLOOR_FOLDER})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${source}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(FLOOR_WITHOUT)
    list(FILTER sources EXCLUDE REGEX "^${source}/${FLOOR_WITHOUT}/")
  endif()

  set(links ${CMAKE_BINARY_DIR}/floors/${name})
  file(REMOVE_RECURSE ${links})
  file(MAKE_DIRECTORY ${links}/${FLOOR_FOLDER})
  file(GLOB entries CONFIGURE_DEPENDS RELATIVE ${source} ${source}/*)
  foreach(entry ${entries})
    if(NOT entry STREQUAL "${FLOOR_WITHOUT}")
      file(CREATE_LINK ${source}/${entry} ${links}/${FLOOR_FOLDER}/${entry} SYMBOLIC)
    endif()
  endforeach()

  units_of(units MOST 16 ROOT ${CMAKE_SOURCE_DIR} SOURCES ${sources})
  add_library(${name} STATIC ${units})
  target_include_directories(${name} PUBLIC ${links})
  target_link_libraries(${name} PUBLIC ${FLOOR_ABOVE})
  target_precompile_headers(${name} REUSE_FROM standard_headers)
endfunction()

# The standard library, read once for all floors.
set(STANDARD_HEADERS <algorithm> <array> <atomic> <charconv> <chrono> <cmath> <cstring> <deque> <filesystem> <functional>
    <map> <memory> <mutex> <optional> <set> <span> <string> <string_view> <thread> <unordered_map> <variant> <vector>)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/units/nothing.cpp CONTENT "")
add_library(standard_headers OBJECT ${CMAKE_BINARY_DIR}/units/nothing.cpp)
target_precompile_headers(standard_headers PRIVATE ${STANDARD_HEADERS})
