#pragma once

#include "VekOzmOperator.h"

// The result of CheckOutput for an operator that has nothing to check. Writes the text to `out`.
PELMORA_EXPORT VekOzmOperator::VekCheckDiagnostic VekCheckNotImplemented(
    VekOzmOutput& out, const char* text = "CheckOutput not implemented");
