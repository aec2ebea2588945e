#pragma once

#include <memory>

#include "pelmora/intersection/VekSurSurResultCurve.h"

class VekGeoFactory;

// An edge curve of two p-curves that may lie apart by more than the resolution; its gap then has the distance.
VekEdgeCurve* VekCreateWideIntCurve(VekGeoFactory* factory, VekPCurve* first, VekPCurve* second);

// An intersection curve whose end was bent to a place beside the intersection, which a caller wants it to reach.
//
// The curve is left where it heads for the place well enough, as near to it as possible, and one arc leads there. On
// the way the surfaces come apart, up to a tenth of the model's unit.
class VekSurSurResultCurveDeformation : public VekSurSurResultCurve {
 public:
  // Null when no such arc exists.
  static std::unique_ptr<VekSurSurResultCurveDeformation> Create(std::shared_ptr<VekSurSurPair> pair,
                                                                 VekSurSurResultCurve& curve, const double* target);
  bool IsDeformationCurve() override { return true; }

 protected:
  VekEdgeCurve* CreateIntCurve() override;

 private:
  using VekSurSurResultCurve::VekSurSurResultCurve;
};
