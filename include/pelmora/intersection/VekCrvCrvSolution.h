#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "pelmora/framework/VekChainedItem.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekPointOnEdgeCurve;

// A stretch along which two curves coincide, as intersections store it.
//
// When it is deleted, it removes its edge curve from the factory, unless GetEdgeCurve has returned that.
class VekCrvCrvSolution : public VekChainedItem {
 public:
  // `kind`: with 1, the ends of the stretch are those of the edge curve, otherwise the given parameters. `limits1`,
  // `limits2`: those of the intersection.
  VekCrvCrvSolution(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                    VekCurve* curve1, VekCurve* curve2, const VekCrvLimits& limits1, const VekCrvLimits& limits2,
                    const VekCrvParam& start1, const VekCrvParam& start2, const VekCrvParam& end1,
                    const VekCrvParam& end2, int kind);
  ~VekCrvCrvSolution() override;
  VekCrvCrvSolution(const VekCrvCrvSolution&) = delete;
  VekCrvCrvSolution& operator=(const VekCrvCrvSolution&) = delete;

  void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const;  // unchanged for any other curve
  // The edge curve can be set later: it is expensive, and often not needed.
  bool HasEdgeCurve() const { return edgeCurve_ != nullptr; }
  void SetEdgeCurve(VekEdgeCurve* edgeCurve) { edgeCurve_ = edgeCurve; }
  // Creates two points on the edge curve, the start before the end; this may exchange those of the solution.
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);
  void GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const;
  void GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const;
  VekBoolean GetTangentialWarningDiagnostic() const { return tangentialWarning_; }

  // Finds out whether the stretch is in truth a single point: the curves do not coincide there, but touch or cross at
  // one place, or at two with hardly a gap between them. If the stretch reaches the limits at one place, that is the
  // point. If it does so at two places, `ambiguous` is set, and so is the tangential warning.
  void EvaluateExtremityConfusion(VekBoolean& isPoint, VekBoolean& ambiguous, VekCrvParam& on1, VekCrvParam& on2);

 private:
  VekConfigurationRef configuration_;
  VekGeoFactory* factory_;
  VekCurve* curve_[2];
  VekCrvLimits limits_[2];
  VekCrvParam start_[2], end_[2];
  VekEdgeCurve* edgeCurve_;
  int kind_;
  bool isHandedOut_ = false;
  VekBoolean tangentialWarning_ = 0;
};
