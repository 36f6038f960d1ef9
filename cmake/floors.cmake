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

  if(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${links})
    target_link_libraries(${name} PUBLIC ${FLOOR_ABOVE})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${links})
    target_link_libraries(${name} INTERFACE ${FLOOR_ABOVE})
  endif()
endfunction()
