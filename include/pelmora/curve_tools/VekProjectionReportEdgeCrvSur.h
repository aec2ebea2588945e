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

// Carries points from an edge curve to its projection, which is another edge curve, and back. When a point arrives at a
// known end point, that one is returned instead of a new point.
//
// The mapping must lead from a curve of the first edge curve to a curve of the second one. Otherwise the first call
// raises VekGeoOpeInputError (IncompatibleArgument). All geometry is borrowed; end points may be null.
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

  // Finds the point of `to` that corresponds to a point of `from`: a known end point, or a new point of the factory. A
  // null point or mapping, and a point that cannot be carried, are reported (VekOzmnull), and the result is null.
  virtual void GetEquivalentPoint(const VekPointOnEdgeCurve* point, VekEdgeCurve* from, VekEdgeCurve* to,
                                  VekPointOnEdgeCurve*& equivalent, const VekPCurve* pcurve);
  // Returns whether a point of the first edge curve projects onto the other point, orthogonally or along the direction.
  // `distance`: the distance between the projection and the other point; the model size when there is no projection.
  bool CheckEquivalentPoint(VekPointOnEdgeCurve* point, VekEdgeCurve* first, VekEdgeCurve* second,
                            VekPointOnEdgeCurve*& other, double& distance, VekMathDirection* direction,
                            VekPCurve* pcurve);

 protected:
  void CheckGeometry();
  // Moves a parameter to an end point when it is at the same place, and returns with how many end points it coincides.
  // `side`: 0 first, 1 second edge curve. When it coincides with both, `w` becomes the start and `second` the end.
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

// Returns the first of the given points that lies at a parameter of a curve, else a new point of the edge curve there.
// Null entries are skipped. Without a factory, no point is created.
PELMORA_EXPORT VekPointOnEdgeCurve* ComputePointOnEdgeCurve(VekGeoFactory* factory, const VekCrvParam& w,
                                                            const VekCurve* curve, const VekEdgeCurve* edgeCurve,
                                                            int count, VekPointOnEdgeCurve** points);
