#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekOzmVirtual.h"

class VekCurve;
class VekEdgeCurve;
class VekSoftwareConfiguration;

// Finds where a curve is not smooth, strictly inside limits.
//
// Order k means that the derivative of order k - 1 jumps: 1 position, 2 tangent vector, 3 second derivative ... Results
// come by increasing parameter, from 0, one for each parameter with its lowest broken order and the size of the jump.
class PELMORA_EXPORT VekCrvContAnalysis : public VekOzmVirtual {
 public:
  VekCrvContAnalysis(const VekCurve* curve, const VekCrvLimits& limits);
  void SetOrder(int maxOrder);  // breaks of order 1 ... maxOrder are reported; 3 by default
  // Jumps below this length are ignored; by default the resolution. Derivatives of order k count times the model scale
  // to the power k, so that all jumps are lengths.
  void SetTolerance(double length);
  void Initialize();  // finds the places where a break can be
  int Run();          // measures them; calls Initialize when the caller did not. 0 = done
  int GetNumberOfDiscontinuities() const { return static_cast<int>(breaks_.size()); }
  void GetDiscontinuity(int i, VekCrvParam& param) const;
  void GetDiscontinuity(int i, int& order, VekCrvParam& param, double& value) const;

 private:
  void FindKnots();
  void FindKinks();
  void TakeFromMembers(const VekEdgeCurve& edgeCurve);
  struct Break {
    VekCrvParam param;
    int order;
    double value;
  };
  const VekCurve* curve_;
  VekCrvLimits limits_;
  int maxOrder_ = 3;
  double tolerance_;
  bool initialized_ = false;
  std::vector<double> candidates_;  // global parameters, increasing
  std::vector<Break> breaks_;
};

// The operator is unrun. The caller deletes it.
PELMORA_EXPORT VekCrvContAnalysis* VekCreateCrvContAnalysis(VekSoftwareConfiguration* configuration,
                                                            const VekCurve* curve, const VekCrvLimits& limits);
