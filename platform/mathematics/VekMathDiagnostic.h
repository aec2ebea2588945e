#pragma once

// What solvers and linear algebra return; 0 is success, also when nothing was found.
enum VekMathDiagnostic {
  VekMathOK = 0,
  VekMathNullFunction = 1,
  VekMathConstantFunction = 2,
  VekMathNullVector = 3,
  VekMathInvalidDomain = 4,
  VekMathSingularSystem = 5,
  VekMathSingularJacobian = 6,
  VekMathMaxIteration = 7,
  VekMathOutOfDomain = 8,
  VekMathNoConvergence = 9,
  VekMathIllConditionnedSystem = 10,
  VekMathOneVariableFunction = 11
};

// Whether a search delivers what it found. After VekMathMaxIteration there may be more.
inline bool VekMathHasResults(VekMathDiagnostic diagnostic) {
  return diagnostic == VekMathOK || diagnostic == VekMathMaxIteration;
}
