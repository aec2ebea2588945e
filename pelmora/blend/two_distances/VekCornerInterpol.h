#pragma once

#include "VekConnectInterpol.h"

// Rows whose sections leave both contacts towards a corner that the equation gives.
class VekCornerInterpol : public VekConnectInterpol {
 public:
  using VekConnectInterpol::VekConnectInterpol;

 protected:
  void ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X, double* dX,
                      double* d2X) override;
  void MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                      VekMathVector* directions) const override;
};
