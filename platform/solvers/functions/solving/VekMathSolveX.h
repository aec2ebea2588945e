#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"
#include "VekMathInterval.h"

class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// The one-variable solver as an object, for callers that solve one function again and again. Borrows the function.
class PELMORA_EXPORT VekMathSolveX {
 public:
  VekMathSolveX(const VekMathFunctionX&, const VekTolerance&, VekSoftwareConfiguration* = nullptr);
  void SetOKScaleReviewed() {}                    // accepted; changes nothing
  void SetOldNewtonWithInit() {}                  // accepted; changes nothing
  void SetEpsRoot(double epsilon, int reviewed);  // the accuracy wanted; never less exact than the default

  // The root that Newton's method reaches from the start, not any root of the bracket. The bracket may be reversed, and
  // end at VekMathInfinite. 0 found; 8 the iteration leaves the bracket, or runs to an end without a change of sign;
  // 5 the derivative vanishes away from a root; 9 otherwise. `root` holds the last point inside.
  VekMathDiagnostic SolveNewtonWithInit(const VekMathInterval& domain, double start, double& root);

  void SetDomain(const VekMathInterval& domain) { domain_ = domain; }
  // All roots between two points whose values are known; within the domain, when one was set.
  VekMathDiagnostic SolveBetween(double t0, double t1, double f0, double f1, VekMathSetOfPointsND& roots);

 private:
  const VekMathFunctionX& f_;
  const VekTolerance& tolerance_;
  VekSoftwareConfiguration* config_;
  double epsRoot_ = 0.0;
  VekMathInterval domain_;  // (0, 0): none
};
