#pragma once

#include <vector>

#include "pelmora/mass/VekDiscretizationIntegrationParam.h"

class VekMathFunctionX;
class VekMathInterval;
class VekSoftwareConfiguration;

// Places of a function in increasing order. Between neighbours the function bends one way only, and a straight line
// between its values has nearly the same integral.
class PELMORA_EXPORT VekDiscretizationIntegrationFunction {
 public:
  explicit VekDiscretizationIntegrationFunction(double insertionTolerance) : tolerance_(insertionTolerance) {}

  int Size() const { return static_cast<int>(nodes_.size()); }
  const VekDiscretizationIntegrationParam& operator[](int i) const { return nodes_[i]; }
  void Insert(const VekDiscretizationIntegrationParam& node);  // one within the tolerance of another is merged with it
  void Remove(int i);
  void Reset() { nodes_.clear(); }

 private:
  double tolerance_;
  std::vector<VekDiscretizationIntegrationParam> nodes_;
};

// Fills the list over the interval: bounds, extrema, changes of convexity, and between two of them as many places as
// the accuracy of the integral asks for, but not more than `maxNodes`.
PELMORA_EXPORT void ComputePreOptimizeDiscretizationFunction(VekSoftwareConfiguration* configuration,
                                                             const VekMathFunctionX& function, double accuracy,
                                                             int maxNodes, const VekMathInterval& interval,
                                                             VekDiscretizationIntegrationFunction& nodes);
