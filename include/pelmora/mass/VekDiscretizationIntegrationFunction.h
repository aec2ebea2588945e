#pragma once

#include <vector>

#include "VekTolerance.h"
#include "pelmora/mass/VekDiscretizationIntegrationParam.h"

class VekMathAttrScaleOption;
class VekMathFunctionX;
class VekMathInterval;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;

// Places of a function in increasing order. Between neighbours the function bends one way only, and a straight line
// between its values has nearly the same integral.
class PELMORA_EXPORT VekDiscretizationIntegrationFunction {
 public:
  VekDiscretizationIntegrationFunction(VekSoftwareConfiguration* configuration, double insertionTolerance,
                                       const VekTolerance& tolerance);

  int Size() const { return static_cast<int>(nodes_.size()); }
  const VekDiscretizationIntegrationParam& operator[](int i) const { return nodes_[i]; }
  // A node within the tolerance of another one is merged with it. Returns -1, or the other one's index when that has to
  // stay as it is.
  int Insert(const VekDiscretizationIntegrationParam& node);
  void Remove(int i);
  void Reset() { nodes_.clear(); }

  // To walk through the nodes, call Beginning once, then Next before each node.
  void Beginning() { current_ = -1; }
  bool Next() { return ++current_ < Size(); }
  const VekDiscretizationIntegrationParam& Get() const;

 private:
  double tolerance_;
  int current_ = -1;
  std::vector<VekDiscretizationIntegrationParam> nodes_;
};

// The functions below take the powers of length of the function's value and variable.

// Fills the list over the interval: bounds, extrema, changes of convexity, and between two of them as many places as
// keep the integral of each straight piece within the resolution, but not more than `maxNodes`.
PELMORA_EXPORT void ComputePreOptimizeDiscretizationFunction(VekSoftwareConfiguration* configuration,
                                                             const VekTolerance& tolerance,
                                                             const VekMathFunctionX& function,
                                                             const VekMathAttrScaleOption& scale, int maxNodes,
                                                             const VekMathInterval& interval,
                                                             VekDiscretizationIntegrationFunction& nodes);

// Adds the places of one interval over which the function bends one way, by its sign. The integral goes on from
// `integral`, which comes back as it is at the end; `compensation` carries what its rounding has lost. The method is
// the one of the integration (always the accurate one today).
PELMORA_EXPORT void ComputePreOptimizationDiscretizationConvexe(
    VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekMathFunctionX& function,
    const VekMathAttrScaleOption& scale, short sign, const VekMathInterval& interval, int maxNodes, double targetError,
    int method, double& integral, double& compensation, VekDiscretizationIntegrationFunction& nodes);

// Finds where the convexity changes. `rows`: the place, and the second derivatives right before and after it. `sign`:
// null, or gets the convexity at the start: 1 or -1.
PELMORA_EXPORT bool SplitParamConnexe(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                      const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                                      const VekMathInterval& interval, VekMathSetOfPointsND& rows, short* sign);
PELMORA_EXPORT bool SplitParamConnexe(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                      const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                                      const VekMathInterval& interval, VekDiscretizationIntegrationFunction& nodes,
                                      short* sign);

// Finds the extrema inside the interval. `rows`: the place, the value, and -1 for a minimum or 1 for a maximum.
PELMORA_EXPORT bool SplitParamExtremum(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                                       const VekMathInterval& interval, VekMathSetOfPointsND& rows);
PELMORA_EXPORT bool SplitParamExtremum(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       const VekMathFunctionX& function, const VekMathAttrScaleOption& scale,
                                       const VekMathInterval& interval, VekDiscretizationIntegrationFunction& nodes);
