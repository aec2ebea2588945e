#pragma once

#include "VekTrace.h"

// Lets a developer have the curves of an intersection checked, with the trace channel "VekSubdCheck".
class VekSubdCheckTrace {
 public:
  VekSubdCheckTrace();
  unsigned Apply();  // decides for the whole process whether geometry is checked, and returns 1 or 0

 private:
  VekTrace trace_;
};
