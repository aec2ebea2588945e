#pragma once

#include "VekCrvParam.h"
#include "VekSurParam.h"
#include "pelmora/intersection/VekHomotopy.h"

// Follows the point where an edge meets a surface while both are offset. Created by VekCreateHomotopyCrvSur
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekHomotopyCrvSur : public VekHomotopy {
 public:
  void GetCurveParam(VekCrvParam& onEdgeCurve) const { onEdgeCurve = curveParam_; }
  void GetSurParam(VekSurParam& param) const { param = surParam_; }

 protected:
  using VekHomotopy::VekHomotopy;
  std::vector<double> GetPlace() const override {
    return {curveParam_.GetParam(), surParam_.GetParamU(), surParam_.GetParamV()};
  }
  VekCrvParam curveParam_;
  VekSurParam surParam_;
};
