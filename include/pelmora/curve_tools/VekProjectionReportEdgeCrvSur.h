#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekConfusionPtOnCrvPtOnCrv;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekMapX;
class VekMathDirection;
class VekPCurve;
class VekPointOnEdgeCurve;

// Carries points from an edge curve to its projection, another edge curve, and back. Where a known end point is met, it
// returns that one instead of a new one beside it.
//
// The mapping leads from a curve of the first edge curve to a curve of the second; the first operation raises
// VekGeoOpeInputError (IncompatibleArgument) when it doesn't. All geometry is borrowed; end points may be null.
class PELMORA_EXPORT VekProjectionReportEdgeCrvSur : public VekOzmVirtual {
 public:
  VekProjectionReportEdgeCrvSur(VekGeoFactory* factory, VekMapX* map, VekEdgeCurve* first,
                                const VekPointOnEdgeCurve* firstStart, const VekPointOnEdgeCurve* firstEnd,
                                VekEdgeCurve* second, const VekPointOnEdgeCurve* secondStart,
                                const VekPointOnEdgeCurve* secondEnd, const VekPCurve* pcurve);
  VekProjectionReportEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMapX* map,
                                VekEdgeCurve* first, const VekPointOnEdgeCurve* firstStart,
                                const VekPointOnEdgeCurve* firstEnd, VekEdgeCurve* second,
                                const VekPointOnEdgeCurve* secondStart, const VekPointOnEdgeCurve* secondEnd,
                                const VekPCurve* pcurve);
  VekProjectionReportEdgeCrvSur(const VekProjectionReportEdgeCrvSur& other);
  VekProjectionReportEdgeCrvSur& operator=(const VekProjectionReportEdgeCrvSur& other);
  ~VekProjectionReportEdgeCrvSur() override;

  // The point of `to` that belongs to a point of `from`: a known end point or a new point of the factory. Null, after a
  // null fault, when the point or the mapping is missing or the point can't be carried.
  virtual void GetEquivalentPoint(const VekPointOnEdgeCurve* point, VekEdgeCurve* from, VekEdgeCurve* to,
                                  VekPointOnEdgeCurve*& equivalent, const VekPCurve* pcurve);
  // Whether the point of the first edge curve projects onto the other point, along the direction when there is one.
  // `distance` reports how near it comes; the model size when it projects nowhere.
  bool CheckEquivalentPoint(VekPointOnEdgeCurve* point, VekEdgeCurve* first, VekEdgeCurve* second,
                            VekPointOnEdgeCurve*& other, double& distance, VekMathDirection* direction,
                            VekPCurve* pcurve);

 protected:
  void CheckGeometry();
  // Moves a parameter onto the end point of a side (0 first, 1 second edge curve) that it is confused with, and returns
  // with how many it is. With both, it becomes the start and `second` the end.
  int AdjustParamOnPCrv(VekCrvParam& w, int side, const VekCurve* curve, VekCrvParam* second);
  VekPointOnEdgeCurve* ComputePointOnEdgeCurve(const VekCrvParam& w, const VekCurve* curve, int side);

 private:
  bool IsConfused(const VekCrvParam& w, const VekCrvParam& end, const VekCurve* curve);

  VekGeoFactory* factory_;
  VekEdgeCurve* edges_[2];
  VekMapX* map_;
  const VekPointOnEdgeCurve* starts_[2];
  const VekPointOnEdgeCurve* ends_[2];
  const VekPCurve* pcurve_;
  VekConfigurationRef configuration_;
  int isCheckDue_ = 1;
  std::unique_ptr<VekConfusionPtOnCrvPtOnCrv> confusion_;  // of the curve below, kept for the next question
  const VekCurve* confusionCurve_ = nullptr;
};

// The first of some points that lies at a parameter of a curve, else a new point of the edge curve there. Null entries
// are skipped; without factory no point is made.
PELMORA_EXPORT VekPointOnEdgeCurve* ComputePointOnEdgeCurve(VekGeoFactory* factory, const VekCrvParam& w,
                                                            const VekCurve* curve, const VekEdgeCurve* edgeCurve,
                                                            int count, VekPointOnEdgeCurve** points);
