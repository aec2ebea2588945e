#pragma once

#include "VekOzmOperator.h"

// The result of a replay.
struct VekReplayResult {
  int runCode = 0;      // what Run returned; E_FAIL when it raised an error
  bool loaded = false;  // false: no loader, or the loader made no operator; nothing else was done
  bool valid = false;   // the results agree with the recorded ones, or the recorded error came again
  VekOzmOperator::VekCheckDiagnostic input = VekOzmOperator::VekCheckOK, output = VekOzmOperator::VekCheckOK;
  double seconds = 0;  // of the run alone
};

// Makes the operator of a record again, runs it and compares its results with the recorded ones. What it does is
// written to the output. A file that is missing, cut or damaged raises a VekGeometricObjectsInputError that names the
// place. `batch`: operators leave no debug geometry behind.
PELMORA_EXPORT VekReplayResult VekReplayOzmRecord(const char* path, VekOzmOutput& out, bool batch);
