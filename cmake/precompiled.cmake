# The compiler reads the headers in precompiled.h once for all rooms (half the time of each compilation, else).
# So it may only be told what all of them have in common: paths, but no QT_…_LIB. A room with another -O can't use it.
function(add_precompiled name header)
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  foreach(library IN LISTS ARGN)
    target_include_directories(${name} SYSTEM PRIVATE $<TARGET_PROPERTY:${library},INTERFACE_INCLUDE_DIRECTORIES>)
  endforeach()
  target_compile_definitions(${name} PRIVATE $<$<NOT:$<CONFIG:Debug>>:QT_NO_DEBUG>)
  target_compile_options(${name} PRIVATE -fPIC)
  target_precompile_headers(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/${header})
endfunction()

add_precompiled(precompiled precompiled.h Qt6::Core Qt6::Gui Qt6::Concurrent QCoro6::Core)
add_precompiled(precompiled_tests precompiled_tests.h
  Qt6::Core Qt6::Gui Qt6::Concurrent Qt6::Network Qt6::Qml Qt6::Quick QCoro6::Core GTest::gtest)
target_compile_definitions(precompiled_tests PRIVATE GTEST_HAS_PTHREAD=1) # as in whatever links GTest
