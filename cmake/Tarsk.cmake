# The few commands that the folders' own lists are made of.

# What every target is compiled with.
add_library(tarsk_options INTERFACE)
target_include_directories(tarsk_options INTERFACE ${CMAKE_SOURCE_DIR})
target_compile_definitions(tarsk_options INTERFACE QT_NO_CAST_TO_ASCII QT_NO_FOREACH)
target_compile_options(tarsk_options INTERFACE -Wall -Wextra -Wno-missing-field-initializers)
if(TARSK_WERROR)
  target_compile_options(tarsk_options INTERFACE -Werror)
endif()
if(TARSK_SANITIZE)
  target_compile_options(tarsk_options INTERFACE -fsanitize=address,undefined -fno-omit-frame-pointer
    -fno-sanitize=vptr) # the browser's library tells no types
  target_link_options(tarsk_options INTERFACE -fsanitize=address,undefined)
endif()
# Links in a second what takes the usual linker eight.
find_program(LLD ld.lld)
if(LLD)
  target_link_options(tarsk_options INTERFACE -fuse-ld=lld)
endif()
# Precompiled headers then are the same in every work tree, and the compiler's cache serves them all.
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  target_compile_options(tarsk_options INTERFACE "SHELL:-Xclang -fno-pch-timestamp"
    -Wno-overloaded-virtual
    -Wno-deprecated-declarations) # the standard library's own sorting
endif()
target_link_libraries(tarsk_options INTERFACE Qt6::Core Qt6::Network)

# The same with windows.
add_library(tarsk_options_ui INTERFACE)
target_link_libraries(tarsk_options_ui INTERFACE tarsk_options Qt6::Gui Qt6::Widgets)

# Precompiled sets of headers, each compiled once and used by every target of its kind.
function(tarsk_precompile name options)
  add_library(${name} STATIC ${CMAKE_SOURCE_DIR}/cmake/pch.cpp)
  target_link_libraries(${name} PRIVATE ${options})
  target_precompile_headers(${name} PRIVATE ${ARGN})
endfunction()
tarsk_precompile(tarsk_pch tarsk_options ${CMAKE_SOURCE_DIR}/cmake/pch.h)
tarsk_precompile(tarsk_pch_ui tarsk_options_ui ${CMAKE_SOURCE_DIR}/cmake/pch_ui.h)
tarsk_precompile(tarsk_pch_app_ui tarsk_options_ui ${CMAKE_SOURCE_DIR}/cmake/pch_app.h)
tarsk_precompile(tarsk_pch_test tarsk_options ${CMAKE_SOURCE_DIR}/cmake/pch.h <gtest/gtest.h>)
tarsk_precompile(tarsk_pch_test_ui tarsk_options_ui ${CMAKE_SOURCE_DIR}/cmake/pch_app.h <gtest/gtest.h>)
target_link_libraries(tarsk_pch_test PRIVATE GTest::gtest)
target_link_libraries(tarsk_pch_test_ui PRIVATE GTest::gtest)

# A test program takes "_test" behind, what has windows on top of core/ui "_app": their headers.
function(tarsk_setup target ui)
  # Ninja does not run moc for headers that are new in the list: make it do so.
  get_target_property(sources ${target} SOURCES)
  set(known ${CMAKE_CURRENT_BINARY_DIR}/${target}.sources)
  file(CONFIGURE OUTPUT ${known}.new CONTENT "${sources}")
  file(COPY_FILE ${known}.new ${known} ONLY_IF_DIFFERENT)
  set(moc_run ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
  foreach(file ${known} ${sources})
    if(EXISTS ${moc_run} AND ${file} IS_NEWER_THAN ${moc_run})
      file(REMOVE ${moc_run})
    endif()
  endforeach()
  if(ui)
    target_link_libraries(${target} PUBLIC tarsk_options_ui)
    set(headers tarsk_pch${ARGN}_ui)
  else()
    target_link_libraries(${target} PUBLIC tarsk_options)
    set(headers tarsk_pch${ARGN})
  endif()
  target_precompile_headers(${target} REUSE_FROM ${headers})
endfunction()

# tarsk_library(name [UI] [HEADERS _app] [FOLDERS folder...] [LINK library...])
# All sources of the folders (default: this one and everything below it), except for a program's main.cpp.
function(tarsk_library name)
  cmake_parse_arguments(A "UI" "HEADERS" "FOLDERS;LINK" ${ARGN})
  if(NOT A_FOLDERS)
    set(A_FOLDERS .)
  endif()
  set(sources)
  foreach(folder ${A_FOLDERS})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h ${folder}/*.qrc)
    list(APPEND sources ${found})
  endforeach()
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(NOT sources)
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${A_LINK})
    return()
  endif()
  add_library(${name} STATIC ${sources})
  tarsk_setup(${name} "${A_UI}" ${A_HEADERS})
  target_link_libraries(${name} PUBLIC ${A_LINK})
endfunction()

# tarsk_program(name [UI] SOURCES file... [LINK library...])
function(tarsk_program name)
  cmake_parse_arguments(A "UI" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${A_SOURCES})
  tarsk_setup(${name} "${A_UI}")
  target_link_libraries(${name} PRIVATE ${A_LINK})
endfunction()

# tarsk_test(folder [UI] [LINK library...])
# One test program of all sources in tests/<folder>; CTest runs it as one test.
function(tarsk_test folder)
  cmake_parse_arguments(A "UI" "" "LINK" ${ARGN})
  string(REPLACE "/" "_" name test_${folder})
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(${name} ${sources})
  tarsk_setup(${name} "${A_UI}" _test)
  if(A_UI)
    target_link_libraries(${name} PRIVATE test_support_ui)
  endif()
  target_link_libraries(${name} PRIVATE test_support ${A_LINK} GTest::gmock)
  add_test(NAME ${folder} COMMAND ${name} --gtest_brief=1)
  set_tests_properties(${folder} PROPERTIES TIMEOUT 300
    ENVIRONMENT "QT_QPA_PLATFORM=offscreen:configfile=${CMAKE_SOURCE_DIR}/tests/support/screens.json;LC_ALL=C.UTF-8;UBSAN_OPTIONS=halt_on_error=1:print_stacktrace=1")
endfunction()
