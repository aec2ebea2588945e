#include "VekSubdCheckTrace.h"

#include "pelmora/analysis/VekCheckGeometry.h"

VekSubdCheckTrace::VekSubdCheckTrace() : trace_("VekSubdCheck", "Check Geometry", 0, "STDOUT", 1024) {}

unsigned VekSubdCheckTrace::Apply() {
  const bool checks = trace_.IsActive();
  SetCheckGeometry(checks ? 1 : -1);  // never 0, because then the switch would be read again for every curve
  return checks;
}
