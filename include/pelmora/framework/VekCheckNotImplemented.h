#pragma once

#include "VekOzmOperator.h"

// The answer of CheckOutput for an operator that has nothing to check: says so on the output.
PELMORA_EXPORT VekOzmOperator::VekCheckDiagnostic VekCheckNotImplemented(
    VekOzmOutput& out, const char* text = "CheckOutput not implemented");
