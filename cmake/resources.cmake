# What the windows read while they run, beside the programs in the build folder: the skin's pictures, drawn here, and
# the interface files.
set(RESOURCES ${CMAKE_BINARY_DIR}/resources)
add_executable(draw_images tools/draw_images.cpp)
target_include_directories(draw_images PRIVATE ${CMAKE_SOURCE_DIR})
target_link_libraries(draw_images PRIVATE ui)

set(draw ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0 QT_QPA_PLATFORM=offscreen)  # fontconfig leaks a little
add_custom_command(
  OUTPUT ${RESOURCES}/images.done
  COMMAND ${CMAKE_COMMAND} -E make_directory ${RESOURCES}/images
  COMMAND ${draw} QT_SCALE_FACTOR=1 $<TARGET_FILE:draw_images> ${RESOURCES}/images
  COMMAND ${draw} QT_SCALE_FACTOR=2 $<TARGET_FILE:draw_images> ${RESOURCES}/images
  COMMAND ${CMAKE_COMMAND} -E touch ${RESOURCES}/images.done
  DEPENDS draw_images)
add_custom_target(resources ALL DEPENDS ${RESOURCES}/images.done)
file(MAKE_DIRECTORY ${RESOURCES})
file(CREATE_LINK ${CMAKE_SOURCE_DIR}/resources/views ${RESOURCES}/views SYMBOLIC)
