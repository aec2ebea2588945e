/*
 * Marks each threshold negative, so the tolerance object's applies, with severity warning.
 */
#include "VekCrvNurbsSpecDiagnostic.h"

VekCrvNurbsSpecDiagnostic::VekCrvNurbsSpecDiagnostic() {
  for (Spec& spec : specs_) spec = {-1, 1};
}
