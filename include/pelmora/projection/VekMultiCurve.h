#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekMathPoint;

// Limited curves seen as one, with a global parameter that starts at 0 and runs through the limits of each in turn. The
// curves are borrowed, and their limits are those that they had when this object was made. Curves count from 0.
class PELMORA_EXPORT VekMultiCurve : public VekOzmVirtual {
 public:
  // Raises VekGeometricObjectsInputError when the list does not hold that many curves, or one of them is null.
  VekMultiCurve(int count, const VekListPtrVekCurve* curves);

  VekCurve* GetCurve(int index, VekCrvLimits& limits) const;  // raises InvalidIndex
  void GetGlobalLimits(double& low, double& high) const;
  // A parameter between two curves belongs to the first one, what lies outside to the nearest end.
  void Locate(double global, double& local, int& index) const;
  VekMathPoint& EvalPoint(double global, VekMathPoint& point) const;

 private:
  std::vector<VekCurve*> curves_;
  std::vector<VekCrvLimits> limits_;
  std::vector<double> starts_ = {0};  // global values at which the curves begin, and the end
};
