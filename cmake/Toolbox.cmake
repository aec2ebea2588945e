# What every target of the tree shares: flags, linker, cache, and the functions that lay out the rooms.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Release)
endif()
if(CMAKE_CXX_FLAGS_RELEASE STREQUAL "-O3 -DNDEBUG")   # what CMake takes when nobody asks for others
  set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
endif()

find_program(PELMORA_CCACHE ccache)
if(PELMORA_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${PELMORA_CCACHE})
endif()
find_program(PELMORA_MOLD mold)
find_program(PELMORA_LLD ld.lld)
if(PELMORA_MOLD)
  add_link_options(-fuse-ld=mold)
elseif(PELMORA_LLD)
  add_link_options(-fuse-ld=lld)
endif()

# Another compiler may warn of more: that is an error for those who work on the library, not for those who use it.
option(PELMORA_STRICT "Treat warnings as errors, as ./test does" OFF)
# Results must not depend on the machine: no fused operations behind our back, no reordering of sums.
# -fno-gnu-unique lets the shared library be unloaded again.
add_compile_options(-Wall -Wextra -ffp-contract=off -fno-fast-math)
# Errors name their source without the machine's folder.
add_compile_options(-fmacro-prefix-map=${PROJECT_SOURCE_DIR}/= -fmacro-prefix-map=${PROJECT_BINARY_DIR}/headers/=)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  add_compile_options(-fno-gnu-unique)
else()
  add_compile_options(-Wno-deprecated-declarations)   # clang finds one within std::stable_sort of libstdc++
endif()
# Calls between the library's own functions are direct: nobody replaces one from outside.
add_compile_options(-fno-semantic-interposition)
# The allocator asks for its thread's lists at every call: the fast way to find them in a shared library.
include(CheckCXXCompilerFlag)
check_cxx_compiler_flag(-mtls-dialect=gnu2 PELMORA_HAS_TLS_DESCRIPTORS)
if(PELMORA_HAS_TLS_DESCRIPTORS)
  set_source_files_properties(${PROJECT_SOURCE_DIR}/platform/group/VekPooled.cpp PROPERTIES
                              COMPILE_OPTIONS -mtls-dialect=gnu2 SKIP_PRECOMPILE_HEADERS ON)
endif()
add_compile_definitions($<$<CONFIG:Debug>:_GLIBCXX_ASSERTIONS>)
if(PELMORA_SANITIZE)
  # -fno-inline: two functions of one name meet only where they are called. Twice as fast as without any optimisation.
  add_compile_options(-O1 -fno-inline)
  add_compile_options(-fsanitize=${PELMORA_SANITIZE} -fno-omit-frame-pointer -fno-sanitize-recover=all -g1)
  add_link_options(-fsanitize=${PELMORA_SANITIZE})
  add_compile_definitions(PELMORA_SANITIZED)
  add_compile_options(-Wno-maybe-uninitialized)   # instrumented code hides from the compiler what it set
endif()

# The standard headers that most sources include are compiled once, with the first target. A build without this finds a
# missing include.
option(PELMORA_PRECOMPILE "Compile the common standard headers once" ON)
if(PELMORA_PRECOMPILE AND CMAKE_CXX_COMPILER_LAUNCHER MATCHES "ccache$")
  # Without the first ccache keeps nothing that was compiled with a precompiled header. The next two let all clones on a
  # machine share what it keeps. With the last two it reads the precompiled header once, not for every source, and learns
  # from the compiler which headers a source includes, not from the preprocessor: that was a third of a first build.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_BASEDIR=${PROJECT_SOURCE_DIR}
      CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1 CCACHE_DEPEND=1 ${CMAKE_CXX_COMPILER_LAUNCHER})
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-fpch-preprocess)
  endif()
endif()
if(PELMORA_STRICT)
  list(PREPEND CMAKE_CXX_COMPILER_LAUNCHER ${PROJECT_SOURCE_DIR}/cmake/strict)
endif()
if(PELMORA_PRECOMPILE AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  add_compile_options(-Wno-stringop-overflow -Wno-array-bounds)   # false alarms within precompiled headers
endif()
# pelmora_precompile(SET TARGET HEADER...): all targets of a set share what the first one of them compiled.
function(pelmora_precompile set target)
  if(NOT PELMORA_PRECOMPILE)
    return()
  endif()
  set(owner pelmora_${set}_headers)
  if(NOT TARGET ${owner})
    file(WRITE ${PROJECT_BINARY_DIR}/generated/${owner}.cpp "")
    add_library(${owner} OBJECT ${PROJECT_BINARY_DIR}/generated/${owner}.cpp)
    target_precompile_headers(${owner} PRIVATE <algorithm> <array> <cmath> <cstring> <functional> <memory> <optional>
                              <string> <utility> <vector> ${ARGN})
  endif()
  target_precompile_headers(${target} REUSE_FROM ${owner})
endfunction()

set(PELMORA_ROOMS "" CACHE INTERNAL "")
set(PELMORA_ROOM_FOLDERS "" CACHE INTERNAL "")

# What a room shows of itself: one flat folder of links to all headers below `folder`. Folders can come and go in a room
# without changing any command line, so nothing else compiles again.
function(pelmora_view name folder out)
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.h)
  set(view ${PROJECT_BINARY_DIR}/headers/${name})
  file(MAKE_DIRECTORY ${view})
  file(GLOB stale RELATIVE ${view} ${view}/*)
  foreach(header IN LISTS headers)
    get_filename_component(file ${header} NAME)
    set(target "")
    if(IS_SYMLINK ${view}/${file})
      file(READ_SYMLINK ${view}/${file} target)
    endif()
    if(NOT target STREQUAL header)
      file(CREATE_LINK ${header} ${view}/${file} SYMBOLIC)
    endif()
    list(REMOVE_ITEM stale ${file})
  endforeach()
  foreach(file IN LISTS stale)
    file(REMOVE ${view}/${file})
  endforeach()
  set(${out} ${view} PARENT_SCOPE)
endfunction()

# A room: an object library over all sources below `folder`. It sees the headers of every room declared before it.
# Headers are included by their name alone, which is the name of their class.
function(pelmora_room name folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  pelmora_view(${name} ${folder} own)
  if(name STREQUAL "streams")
    list(APPEND own ${PROJECT_BINARY_DIR}/generated)
    pelmora_levels()
  endif()
  if(NOT sources)
    file(WRITE ${PROJECT_BINARY_DIR}/generated/empty_${name}.cpp "")
    set(sources ${PROJECT_BINARY_DIR}/generated/empty_${name}.cpp)
  endif()
  add_library(room_${name} OBJECT ${sources})
  pelmora_precompile(room room_${name})
  set(folders ${PELMORA_ROOM_FOLDERS} ${own})
  target_include_directories(room_${name} PUBLIC ${folders})
  set(PELMORA_ROOM_FOLDERS ${folders} CACHE INTERNAL "")
  set(PELMORA_ROOMS ${PELMORA_ROOMS} ${name} CACHE INTERNAL "")
endfunction()

# The level thresholds: levels.tsv turned into constants at configure time, rewritten only when the table changes.
function(pelmora_levels)
  set(table ${PROJECT_SOURCE_DIR}/platform/streams/levels.tsv)
  set_property(DIRECTORY ${PROJECT_SOURCE_DIR} APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
  file(READ ${table} text)
  string(REGEX REPLACE "([A-Za-z0-9_]+)\t([0-9]+)\n" "\\1,\n" names "${text}")
  string(REGEX REPLACE "([A-Za-z0-9_]+)\t([0-9]+)\n" "inline constexpr short \\1 = \\2;\n" text "${text}")
  string(APPEND text "// All of them, in their order.\ninline constexpr short VekOzmVersionLevels[] = {\n${names}};\n")
  string(PREPEND text "// Made from platform/streams/levels.tsv by the build.\n#pragma once\n")
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/generated/VekOzmVersionLevels.h CONTENT "${text}" @ONLY)
endfunction()

# The operator families: one room a folder below `root`. They see the platform, the exported headers in include/ and
# the framework, never each other's private headers.
function(pelmora_family_rooms root)
  file(GLOB folders CONFIGURE_DEPENDS LIST_DIRECTORIES true ${PROJECT_SOURCE_DIR}/${root}/*)
  set(rooms ${PELMORA_ROOMS})
  add_library(platform_objects INTERFACE)   # what is there so far, for programs that need no operators
  foreach(room IN LISTS rooms)
    target_link_libraries(platform_objects INTERFACE $<TARGET_OBJECTS:room_${room}>)
  endforeach()
  pelmora_view(framework ${root}/framework framework)
  set(shared ${PELMORA_ROOM_FOLDERS} ${PROJECT_SOURCE_DIR}/include ${framework})
  foreach(folder IN LISTS folders)
    get_filename_component(name ${folder} NAME)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    if(NOT sources)
      continue()
    endif()
    pelmora_view(${name} ${root}/${name} own)
    add_library(room_${name} OBJECT ${sources})
    pelmora_precompile(room room_${name})
    target_include_directories(room_${name} PUBLIC ${own} ${shared})
    list(APPEND rooms ${name})
  endforeach()
  set(PELMORA_ROOMS ${rooms} CACHE INTERNAL "")
  pelmora_view(families ${root} all)   # for tests, which reach hidden classes of every family
  set(PELMORA_ALL_FOLDERS ${PELMORA_ROOM_FOLDERS} ${PROJECT_SOURCE_DIR}/include ${all} CACHE INTERNAL "")
endfunction()

# The one shared library, with its package files.
function(pelmora_library)
  set(objects "")
  foreach(room IN LISTS PELMORA_ROOMS)
    list(APPEND objects $<TARGET_OBJECTS:room_${room}>)
  endforeach()
  add_library(pelmora SHARED ${objects})
  add_library(pelmora_objects INTERFACE)   # the same objects for programs that reach hidden classes
  add_library(Pelmora::pelmora ALIAS pelmora)
  target_compile_features(pelmora PUBLIC cxx_std_20)   # its headers need it
  find_package(Threads REQUIRED)
  target_link_libraries(pelmora PUBLIC Threads::Threads PRIVATE ${CMAKE_DL_LIBS})
  target_link_libraries(pelmora_objects INTERFACE ${objects} Threads::Threads ${CMAKE_DL_LIBS})
  target_link_libraries(platform_objects INTERFACE Threads::Threads ${CMAKE_DL_LIBS})
  # Until 1.0 a new minor version may break callers: the name of the library has it, and the package asks for the same.
  set_target_properties(pelmora PROPERTIES VERSION ${PROJECT_VERSION}
                        SOVERSION ${PROJECT_VERSION_MAJOR}.${PROJECT_VERSION_MINOR})
  if(NOT PELMORA_SANITIZE AND NOT PELMORA_LOOSE_LINK)
    target_link_options(pelmora PRIVATE -Wl,--no-undefined)
  endif()
  if(PELMORA_LOOSE_LINK)
    target_link_options(pelmora PRIVATE -Wl,--unresolved-symbols=ignore-all)
  endif()
  target_link_options(pelmora PRIVATE -Wl,-Bsymbolic-functions)
  set(check ${PROJECT_SOURCE_DIR}/cmake/interfaces_stay.cmake)
  set(stamp ${PROJECT_BINARY_DIR}/generated/interfaces_stay)
  set(platform ${PROJECT_SOURCE_DIR}/platform)
  file(GLOB_RECURSE interfaces CONFIGURE_DEPENDS ${platform}/VekI[A-Z]*.h ${platform}/VekOzmVirtualItf.h
       ${platform}/VekBaseUnknown.h ${platform}/interfaces.txt)
  add_custom_command(OUTPUT ${stamp} DEPENDS ${check} ${interfaces} COMMENT "Comparing interfaces"
                     COMMAND ${CMAKE_COMMAND} -DSOURCE=${PROJECT_SOURCE_DIR} -DSTAMP=${stamp} -P ${check})
  add_custom_target(interfaces_stay DEPENDS ${stamp})
  add_dependencies(pelmora interfaces_stay)
  include(GNUInstallDirs)
  foreach(folder IN LISTS PELMORA_ROOM_FOLDERS)
    target_include_directories(pelmora PUBLIC $<BUILD_INTERFACE:${folder}>)
  endforeach()
  target_include_directories(pelmora PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include>
    $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}> $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/pelmora/platform>)
  install(TARGETS pelmora EXPORT PelmoraTargets)
  install(DIRECTORY ${PROJECT_SOURCE_DIR}/include/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR} OPTIONAL)
  # A class name is unique over all rooms, so the installed platform headers lie in one folder.
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/platform/*.h)
  install(FILES ${headers} ${PROJECT_BINARY_DIR}/generated/VekOzmVersionLevels.h
          DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/pelmora/platform)
  install(EXPORT PelmoraTargets NAMESPACE Pelmora:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Pelmora)
  include(CMakePackageConfigHelpers)
  write_basic_package_version_file(${PROJECT_BINARY_DIR}/PelmoraConfigVersion.cmake COMPATIBILITY SameMinorVersion)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/PelmoraConfig.cmake @ONLY CONTENT
    "include(CMakeFindDependencyMacro)\nfind_dependency(Threads)\ninclude(\"\${CMAKE_CURRENT_LIST_DIR}/PelmoraTargets.cmake\")\n")
  install(FILES ${PROJECT_BINARY_DIR}/PelmoraConfig.cmake ${PROJECT_BINARY_DIR}/PelmoraConfigVersion.cmake
          DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Pelmora)
endfunction()

# A program that links the objects of all rooms, so that it reaches hidden classes too.
function(pelmora_program name)
  add_executable(${name} ${ARGN})
  target_include_directories(${name} PRIVATE ${PELMORA_ALL_FOLDERS} ${PROJECT_SOURCE_DIR}/tests/support)
  target_link_libraries(${name} PRIVATE pelmora_objects)
endfunction()
