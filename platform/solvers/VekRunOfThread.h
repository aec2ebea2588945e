#pragma once

#include <cstdint>

// The outermost run of an operator in this thread. What it makes in its model has its number, so that it can be found
// when the run ends with an error.
struct VekRunOfThread {
  const void* model;   // the container; null outside of runs, and while a function of the caller is called
  uint32_t number;     // not 0
  uint32_t firstMade;  // the tag of the first object that was made; 0 without one
};
extern constinit thread_local VekRunOfThread vekRunOfThread;
