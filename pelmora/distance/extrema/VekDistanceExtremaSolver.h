#pragma once

#include <memory>
#include <vector>

#include "VekStationaryPairs.h"

class VekCrvArcRecord;
class VekDistanceExtremaEquation;
class VekMathVector2D;
class VekTolerance;

// Finds and examines the places where the distance between two curves is stationary.
class VekDistanceExtremaSolver {
 public:
  VekDistanceExtremaSolver(std::unique_ptr<VekDistanceExtremaEquation> equation, bool isLinear);
  ~VekDistanceExtremaSolver();

  const VekDistanceExtremaEquation& GetEquation() const { return *equation_; }
  std::vector<VekStationaryPair> Solve(const VekStationaryRange& range) const;  // pairs of global values
  double EvalSquareDistance(double s, double t) const;
  bool AnalyseHessian(double s, double t, double values[2], VekMathVector2D directions[2]) const;  // true: it has none
  void GetSpeeds(double s, double t, double speeds[2]) const;
  bool IsCritical(double s, double t, double tolerance) const;
  // Whether another pair is as far apart and stationary as well: the distance is constant between them.
  bool IsSameExtremum(double s, double t, double otherS, double otherT, double tolerance) const;

 private:
  std::unique_ptr<VekDistanceExtremaEquation> equation_;
  const bool isLinear_;
};

// Whether a parameter stands at an end of an arc.
bool VekIsParamAtLimitsExtremity(const VekCrvArcRecord& arc, double param, const VekTolerance& tolerance);
