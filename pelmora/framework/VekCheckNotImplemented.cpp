#include "pelmora/framework/VekCheckNotImplemented.h"

#include "VekOzmOutput.h"

VekOzmOperator::VekCheckDiagnostic VekCheckNotImplemented(VekOzmOutput& out, const char* text) {
  out << text << "\n";
  return VekOzmOperator::VekCheckOK;
}
