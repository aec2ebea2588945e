# Installs the built library into a folder of its own, then configures, builds and runs a project that knows nothing but
# the name of the package. One of its programs is that of the README, which must print what its comment says.
function(run)
  execute_process(COMMAND ${ARGN} RESULT_VARIABLE result OUTPUT_VARIABLE output ERROR_VARIABLE output)
  if(NOT result EQUAL 0)
    message(FATAL_ERROR "${ARGN}\n${output}")
  endif()
endfunction()

file(REMOVE_RECURSE ${WORK})
run(${CMAKE_COMMAND} --install ${BINARY} --prefix ${WORK}/installed)
if(SANITIZE)
  set(flags -DCMAKE_CXX_FLAGS=-fsanitize=${SANITIZE})
endif()
file(READ ${README} text)
string(REGEX MATCH "```cpp\n(#include[^`]*)```" all "${text}")
file(WRITE ${WORK}/readme.cpp "${CMAKE_MATCH_1}")
run(${CMAKE_COMMAND} -S ${SOURCE} -B ${WORK}/build -G ${GENERATOR} -DCMAKE_CXX_COMPILER=${COMPILER}
    -DCMAKE_PREFIX_PATH=${WORK}/installed -DREADME=${WORK}/readme.cpp ${flags})
run(${CMAKE_COMMAND} --build ${WORK}/build)
run(${WORK}/build/consumer)
execute_process(COMMAND ${WORK}/build/readme OUTPUT_VARIABLE output)
if(NOT output STREQUAL "from (3, 0, 4)\nfrom (3, 0, -4)\n")
  message(FATAL_ERROR "readme: ${output}")
endif()

# The installed tool finds the library beside it.
execute_process(COMMAND ${WORK}/installed/bin/pelmora_replay ERROR_VARIABLE output)
if(NOT output MATCHES "^usage")
  message(FATAL_ERROR "pelmora_replay: ${output}")
endif()
