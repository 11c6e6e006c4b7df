# room(events MOC PUBLIC base PRIVATE Qt6::Network) makes a folder one target, from all sources that lie in it.
# Every tests/*_test.cpp goes into events_tests (run by ctest), every tests/*_benchmark.cpp into events_benchmarks.
# Where a folder needs two rooms, the lower one gets a subfolder. What a large room keeps to itself lies in `inside`.
#
#   PUBLIC, PRIVATE     the doors, as in target_link_libraries; scripts/check-doors reads them here
#   TESTS               doors that only the room's tests and benchmarks use, beside `testing`
#   MOC                 a class has Q_OBJECT (if forgotten: "undefined reference to vtable")
#   QML Kiosk.Events    the folder is also a QML module; whatever links it, imports it
#   IMPORTS Kiosk.Ui    modules whose types this one's C++ classes hand to QML, so that qmllint knows them
#   SHARED              two deliverables use it, so its types and counters must exist once in the process
#   PROGRAM             it has a main()
#   NATIVE              no Qt: its tests run without it as well
#   API glowcore.h      headers that anyone may include without a door: the library is loaded at run time
function(room name)
  cmake_parse_arguments(PARSE_ARGV 1 room "SHARED;PROGRAM;MOC;NATIVE" "QML" "PUBLIC;PRIVATE;API;TESTS;IMPORTS")
  if(room_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "room(${name}): unknown ${room_UNPARSED_ARGUMENTS}")
  endif()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.h *.cpp)
  without_other_rooms(sources)
  own_code(${sources})
  # moc runs again when a CMake file of the folder changes. A new source changes none, so this one lists them.
  file(CONFIGURE OUTPUT ${name}_sources.cmake CONTENT "# ${sources}\n")
  include(${CMAKE_CURRENT_BINARY_DIR}/${name}_sources.cmake)

  if(room_PROGRAM)
    add_executable(${name} ${sources})
  elseif(room_SHARED)
    add_library(${name} SHARED ${sources})
    target_link_options(${name} PRIVATE -Wl,--no-undefined)
  elseif(room_QML)
    add_qml_room(${name} ${room_QML} ${sources})
  else()
    add_library(${name} STATIC ${sources})
  endif()
  if(room_MOC)
    set_target_properties(${name} PROPERTIES AUTOMOC ON)
  endif()
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX) # a room may begin with headers only
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/app)
  target_link_libraries(${name} PUBLIC ${room_PUBLIC} PRIVATE ${room_PRIVATE})
  if(NOT room_NATIVE)
    target_precompile_headers(${name} REUSE_FROM precompiled)
  endif()

  file(GLOB tests CONFIGURE_DEPENDS tests/*_test.cpp)
  if(tests)
    own_code(${tests})
    add_executable(${name}_tests ${tests})
    target_link_libraries(${name}_tests PRIVATE ${name} ${room_TESTS}
      $<IF:$<BOOL:${room_NATIVE}>,GTest::gtest_main,testing>)
    if(NOT room_NATIVE)
      target_precompile_headers(${name}_tests REUSE_FROM precompiled_tests)
    endif()
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/pictures)
    gtest_discover_tests(${name}_tests WORKING_DIRECTORY ${CMAKE_BINARY_DIR}/pictures)
  endif()

  file(GLOB benchmarks CONFIGURE_DEPENDS tests/*_benchmark.cpp)
  if(benchmarks)
    own_code(${benchmarks})
    add_executable(${name}_benchmarks ${benchmarks})
    target_link_libraries(${name}_benchmarks PRIVATE # the main() comes first: `testing` brings another one
      $<IF:$<BOOL:${room_NATIVE}>,benchmark::benchmark_main,benchmarking> ${name} ${room_TESTS})
    add_dependencies(benchmarks ${name}_benchmarks)
  endif()
endfunction()

# A library that programs load when they run: a room's code, of which only what exported_symbols.txt names can be seen.
function(loaded_library name room)
  add_library(${name} SHARED $<TARGET_OBJECTS:${room}>)
  target_link_libraries(${name} PRIVATE ${room})
  target_link_options(${name} PRIVATE -Wl,--no-undefined)
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  export_only_named(${name})
endfunction()

# The same for a room that is SHARED itself.
function(export_only_named name)
  set(named ${CMAKE_CURRENT_SOURCE_DIR}/exported_symbols.txt)
  target_link_options(${name} PRIVATE -Wl,--version-script=${named})
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${named})
endfunction()

# In the developers' builds, warnings are errors in what we write, not in what moc and the QML tools write into the same
# target. A release must build with compilers that see faults where there are none.
# Fields left out of {.a = 1} have their defaults: that is no mistake.
function(own_code)
  set_source_files_properties(${ARGN} PROPERTIES COMPILE_OPTIONS "-Wall;-Wextra;$<$<BOOL:${WARNINGS_STOP}>:-Werror>;-Wno-missing-field-initializers")
endfunction()

function(add_qml_room name uri)
  file(GLOB_RECURSE pages CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.qml)
  without_other_rooms(pages)
  foreach(page IN LISTS pages)
    file(STRINGS ${page} singleton REGEX "^pragma Singleton")
    if(singleton)
      set_source_files_properties(${page} PROPERTIES QT_QML_SINGLETON_TYPE TRUE)
    endif()
  endforeach()
  qt_add_library(${name} STATIC)
  set_target_properties(${name} PROPERTIES AUTOMOC ON)
  qt_add_qml_module(${name} URI ${uri} VERSION 1.0 RESOURCE_PREFIX /qt/qml DEPENDENCIES QtQuick ${room_IMPORTS}
    QML_FILES ${pages} SOURCES ${ARGN})
  list(TRANSFORM ARGN REPLACE "/[^/]*$" "" OUTPUT_VARIABLE folders)
  target_include_directories(${name} PRIVATE ${folders}) # for the generated type registration
  # The plugin registers the module. Only what is loaded as a whole (a program, a shared library) may contain it.
  target_link_libraries(${name} PUBLIC Qt6::Quick
    INTERFACE $<$<NOT:$<STREQUAL:$<TARGET_PROPERTY:TYPE>,STATIC_LIBRARY>>:${name}plugin>)
endfunction()

# Subfolders belong to the room, except tests/ and those with a CMakeLists.txt of their own.
macro(without_other_rooms list)
  file(GLOB_RECURSE others RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} */CMakeLists.txt)
  list(TRANSFORM others REPLACE "CMakeLists.txt$" "")
  foreach(folder tests/ ${others})
    list(FILTER ${list} EXCLUDE REGEX "^(${CMAKE_CURRENT_SOURCE_DIR}/)?${folder}")
  endforeach()
endmacro()

# How tests start that bring USB devices of their own. The address sanitizer wants to be loaded first, but needn't.
set(beside_mocked_usb env ASAN_OPTIONS=verify_asan_link_order=0 /usr/bin/umockdev-wrapper)
