#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekMathPoint;

// Several limited curves treated as one. A global parameter starts at 0 and runs through the limits of one curve after
// the other. Curves are borrowed, with their present limits, and count from 0.
class PELMORA_EXPORT VekMultiCurve : public VekOzmVirtual {
 public:
  // Raises VekGeometricObjectsInputError when the list does not hold that many curves, or one of them is null.
  VekMultiCurve(int count, const VekListPtrVekCurve* curves);

  VekCurve* GetCurve(int index, VekCrvLimits& limits) const;  // raises InvalidIndex
  void GetGlobalLimits(double& low, double& high) const;
  // Finds the curve for a global parameter, and the parameter on it: between two curves, the end of the first.
  void Locate(double global, double& local, int& index) const;
  VekMathPoint& EvalPoint(double global, VekMathPoint& point) const;

 private:
  std::vector<VekCurve*> curves_;
  std::vector<VekCrvLimits> limits_;
  std::vector<double> starts_ = {0};  // global values at which the curves begin, and the end
};
