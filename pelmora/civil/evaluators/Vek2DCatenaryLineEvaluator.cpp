/*
 * Dumps a straight cable as its base does and marks it singular.
 */
#include "Vek2DCatenaryLineEvaluator.h"

#include "VekOzmOutput.h"

void Vek2DCatenaryLineEvaluator::DumpData(VekOzmOutput& out) const {
  Vek2DCatenaryEvaluator::DumpData(out);
  out << "  is a (singular) line case\n";
}
