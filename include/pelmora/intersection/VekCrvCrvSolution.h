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

// A stretch along which two curves run together, as intersections keep it.
//
// The record removes its edge curve from the factory when it goes, unless GetEdgeCurve has returned it.
class VekCrvCrvSolution : public VekChainedItem {
 public:
  // `kind` 1: the ends of the stretch are those of the edge curve; otherwise the given parameters. The limits are those
  // within which the curves were intersected.
  VekCrvCrvSolution(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                    VekCurve* curve1, VekCurve* curve2, const VekCrvLimits& limits1, const VekCrvLimits& limits2,
                    const VekCrvParam& start1, const VekCrvParam& start2, const VekCrvParam& end1,
                    const VekCrvParam& end2, int kind);
  ~VekCrvCrvSolution() override;
  VekCrvCrvSolution(const VekCrvCrvSolution&) = delete;
  VekCrvCrvSolution& operator=(const VekCrvCrvSolution&) = delete;

  void GetCurveLimits(const VekCurve* curve, VekCrvLimits& limits) const;  // of another curve: unchanged
  // A record can be made without: an edge curve is costly, and often nobody asks for it.
  bool HasEdgeCurve() const { return edgeCurve_ != nullptr; }
  void SetEdgeCurve(VekEdgeCurve* edgeCurve) { edgeCurve_ = edgeCurve; }
  // With two new points on it, the start before the end; start and end of the record are exchanged where needed.
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);
  void GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const;
  void GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2) const;
  VekBoolean GetTangentialWarningDiagnostic() const { return tangentialWarning_; }

  // Whether the stretch is in truth one point: the curves do not coincide there, but touch or cross in one place, or in
  // two with hardly a gap between; if it touches the limits at one place, that is the point. Touching the limits at two
  // places makes it `ambiguous` and sets the tangential warning.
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
